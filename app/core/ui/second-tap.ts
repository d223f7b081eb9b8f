const SAME_TAP_MILLISECONDS = 500
/** In pixels. */
const SAME_PLACE = 24

/**
 * Keeps the second tap of a hand that trembles from pressing what has moved under it meanwhile. Twice on the same button
 * are two presses.
 */
export function ignoreSecondTaps(element: HTMLElement) {
  let last = { x: 0, y: 0, at: -SAME_TAP_MILLISECONDS, target: element as Element }
  element.addEventListener(
    'click',
    (event) => {
      // Keys press without a place. A label passes its press on to its field.
      const target = event.target as Element
      if (!event.detail || last.target.closest('label')?.contains(target)) return
      const isSamePlace = Math.hypot(event.clientX - last.x, event.clientY - last.y) < SAME_PLACE
      const isSecond = isSamePlace && event.timeStamp - last.at < SAME_TAP_MILLISECONDS && target !== last.target
      if (isSecond) {
        event.preventDefault()
        event.stopPropagation()
      } else last = { x: event.clientX, y: event.clientY, at: event.timeStamp, target }
    },
    { capture: true },
  )
}
