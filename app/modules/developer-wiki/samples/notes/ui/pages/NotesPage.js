/**
 * Draws an empty frame, then fills it as text from the view model's state. Submitting the form
 * hands the note to `save`, and the answer comes back through the subscription.
 */
export const buildHtml = () => `
  <div class="im-page">
    <h1 class="mw-page__title"></h1>
    <p class="im-muted"></p>
    <form class="im-actions">
      <input class="mw-input" name="note" aria-label="Note">
      <button class="mw-btn mw-btn--primary"></button>
    </form>
  </div>`

export function mountNotesPage({ root, vm, app }) {
  const form = root.querySelector('form')
  root.querySelector('h1').textContent = app.t('notes.title')
  root.querySelector('button').textContent = app.t('notes.save')

  vm.subscribe(({ isLoading, error, archers, note }) => {
    const names = archers.map((archer) => archer.EnFirstName).join(', ')
    root.querySelector('p').textContent = isLoading ? app.t('notes.loading') : (error ?? names)
    // Leaves the field alone during loading, when `note` may still be the old one.
    if (!isLoading) form.elements.note.value = note
  })
  form.addEventListener('submit', (event) => {
    event.preventDefault()
    vm.save(form.elements.note.value)
  })
  // Comes after `subscribe`, which does not call the listener itself: the first change would
  // otherwise go unseen.
  vm.load()
}
