import { takeLeft } from '../listeners'
import type { Html } from './html'
import { applyLocks } from './lock/lock-scope'
import { patchChildren, settleChoices } from './patch'

/** How soon it is looked again whether a button is still being pressed. */
const PRESS_MILLISECONDS = 50
const LONGEST_PRESS_MILLISECONDS = 500

type EventOf<Name extends string> = Name extends keyof HTMLElementEventMap ? HTMLElementEventMap[Name] : Event

/** The element marked with this `data-role` under the root. */
export function find<Found extends HTMLElement = HTMLElement>(root: ParentNode, role: string): Found {
  const element = root.querySelector<Found>(`[data-role="${role}"]`)
  if (!element) throw new Error(`Nothing on the page has the role ${role}`)
  return element
}

/** Listens on the root for events of all elements that match, also of those drawn later. */
export function on<Found extends HTMLElement = HTMLInputElement, Name extends string = string>(
  root: HTMLElement,
  name: Name,
  selector: string,
  handler: (element: Found, event: EventOf<Name>) => void,
  options?: AddEventListenerOptions,
) {
  const listen = (event: Event) => {
    const element = event.target instanceof Element && event.target.closest<Found>(selector)
    if (element && root.contains(element)) handler(element, event as EventOf<Name>)
  }
  root.addEventListener(name, listen, options)
}

/** Leads on to a field: what is typed there takes the place of what it holds. */
export function typeIn(field?: HTMLInputElement | null) {
  field?.focus()
  field?.select()
}

/** Lets the first click into a field select what it holds, as Tab does: what is typed there takes its place. */
export function selectOnClick(root: HTMLElement, selector: string) {
  let before: Element | null
  const look = () => {
    before = document.activeElement
  }
  root.addEventListener('mousedown', look, { capture: true })
  on(root, 'click', selector, (field) => {
    // Whoever has marked a part of it means that part.
    if (field !== before && field.selectionStart === field.selectionEnd) field.select()
  })
}

const leavings = new Map<AbortController, Element>()

/** Tells that the element has left the page, at the latest once the next screen asks for its own. */
export function leavingOf(element: Element): AbortSignal {
  for (const left of takeLeft(leavings)) left.abort()
  const leaving = new AbortController()
  leavings.set(leaving, element)
  return leaving.signal
}

/** Listens to the window, the document or a media query for as long as the element stands on the page. */
export function whileShown<Given extends Event>(
  element: Element,
  target: EventTarget,
  name: string,
  handler: (event: Given) => void,
) {
  const signal = leavingOf(element)
  target.addEventListener(name, (event) => element.isConnected && handler(event as Given), { signal })
}

/** Puts work off until the next picture is painted, so that it holds up no key. Asked for several times, it runs once. */
export function afterPaint(work: () => void) {
  let isDue = false
  return () => {
    if (isDue) return
    isDue = true
    requestAnimationFrame(() =>
      setTimeout(() => {
        isDue = false
        work()
      }),
    )
  }
}

/**
 * Draws an element's content anew and keeps what stands there already, with its focus, caret and scroll. What holds a
 * place of its own, such as a row that may move, is told from its neighbours by `id` or `data-key`; a field by its
 * `name`. Elements marked `data-kept` are filled by others and stay as they are.
 *
 * Fields show what the markup says. What the user typed stays until the markup says something new, and a text that is
 * still being typed stays even then. Choices act at once, so one that the screen did not take up goes back; inside a
 * `<form>`, which is read when it is sent, they stay as typed texts do. So do sections that the user unfolds.
 *
 * What writes in a locked area is disabled, whatever the markup says.
 */
export function redraw(element: HTMLElement, content: Html) {
  const drawn = element.cloneNode(false) as HTMLElement
  drawn.innerHTML = content.toString()
  applyLocks(drawn, element)
  patchChildren(element, drawn)
  settleChoices(element)
}

/** Firefox marks a button as pressed only after the field that it takes the focus from has told of its change. */
let isPressBeginning = false
const endBeginning = () => {
  isPressBeginning = false
}
globalThis.addEventListener?.(
  'mousedown',
  () => {
    isPressBeginning = true
    setTimeout(endBeginning)
  },
  { capture: true },
)
// A tap presses and clicks at once, and its click draws before the next one.
globalThis.addEventListener?.('mouseup', endBeginning, { capture: true })

/** Draws once no button is being pressed: it would move away under the pointer, and hear nothing of it. */
export function drawAfterPress(root: HTMLElement, draw: () => void) {
  // No click need follow: what was tapped counts as pressed for a moment after its own.
  if (isPressBeginning || root.querySelector(':active')) setTimeout(drawAfterPress, PRESS_MILLISECONDS, root, draw)
  else draw()
}

/**
 * A reading that answers once nothing on the page is being pressed: what is then drawn moves no button away.
 * Only for a moment, since whoever drags goes on.
 */
export const untilReleased =
  <Data>(read: () => Promise<Data>) =>
  async () => {
    const data = await read()
    const end = Date.now() + LONGEST_PRESS_MILLISECONDS
    while (document.querySelector(':active') && Date.now() < end) {
      await new Promise((after) => setTimeout(after, PRESS_MILLISECONDS))
    }
    return data
  }

/** The way from the root down to the element with focus, as positions among siblings; null when focus is elsewhere. */
export function focusPath(root: Element): number[] | null {
  const path: number[] = []
  let element = document.activeElement
  if (!root.contains(element)) return null
  for (; element && element !== root; element = element.parentElement) {
    path.unshift([...element.parentElement!.children].indexOf(element))
  }
  return path
}

/** The element at the end of such a way, when the new drawing still has one there. */
export const elementAt = (root: Element, path: readonly number[]) =>
  path.reduce<Element | undefined>((element, position) => element?.children[position], root) as HTMLElement | undefined
