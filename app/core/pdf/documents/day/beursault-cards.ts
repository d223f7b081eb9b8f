/*
 * Draws score cards on portrait pages, either blank for writing by hand or filled in with results.
 * For each card a page function writes the tournament's name, then the left column through
 * drawArcher and the grid through drawArrows. `filled` steers both: without it the results stay
 * empty and instructions for the archer appear. Positions on the left follow from a running `y`,
 * while the grid's row height follows from the number of arrows.
 */
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { DocumentDescription } from '../../description'
import type { Kit } from '../drawing-kit'
import { drawnDocument } from '../drawn-pages'

// One archer a page, in millimetres: who shoots on the left, a line for each arrow on the right.

const SIDE = 9
const TOP = 11
const LEFT = 78
/**
 * The grid starts at 93 mm, 6 mm right of the left column, and is 108 mm wide, so it ends 9 mm
 * before the paper's edge like everything else.
 */
const RIGHT = { x: SIDE + LEFT + 6, w: 210 - 2 * SIDE - LEFT - 6 }
const GRID_HEIGHT = 297 - TOP - 8
const ARROW_WIDTH = 11

/**
 * Counts from 0: upTo(3) gives 0, 1, 2.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

type Data = PrintedData['beursault-scorecards']
type Card = Data['cards'][number]

/** A label with its value, or room for it. */
function drawValue(form: Kit, y: number, label: string, value: string | number) {
  // Label and value share the box, 1 mm in from either side, and meet 41 mm from its left edge.
  form.box(SIDE, y, LEFT, 8)
  form.cell(SIDE + 1, y, 40, 8, label, { size: 9, bold: true })
  form.cell(SIDE + 41, y, LEFT - 42, 8, value, { size: 10, bold: true, align: 'R' })
}

function drawArcher(form: Kit, card: Card, filled: boolean, t: Translate) {
  form.cell(SIDE, TOP, LEFT, 8, card.name, { size: 14, bold: true })
  form.cell(SIDE, TOP + 8, LEFT, 6, card.club, { size: 11 })
  const facts = [
    [t('prints.beursault.licence', 'Licence'), card.code],
    [t('prints.beursault.bow', 'Bow'), card.divisionLabel],
    [t('prints.beursault.category', 'Category'), card.classLabel],
    [t('prints.beursault.event', 'Event'), card.event],
    [t('prints.col.target', 'Target'), card.target],
  ] as const
  for (const [index, [label, value]] of facts.entries()) {
    form.cell(SIDE, TOP + 18 + index * 5.5, 24, 5.5, label, { size: 9 })
    form.cell(SIDE + 24, TOP + 18 + index * 5.5, LEFT - 24, 5.5, value || '—', { size: 9, bold: true })
  }

  // What follows stands below the rows actually drawn, so a row or a text that is left out moves
  // the signatures and results up.
  let y = TOP + 50
  // Without a place its label is empty too, and the loop skips the row. The other two rows stay
  // even when they have no value.
  const values = [
    [card.place && t('prints.beursault.place', 'Jeu d’arc'), card.place],
    [t('prints.beursault.start', 'Start'), card.sessionName],
    [t('prints.beursault.time', 'Shooting time'), card.start],
  ] as const
  for (const [label, value] of values) {
    if (!label) continue
    drawValue(form, y, label, value)
    y += 10
  }
  // Filled cards go without the instructions. The 28 mm added to `y` are 2 above the box, 22 for
  // it and 4 below.
  if (!filled) {
    const instructions = t(
      'prints.beursault.instructions',
      '1) This score card must be filled in with a ballpoint pen and signed by the archer and the scorer.\n2) Any correction must be countersigned by the judge.',
    )
    // The translated text must keep its line break, since each line becomes an entry of its own.
    const lines = instructions.split('\n').map((text) => ({ text, align: 'L' as const }))
    form.lines(SIDE, y + 2, LEFT, 22, lines, { size: 8, border: '1' })
    y += 28
  }
  form.box(SIDE, y, LEFT, 28)
  form.cell(SIDE, y, LEFT, 6, t('prints.beursault.signatures', 'Signatures'), { size: 9, bold: true, align: 'C' })
  form.line(SIDE + LEFT / 2, y + 6, SIDE + LEFT / 2, y + 28)
  form.line(SIDE, y + 6, SIDE + LEFT, y + 6)
  form.cell(SIDE + 1, y + 6, LEFT / 2 - 2, 5, t('prints.beursault.archer', 'Archer'), { size: 8 })
  form.cell(SIDE + LEFT / 2 + 1, y + 6, LEFT / 2 - 2, 5, t('prints.beursault.scorer', 'Scorer'), { size: 8 })

  // A card without zones has no results to show, even when filled cards are wanted; its boxes are
  // drawn empty.
  const isShown = filled && card.zones
  const results = [
    [t('prints.beursault.honours', 'Honours'), card.honours],
    [t('prints.beursault.chapelets', 'Chapelets'), card.chapelets],
    [t('prints.beursault.points', 'Points'), card.points1],
  ] as const
  for (const [index, [label, value]] of results.entries()) {
    // The signatures end at y + 28, so the results start 6 mm below them and follow every 10 mm.
    drawValue(form, y + 34 + index * 10, label, isShown ? (value ?? '') : '')
  }
}

