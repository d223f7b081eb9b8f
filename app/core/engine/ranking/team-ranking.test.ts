/*
 * Checks the ranking of teams and the test for a changed event on small made-up teams. Each
 * ranking case turns rules and rows into one string, a rank per team in the order given, followed
 * by the sign of its shoot-off mark. The second test compares lists of ranked teams directly.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { Events } from '../../db/schema/events'
import { teamKey } from './team-key'
import { rankTeamEvent, teamEventChanged } from './team-ranking'

const team = (TeCoId: number, TeScore: number, TeGold = 0, TeHits = 108) => ({
  TeCoId,
  TeSubTeam: 0,
  TeScore,
  TeGold,
  TeXnine: 0,
  TeHits,
})
const teams = (...scores: number[]) => scores.map((score, index) => team(index + 1, score))

// With 24 qualified and a first phase of 12, eighth place is the last that skips a round. The two
// teams with 2 points tie across that border and get a plus; the tenth place lies well inside the
// 24 and gets a minus. By averages, 900/100 and 855/95 are both 9, behind 880/90.
test.each([
  ['without finals', {}, teams(9, 8, 8, 0), '1 2 2 0'],
  [
    'with a shoot-off on the cut, whatever the golds',
    { EvFinalFirstPhase: 2, EvNumQualified: 2 },
    [team(1, 9), team(2, 8, 1), team(3, 8, 2)],
    '1- 2+ 2+',
  ],
  [
    'with a shoot-off for the eight that skip a round',
    { EvFinalFirstPhase: 12, EvNumQualified: 24 },
    teams(9, 8, 7, 6, 5, 4, 3, 2, 2, 1),
    '1- 2- 3- 4- 5- 6- 7- 8+ 8+ 10-',
  ],
  ['without a bracket for anybody', { EvFinalFirstPhase: 2, EvNumQualified: 0 }, teams(9, 9), '1 1'],
  [
    'from the first place on',
    { EvFinalFirstPhase: 2, EvNumQualified: 1, EvFirstQualified: 2, EvElimType: 1 },
    teams(9, 8),
    '1- 2',
  ],
  ['by averages', { EvRunning: 1 }, [team(1, 900, 0, 100), team(2, 855, 0, 95), team(3, 880, 0, 90)], '2 2 1'],
])('ranks teams %s', (_, rules, rows, expected) => {
  const ranks = rankTeamEvent(rowOf(Events, rules), rows)
  const standings = rows.map(({ TeCoId }) => {
    // A team without points is not in the map, so it shows as 0.
    const { TeRank, TeSO } = ranks.get(teamKey(TeCoId, 0)) ?? { TeRank: 0, TeSO: 0 }
    return `${TeRank}${['-', '', '+'][Math.sign(TeSO) + 1]}`
  })
  expect(standings.join(' ')).toBe(expected)
})

test('a team event changes with its ranked teams alone', () => {
  const ranked = { ...team(1, 900), TeRank: 1, TeSO: -1, TeTie: 0 }
  const pointless = { ...team(2, 0), TeRank: 0, TeSO: 0, TeTie: 0 }
  expect(teamEventChanged([ranked], [pointless, ranked])).toBe(false)
  // The rank itself is not compared, except that 0 leaves a team out.
  expect(teamEventChanged([ranked, pointless], [{ ...ranked, TeRank: 2 }])).toBe(false)
  expect(teamEventChanged([ranked], [{ ...ranked, TeSO: 1 }])).toBe(true)
  expect(teamEventChanged([ranked], [])).toBe(true)
})
