/*
 * Checks the round robin pools, from plain helpers up to the store. The first tests feed fixed
 * values to the functions for names, draws, pasted rankings, results and times, and need no
 * database. The suite after them runs once per dialect and goes through the store. Its long test
 * is one chain from settings to deletion, in which later steps rely on what earlier ones have
 * stored, so the steps cannot be reordered freely.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { applyOrder, groupName, legOf, parseRanking, snakeGroups } from './groups'
import { matchResult, rankGroup } from './match-result'
import { matchDaysOf, roundTimes } from './round-robin'
import type { PoolMatch } from './round-robin.reads'
import { createRoundRobinStore } from './round-robin.store'

// Groups count from 1 and the letters have no zero: 26 is the last single letter, 702 = 26 × 26 +
// 26 the last pair, and 703 starts three letters.
test.each([
  [0, ''],
  [26, 'Z'],
  [27, 'AA'],
  [702, 'ZZ'],
  [703, 'AAA'],
])('group %i is called %j', (group, name) => expect(groupName(group)).toBe(name))

test('the best are spread over the groups', () => {
  // Each row of the draw runs against the one before: 1 2 3, then 6 5 4, then 7 8 9. The fourth
  // row turns back again, so 10 lands in the third group.
  expect(snakeGroups([1, 2, 3, 4, 5, 6, 7, 8, 9, 10], 3)).toEqual([
    [1, 6, 7],
    [2, 5, 8],
    [3, 4, 9, 10],
  ])
  expect(snakeGroups([1, 2], 0)).toEqual([[1, 2]])
  expect(legOf(4, 3)).toEqual({ leg: 2, day: 1 })
})

describe('a pasted ranking', () => {
  const teams = [
    { key: '1-0', code: 'ABC', name: 'Archers de Valbrune' },
    { key: '2-0', code: '1304008', name: 'Compagnie d’Arc de Montrel' },
  ]
  // A line may have a place in front and a score behind. A part of a name is enough if it fits
  // just one team; "Arc" is in both names and stays unknown.
  test.each([
    ['1. ABC', ['1-0'], []],
    ['2) ARCHERS DE VALBRUNE 1280\n3\t1304008', ['1-0', '2-0'], []],
    ['1304008\r\nABC\r\n', ['2-0', '1-0'], []],
    ['Brun\nMontrel', ['1-0', '2-0'], []],
    ['12\nArc\nXYZ', [], ['12', 'Arc', 'XYZ']],
    ['', [], []],
  ])('%j', (text, order, unknown) => expect(parseRanking(text, teams)).toEqual({ order, unknown }))

  test('puts those that it names first', () => {
    expect(applyOrder(teams, ['2-0', '9-0', '2-0']).map(({ key }) => key)).toEqual(['2-0', '1-0'])
  })
})

describe('a match', () => {
  const rules = (RrLevMatchMode: number) => ({ RrLevMatchMode, RrLevWinPoints: 3, RrLevTiePoints: 1 })
  // Each side expects its match points, then its tie breaker. By sets, 58 and 58 against 57 and 57
  // win two and 30 against 60 loses one: 4 to 2 gives 3 points and +2, though the totals are 146
  // to 174. A status costs the match but not the difference, so the winner at 50 to 60 keeps -10.
  test.each([
    ['level by scores', 0, [55, 57, 58], 0, [56, 56, 58], 0, [1, 0], [1, 0]],
    ['level by sets', 1, [58, 50, 57], 0, [57, 52, 57], 0, [1, 0], [1, 0]],
    ['decided by sets', 1, [58, 58, 30], 0, [57, 57, 60], 0, [3, 2], [0, -2]],
    ['lost by a status', 0, [50], 0, [60], 10, [3, -10], [0, 10]],
    ['lost by both', 0, [50], 15, [60], 20, [0, -10], [0, 10]],
    ['not shot', 0, [], 0, [], 0, [0, 0], [0, 0]],
  ])('%s', (_, mode, ends, irm, otherEnds, otherIrm, one, other) => {
    const results = matchResult(
      [
        { ends, irm },
        { ends: otherEnds, irm: otherIrm },
      ],
      rules(mode),
    )
    expect(results.map((side) => [side.RrMatchRoundPoints, side.RrMatchTieBreaker])).toEqual([one, other])
  })

  test('ranks a group; who is level stands as the organiser says, and without that by seed', () => {
    const match = (RrMatchAthlete: number, RrMatchRoundPoints: number, RrMatchTieBreaker = 0) => ({
      RrMatchAthlete,
      RrMatchRoundPoints,
      RrMatchTieBreaker,
    })
    const team = (RrPartParticipant: number, RrPartLevelRank = 0) => ({
      RrPartParticipant,
      RrPartLevelRank,
      RrPartSourceRank: RrPartParticipant,
    })
    // Team 3 leads on its tie breaker of 4. Teams 4, 1 and 2 share rank 2 before the decision; 4
    // has level rank 1 and goes first, while 0 means undecided and leaves 1 and 2 to their seeds.
    const matches = [match(1, 2), match(2, 2), match(3, 2, 4), match(4, 2), match(5, 0)]
    const ranked = rankGroup(matches, [team(5), team(4, 1), team(3), team(2), team(1)])
    expect(ranked.map((one) => [one.RrPartParticipant, one.RrPartGroupRank, one.RrPartGroupRankBefSO])).toEqual([
      [3, 1, 1],
      [4, 2, 2],
      [1, 3, 2],
      [2, 4, 2],
      [5, 5, 5],
    ])
  })
})

test('the rounds of a day follow each other', () => {
  const days = [
    { date: '2027-03-14', time: '23:45', rounds: [3, 1, 1, 0] },
    { date: '2027-3-1', time: '09:00', rounds: [2] },
  ]
  const schedule = matchDaysOf({ days, length: 300, perMatch: 3 })
  expect(schedule).toMatchObject({ length: 240, firstTarget: 1, perMatch: 2, days: [{ rounds: [1, 3] }] })
  // The clock wraps at midnight: 23:45 is minute 1425, 30 more make 1455, and the remainder by
  // 1440 is 15.
  expect([...roundTimes({ ...schedule, length: 30 })]).toEqual([
    [1, { date: '2027-03-14', time: '23:45:00' }],
    [3, { date: '2027-03-14', time: '00:15:00' }],
  ])
})

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createRoundRobinStore(db)
  let code = ''

  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 56, individualEvents: 4, teamEvents: 1 }))
    await recomputeQualificationRanking(db, 1)
    code = (await store.context(1)).events[0]!.code
  })

  const isPlayed = ({ sides }: PoolMatch) => sides.every(({ isBye }) => !isBye)
  const entry = ({ group, round, sides }: PoolMatch, ends: readonly [number[], number[]]) => ({
    group,
    round,
    sides: sides.map(({ matchNo }, index) => ({ matchNo, ends: ends[index]!, irm: 0 })),
  })

  test('pools are drawn, planned, scored by several at once and drawn again, and no score goes unasked', async () => {
    const bracketTeams = () => db.query('SELECT * FROM Teams WHERE TeFinEvent = 1 ORDER BY TeCoId')
    const before = await bracketTeams()
    const settings = { groups: 2, scoreMode: 1, legs: 2, winPoints: 2, tiePoints: 0 }
    await expect(store.saveConfig(1, code, { groups: 1e9 })).rejects.toThrow('There is room for 16 groups')
    expect(await store.saveConfig(1, code, { ends: 1e9 })).toMatchObject({ ends: 255 })
    const drawn = await store.generate(1, code, { settings })
    // Seven teams make groups of 3 and 4 on one grid of four places. Over two legs of three
    // rounds, the smaller group has a bye in each of the 6 rounds.
    expect(drawn.groups.map(({ teamCount, byeCount }) => [teamCount, byeCount])).toEqual([
      [3, 6],
      [4, 0],
    ])
    expect(await bracketTeams()).toEqual(before)

    const days = [{ date: '2027-03-14', time: '09:00', rounds: [1, 2, 3] }]
    const { matches } = await store.saveSchedule(1, code, { days, firstTarget: 5, perMatch: 2 })
    const first = matches.filter(({ round }) => round === 1)
    expect(first.map(({ time, sides }) => [time, ...sides.map(({ target }) => target)])).toEqual([
      ['09:00', '', ''],
      ['09:00', '5', '6'],
      ['09:00', '7', '8'],
      ['09:00', '9', '10'],
    ])

    const played = matches.filter(isPlayed)
    // All matches are saved at once, so a ranking that overlooked a score stored meanwhile would
    // show in the table below.
    await Promise.all(
      played.map((match) =>
        store.saveMatchScore(
          1,
          code,
          entry(match, [
            [30, 28],
            [29, 27],
          ]),
        ),
      ),
    )
    const table = await store.getStandings(1, code)
    // The first side takes both sets everywhere. Each team here stands first in three of its six
    // matches, so all have 3 wins of 2 points and are level.
    expect(table.groups[1]!.standings.map(({ points, played, won }) => [points, played, won])).toEqual([
      [6, 6, 3],
      [6, 6, 3],
      [6, 6, 3],
      [6, 6, 3],
    ])
    const last = table.groups[1]!.standings.at(-1)!
    const settled = await store.setTieOrder(1, code, { decisions: [{ teamId: last.teamId, order: 1 }] })
    expect(settled.groups[1]!.standings[0]!.teamId).toBe(last.teamId)

    const changed = entry(played[0]!, [
      [30, 30],
      [29, 27],
    ])
    // Without a former score in was, an entry replaces the stored one; with it, the entry is
    // refused if the stored score differs.
    await expect(store.saveMatchScore(1, code, changed)).resolves.toEqual({ ok: true })
    const stale = { ...entry(played[0]!, [[1], [2]]), was: entry(played[0]!, [[], []]) }
    await expect(store.saveMatchScore(1, code, stale)).rejects.toMatchObject({ code: 'SCORE_CHANGED' })
    await expect(store.saveMatchScore(1, code, entry(played[0]!, [[30], []]))).rejects.toThrow('both sides')
    // Other programs send numbers as texts.
    const absent = entry(played[0]!, [[30], [60]])
    await store.saveMatchScore(1, code, {
      ...absent,
      sides: [absent.sides[0]!, { ...absent.sides[1]!, irm: '10' as never }],
    })
    const {
      sides: [present],
    } = (await store.listMatches(1, code)).matches.find(
      ({ group, round, sides }) =>
        group === absent.group && round === absent.round && sides[0]!.matchNo === absent.sides[0]!.matchNo,
    )!
    // The first side wins with 30 against 60, because the other side has a status.
    expect(present!.winLose).toBe(1)
    const bye = matches.find((match) => !isPlayed(match))!
    await expect(store.saveMatchScore(1, code, entry(bye, [[30], [29]]))).rejects.toThrow('Invalid match numbers')

    // Empty ends take the score back, so the match no longer counts as shot and 17 of 18 remain.
    await store.saveMatchScore(1, code, entry(played[0]!, [[], []]))
    await expect(store.generate(1, code, { shotMatches: 0 })).rejects.toMatchObject({
      code: 'MATCHES_SHOT',
      stored: { shotMatches: played.length - 1 },
    })
    const scored = entry(played[0]!, [[30], [29]])
    // The ids are crossed, so each side names the team that stood opposite. The entry then
    // contradicts the pairing even if the redraw puts everybody back in the same place.
    const sides = scored.sides.map((side, index) => ({ ...side, teamId: played[0]!.sides[1 - index]!.teamId }))
    await store.generate(1, code, { shotMatches: played.length })
    await expect(store.saveMatchScore(1, code, { ...scored, sides })).rejects.toMatchObject({ code: 'MATCHES_REDRAWN' })
    expect((await store.getConfig(1, code)).schedule).toMatchObject({ days })
    await store.deleteConfig(1, code)
    expect(await store.getConfig(1, code)).toMatchObject({ configured: false, generated: false, schedule: null })
    expect(await bracketTeams()).toEqual(before)
  })

  test('groups are drawn as the organiser places the teams, and a named club alone is no group', async () => {
    await store.saveConfig(1, code, { order: ['12-0', 'x', '3--1'], groups: 3 })
    expect(await store.getConfig(1, code)).toMatchObject({ order: ['12-0'], groups: 3, groupNames: ['A', 'B', 'C'] })
    const { teams } = await store.listTeams(1, code)
    const keys = teams.map(({ key }) => key)
    // The repeated team and the key without a team are dropped. Four teams remain, in two groups
    // although the settings say three, since the lists given decide.
    const groups = [
      [keys[3]!, keys[0]!, keys[3]!, '99999-0'],
      [keys[1]!, keys[2]!],
    ]
    expect(await store.generate(1, code, { groups })).toMatchObject({ rankedCount: 4 })
    expect((await store.listTeams(1, code)).currentGroups).toEqual([
      [keys[3], keys[0]],
      [keys[1], keys[2]],
    ])
    await expect(store.generate(1, code, { groups: [[keys[0]!], [keys[1]!]] })).rejects.toThrow('at least 2 teams')
  })
})
