/*
 * Draws score cards for matches, two to an A4 page, one above the other. The builder hands out the
 * cards to pages, a card draws its heading and then both opponents in equal halves, and each half
 * lays out its own grid, shoot-off row, total and signature lines. Vertical positions count from
 * the top of the card, so the same code serves the upper and the lower place. Whether results are
 * shown depends on one flag passed all the way down; the grid is the same either way.
 */
import { sum } from '../../../collections'
import type { MatchSide } from '../../../engine/day/bracket-matches'
import type { MatchCard } from '../../../engine/day/match-cards'
import { numberInRound } from '../../../engine/finals/bracket'
import type { Key } from '../../../engine/finals/keypad'
import { phaseName } from '../../../engine/finals/round-names'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { DocumentDescription } from '../../description'
import type { Kit } from '../drawing-kit'
import { drawnDocument } from '../drawn-pages'

// Two matches a page, cut apart between them. All measures are millimetres.

const SIDE = 9
const GAP = 6
const PAGE = { w: 210, half: 148.5 }
/**
 * (210 - 18 - 6) / 2 gives each side 93 mm.
 */
const CARD = (PAGE.w - 2 * SIDE - GAP) / 2
const [END_WIDTH, TOTAL_WIDTH] = [9, 13]
/**
 * Both limits are measured from the top of the card; the grid, its head and the shoot-off row have
 * to fit between them.
 */
const GRID_TOP = 33.5
const GRID_BOTTOM = 117
const HIGHEST_ROW = 11.5

/**
 * Counts from 0: `upTo(3)` is 0, 1, 2.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

/** The keys of the arrows as they were shot; nothing where one is missing. */
export function arrowValues(letters: string, keypad: readonly Key[]): (Key | undefined)[] {
  // Gaps keep their position, so later arrows stay in their own boxes. A letter that the keypad
  // does not know is shown as itself and counts 0.
  return [...letters.toUpperCase()].map((letter) =>
    letter === ' ' ? undefined : (keypad.find((key) => key.letter === letter) ?? { letter, label: letter, value: 0 }),
  )
}

const cardLabels = (t: Translate, setMode: boolean) => ({
  end: t('prints.card.end', 'End'),
  endTotal: t('prints.card.endTotal', 'Total'),
  points: setMode ? t('prints.card.setPoints', 'Set pts') : t('prints.card.running', 'Running'),
  so: t('prints.card.so', 'S.O.'),
  total: t('pdf.scorecards.label', { label: t('prints.card.total', 'Total') }, '{label}:'),
  winner: t('prints.card.winner', 'Winner').replace(/\s*☐\s*/, ''),
  archer: t('prints.card.archerSign', 'Archer'),
  scorer: t('prints.card.scorerSign', 'Scorer'),
})

