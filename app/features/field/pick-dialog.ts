/*
 * Shows a searchable list in a dialog and waits for one entry to be picked. Typing and ticking
 * change the query and the consent, and both redraw the list from them. A click or Enter notes the
 * id and closes the dialog, after which the function answers what was noted.
 */
import type { I18n } from '../../core/i18n/i18n'
import { normalizeSearchText, searchFor } from '../../core/search'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { ask } from '../../core/ui/modal/dialogs'
import { bindWalk, enterArea } from '../../core/ui/moves/walk'
import { searchField } from '../../core/ui/search-field'

interface Item {
  id: string
  /** What the search looks through. */
  text: string
  content: Html
  disabled?: boolean
}

interface PickOptions {
  i18n: I18n
  title: string
  message: string
  search: string
  items: readonly Item[]
  /** Said where nothing is found. */
  nothing: string
  /** What must be ticked before anything can be picked. */
  consent?: string | false
}

/** Lets the user pick one of many, by a click or by a few letters and Enter. Answers its id, null without a choice. */
export async function openPickDialog({ i18n, title, message, search, items, nothing, consent }: PickOptions) {
  // Normalised once here, so that typing does not repeat it for the whole list.
  const searched = items.map((item) => ({ ...item, text: normalizeSearchText(item.text) }))
  let picked: string | null = null
  let query = ''
  // Without a consent text everything can be picked at once; with one, all entries stay disabled
  // until the box is ticked.
  let isAgreed = !consent

  const found = () => searched.filter(({ text }) => searchFor(query)(text))
  const renderItems = () => html`
    ${found().map(
      ({ id, content, disabled }) => html`
        <button class="field-pick__item" type="button" tabindex="-1" data-key="${id}" data-pick="${id}" ${(disabled || !isAgreed) && html`disabled`}>${content}</button>`,
    )}
    ${!found().length && html`<p class="mw-muted">${nothing}</p>`}`

  await ask(
    {
      i18n,
      title,
      message,
      className: 'field-pick',
      body: html`
        ${searchField(search, '')}
        ${consent && html`<label class="mw-check"><input type="checkbox" data-role="consent">${consent}</label>`}
        <div class="field-pick__items" data-role="items" data-moves tabindex="0" role="group" aria-label="${title}">${renderItems()}</div>`,
      initialFocus: '[data-role=search]',
    },
    (modal, close) => {
      const list = find(modal, 'items')
      // Replaces the list alone, so the search field keeps its text and focus while the user
      // types.
      const draw = () => redraw(list, renderItems())
      function pick(id?: string) {
        // Enter may find no entry that can be picked; the dialog then stays open.
        if (id === undefined) return
        picked = id
        close('confirm')
      }
      bindWalk(modal)
      on(modal, 'input', '[data-role=search]', ({ value }) => {
        query = value
        draw()
      })
      on<HTMLElement, 'keydown'>(modal, 'keydown', '[data-role=search]', (_field, event) => {
        if (event.key !== 'ArrowDown') return
        event.preventDefault()
        enterArea(list)
      })
      on(modal, 'change', '[data-role=consent]', ({ checked }) => {
        isAgreed = checked
        draw()
      })
      on(modal, 'click', '[data-pick]', ({ dataset }) => pick(dataset.pick))
      // Enter takes the first that was found.
      on(modal, 'submit', 'form', (_form, event) => {
        event.preventDefault()
        // An empty search picks nothing, so a stray Enter does no harm. Disabled entries are
        // passed over: if the first of three is disabled, the second is taken.
        if (isAgreed && query) pick(found().find(({ disabled }) => !disabled)?.id)
      })
    },
  )
  return picked
}
