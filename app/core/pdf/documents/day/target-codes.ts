/*
 * Draws sheets of QR codes at fixed positions, twelve to a page in a grid of three by four, each
 * with its target below. Sizes are in millimetres on an A4 page.
 */
import { inSlices } from '../../../collections'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { DocumentDescription } from '../../description'
import { drawnDocument } from '../drawn-pages'
import { qrSquares } from '../qr-code'
import { MM } from '../text-width'

const COLUMNS = 3
const ROWS = 4
const SIDE = 10
const TOP = 14
/**
 * What the margins leave, shared out: 190 / 3 = 63.3 wide and 273 / 4 = 68.25 high. A code of 49
 * fits with its caption, which ends 62 below the top of the cell.
 */
const CELL = { w: (210 - 2 * SIDE) / COLUMNS, h: (297 - TOP - SIDE) / ROWS }
const CODE = 49

/** Codes for scoring devices, which go to the target that they scan; to be cut apart. */
export function buildTargetQrDocument(
  { tournament, items }: PrintedData['device-target-qr'],
  t: Translate,
): DocumentDescription {
  const title = printTitles(t)['device-target-qr']
  // Without items there would be no page at all, so one is drawn with just a message.
  if (!items.length) {
    const empty = t('prints.targetQr.empty', 'No target in this range.')
    return drawnDocument(title, [(form) => form.cell(SIDE, 20, 190, 8, empty, { size: 10 })])
  }
  // The group is named only when there is one.
  const captionOf = ({ group: g, target: n }: (typeof items)[number]) =>
    g
      ? t('prints.targetQr.groupTarget', { g, n }, 'Group {g} - Target {n}')
      : t('prints.targetQr.target', { n }, 'Target {n}')
  const pages = inSlices(items, COLUMNS * ROWS).map(
    (onPage): Parameters<typeof drawnDocument>[1][number] =>
      (form, nodes) => {
        form.cell(SIDE, 5, 190, 4, tournament.ToName, { size: 7, align: 'R' })
        for (const [place, item] of onPage.entries()) {
          // Fills row by row: place 4 is column 1 of row 1, so x = 10 + 63.3 and y = 14 + 68.25.
          const x = SIDE + (place % COLUMNS) * CELL.w
          const y = TOP + Math.floor(place / COLUMNS) * CELL.h
          form.box(x, y, CELL.w, CELL.h)
          // Centred across the cell and 5 below its top. MM converts here because the node is
          // pushed directly and does not pass through the form, which takes millimetres.
          const corner = { x: (x + (CELL.w - CODE) / 2) * MM, y: (y + 5) * MM, side: CODE * MM }
          nodes.push({ absolutePosition: { x: 0, y: 0 }, canvas: [qrSquares(item.payload, corner, t)] })
          form.cell(x + 2, y + CODE + 6, CELL.w - 4, 7, captionOf(item), { size: 12, bold: true, align: 'C' })
        }
      },
  )
  return drawnDocument(title, pages)
}
