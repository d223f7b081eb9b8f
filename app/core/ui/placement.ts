const GAP = 8

/**
 * Puts an element of fixed position under its anchor, or above it where the window ends, with one edge in line. It must
 * be visible by then: its size decides.
 */
export function placeBeside(element: HTMLElement, anchor: Element, edge: 'left' | 'right' = 'left') {
  const { clientWidth, clientHeight } = document.documentElement
  const { offsetWidth: width, offsetHeight: height } = element
  const beside = anchor.getBoundingClientRect()

  const left = edge === 'left' ? beside.left : beside.right - width
  const fitsBelow = beside.bottom + GAP + height <= clientHeight - GAP
  const top = fitsBelow ? beside.bottom + GAP : beside.top - height - GAP
  element.style.left = `${Math.max(GAP, Math.min(left, clientWidth - width - GAP))}px`
  element.style.top = `${Math.max(GAP, top)}px`
}
