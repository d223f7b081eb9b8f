import morphdom from 'morphdom'
import type { Html } from './html'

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
) {
  root.addEventListener(name, (event) => {
    const element = event.target instanceof Element && event.target.closest<Found>(selector)
    if (element && root.contains(element)) handler(element, event as EventOf<Name>)
  })
}

/**
 * Patches the element's content, so that focus, caret, scroll and half-typed text stay as they are. Elements marked
 * `data-kept` are filled by others and stay as they are, too.
 */
export function redraw(element: HTMLElement, content: Html) {
  const next = element.cloneNode(false) as HTMLElement
  next.innerHTML = content.toString()
  morphdom(element, next, {
    childrenOnly: true,
    onBeforeElUpdated: (from, to) => {
      if ('kept' in from.dataset) return false
      if (from === document.activeElement && from instanceof HTMLInputElement && to instanceof HTMLInputElement) {
        to.value = from.value
      }
      return !from.isEqualNode(to)
    },
  })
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
