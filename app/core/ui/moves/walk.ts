import { on } from '../dom'

export const THINGS = '[data-thing], [data-place]'
const STOPS = '[tabindex="-1"]:not(:disabled, [aria-hidden])'

const stopsOf = (area: HTMLElement) => [...area.querySelectorAll<HTMLElement>(STOPS)]

/** Where the keyboard was last in an area, and how many stops came before it. */
const lasts = new WeakMap<HTMLElement, { stop: HTMLElement; position: number }>()

/** Puts the focus where the keyboard was last in an area, or on what stands there now: on the next that is wanted. */
export function enterArea(area: HTMLElement, wanted?: string) {
  const stops = stopsOf(area)
  const last = lasts.get(area)
  const position = last && (stops.includes(last.stop) ? stops.indexOf(last.stop) : last.position)
  const next = stops[Math.min(position ?? 0, stops.length - 1)]
  const isWanted = (stop: HTMLElement) => stop.matches(wanted ?? (last ? '*' : THINGS))
  ;(stops.slice(position).find(isWanted) ?? stops.find(isWanted) ?? next)?.focus()
}

/**
 * Makes each area marked `data-moves` one stop of Tab, in which arrows lead to what lies next. Whatever takes the focus
 * there has the `tabindex` -1, the area itself 0. What is hidden from screen readers is for a mouse alone.
 */
export function bindWalk(root: HTMLElement) {
  on<HTMLElement, 'keydown'>(root, 'keydown', '[data-moves]', (area, event) => {
    const { key, shiftKey, target } = event
    if (key === 'Tab' && shiftKey) {
      // Else the area would send the focus straight back.
      area.tabIndex = -1
      setTimeout(() => {
        area.tabIndex = 0
      })
    } else if (key.startsWith('Arrow') && (target as Element).matches(STOPS)) {
      neighbourOf(area, target as HTMLElement, key)?.focus()
      event.preventDefault()
    }
  })
  on<HTMLElement>(root, 'focusin', '[data-moves]', (area, { target }) => {
    const stop = target as HTMLElement
    if (stop !== area) lasts.set(area, { stop, position: stopsOf(area).indexOf(stop) })
    else if (area.matches(':focus-visible')) enterArea(area)
  })
}

/** What lies next in the direction of an arrow key, straight ahead before aside. */
function neighbourOf(area: HTMLElement, from: HTMLElement, key: string): HTMLElement | undefined {
  const isAcross = key === 'ArrowLeft' || key === 'ArrowRight'
  const direction = key === 'ArrowLeft' || key === 'ArrowUp' ? -1 : 1
  const middleOf = (element: Element) => {
    const { left, top, width, height } = element.getBoundingClientRect()
    // What is not drawn lies nowhere.
    const [x, y] = width ? [left + width / 2, top + height / 2] : [Number.NaN, Number.NaN]
    return isAcross ? { ahead: x * direction, aside: y } : { ahead: y * direction, aside: x }
  }
  const start = middleOf(from)
  let best: HTMLElement | undefined
  let least = Number.POSITIVE_INFINITY
  for (const stop of stopsOf(area)) {
    const { ahead, aside } = middleOf(stop)
    const distance = ahead - start.ahead + 3 * Math.abs(aside - start.aside)
    if (ahead - start.ahead > 1 && distance < least) [best, least] = [stop, distance]
  }
  return best
}
