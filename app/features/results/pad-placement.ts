/*
 * Decides where the score pad stands: docked, floating or as a sheet over the page. Three flags
 * hold the state, and draw writes them to the screen, the pad and its buttons; code that changes a
 * flag has to draw afterwards. The box of the floating pad lives in the inline style of the
 * element and is measured from there when it is stored as a preference. Pointer, keyboard, window
 * width and the pad's own size all lead into the same few functions.
 */
import sheetIcon from 'lucide-static/icons/panel-bottom-close.svg?raw'
import dockIcon from 'lucide-static/icons/panel-right.svg?raw'
import floatIcon from 'lucide-static/icons/picture-in-picture-2.svg?raw'
import closeIcon from 'lucide-static/icons/x.svg?raw'
import type { Translator } from '../../core/i18n/i18n'
import { recordOf } from '../../core/records'
import { keepPreference, readPreference } from '../../core/storage/shell-preferences'
import { find, on, redraw, whileShown } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'

/** Below this width, the pad is always a sheet. */
const COMPACT = '(width < 1024px)'
const PREFERENCE = 'score-pad'
const LEAST_WIDTH = 340
const LEAST_HEIGHT = 420
/** What stays free around the floating pad, and while it is dragged. */
const MARGIN = 8
const DRAG_MARGIN = 4
const RESIZE_MILLISECONDS = 300

interface Box {
  x: number
  y: number
  width: number
  height: number
}

/**
 * When the range is empty, the lower bound wins: 300 between 420 and 384 gives 420.
 */
export const clampNumber = (value: number, least: number, most: number) =>
  Math.max(least, Math.min(value, Math.max(least, most)))

/** The box brought into a window of this size. */
export function fitBox({ x, y, width, height }: Box, window: { width: number; height: number }): Box {
  // The size has to be settled first, as the room for the position depends on it. A width of 200
  // becomes 340, so in a window of 1024 the left edge may go up to 1024 - 340 - 8 = 676.
  const fitted = {
    width: clampNumber(width, LEAST_WIDTH, window.width - 2 * MARGIN),
    height: clampNumber(height, LEAST_HEIGHT, window.height - 2 * MARGIN),
  }
  return {
    ...fitted,
    x: clampNumber(x, MARGIN, window.width - fitted.width - MARGIN),
    y: clampNumber(y, MARGIN, window.height - fitted.height - MARGIN),
  }
}

function readBox(): (Partial<Box> & { enabled?: boolean }) | undefined {
  // An empty preference reads as an empty record, a text that is not JSON as undefined. Callers
  // treat both as no stored box.
  try {
    return recordOf(JSON.parse(readPreference(PREFERENCE) || '{}'))
  } catch {
    return undefined
  }
}

interface Placed {
  i18n: Translator
  /** Puts the typing into the pad's hands. */
  focus: () => void
}

/**
 * Keeps the pad beside the ranking, floating above the page where its user has put it, or in a sheet behind a button.
 * Narrow windows always have the sheet.
 */
