const GAP = 8

/**
 * Puts an element of fixed position under its anchor, or above it where the window ends, with one edge in line. It must
 * be visible by then: its size decides.
 */
export function placeBeside(element: HTMLElement, anchor: Element, edge: 'left' | 'right' = 'left') {
  // The root is as wide as the page: room that is kept for a scrollbar is not its own.
  const { offsetWidth: pageWidth, clientHeight } = document.documentElement
  const { offsetWidth: width, offsetHeight: height } = element
  const beside = anchor.getBoundingClientRect()

  const left = edge === 'left' ? beside.left : beside.right - width
  const fitsBelow = beside.bottom + GAP + height <= clientHeight - GAP
  const top = fitsBelow ? beside.bottom + GAP : beside.top - height - GAP
  element.style.left = `${Math.max(GAP, Math.min(left, pageWidth - width - GAP))}px`
  element.style.top = `${Math.max(GAP, top)}px`
}
