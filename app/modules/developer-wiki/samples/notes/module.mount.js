/*
 * Registers the texts under `notes`, so that `notes.saved` can be asked for, and then gives a new
 * view model for the visit. Both languages must have the same keys.
 */
import { createNotesViewModel } from './application/notes.vm.js'

const en = {
  title: 'Notes',
  loading: 'Reading the archers…',
  save: 'Save',
  saved: 'Saved.',
  locked: 'You may not change this.',
  failed: 'Marwen does not answer. Try again.',
}
const fr = {
  title: 'Notes',
  loading: 'Lecture des archers…',
  save: 'Enregistrer',
  saved: 'Enregistré.',
  locked: 'Vous ne pouvez pas modifier ceci.',
  failed: 'Marwen ne répond pas. Réessayez.',
}

export async function mountModule(app) {
  app.i18n.registerNamespace('notes', { en, fr })
  return { vm: createNotesViewModel(app) }
}
