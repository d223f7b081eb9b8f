/*
 * Plays one event through to its end, then takes two archers out of the qualification and compares
 * the places that each output gives. One list of places after the qualification and one after the
 * finals serve as the measure for the bracket store, the results book, the slides, the published
 * data and the exported file. The order of steps matters: the shoot-off fills the bracket, its
 * matches are entered round by round, and the marks come last, when the bracket already has its
 * results.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { useDatabase } from '../../../tests/support/databases'
import { english } from '../../../tests/support/document-context'
import { rowOf } from '../db/rows'
import { TournamentInvolved } from '../db/schema/competition'
import { insertRow, updateRows } from '../db/statements'
import { readDay, readPrinted } from '../engine/day/day'
import { medallistsOf } from '../engine/day/standings'
import { pageSlides } from '../engine/display/slides'
import { createBracketStore } from '../engine/finals/bracket.store'
import { finalRanking } from '../engine/finals/bracket-rounds'
import { displayName } from '../engine/finals/entrant-names'
import { createPublicationStore } from '../engine/publication/publication.store'
import { recomputeAfter } from '../engine/ranking/qualification-ranking.store'
import { readers } from './printed-data'

const db = useDatabase('sqlite')
const WOMEN = 'CLS1F'

/** Ten archers, A to J, for a bracket of eight; the last three of them have shot alike for its last place. */
async function createEvent() {
  const competition = createCompetition({ archers: 10, individualEvents: 1, teamEvents: 0 })
  Object.assign(competition.Events[0]!, { EvFinalFirstPhase: 4, EvNumQualified: 8 })
  for (const [index, row] of competition.Qualifications.entries()) {
    Object.assign(row, { QuScore: 600 - 10 * Math.min(index, 7), QuGold: index, QuXnine: 0 })
    Object.assign(competition.Entries[index]!, { EnFirstName: 'ABCDEFGHIJ'[index], EnName: '' })
  }
  await insertCompetition(db, competition)
  await db.transaction([
    insertRow('TournamentInvolved', rowOf(TournamentInvolved, { TiTournament: 1, TiId: 1, TiType: 5, TiCode: 'X' })),
  ])
  return competition.Entries.map(({ EnId }) => EnId)
}

test('screen, paper, hall, catalogue and federation name the same places, whoever has gone since', async () => {
  const ids = await createEvent()
  const [a, , c, , , , , h, i, j] = ids
  const brackets = createBracketStore(db)
  // J takes the eighth place, and H comes before I.
  await brackets.shootOff(1, WOMEN, { order: { 8: [j!, h!, i!] } })
  // From the quarterfinals, 14 to 8, over the semifinals, 6 and 4, to bronze, 2, and the final, 0.
  // Later matches need the winners of earlier ones, which is why the bracket is read anew each
  // time.
  for (const matchNo of [14, 12, 10, 8, 6, 4, 2, 0]) {
    const { finals } = await brackets.detail(1, WOMEN)
    // Two neighbouring numbers make a match: 14 and 15 both give 7 when shifted.
    const sides = finals.filter(({ FinMatchNo }) => FinMatchNo >> 1 === matchNo >> 1)
    // The lower id gets the better arrows. So A beats B in the final, while D wins bronze only
    // because C, whose id is lower, has retired.
    const best = Math.min(...sides.map(({ FinAthlete }) => FinAthlete))
    await brackets.enterMatch(1, WOMEN, matchNo, {
      // The third has retired before the match for bronze.
      sides: sides.map(({ FinMatchNo, FinAthlete }) =>
        FinAthlete === c && matchNo === 2
          ? { matchNo: FinMatchNo, irm: 5 }
          : { matchNo: FinMatchNo, arrows: (FinAthlete === best ? 'L' : 'J').repeat(9) },
      ),
    })
  }
  const mark = (QuId: number, QuIrmType: number) => updateRows('Qualifications', { QuIrmType }, { QuId })
  // Marked only now, with the bracket complete. A then disappears from the lists, whereas C keeps
  // a place.
  await recomputeAfter(db, 1, (db) => db.transaction([mark(a!, 15), mark(c!, 5)]))

  const qualification = ['1 B', '2 C', '3 D', '4 E', '5 F', '6 G', '7 J', '8 H', '9 I']
  // With A gone, B moves up from second to first, D to second and C to third. The four who lost in
  // the quarterfinals share place 4, so H follows as eighth.
  const final = ['1 B', '2 D', '3 C', '4 E', '4 F', '4 G', '4 J', '8 H', '9 I']
  // Rows without a place are dropped, which is how A may still be among the rows without failing a
  // comparison.
  const listed = (rows: readonly (readonly [unknown, unknown, ...unknown[]])[]) =>
    rows.filter(([place]) => place).map(([place, name]) => `${place} ${name}`)

  const { entrants } = await brackets.detail(1, WOMEN)
  expect(listed(finalRanking(entrants).map((one) => [one.finalRank, displayName(one)]))).toEqual(final)

  const printed = await readPrinted(db, 1)
  const book = readers['results-book'](printed)
  expect(listed(book.standings[0]!.standings.map(({ rank, name }) => [rank, name]))).toEqual(final)
  expect(listed(book.rankings[0]!.ranking.map(({ rank, name }) => [rank, name]))).toEqual(qualification)
  expect(medallistsOf(printed.brackets[0]!.detail).map(({ name }) => name)).toEqual(['B', 'D', 'C'])

  const day = await readDay(db, 1)
  // With 50 rows on a slide the whole list is on the first one.
  const hall = (type: 'ABS' | 'QUAL' | 'RANK') =>
    listed(pageSlides({ type, rows: 0, events: [], session: 0 }, day, english.t, { perSlide: 50 })[0]!.rows as [])
  expect([hall('RANK'), hall('ABS'), hall('QUAL')]).toEqual([final, qualification, qualification])

  const publication = createPublicationStore(db)
  const participants = (await publication.readPublished(1)).events[0]!.participants
  // Sorted as text, since the order of the participants is not what is tested; places of one digit
  // keep their order that way.
  expect(listed(participants.map(({ rank, archerName }) => [rank, archerName])).sort()).toEqual(qualification)
  // B lost the final to A and still has to appear as its winner, now that A is out. Archers
  // without brackets count as having none.
  const hasWon = participants.filter(({ brackets = [] }) =>
    brackets.some(({ round, isWin }) => round === 'Finale' && isWin),
  )
  expect(hasWon.map(({ archerName }) => archerName)).toEqual(['B'])

  const { bytes } = await publication.exportFftaResults(1, { lev: 'S' })
  const lines = new TextDecoder()
    .decode(bytes)
    .split('\r\n')
    .slice(4)
    .map((line) => line.split('\t'))
  // Column 21 is compared with the places of the qualification and column 47 with the final ones.
  // A blank last line has neither and drops out in listed.
  expect(listed(lines.map((columns) => [columns[21], columns[4]])).sort()).toEqual(qualification)
  expect(listed(lines.map((columns) => [columns[47], columns[4]])).sort()).toEqual(final)
})
