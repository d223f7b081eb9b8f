/*
 * Turns the matches of each event into pages of a landscape PDF. The rounds of an event are split
 * by size: one with more than sixteen matches becomes a table, while the smaller ones are drawn as
 * a tree of boxes joined by lines. The builder opens a page with a title block and then hands the
 * same content array to the drawing kit, so the title has to be pushed before the drawing starts.
 * Positions in the tree follow from the number of matches in the first drawn round.
 */
import type { BracketMatch, MatchSide } from '../../../engine/day/bracket-matches'
import { bracketRounds } from '../../../engine/day/bracket-matches'
import { phaseName } from '../../../engine/finals/round-names'
import { irmMark } from '../../../engine/ranking/irm'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { Block, DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import { type Kit, kit } from '../drawing-kit'
import { buildColumnTable, buildRegistrationReportBase } from '../report-frame'
import { centred, toRight, valueCell } from './day-report'

// A4 lying on its side, in millimetres.
const PAGE = { w: 297, h: 210, side: 10 }
const TOP = 26
/**
 * 210 - 26 - 14 leaves 170 mm of height, which the first drawn round shares out among its matches.
 */
const USABLE = PAGE.h - TOP - 14
const MOST_DRAWN = 16
/**
 * At sixteen matches a slot is 170 / 16 = 10.6 mm, so a box gets 10.6 - 2.8 - 0.6 = 7.2 mm. At
 * eight matches the slot is 21.25 mm and the upper limit of 9.2 holds the box back.
 */
const BOX = { w: 54, least: 6, most: 9.2 }
/** Above each box stands its time and target. */
const CAPTION = 2.8

type Round = ReturnType<typeof bracketRounds>[number]

/**
 * A bye also has a winner, though nobody shot, so both conditions are needed.
 */
const wasShot = ({ a, b }: BracketMatch) => (a.win || b.win) && !a.bye && !b.bye

const nameIn = (side: MatchSide, t: Translate) => side.name || (side.bye ? t('prints.finals.bye', 'bye') : '')
/**
 * A score of 0 is printed once the match was shot, as the loser's 0 in a 6 to 0, but stays blank
 * while there is no winner. A mark takes the place of the score, and a side without a name shows
 * nothing.
 */
const scoreIn = (match: BracketMatch, side: MatchSide) =>
  side.name && (wasShot(match) || side.score) ? irmMark(side.irm) || side.score : ''

const captionOf = ({ time, target }: BracketMatch, t: Translate) =>
  [time, target && `${t('prints.col.target', 'Target')} ${target}`].filter(Boolean).join(' · ')

/** A match with its corner at a place: both sides, each with its seed and its score. */
export function bracketBox(form: Kit, match: BracketMatch, x: number, y: number, w: number, h: number, t: Translate) {
  const half = h / 2
  form.roundRect(x, y, w, h, 0.7)
  form.line(x, y + half, x + w, y + half)
  for (const [index, side] of [match.a, match.b].entries()) {
    const top = y + index * half
    // The smaller type goes with lower boxes: 7.2 mm for sixteen matches gives 6.5, 9.2 mm gives
    // 7.5.
    const look = { size: h >= 7.8 ? 7.5 : 6.5, bold: side.win }
    if (side.seed) form.cell(x + 0.6, top, 4.6, half, side.seed, { size: 6 })
    form.cell(x + 5, top, w - 13, half, side.shortName || nameIn(side, t), look)
    form.cell(x + w - 8, top, 7.2, half, scoreIn(match, side), { ...look, align: 'R' })
  }
}

/** A bracket that begins with up to sixteen matches, with the medal matches in its last column. */
function drawBracket(form: Kit, rounds: readonly Round[], t: Translate) {
  const main = rounds.filter(({ medals }) => !medals)
  const last = rounds.find(({ medals }) => medals)
  // The width is shared by the drawn rounds: five of them get 277 / 5 = 55.4 mm each. The box
  // stays at least 5 mm narrower than its column, which leaves room for the connecting lines.
  const column = (PAGE.w - 2 * PAGE.side) / rounds.length
  const w = Math.min(BOX.w, column - 5)
  // The fallback of 1 serves a bracket that has nothing but medal matches; the division then still
  // gives a usable slot.
  const slot = USABLE / (main[0]?.matches.length ?? 1)
  const h = Math.min(BOX.most, Math.max(BOX.least, slot - CAPTION - 0.6))
  const leftOf = (round: number) => PAGE.side + round * column
  // The spacing doubles with each round, which puts a match midway between the two that feed it.
  // With a slot of 10 mm the first two centres lie 5 and 15 below the top, and the first of the
  // next round lies at 10. This relies on rounds that halve in size and stand in order.
  const centreOf = (round: number, index: number) => TOP + slot * 2 ** round * (index + 0.5)

  for (const [round, { matches }] of main.entries()) {
    const x = leftOf(round)
    form.cell(x, TOP - 7, w, 4, phaseName(matches[0]!, t), { size: 8, bold: true })
    for (const [index, match] of matches.entries()) {
      const centre = centreOf(round, index)
      bracketBox(form, match, x, centre - h / 2, w, h, t)
      form.cell(x, centre - h / 2 - CAPTION, w, CAPTION, captionOf(match, t), { size: 5.5 })
      // Without a medal column there is nothing to the right of the last round to connect to.
      if (round === main.length - 1 && !last) continue
      const elbow = (x + w + leftOf(round + 1)) / 2
      // Matches pair up as 0 with 1, 2 with 3 and so on: an odd index looks back, an even one
      // ahead. Both halves of a pair therefore reach the same junction.
      const junction = (centre + centreOf(round, index % 2 ? index - 1 : index + 1)) / 2
      form.line(x + w, centre, elbow, centre)
      form.line(elbow, centre, elbow, junction)
      form.line(elbow, junction, leftOf(round + 1), junction)
    }
  }

  const middle = TOP + USABLE / 2
  for (const [index, match] of (last?.matches ?? []).entries()) {
    const x = leftOf(main.length)
    // The first medal match is centred on the middle, where the lines of the two semi-finals meet.
    // A second one stands clear below it, its top 2.2 box heights under the middle.
    const y = index ? middle + 2.2 * h : middle - h / 2
    form.cell(x, y - 4, w, 4, phaseName(match, t), { size: 7, bold: true })
    bracketBox(form, match, x, y, w, h, t)
    // The time and target go below the box here, because the name of the match already takes the
    // space above.
    form.cell(x, y + h, w, CAPTION + 0.6, captionOf(match, t), { size: 5.5 })
  }
}

/** The matches of a round that is too large to be drawn. */
function listRound(event: string, { matches }: Round, t: Translate): Block {
  const [archer, score] = [t('prints.col.archer', 'Archer'), t('prints.col.score', 'Score')]
  // Called once for side a and once for side b, so both halves of a row get the same pair of
  // columns; `read` picks the side.
  const sideCells = (read: (match: BracketMatch) => MatchSide) => [
    {
      header: archer,
      width: '*' as const,
      cell: (match: BracketMatch) => {
        const side = read(match)
        return valueCell([side.seed && `${side.seed}.`, nameIn(side, t)].filter(Boolean).join(' '), { bold: side.win })
      },
    },
    { header: score, width: 34, cell: (match: BracketMatch) => valueCell(scoreIn(match, read(match)), toRight) },
  ]
  const heading: Block = {
    text: `${event} · ${phaseName(matches[0]!, t)}`,
    style: 'sectionTitle',
    margin: [0, 0, 0, 4],
  }
  return {
    ...buildColumnTable(
      [
        { header: t('prints.col.target', 'Target'), width: 40, cell: ({ target }) => valueCell(target, centred) },
        ...sideCells(({ a }) => a),
        ...sideCells(({ b }) => b),
      ],
      matches,
      { compact: true, heading },
    ),
    margin: [0, 0, 0, 10],
  }
}

/** The bracket of each event on a page of its own. */
export function buildBracketsDocument(
  { tournament, events }: PrintedData['brackets'],
  t: Translate,
): DocumentDescription {
  const content: Block[] = []
  // The break is left out while the content is empty, or the document would begin with a blank
  // page.
  const begin = (first: Block) => content.push({ ...first, ...(content.length && { pageBreak: 'before' as const }) })
  for (const { name, matches } of events) {
    const rounds = bracketRounds(matches)
    // An event that starts with 32 matches has that round listed on a page first; its tree then
    // begins with the sixteen matches of the next round.
    const listed = rounds.filter((round) => round.matches.length > MOST_DRAWN)
    const drawn = rounds.filter((round) => round.matches.length <= MOST_DRAWN)
    if (listed.length) begin({ stack: listed.map((round) => listRound(name, round, t)) })
    if (!drawn.length) continue
    begin({ text: name, style: 'sectionTitle' })
    drawBracket(kit(content, { showTemplate: true, showData: true }), drawn, t)
  }
  if (!content.length)
    content.push({ text: t('prints.finals.noBracket', 'No bracket drawn yet.'), style: 'sectionMeta' })
  // The spread has to come first: the margins, header and content below replace those of the base,
  // which is given an empty content for that reason.
  return {
    ...buildRegistrationReportBase({
      title: printTitles(t).brackets,
      content: [],
      labels: documentLabels(t),
      pageOrientation: 'landscape',
    }),
    pageMargins: [28, 28, 28, 28],
    header: { text: tournament.ToName, fontSize: 7, alignment: 'right', margin: [28, 12, 28, 0] },
    content,
  }
}
