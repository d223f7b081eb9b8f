import chevronIcon from 'lucide-static/icons/chevron-right.svg?raw'
import moreIcon from 'lucide-static/icons/ellipsis-vertical.svg?raw'
import type { Translator } from '../../i18n/i18n'
import { find, on, redraw } from '../dom'
import { helpTooltipMarkup } from '../help-tooltip/help-tooltip'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import { type ActionEntry, findFeatureActionItem, shownEntries } from './action-items'

interface ActionsMenuOptions {
  i18n: Translator
  /** Asked at every drawing, and again when an action is chosen. */
  getItems: () => ActionEntry[]
  /** The menu's name, where "More actions" says too little. */
  label?: string
}

/** Where the keys lead from the item at the given place. */
const MOVES: Record<string, (items: HTMLElement[], place: number) => HTMLElement | undefined> = {
  ArrowDown: (items, place) => items[(place + 1) % items.length],
  ArrowUp: (items, place) => items[place - 1] ?? items.at(-1),
  Home: (items) => items[0],
  End: (items) => items.at(-1),
}

/** The item that unfolded the one given. */
const parentOf = (item?: HTMLElement) =>
  item?.closest('.mw-actions__children')?.previousElementSibling as HTMLElement | undefined

function renderEntry(entry: ActionEntry, unfolded: ReadonlySet<string>): Html {
  if (entry.type === 'separator') return html`<hr>`
  const children = entry.children?.map((child) => renderEntry(child, unfolded))
  if (entry.type === 'section') {
    return html`
      <div class="mw-actions__section" role="group" aria-label="${entry.label}">
        <p><span aria-hidden="true">${entry.label}</span> ${entry.help && helpTooltipMarkup(entry.help)}</p>
        ${children}
      </div>`
  }
  const isUnfolded = unfolded.has(entry.id)
  return html`
    <button class="mw-menu__item${entry.danger && ' mw-menu__item--danger'}" type="button" role="menuitem" tabindex="-1"
      data-feature-action-id="${entry.id}" ${entry.disabled && html`disabled`}
      ${children && html`aria-haspopup="menu" aria-expanded="${String(isUnfolded)}"`}>
      ${entry.icon && icon(entry.icon)}
      <span>${entry.label}</span>
      ${children && icon(chevronIcon)}
    </button>
    ${children && isUnfolded && html`<div class="mw-actions__children" role="menu" aria-label="${entry.label}">${children}</div>`}`
}

/**
 * Puts a screen's further commands behind a button in the header. The screen calls `render` when they change; the next
 * screen takes the menu away.
 */
export function createFeatureActionsMenu({ i18n, getItems, label }: ActionsMenuOptions) {
  const menu = document.createElement('div')
  menu.className = 'mw-actions'
  find(document, 'shell-feature-actions').replaceChildren(menu)

  let isOpen = false
  const unfolded = new Set<string>()
  const items = () => [...menu.querySelectorAll<HTMLElement>('[role=menuitem]:enabled')]

  function render() {
    const entries = shownEntries(getItems())
    const name = label ?? i18n.t('common.actions.more', 'More actions')
    redraw(
      menu,
      html`${
        entries.length > 0 &&
        html`
          <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="trigger" aria-haspopup="menu" aria-expanded="${String(isOpen)}" aria-label="${name}" title="${name}">${icon(moreIcon)}</button>
          ${isOpen && html`<div class="mw-menu" role="menu" aria-label="${name}">${entries.map((entry) => renderEntry(entry, unfolded))}</div>`}`
      }`,
    )
  }

  function open() {
    isOpen = true
    render()
    items()[0]?.focus()
    document.addEventListener('click', closeFromOutside, true)
  }

  function close() {
    isOpen = false
    unfolded.clear()
    document.removeEventListener('click', closeFromOutside, true)
    render()
  }

  function closeFromOutside({ target }: Event) {
    if (!menu.contains(target as Node)) close()
  }

  /** Leaves the focus on the button, where a dialog that an action opens gives it back. */
  function leave() {
    find(menu, 'trigger').focus()
    close()
  }

  function toggleChildren(id: string) {
    if (!unfolded.delete(id)) unfolded.add(id)
    render()
  }

  menu.addEventListener('focusout', ({ relatedTarget }) => {
    if (isOpen && relatedTarget && !menu.contains(relatedTarget as Node)) close()
  })

  menu.addEventListener('keydown', (event) => {
    const { key } = event
    if (key in MOVES) event.preventDefault()
    if (!isOpen) {
      if (key === 'ArrowDown') open()
      return
    }
    const all = items()
    const place = all.indexOf(document.activeElement as HTMLElement)
    const parent = parentOf(all[place])
    if (key === 'Escape') leave()
    else if (key === 'ArrowRight' && all[place]?.ariaExpanded === 'false') {
      toggleChildren(all[place].dataset.featureActionId!)
      items()[place + 1]?.focus()
    } else if (key === 'ArrowLeft' && parent) {
      parent.focus()
      toggleChildren(parent.dataset.featureActionId!)
    } else MOVES[key]?.(all, place)?.focus()
  })

  on(menu, 'click', '[data-role=trigger]', () => (isOpen ? close() : open()))
  // Asynchronous, so that the page tells the user of every failure.
  on(menu, 'click', '[data-feature-action-id]', async ({ dataset }) => {
    const action = findFeatureActionItem(shownEntries(getItems()), dataset.featureActionId!)
    if (action?.children) return toggleChildren(action.id)
    leave()
    if (!action?.disabled) await action?.handler?.()
  })

  render()
  return { render }
}