/** A line for each arrow, with a box for each zone, and the sums below them. */
function drawArrows(form: Kit, { zones }: Card, { top, arrows, filled }: Data, t: Translate) {
  const { x, w } = RIGHT
  // There is a column for each zone from 0 to `top`: with a top of 4, five columns share 97 mm at
  // 19.4 mm each.
  const zoneWidth = (w - ARROW_WIDTH) / (top + 1)
  // The four rows besides the arrows are the heading and three for the sums. Forty arrows give
  // rows of 278 / 44, about 6.3 mm; with thirty the limit of 6.4 mm holds, and the grid ends
  // higher on the page.
  const height = Math.min(6.4, GRID_HEIGHT / (arrows + 4))
  const counts = (filled && zones) || undefined
  // Column -1 is the narrow one for the arrows' numbers; the zones' columns start at 0, so a
  // zone's number is also its column.
  const write = (row: number, column: number, text: string | number, bold = false) => {
    const left = column < 0 ? x : x + ARROW_WIDTH + column * zoneWidth
    const width = column < 0 ? ARROW_WIDTH : zoneWidth
    form.cell(left, TOP + row * height, width, height, text, { size: 8, bold, align: 'C' })
  }
  form.grid(x, TOP, [ARROW_WIDTH, ...upTo(top + 1).map(() => zoneWidth)], arrows + 4, height)
  write(0, -1, t('prints.beursault.arrow', 'Arr.'), true)
  for (const zone of upTo(top + 1)) write(0, zone, zone, true)
  // Row 0 holds the headings, so the arrow with index 0 stands in row 1 as number 1.
  for (const arrow of upTo(arrows)) write(arrow + 1, -1, arrow + 1)
  write(arrows + 1, -1, t('prints.beursault.hon', 'HON'), true)
  write(arrows + 3, -1, t('prints.beursault.pts', 'Pts'), true)
  // Zone 0 adds no points and is left out of the sums.
  for (const zone of upTo(top).map((index) => index + 1)) {
    const count = counts?.[zone as keyof typeof counts] as number | undefined
    write(arrows + 1, zone, count ?? '')
    write(arrows + 2, zone, `× ${zone}`)
    // Twelve hits in zone 3 give 36. A count of 0 prints as 0, while a missing one leaves room to
    // write.
    write(arrows + 3, zone, count === undefined ? '' : count * zone)
  }
}

/** The cards of a Beursault or a Bouquet, one archer a page. */
export function buildBeursaultScorecardsDocument(data: Data, t: Translate): DocumentDescription {
  const title = printTitles(t)['beursault-scorecards']
  // An empty session still gives one page, with a notice on it.
  if (!data.cards.length) {
    const empty = t('prints.beursault.empty', 'No archer on a target in this session.')
    return drawnDocument(title, [(form) => form.cell(SIDE, 20, 190, 8, empty, { size: 10 })])
  }
  const pages = data.cards.map((card) => (form: Kit) => {
    form.cell(SIDE, 4, 210 - 2 * SIDE, 4, data.tournament.ToName, { size: 7, align: 'R' })
    drawArcher(form, card, data.filled, t)
    drawArrows(form, card, data, t)
  })
  return drawnDocument(title, pages)
}
