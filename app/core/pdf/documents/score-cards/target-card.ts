import type { Block } from '../../description'
import { kit } from '../drawing-kit'
import { barcodeText, type CardSet, GREY, LIGHT, type Slot, sessionLabel, TOP_OFFSET, TOTAL_GAP } from './card'
import { drawArcher, drawLogos, drawPlace, drawSignatures, drawTournament } from './card-heading'
import type { CardDistance } from './distances'
import type { Lane } from './lanes'

/** The height of letters in millimetres, of their size in points. */
const LETTER_HEIGHT = 0.352778 * 1.25

const roundDown = (millimetres: number) => Math.floor(millimetres * 10 + 1e-6) / 10

/** How the arrows of a distance are spread over a card's lines: long ends take two, ends of one arrow share one. */
export function printedLines(ends: number, arrows: number) {
  const shared = [3, 5].find((count) => arrows === 1 && ends % count === 0)
  const lineArrows = arrows === 6 && ends <= 7 ? 3 : (shared ?? arrows)
  return { lineArrows, lines: (ends * arrows) / lineArrows }
}

/** The columns of a card, whose arrow boxes are `cell` wide. */
function columnsOf(cell: number, lineArrows: number, arrows: number, hasOneCount: boolean) {
  const total = 1.4 * cell
  const isLong = arrows >= 6
  const isSingle = lineArrows === 1
  return {
    end: roundDown(0.8 * cell),
    arrow: cell + (isSingle ? total : 0),
    sum: isSingle ? 0 : isLong ? total * 0.75 : total,
    /** The total of a long end is also that of its last line. */
    totals: isLong ? [total * 0.5, total * 0.75] : [total],
    grandTotal: isLong ? total * 0.75 : total,
    counts: hasOneCount ? [total] : [total / 2, total / 2],
  }
}

/** A card on which the scorers write the arrows of one archer at one distance. */
export function drawTargetCard(nodes: Block[], slot: Slot, lane: Lane, distance: CardDistance, set: CardSet) {
  const card = kit(nodes, set.layers)
  const { labels, options } = set
  const { archer } = lane
  const { ends, arrows } = distance
  const { lineArrows, lines } = printedLines(ends, arrows)
  const cell = roundDown(slot.w / (lineArrows + 5))
  const { x, y } = slot
  const w = cell * (lineArrows + 5)

  const { left, right, strip } = drawLogos(card, { ...slot, w }, set)
  drawTournament(card, x + left, y, w - left - right, set)
  drawArcher(card, slot, lane, set, {
    from: 0.2 * cell,
    to: w - 1.6 * cell,
    name: { top: 15.5, height: 7, size: 13 },
    clubSize: 8,
  })
  drawPlace(card, x + w - 1.4 * cell, y, 1.4 * cell, lane, 10)

  const h = roundDown(Math.min(10, (slot.h - 41 - strip) / (lines + 3)))
  const size = Math.min(10, 2 * h)
  const small = 0.8 * size
  const [golds, xNine] = set.faceLabels(archer)
  const counted = golds === xNine ? [xNine] : [golds, xNine]
  const columns = columnsOf(cell, lineArrows, arrows, counted.length === 1)
  const totalWidth = columns.totals.reduce((sum, width) => sum + width, 0)
  const grid = y + TOP_OFFSET

  function drawRow(
    left: number,
    top: number,
    cells: [width: number, text: string | number][],
    height: number,
    size: number,
  ) {
    for (const [width, text] of cells) {
      card.cell(left, top, width, height, text, { size, bold: true, align: 'C', fill: GREY, border: '1' })
      left += width
    }
    return left
  }
  function drawBoxes(left: number, top: number, widths: number[]) {
    for (const width of widths) {
      card.box(left, top, width, h)
      left += width
    }
    return left
  }

  // The grid's heading.
  card.cell(x, grid, columns.end, h, archer ? set.distanceName(archer, distance.number) : '', {
    layer: 'data',
    size: small,
    italic: true,
    align: 'C',
    fill: LIGHT,
    fillLayer: 'tpl',
  })
  const numbers = Array.from({ length: lineArrows }, (_, arrow): [number, number] => [columns.arrow, arrow + 1])
  const rest = drawRow(x + columns.end, grid, numbers, h, size)
  const headingSize = h / 2 < 3.5 ? small - 2 : small
  const headings: [number, string][] = [
    ...(columns.sum ? [[columns.sum, labels.scSum] as [number, string]] : []),
    [totalWidth, labels.scTot],
    ...counted.map((text, index): [number, string] => [columns.counts[index]!, text]),
  ]
  const headingsWidth = headings.reduce((sum, [width]) => sum + width, 0)
  card.cell(rest, grid, headingsWidth, h / 2, sessionLabel(set), {
    layer: 'data',
    size: headingSize,
    bold: true,
    align: 'R',
    fill: GREY,
    fillLayer: 'tpl',
    border: '1',
  })
  drawRow(rest, grid + h / 2, headings, h / 2, headingSize)

  // The lines.
  const endHeight = Math.max((h * lines) / ends, size * LETTER_HEIGHT)
  let startsEnd = true
  let end = 0
  for (let line = 1; line <= lines; line++) {
    const top = grid + line * h
    if (startsEnd) drawRow(x, top, [[columns.end, ++end]], endHeight, size)
    const boxes = [...numbers.map(([width]) => width), ...(columns.sum ? [columns.sum] : [])]
    const total = drawBoxes(x + columns.end, top, boxes)
    startsEnd = (lineArrows * line) % arrows === 0
    if (!startsEnd) {
      card.line(total, top, total + totalWidth, top + h)
      card.line(total, top + h, total + totalWidth, top)
    }
    drawBoxes(total, top, [...(startsEnd ? columns.totals : [totalWidth]), ...columns.counts])
  }

  // The total, beside the bar code with which the card is found again.
  const last = grid + h * (lines + 1)
  const barcodeWidth = options.barcode ? (lineArrows + 1.3) * cell : 0
  if (options.barcode && archer?.EnCode) {
    const text = barcodeText(archer, distance.number)
    card.barcode(text, x + 0.5, last - 0.5, barcodeWidth, 0.8 * h)
    card.cell(x, last + 1.25 * h - 3, barcodeWidth + 1, 3, text, { layer: 'data', size: 7, align: 'C' })
  }
  const labelEnd = (lineArrows + 2.2) * cell + (arrows >= 6 ? 0.35 * cell : 0)
  card.cell(x + barcodeWidth, last, labelEnd - barcodeWidth - TOTAL_GAP, h, labels.scTotal, {
    size: 11,
    bold: true,
    align: 'R',
  })
  drawBoxes(x + labelEnd, last, [columns.grandTotal, ...columns.counts])

  drawSignatures(card, x, y + slot.h - strip - 3, w, set, { align: 'C', border: 'T' })
}
