import type { Orientation } from '../../description'
import type { Slot } from './card'
import type { CardOptions } from './card-options'

/** Where the cards stand on a page, and its scorekeeper code between them; in millimetres. */
export interface PageLayout {
  pageOrientation: Orientation
  slots: Slot[]
  qr?: { x: number; y: number }
}

export const PAGE = { portrait: { w: 210, h: 297 }, landscape: { w: 297, h: 210 } }
export const SIDE = 10
export const QR_SIDE = 25

/** Cards side by side, on a page laid crosswise. */
function inRow(count: number, gap: number, side: number, y: number, h: number): Slot[] {
  const w = (PAGE.landscape.w - 2 * side - (count - 1) * gap) / count
  return Array.from({ length: count }, (_, index) => ({ x: side + index * (w + gap), y, w, h }))
}

/** As many cards on a page as can be written on, for so many archers a target. */
export function targetLayout(
  lanes: number,
  { isHorizontal, pageHeader, qrCode }: Pick<CardOptions, 'pageHeader' | 'qrCode'> & { isHorizontal: boolean },
): PageLayout {
  if (lanes > 6 || (lanes === 4 && !isHorizontal)) {
    const [w, h] = [90, 133.5 - (qrCode ? 8 : 0)]
    const below = 153.5 - (pageHeader ? 15 : 0) + (qrCode ? 8 : 0)
    const slots = [SIDE, below].flatMap((y) => [SIDE, 2 * SIDE + w].map((x) => ({ x, y, w, h })))
    return { pageOrientation: 'portrait', slots, ...(qrCode && { qr: { x: 92.5, y: 135.5 } }) }
  }
  const qrHeight = qrCode ? QR_SIDE : 0
  const h = 190 - (pageHeader ? 10 : 0) - qrHeight
  const slots =
    lanes === 4
      ? inRow(4, 5, SIDE, 13, 166 - qrHeight)
      : lanes < 3
        ? inRow(2, 30, 30, SIDE, h).slice(0, lanes)
        : inRow(3, SIDE, SIDE, SIDE, h)
  return { pageOrientation: 'landscape', slots, ...(qrCode && { qr: { x: 138.5, y: pageHeader ? 165 : 175 } }) }
}

/** Two cards for a course, one above the other. */
export function fieldLayout({ qrCode }: Pick<CardOptions, 'qrCode'>): PageLayout {
  const qrHeight = qrCode ? 12 : 0
  const slots = [SIDE, 153.5 + qrHeight].map((y) => ({ x: SIDE, y, w: 190, h: 133.5 - qrHeight }))
  return { pageOrientation: 'portrait', slots, ...(qrCode && { qr: { x: 92.5, y: 134.5 } }) }
}