/** What one side shot, or the boxes to write it in. */
function drawSide(
  form: Kit,
  side: MatchSide,
  x: number,
  top: number,
  { keypad, format }: MatchCard,
  filled: boolean,
  t: Translate,
) {
  const { ends, arrows, so, setMode } = format
  const labels = cardLabels(t, setMode)
  // A side without a seed gives `false`, which the filter below removes.
  const seed = side.seed > 0 && t('prints.card.seed', { n: side.seed }, 'qualified {n}')
  form.cell(x, top + 20, CARD, 5.5, side.name || t('prints.finals.tbd', 'to be decided'), { size: 11, bold: true })
  form.cell(x, top + 25.5, CARD, 7, [side.club, seed].filter(Boolean).join(' · '), { size: 8 })

  // Three arrows share 93 - 9 - 26 = 58 mm, so each gets 19.3 mm; the grid is as wide as the side
  // for any number of arrows.
  const arrowWidth = (CARD - END_WIDTH - 2 * TOTAL_WIDTH) / arrows
  const widths = [END_WIDTH, ...upTo(arrows).map(() => arrowWidth), TOTAL_WIDTH, TOTAL_WIDTH]
  // The left edge of a column is the sum of the widths before it: with three arrows the end total
  // starts 9 + 58 = 67 mm in.
  const lefts = widths.map((_, index) => x + sum(widths.slice(0, index)))
  const head = 5
  // The extra row is the shoot-off. Five ends would allow 78.5 / 6 = 13.1 mm and are held to 11.5;
  // seven ends get 78.5 / 8 = 9.8 mm.
  const height = Math.min(HIGHEST_ROW, (GRID_BOTTOM - GRID_TOP - head) / (ends + 1))
  const y = top + GRID_TOP
  const heads = [labels.end, ...upTo(arrows).map((index) => index + 1), labels.endTotal, labels.points]
  for (const [index, text] of heads.entries()) {
    form.cell(lefts[index]!, y, widths[index]!, head, text, { size: 7, bold: true, align: 'C' })
  }
  form.grid(x, y, widths, 1, head)
  form.grid(x, y + head, widths, ends, height)

  // A blank card gets no arrows, so the loop below prints just the number of each end.
  const shot = filled ? arrowValues(side.arrows, keypad) : []
  const setPoints = side.setPoints.split('|')
  let running = 0
  for (const end of upTo(ends)) {
    const row = y + head + end * height
    const box = (column: number, text: string | number) =>
      form.cell(lefts[column]!, row, widths[column]!, height, text, { size: 11, align: 'C' })
    form.cell(x, row, END_WIDTH, height, end + 1, { size: 9, bold: true, align: 'C' })
    // With three arrows per end, the second end takes the arrows 3 to 5, counted from 0.
    const keys = shot.slice(end * arrows, (end + 1) * arrows)
    // An end without any arrow stays blank instead of showing a total of 0. In one shot in part,
    // the missing arrow leaves its box empty and adds nothing.
    if (!keys.some(Boolean)) continue
    for (const [index, key] of keys.entries()) box(index + 1, key?.label ?? '')
    const total = sum(keys.map((key) => key?.value ?? 0))
    // Added up in the set system too, but printed there only as set points.
    running += total
    box(arrows + 1, total)
    box(arrows + 2, setMode ? (setPoints[end] ?? '') : running)
  }

  const row = y + head + ends * height
  form.cell(x, row, END_WIDTH, height, labels.so, { size: 8, bold: true, align: 'C' })
  // The two total columns merge into one wide box here, 26 mm, which holds the sign for the
  // closest arrow.
  form.grid(x, row, [...widths.slice(0, arrows + 1), 2 * TOTAL_WIDTH], 1, height)
  const shootOff = filled ? arrowValues(side.tiebreak, keypad) : []
  // The row keeps the columns of the grid above. With three arrows per end and one in the
  // shoot-off, the first box is open and the other two are struck through.
  for (const index of upTo(arrows)) {
    const left = lefts[index + 1]!
    if (index < so) form.cell(left, row, arrowWidth, height, shootOff[index]?.label ?? '', { size: 11, align: 'C' })
    // Boxes that nobody may use.
    else form.line(left, row + height, left + arrowWidth, row)
  }
  if (filled && side.closest) form.cell(lefts[arrows + 1]!, row, 2 * TOTAL_WIDTH, height, '+', { size: 11, align: 'C' })

  const foot = top + GRID_BOTTOM + 2
  // The set system totals set points, the other format the points of the arrows. A side without a
  // name keeps the line for writing, even on a filled card.
  const total = filled && side.name ? (setMode ? side.score : side.total) : '______'
  form.cell(x, foot, 45, 6, `${labels.total} ${total}`, { size: 11, bold: true })
  form.cell(x + 45, foot, CARD - 51, 6, labels.winner, { size: 9, align: 'R' })
  form.thickBox(x + CARD - 4.5, foot + 0.8, 4.5, 4.5)
  if (filled && side.win) {
    // Two diagonals across the 4.5 mm box make the cross of the winner.
    form.line(x + CARD - 4.5, foot + 0.8, x + CARD, foot + 5.3, 0.5)
    form.line(x + CARD - 4.5, foot + 5.3, x + CARD, foot + 0.8, 0.5)
  }
  for (const [index, text] of [labels.archer, labels.scorer].entries()) {
    const left = x + index * (CARD / 2 + 1)
    form.cell(left, foot + 8, CARD / 2 - 1, 4, text, { size: 7 })
    form.line(left, foot + 19, left + CARD / 2 - 1, foot + 19)
  }
}

function drawCard(form: Kit, card: MatchCard, top: number, filled: boolean, t: Translate) {
  const { eventName, match, format } = card
  const { ends, arrows, setMode } = format
  const facts = [
    t('prints.card.match', { n: numberInRound(match.matchNo) }, 'Match {n}'),
    match.target && t('prints.card.target', { n: match.target }, 'Target {n}'),
    [match.date, match.time].filter(Boolean).join(' '),
    setMode ? t('prints.card.sets', 'Set system') : t('prints.card.cumulative', 'Cumulative score'),
    t('prints.card.format', { ends, arrows }, '{ends} ends × {arrows} arrows'),
  ]
  const width = PAGE.w - 2 * SIDE
  form.cell(SIDE, top + 7, width, 6.5, `${eventName} · ${phaseName(match, t)}`, { size: 13, bold: true })
  form.cell(SIDE, top + 13.5, width, 4.5, facts.filter(Boolean).join(' · '), { size: 9 })
  drawSide(form, match.a, SIDE, top, card, filled, t)
  drawSide(form, match.b, SIDE + CARD + GAP, top, card, filled, t)
}

/** Score cards of matches, both opponents side by side: blank, or as far as they are scored. */
export function buildMatchScorecardsDocument(
  { tournament, cards, filled }: PrintedData['match-cards'],
  t: Translate,
): DocumentDescription {
  const title = printTitles(t)['match-cards']
  // Without cards there would be no page at all, so a single one carries the explanation.
  if (!cards.length) {
    const empty = t('prints.finals.noMatches', 'No match to shoot: draw the brackets first, or choose another round.')
    return drawnDocument(title, [(form) => form.cell(SIDE, 20, PAGE.w - 2 * SIDE, 8, empty, { size: 10 })])
  }
  // Five cards need three pages. Each entry is a function that draws its page on the form it is
  // given.
  const pages = upTo(Math.ceil(cards.length / 2)).map((page) => (form: Kit) => {
    form.cell(SIDE, 3, PAGE.w - 2 * SIDE, 3.5, tournament.ToName, { size: 7, align: 'R' })
    for (const [place, card] of cards.slice(2 * page, 2 * page + 2).entries()) {
      // The cutting line comes with the second card, so a page with a single card has none.
      if (place) form.line(0, PAGE.half, PAGE.w, PAGE.half)
      drawCard(form, card, place * PAGE.half, filled, t)
    }
  })
  return drawnDocument(title, pages)
}
