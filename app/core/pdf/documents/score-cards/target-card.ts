import { sum } from '../../../collections'
import type { Block } from '../../description'
import { type Kit, kit } from '../drawing-kit'
import { barcodeText, type CardSet, GREY, LIGHT, type Slot, sessionLabel, TOP_OFFSET, TOTAL_GAP } from './card'
import { drawArcher, drawLogos, drawPlace, drawSignatures, drawTournament, stripHeight } from './card-heading'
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

/** The sizes of a card's grid, in millimetres, and of its letters. */
function gridOf(slot: Slot, { ends, arrows }: CardDistance, strip: number, hasOneCount: boolean) {
  const { lineArrows, lines } = printedLines(ends, arrows)
  const cell = roundDown(slot.w / (lineArrows + 5))
  const h = roundDown(Math.min(10, (slot.h - 41 - strip) / (lines + 3)))
  const total = 1.4 * cell
  const isLong = arrows >= 6
  const isSingle = lineArrows === 1
  return {
    lineArrows,
    lines,
    cell,
    h,
    w: cell * (lineArrows + 5),
    top: slot.y + TOP_OFFSET,
    /** The height of one end, or of its number where ends share a line. */
    endHeight: Math.max((h * lines) / ends, Math.min(10, 2 * h) * LETTER_HEIGHT),
    size: Math.min(10, 2 * h),
    end: roundDown(0.8 * cell),
    arrow: cell + (isSingle ? total : 0),
    sum: isSingle ? [] : [isLong ? total * 0.75 : total],
    /** A long end has a second total beside that of its last line. */
    lineTotal: isLong ? total * 0.5 : 0,
    total: isLong ? total * 0.75 : total,
    counts: hasOneCount ? [total] : [total / 2, total / 2],
  }
}
type Grid = ReturnType<typeof gridOf>

const HEADING = { bold: true, fill: GREY, border: '1' } as const

/** What stands above the columns. */
function drawHeadings(card: Kit, x: number, grid: Grid, counted: readonly string[], set: CardSet) {
  const { top, h, end, arrow, lineArrows, size } = grid
  const centred = { ...HEADING, align: 'C' } as const
  for (let number = 1; number <= lineArrows; number++) {
    card.cell(x + end + (number - 1) * arrow, top, arrow, h, number, { ...centred, size })
  }
  const { labels } = set
  const headings = [
    ...grid.sum.map((width) => ({ width, text: labels.scSum })),
    { width: grid.lineTotal + grid.total, text: labels.scTot },
    ...counted.map((text, index) => ({ width: grid.counts[index]!, text })),
  ]
  const smaller = 0.8 * size - (h < 7 ? 2 : 0)
  const session = { ...HEADING, align: 'R', layer: 'data', fillLayer: 'tpl', size: smaller } as const
  let left = x + end + lineArrows * arrow
  card.cell(left, top, sum(headings.map(({ width }) => width)), h / 2, sessionLabel(set), session)
  for (const { width, text } of headings) {
    card.cell(left, top + h / 2, width, h / 2, text, { ...centred, size: smaller })
    left += width
  }
}

/** The boxes for the arrows of each end, and for its total once it is complete. */
function drawLines(card: Kit, x: number, grid: Grid, arrows: number) {
  const { h, end, lineArrows, lines, size } = grid
  const shot = [...Array.from({ length: lineArrows }, () => grid.arrow), ...grid.sum]
  const totalWidth = grid.lineTotal + grid.total
  card.grid(x + end, grid.top + h, [...shot, totalWidth, ...grid.counts], lines, h)

  const total = x + end + sum(shot)
  let number = 0
  let startsEnd = true
  for (let line = 1; line <= lines; line++) {
    const top = grid.top + line * h
    if (startsEnd) card.cell(x, top, end, grid.endHeight, ++number, { ...HEADING, align: 'C', size })
    startsEnd = (lineArrows * line) % arrows === 0
    if (!startsEnd) {
      card.line(total, top, total + totalWidth, top + h)
      card.line(total, top + h, total + totalWidth, top)
    } else if (grid.lineTotal) {
      card.line(total + grid.lineTotal, top, total + grid.lineTotal, top + h)
    }
  }
}

/** The card's total, beside the bar code by which the card is found again. */
function drawTotal(card: Kit, x: number, grid: Grid, { archer }: Lane, { number, arrows }: CardDistance, set: CardSet) {
  const { cell, h, lineArrows } = grid
  const top = grid.top + h * (grid.lines + 1)
  const barcodeWidth = set.options.barcode ? (lineArrows + 1.3) * cell : 0
  if (barcodeWidth && archer?.EnCode) {
    const text = barcodeText(archer, number)
    card.barcode(text, x + 0.5, top - 0.5, barcodeWidth, 0.8 * h)
    card.cell(x, top + 1.25 * h - 3, barcodeWidth + 1, 3, text, { layer: 'data', size: 7, align: 'C' })
  }
  const left = (lineArrows + 2.2) * cell + (arrows >= 6 ? 0.35 * cell : 0)
  const label = { size: 11, bold: true, align: 'R' } as const
  card.cell(x + barcodeWidth, top, left - barcodeWidth - TOTAL_GAP, h, set.labels.scTotal, label)
  card.grid(x + left, top, [grid.total, ...grid.counts], 1, h)
}

/** A card on which the scorers write the arrows of one archer at one distance. */
export function drawTargetCard(nodes: Block[], slot: Slot, lane: Lane, distance: CardDistance, set: CardSet) {
  const card = kit(nodes, set.layers)
  const { archer } = lane
  const { x, y } = slot
  const [golds, xNine] = set.faceLabels(archer)
  const counted = golds === xNine ? [xNine] : [golds, xNine]
  const strip = stripHeight(set)
  const grid = gridOf(slot, distance, strip, counted.length === 1)
  const { w } = grid

  const { left, right } = drawLogos(card, { ...slot, w }, set)
  drawTournament(card, x + left, y, w - left - right, set)
  drawArcher(card, slot, lane, set, {
    from: 0.2 * grid.cell,
    to: w - 1.6 * grid.cell,
    name: { top: 15.5, height: 7, size: 13 },
    clubSize: 8,
  })
  drawPlace(card, x + w - 1.4 * grid.cell, y, 1.4 * grid.cell, lane, 10)

  const distanceName = archer ? set.distanceName(archer, distance.number) : ''
  const corner = {
    layer: 'data',
    size: 0.8 * grid.size,
    italic: true,
    align: 'C',
    fill: LIGHT,
    fillLayer: 'tpl',
  } as const
  card.cell(x, grid.top, grid.end, grid.h, distanceName, corner)
  drawHeadings(card, x, grid, counted, set)
  drawLines(card, x, grid, distance.arrows)
  drawTotal(card, x, grid, lane, distance, set)
  drawSignatures(card, x, y + slot.h - strip - 3, w, set, { align: 'C', border: 'T' })
}
