/*
 * Runs `pageSlides` on competitions that are stored in a real SQLite database and read back as a
 * day. The first test covers rankings, start lists and matches in several states, the second the
 * ranking of a Beursault. Each has to finish its writes before it calls `readDay`, since the
 * slides are made from that day alone.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { english } from '../../../../tests/support/document-context'
import { updateRows } from '../../db/statements'
import { BEURSAULT_TYPE } from '../beursault/beursault'
import { readDay } from '../day/day'
import { createBracketStore } from '../finals/bracket.store'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import type { PageType } from './page-types'
import { pageSlides } from './slides'

const db = useDatabase('sqlite')

test('pages of a competition become slides, with every row on one of them', async () => {
  await insertCompetition(db, createCompetition({ archers: 60, individualEvents: 2 }))
  const { id } = (await readDay(db, 1)).participants.find(({ classRank }) => classRank === 1)!
  // The first of a class gets a status, so that a row without a rank and with a mark for its score
  // can be looked for at the end of the ranking.
  await db.transaction([updateRows('Qualifications', { QuIrmType: 15 }, { QuId: id })])
  const brackets = createBracketStore(db)
  await brackets.shootOff(1, 'CLS1F')
  // Enters both sides of a match: the first string goes to `matchNo`, the second to the number
  // after it.
  const shoot = (matchNo: number, ...arrows: string[]) =>
    brackets.enterMatch(1, 'CLS1F', matchNo, {
      sides: arrows.map((arrows, side) => ({ matchNo: matchNo + side, arrows })),
    })
  // Nine arrows a side bring this match to its end, while three leave the next one under way.
  await shoot(16, 'LLLLLLLLL', 'JJJJJJJJJ')
  await shoot(18, 'LLL', 'JJJ')

  // The day that was read above knows nothing of the matches, so it is read again.
  const day = await readDay(db, 1)
  const slides = (type: PageType, change = {}, perSlide?: number) =>
    pageSlides({ type, rows: 0, events: [], session: 0, ...change }, day, english.t, { perSlide })

  // The page's own 25 rows win over the 4 of `perSlide`: 30 archers make slides of 25 and 5.
  const ranking = slides('QUAL', { rows: 25, events: ['CLS1F'] }, 4)
  expect(ranking.map(({ subtitle, rows }) => [subtitle, rows.length])).toEqual([
    ['Qualification ranking · 1/2', 25],
    ['Qualification ranking · 2/2', 5],
  ])
  expect(ranking.flatMap(({ rows }) => rows).at(-1)).toMatchObject(['', expect.any(String), expect.any(String), 'DSQ'])
  expect(slides('QUAL', { events: ['NOBODY'] })).toEqual([])
  // All rows fit on one slide, so the subtitle carries no `1/1`.
  expect(slides('LIST', { session: 1 }, 100)[0]!.subtitle).toBe('Start list')

  const [matches] = slides('FIN', { events: ['CLS1F'] }, 50)
  // Live matches come before those that are next, and finished ones are last. A match that has not
  // begun shows a dash in place of its score.
  const [live, next] = matches!.rows
  expect(live![3]).toMatchObject({ score: expect.stringMatching(/^\d+ – \d+$/) })
  expect(next![3]).toEqual({ score: '–' })
  expect(matches!.rows.at(-1)![2]).toHaveProperty('winner')
  expect(['ABS', 'FINT', 'MEDL', 'RANK'].map((type) => slides(type as PageType, {}, 50).length)).toEqual([2, 0, 0, 1])
})

test('at a Beursault, the honours stand before the points that they outrank', async () => {
  const competition = createCompetition({ tournamentId: 2, archers: 2, individualEvents: 1, teamEvents: 0 })
  // The type has to be set before the competition is inserted, as the day is read from the
  // database.
  competition.Tournament[0]!.ToType = BEURSAULT_TYPE
  for (const [index, shot] of [
    { QuArrow: 30, QuScore: 86 },
    { QuArrow: 35, QuScore: 65 },
  ].entries()) {
    Object.assign(competition.Qualifications[index]!, shot, { QuD1Hits: shot.QuArrow })
  }
  await insertCompetition(db, competition)
  // The ranks that are expected below are computed here, so this has to come before `readDay`.
  await recomputeQualificationRanking(db, 2)
  const day = await readDay(db, 2)
  for (const type of ['QUAL', 'ABS'] as const) {
    const [slide] = pageSlides({ type, rows: 0, events: [], session: 0 }, day, english.t)
    expect(slide!.columns.slice(3)).toEqual(['Honours', 'Score'])
    // Name and club are skipped. The archer with 35 honours and 65 points stands before the one
    // with 30 and 86.
    expect(slide!.rows.map(([rank, , , ...scores]) => [rank, ...scores])).toEqual([
      [1, 35, 65],
      [2, 30, 86],
    ])
  }
})
