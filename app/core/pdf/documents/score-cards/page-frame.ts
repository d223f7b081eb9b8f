/*
 * Draws what a page carries around its cards: the competition's heading, the sponsors at the foot
 * and the scorekeeper code. Both functions append to the given nodes. The heading is drawn through
 * the kit and its layers, while the code is pushed directly, so the caller alone decides whether
 * it appears.
 */
import { qrMatrix } from '../../../ui/qr'
import type { Block, Orientation } from '../../description'
import { sizeWithin, widthAt } from '../../pictures'
import { kit } from '../drawing-kit'
import { MM } from '../text-width'
import { type CardSet, joined, oneLine, placeAndDates } from './card'
import { PAGE, QR_SIDE, SIDE } from './page-layouts'

const LOGO = { top: 5, height: 15 }
const FOOT = 10
const QR = { side: 20, quiet: 2.5, frame: '#646464' }

/** The competition with its logos above the cards, and its sponsors below them. */
export function drawPageHeader(nodes: Block[], pageOrientation: Orientation, set: CardSet) {
  const { tournament, branding = {}, labels } = set
  const page = PAGE[pageOrientation]
  const heading = kit(nodes, set.layers)
  const { logoLeft, logoRight, logoBottom } = branding
  // The free span between the margins; each logo narrows it, and the text is then fitted into what
  // is left.
  let [left, right] = [SIDE, page.w - SIDE]
  if (logoLeft) {
    const width = widthAt(LOGO.height, logoLeft)
    heading.image('logoLeft', left, LOGO.top, width, LOGO.height)
    left += width + 2
  }
  if (logoRight) {
    right -= widthAt(LOGO.height, logoRight)
    heading.image('logoRight', right, LOGO.top, page.w - SIDE - right, LOGO.height)
  }
  if (tournament) {
    const { ToName, ToComDescr, ToCode } = tournament
    const organizer = joined(' ', ToComDescr, ToCode && `(${ToCode})`)
    heading.cell(left, 5, right - left, 4, oneLine(ToName), { size: 13, bold: true })
    heading.cell(left, 10, right - left, 4, oneLine(organizer), { size: 10 })
    heading.cell(left, 14, right - left, 4, placeAndDates(tournament, labels), { size: 10 })
  }
  if (logoBottom) {
    // The strip starts 20 mm above the page's bottom edge and is at most 10 mm high, so at least
    // 10 mm stay free beneath it.
    const { w, h } = sizeWithin(page.w - 2 * SIDE, FOOT, logoBottom)
    heading.image('logoBottom', (page.w - w) / 2, page.h - 20, w, h)
  }
}

/** The code by which scorekeeper devices open the target, module by module: the engine's own codes come out smaller. */
export function drawScorekeeperQr(nodes: Block[], { x, y }: { x: number; y: number }, text: string) {
  // Each row becomes a string of ones and zeros, one character a module.
  const rows = qrMatrix(text, 'L').map((row) => row.map(Number).join(''))
  const frame = { x: x * MM, y: y * MM, w: QR_SIDE * MM, h: QR_SIDE * MM, lineWidth: 0.2 * MM, lineColor: QR.frame }
  // The quiet margin of 2.5 on both sides and the code of 20 add up to the 25 of the frame. A
  // module's side is 20 mm divided by the number of rows, so longer texts give finer modules, not
  // a larger code.
  const start = { x: (x + QR.quiet) * MM, y: (y + QR.quiet) * MM }
  nodes.push({
    absolutePosition: { x: 0, y: 0 },
    canvas: [
      { type: 'rect', ...frame, color: '#ffffff' },
      { type: 'squares', ...start, side: (QR.side * MM) / rows.length, rows, color: '#000000' },
    ],
  })
}
