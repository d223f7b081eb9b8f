/**
 * Keeps the state of the notes page and tells its listeners of each change. `load` and `save` do
 * their work through `app` and pass what comes of it to `show`, which merges it into the one
 * shared `state` and calls the listeners at once.
 */
export function createNotesViewModel(app) {
  const listeners = new Set()
  const state = { isLoading: false, error: null, archers: [], note: '' }

  function show(changes) {
    Object.assign(state, changes)
    for (const listener of listeners) listener(state)
  }

  return {
    state,
    subscribe: (listener) => listeners.add(listener),
    async load() {
      show({ isLoading: true, error: null })
      try {
        const archers = await app.data.entries.list()
        // The archers appear together with the note: if reading the note fails, neither is shown.
        show({ archers, note: await app.settings.get('note', '') })
      } catch (error) {
        console.error(error)
        show({ error: app.t('notes.failed') })
      }
      // Runs after a failure too, so the page does not stay on its loading text.
      show({ isLoading: false })
    },
    async save(note) {
      if ((await app.acl.getAccess({ id: 'notes' })) !== 'write') return app.notify.error(app.t('notes.locked'))
      show({ note: await app.settings.set('note', note) })
      app.notify.success(app.t('notes.saved'))
    },
  }
}