export function bindPlacement(screen: HTMLElement, pad: HTMLElement, { i18n: { t }, focus }: Placed) {
  const compact = matchMedia(COMPACT)
  const button = find(screen, 'open-pad')
  const behind = screen.querySelectorAll<HTMLElement>('.mw-page__header, [data-behind-pad]')
  let isFloating = false
  let isCollapsed = false
  let isOpen = false
  let opener: Element | null = null

  // A narrow window makes it a sheet without touching isCollapsed, so the user's choice holds
  // again once there is room.
  const isSheet = () => compact.matches || isCollapsed

  function draw() {
    // The sheet goes before floating, and floating before docked. What lies behind an open sheet
    // is made inert, so that neither focus nor clicks get there.
    screen.dataset.pad = isSheet() ? 'sheet' : isFloating ? 'floating' : 'docked'
    screen.toggleAttribute('data-pad-open', isOpen)
    for (const element of behind) element.inert = isOpen
    pad.role = isOpen ? 'dialog' : 'region'
    pad.ariaModal = isOpen ? 'true' : null
    button.setAttribute('aria-expanded', String(isOpen))
    const choice = (role: string, label: string, image: string, isPressed?: boolean) => html`
      <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="${role}" title="${label}" aria-label="${label}" ${isPressed !== undefined && html`aria-pressed="${String(isPressed)}"`}>${icon(image)}</button>`
    redraw(
      find(pad, 'placement'),
      html`
        ${
          !compact.matches &&
          html`
            ${choice('float', isFloating ? t('results.actions.dockPanel', 'Dock panel') : t('results.actions.floatPanel', 'Detach panel'), isFloating ? dockIcon : floatIcon, isFloating)}
            ${choice('collapse', t('results.actions.collapseToButton', 'Collapse to button'), sheetIcon, isCollapsed)}`
        }
        ${isSheet() && choice('close-pad', t('common.close', 'Close'), closeIcon)}`,
    )
  }

  function keep() {
    // The fields are taken out by name because those of a DOMRect are getters of its prototype,
    // which Object.entries would not find.
    const { x, y, width, height } = pad.getBoundingClientRect()
    const box = { x, y, width, height }
    const rounded = Object.fromEntries(Object.entries(box).map(([name, value]) => [name, Math.round(value)]))
    // Docked, the box is not stored. The next time it floats, the pad therefore starts from the
    // place it has in the page.
    keepPreference(PREFERENCE, JSON.stringify(isFloating ? { enabled: true, ...rounded } : { enabled: false }))
  }

  function setBox(box: Partial<Box>) {
    for (const name of ['x', 'y', 'width', 'height'] as const) {
      const property = { x: 'left', y: 'top', width: 'width', height: 'height' }[name]
      // An empty text removes the property, so setBox({}) gives the pad back to the style sheet.
      pad.style.setProperty(property, box[name] === undefined ? '' : `${box[name]}px`)
    }
  }

  function float(next: boolean) {
    if (next && compact.matches) return
    if (next) {
      // The sheet has to be closed and drawn as docked before it is measured, or the measured box
      // would be that of the sheet. Stored values then replace the measured ones, and fitBox
      // brings the result into the present window.
      close()
      isCollapsed = false
      draw()
      const { x, y, width, height } = pad.getBoundingClientRect()
      setBox(fitBox({ x, y, width, height, ...readBox() }, { width: innerWidth, height: innerHeight }))
    } else setBox({})
    isFloating = next
    draw()
    keep()
  }

  function open() {
    if (!isSheet() || isOpen) return
    // The focused element has to be remembered before draw makes the page behind inert, which
    // takes the focus from it.
    opener = document.activeElement
    isOpen = true
    draw()
    focus()
  }

  function close() {
    if (!isOpen) return
    isOpen = false
    // Drawing comes before the focus goes back, because an element that is still inert cannot take
    // it. An opener that has left the page is passed over.
    draw()
    if (opener instanceof HTMLElement && opener.isConnected) opener.focus({ preventScroll: true })
  }

  on(pad, 'click', '[data-role=float]', () => {
    float(!isFloating)
    focus()
  })
  on(pad, 'click', '[data-role=collapse]', () => {
    // Docking first clears the inline box, which would otherwise stay on the sheet. Unfolding also
    // closes an open sheet, so that the page behind it can be used again.
    if (isFloating) float(false)
    isCollapsed = !isCollapsed
    if (!isCollapsed) close()
    draw()
  })
  on(pad, 'click', '[data-role=close-pad]', close)
  on(screen, 'click', '[data-role=pad-backdrop]', close)
  on(screen, 'click', '[data-role=open-pad]', open)

  on<HTMLElement, 'pointerdown'>(pad, 'pointerdown', '[data-role=pad-head]', (head, event) => {
    // Controls in the head keep their own clicks; the drag starts beside them.
    if (!isFloating || (event.target as Element).closest('button, select, input, a, label')) return
    event.preventDefault()
    const { x, y, width, height } = pad.getBoundingClientRect()
    // Where the pad was gripped: with its left edge at 300 and the pointer at 350, right is 50,
    // and a move to 400 puts the edge at 350.
    const [right, down] = [event.clientX - x, event.clientY - y]
    const dragging = new AbortController()
    const { signal } = dragging
    head.setPointerCapture(event.pointerId)
    head.addEventListener(
      'pointermove',
      ({ clientX, clientY }) =>
        setBox({
          x: clampNumber(clientX - right, DRAG_MARGIN, innerWidth - width - DRAG_MARGIN),
          y: clampNumber(clientY - down, DRAG_MARGIN, innerHeight - height - DRAG_MARGIN),
          width,
          height,
        }),
      { signal },
    )
    head.addEventListener(
      'lostpointercapture',
      () => {
        // Capture is lost when the pointer is lifted or cancelled, so both ways end here. The one
        // signal removes both listeners, and the box is stored once, not with every move.
        dragging.abort()
        keep()
      },
      { signal },
    )
  })

  let resizing: ReturnType<typeof setTimeout> | undefined
  new ResizeObserver(() => {
    clearTimeout(resizing)
    // Each change of size starts the wait anew, so the box is stored 300 milliseconds after the
    // last one. Docked or detached, the pad starts no wait.
    if (isFloating && pad.isConnected) resizing = setTimeout(keep, RESIZE_MILLISECONDS)
  }).observe(pad)

  whileShown(screen, compact, 'change', () => {
    // Crossing the width in either direction docks a floating pad, which also stores that it no
    // longer floats. The sheet is closed if the wide window has no use for it.
    if (isFloating) float(false)
    if (!isSheet()) close()
    draw()
  })
  whileShown<KeyboardEvent>(screen, document, 'keydown', ({ key, target, defaultPrevented }) => {
    // A dialog above, or a number that is being typed, has the key to itself.
    const isOurs = target === document.body || screen.contains(target as Node)
    if (key !== 'Escape' || defaultPrevented || !isOurs) return
    // One press undoes one thing: the open sheet first, otherwise the floating.
    if (isOpen) close()
    else if (isFloating) float(false)
  })

  // Needed even when the pad is to float: in a narrow window float(true) returns at once and draws
  // nothing, and the stored wish stays for a wider one.
  draw()
  if (readBox()?.enabled) float(true)
  return { open }
}
