import { createNotesViewModel } from './application/notes.vm.js'

const en = { title: 'Notes', save: 'Save', saved: 'Saved.', locked: 'You may not change this.' }
const fr = { title: 'Notes', save: 'Enregistrer', saved: 'Enregistré.', locked: 'Vous ne pouvez pas modifier ceci.' }

export async function mountModule(app) {
  app.i18n.registerNamespace('notes', { en, fr })
  return { vm: createNotesViewModel(app) }
}
