/*
 * Draws one course card as two grids side by side, with the heading above and the total boxes and
 * signature lines below. linesOf settles how many lines a grid has, and lineTargets numbers them
 * through both grids. Row height, letter size and column widths are all derived from that count
 * and the slot, so a change to the lines moves everything beneath them. Nodes are appended to the
 * list passed in.
 */
import { sum } from '../../../collections'
import type { Block } from '../../description'
import { kit } from '../drawing-kit'
import { barcodeText, type CardSet, GREY, LIGHT, type Slot, TOP_OFFSET, TOTAL_GAP } from './card'
import { drawArcher, drawLogos, drawPlace, drawSignatures, drawTournament, stripHeight } from './card-heading'
import type { CardDistance } from './distances'
import type { Lane } from './lanes'

/** The height of a line of letters in millimetres, of their size in points. */
const LINE_HEIGHT = 1.3 * 0.352778
const GAP = 5
const BARCODE = { w: 55, h: 7, room: 60 }

/** A course is shot in lines of three arrows at most. */
function linesOf({ ends, arrows, scoringEnds }: CardDistance) {
  // Six arrows are split into two lines of three, so the line count doubles: 12 targets of six
  // give 6 a grid, hence 12 lines. With 24 targets of three it is also 12. An odd number of
  // targets is rounded up.
  const isLong = arrows === 6
  const perGrid = (scoringEnds || ends) / 2
  return { arrows: isLong ? 3 : arrows, lines: Math.ceil(isLong ? 2 * perGrid : perGrid) }
}

/** The targets of all lines of a card: the archer begins at his own one and comes round. */
export function lineTargets(own: number, distance: CardDistance): number[] {
  // An archer without a target has 0 and starts at 1. From target 23 of 24 with no offset the
  // lines read 23, 24, 1, 2 and so on.
  const first = Math.max(1, own) + distance.scoringOffset
  const { lines } = linesOf(distance)
  return Array.from({ length: 2 * lines }, (_, line) => ((first + line - 1) % distance.ends) + 1)
}

/** A card for a course of targets, whose lines begin at the archer's own one. */
export function drawFieldCard(nodes: Block[], slot: Slot, lane: Lane, distance: CardDistance, set: CardSet) {
  const card = kit(nodes, set.layers)
  const { labels, options } = set
  const { archer } = lane
  const { x, y, w } = slot
  const { arrows, lines } = linesOf(distance)
  const gridWidth = (w - GAP) / 2
  const cell = gridWidth / (arrows + 5)

  const { left, right } = drawLogos(card, slot, set)
  // Depends on the option alone, so the heading keeps the same width on cards whose archer has no
  // code.
  const barcodeRoom = options.barcode ? BARCODE.room : 0
  if (options.barcode && archer?.EnCode) {
    const text = barcodeText(archer, distance.number)
    const start = x + w - right - BARCODE.room
    card.barcode(text, start, y + 1, BARCODE.w, BARCODE.h)
    card.cell(start, y + 9, BARCODE.w, 3, text, { layer: 'data', size: 7, align: 'C' })
  }
  drawTournament(card, x + left, y, w - left - right - barcodeRoom, set)

  // The three extra rows are the column headings, the totals and a space before the signatures. A
  // slot of 133.5 without sponsors and with 12 lines gives 92.5 / 15, about 6.2 mm a row.
  const h = (slot.h - 41 - stripHeight(set)) / (lines + 3)
  const size = Math.min(10, h / LINE_HEIGHT)
  drawArcher(card, slot, lane, set, {
    from: 0,
    to: w - 1.9 * cell - 1,
    name: { top: 17.5, height: 5, size },
    clubSize: size,
  })
  drawPlace(card, x + w - 1.4 * cell, y, 1.4 * cell, lane, size)

  const [golds, xNine] = set.faceLabels(archer)
  const counted = golds === xNine ? [golds] : [golds, xNine]
  const hasSum = arrows > 1
  // The 2.3 is the target column of 0.8 plus the total of 1.5. Three arrows with a sum and two
  // counted columns make 8.8 units, which fill the grid exactly.
  const unit = gridWidth / (arrows + 2.3 + (hasSum ? 1.5 : 0) + counted.length)
  const total = 1.5 * unit
  const grid = y + TOP_OFFSET
  // Both the ruled grid and the headings read this list, so their edges cannot drift apart. A
  // single arrow needs no sum column.
  const columns: [width: number, heading: string | number][] = [
    ...Array.from({ length: arrows }, (_, arrow): [number, number] => [unit, arrow + 1]),
    ...(hasSum ? [[total, labels.scSum] as [number, string]] : []),
    [total, labels.scTot],
    ...counted.map((text): [number, string] => [unit, text]),
  ]
  const heading = { size, bold: true, align: 'C', fill: GREY, border: '1' } as const
  const targets = lineTargets(lane.target, distance)

  for (const part of [0, 1]) {
    const start = x + part * (gridWidth + GAP)
    const name = archer && !part ? set.distanceName(archer, distance.number) : ''
    const corner = part ? {} : ({ fill: LIGHT, fillLayer: 'tpl' } as const)
    card.cell(start, grid, 0.8 * unit, h, name, { layer: 'data', size, italic: true, align: 'C', ...corner })
    let edge = start + 0.8 * unit
    card.grid(
      edge,
      grid + h,
      columns.map(([width]) => width),
      lines,
      h,
    )
    for (const [width, text] of columns) {
      card.cell(edge, grid, width, h, text, heading)
      edge += width
    }
    for (const [line, target] of targets.slice(part * lines, (part + 1) * lines).entries()) {
      const top = grid + (line + 1) * h
      card.cell(start, top, 0.8 * unit, h, target, { ...heading, layer: 'data', fillLayer: 'tpl' })
    }
  }

  const last = grid + h * (lines + 1) + 1
  const boxes = [total, ...counted.map(() => unit)]
  // The boxes end at the card's right edge and reuse the widths of the last columns, so they stand
  // right below the second grid's total and counts.
  let edge = x + w - sum(boxes)
  card.cell(edge - 2 * total, last, 2 * total - TOTAL_GAP, h, labels.scTotal, { size, bold: true, align: 'R' })
  for (const width of boxes) {
    card.thickBox(edge, last, width, h)
    edge += width
  }

  drawSignatures(card, x, grid + h * (lines + 3) + 1, w, set, { align: 'L', border: 'B' })
}
