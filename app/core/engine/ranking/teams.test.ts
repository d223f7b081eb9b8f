/*
 * Checks how clubs' teams are composed, which archers may count, for which club they shoot, and
 * how they are listed beside their teams. The archers come from a shared helper, with scores that
 * fall by one from each to the next, so the expected order can be read from their ids. Most checks
 * look at ids alone; a few look at sums.
 */
import { expect, test } from 'vitest'
import { archer } from '../../../../tests/support/archer'
import { rowOf } from '../../db/rows'
import type { EventsRow } from '../../db/schema'
import { EventClass, Events } from '../../db/schema/events'
import { buildTeams, teamArchers, teamCountry } from './teams'

const event = (rules: Partial<EventsRow> = {}) => rowOf(Events, { EvTeamEvent: 1, ...rules })
/**
 * The first number names the group within a team, the last one says how many of its archers the
 * team needs.
 */
const group = (EcTeamEvent: number, EcClass: string, EcNumber: number) =>
  rowOf(EventClass, { EcTeamEvent, EcDivision: 'CL', EcClass, EcNumber })

const MEN = group(1, 'S1H', 3)
const WOMEN = group(2, 'S1F', 1)
/** Archers 1, 2, 3 and so on of one club, each a little weaker than the one before. */
const men = (count: number, values = {}, first = 1) =>
  Array.from({ length: count }, (_, index) => archer(first + index, [[300 - index]], values))

// With two men and one woman to a team, the men fill teams 1 and 2 first; the women's group then
// starts again at team 1, which gives 1, 2, 8 and 3, 4, 9. In the team completed twice, archer 4
// has already opened team 2, so archer 7, named for team 1, starts a fresh roster there. Both
// rosters are merged by position: 1 and 7, 2 and 8, 3 and 9.
test.each([
  ['its best three', {}, [MEN], men(5), { 0: [1, 2, 3] }],
  ['nothing of two archers', {}, [MEN], men(2), {}],
  ['two of three where teams may be partial', { EvPartialTeam: 1 }, [MEN], men(2), { 0: [1, 2] }],
  ['nothing of one archer', { EvPartialTeam: 1 }, [MEN], men(1), {}],
  [
    'several teams, the last one partial',
    { EvMultiTeam: 1, EvPartialTeam: 1 },
    [MEN],
    men(5),
    { 1: [1, 2, 3], 2: [4, 5] },
  ],
  ['several complete teams', { EvMultiTeam: 1 }, [MEN], men(5), { 1: [1, 2, 3] }],
  ['as many teams as allowed', { EvMultiTeam: 1, EvMultiTeamNo: 1 }, [MEN], men(6), { 1: [1, 2, 3] }],
  [
    'teams of the best of each group',
    { EvMultiTeam: 1 },
    [group(1, 'S1H', 2), WOMEN],
    [...men(4), ...men(2, { EnClass: 'S1F' }, 8)],
    { 1: [1, 2, 8], 2: [3, 4, 9] },
  ],
  ['the team for which archers are named', {}, [MEN], [...men(2), ...men(3, { EnSubTeam: 2 }, 7)], { 2: [7, 8, 9] }],
  [
    'a team completed twice of all its archers',
    { EvMultiTeam: 1 },
    [MEN],
    [...men(4), ...men(3, { EnSubTeam: 1 }, 7)],
    { 1: [1, 7, 2, 8, 3, 9] },
  ],
  [
    'a full team without those named for it',
    { EvMultiTeam: 1 },
    [MEN],
    [...men(3), ...men(3, { EnSubTeam: 1 }, 7)],
    { 1: [1, 2, 3] },
  ],
])('a club fields %s', (_, rules, eventClasses, archers, expected) => {
  const teams = buildTeams(event(rules), eventClasses, archers)
  // Keyed by sub-team alone, which is enough because these archers share one club.
  expect(Object.fromEntries(teams.map(({ TeSubTeam, components }) => [TeSubTeam, components]))).toEqual(expected)
})

test('a team has the sums of its archers over the distances that count', () => {
  const archers = men(3).map((entry) => ({ ...entry, QuScore: 600, QuHits: 72 }))
  expect(buildTeams(event(), [MEN], archers)).toMatchObject([{ TeScore: 1800, TeHits: 216 }])
  // Locked results take the distances instead of the stored total: 300 + 299 + 298 = 897.
  expect(buildTeams(event({ EvLockResults: 1 }), [MEN], archers)).toMatchObject([{ TeScore: 897, TeHits: 108 }])
})

test('only those who may count for a team are taken', () => {
  const [first, second, third, ...others] = men(9)
  const absent = [
    { EnAthlete: 0 },
    { EnStatus: 5 },
    { IrmShowRank: 0 },
    { EnCountry: 0 },
    { EnTeamFEvent: 0 },
    { EnClass: 'U18H' },
  ]
  // Archers 4 to 9 each get one reason to be left out, and 350 points, so that any of them let in
  // would push out one of the first three.
  const archers = [
    ...others.map((entry, index) => ({ ...entry, QuScore: 350, ...absent[index] })),
    first!,
    second!,
    third!,
  ]
  expect(buildTeams(event(), [MEN], archers).map((team) => team.components)).toEqual([[1, 2, 3]])
  // A mixed team asks for another entry flag, so archer 8, barred from the ordinary team event,
  // now counts.
  expect(buildTeams(event({ EvMixedTeam: 1 }), [MEN], archers)[0]!.components).toContain(8)
})

// Mode 0 falls back to the first club where there is no second; mode 2 does not, and gives 0.
test.each([
  [0, 0, 1],
  [0, 2, 2],
  [1, 2, 1],
  [2, 0, 0],
  [3, 2, 3],
])('under creation mode %i an archer with second club %i counts for club %i', (mode, EnCountry2, club) => {
  expect(teamCountry({ EnCountry: 1, EnCountry2, EnCountry3: 3 }, mode)).toBe(club)
})

test("lists each team's archers, and the club's others beside its last team", () => {
  const archers = [...men(4), archer(8, [[250]], { EnSubTeam: 1 }), archer(9, [[350]], { EnCountry: 2 })]
  const teams = [
    { TeCoId: 1, TeSubTeam: 1, components: [2, 1] },
    { TeCoId: 1, TeSubTeam: 2, components: [99] },
  ]
  const listed = teamArchers(event(), [MEN], archers, teams)
  // A minus marks an archer who doesn't count. Archer 8 goes to the team named for him, 3 and 4 to
  // the club's last team, and 9 nowhere, as his club has no team.
  expect([...listed].map(([key, list]) => [key, ...list.map((one) => one.EnId * (one.counted ? 1 : -1))])).toEqual([
    [1001, 2, 1, -8],
    [1002, 99, -3, -4],
  ])
  expect(listed.get(1002)).toMatchObject([{ score: 0 }, { score: 298, hits: 36 }, { score: 297 }])
})
