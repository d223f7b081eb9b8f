import chevronIcon from 'lucide-static/icons/chevron-right.svg?raw'
import { on, redraw } from '../dom'
import { helpTooltipMarkup } from '../help-tooltip/help-tooltip'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import { type ActionEntry, findFeatureActionItem, shownEntries } from './action-items'

interface MenuOptions {
  /** Asked at every drawing, and again when an action is chosen. */
  getItems: () => ActionEntry[]
  label: () => string
  /** Puts the menu beside its button, where the style sheet does not. */
  place?: (menu: HTMLElement, button: HTMLElement) => void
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

/** A menu that any of its buttons opens. It stands in the host, and leaves the page with it. */
export function createMenu(host: HTMLElement, { getItems, label, place }: MenuOptions) {
  const menu = document.createElement('div')
  menu.className = 'mw-menu'
  menu.role = 'menu'
  const unfolded = new Set<string>()
  let button: HTMLElement | null = null
  let watch = new AbortController()

  const items = () => [...menu.querySelectorAll<HTMLElement>('[role=menuitem]:enabled')]

  function render() {
    if (!button) return
    // A drawing of the screen may have taken its row away.
    if (!button.isConnected) return close()
    button.ariaExpanded = 'true'
    menu.ariaLabel = label()
    redraw(menu, html`${shownEntries(getItems()).map((entry) => renderEntry(entry, unfolded))}`)
    place?.(menu, button)
  }

  function open(opener: HTMLElement) {
    close()
    button = opener
    host.append(menu)
    render()
    items()[0]?.focus({ preventScroll: true })
    watch = new AbortController()
    const isElsewhere = (target: EventTarget | null) =>
      !menu.contains(target as Node) && !opener.contains(target as Node)
    const first = { capture: true, signal: watch.signal }
    document.addEventListener('click', ({ target }) => isElsewhere(target) && close(), first)
    document.addEventListener('focusin', ({ target }) => isElsewhere(target) && close(), first)
    if (place) window.addEventListener('scroll', ({ target }) => isElsewhere(target) && close(), first)
  }

  function close() {
    if (!button) return
    watch.abort()
    unfolded.clear()
    button.ariaExpanded = 'false'
    button = null
    menu.remove()
  }

  /** Leaves the focus on the button, where a dialog that an action opens gives it back. */
  function leave() {
    button?.focus({ preventScroll: true })
    close()
  }

  function toggleChildren(id: string) {
    if (!unfolded.delete(id)) unfolded.add(id)
    render()
  }

  menu.addEventListener('keydown', (event) => {
    const { key } = event
    if (key in MOVES || key === 'Escape') event.preventDefault()
    const all = items()
    const position = all.indexOf(document.activeElement as HTMLElement)
    const parent = parentOf(all[position])
    if (key === 'Escape') {
      event.stopPropagation()
      leave()
    } else if (key === 'Tab') leave()
    else if (key === 'ArrowRight' && all[position]?.ariaExpanded === 'false') {
      toggleChildren(all[position].dataset.featureActionId!)
      items()[position + 1]?.focus()
    } else if (key === 'ArrowLeft' && parent) {
      parent.focus()
      toggleChildren(parent.dataset.featureActionId!)
    } else MOVES[key]?.(all, position)?.focus()
  })

  // Asynchronous, so that the page tells the user of every failure.
  on(menu, 'click', '[data-feature-action-id]', async ({ dataset }) => {
    const action = findFeatureActionItem(shownEntries(getItems()), dataset.featureActionId!)
    if (action?.children) return toggleChildren(action.id)
    leave()
    if (!action?.disabled) await action?.handler?.()
  })

  return {
    render,
    open,
    close,
    /** Opens the menu at the button, or closes the one that is open there. */
    toggle: (opener: HTMLElement) => (opener === button ? close() : open(opener)),
  }
}
