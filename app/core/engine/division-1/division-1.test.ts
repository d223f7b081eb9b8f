/*
 * Checks the pure helpers first: typed times, pasted club lists and the times of a day's rounds.
 * The rest runs against each database dialect, on a fresh tournament of the 2026 rules with
 * sixteen licensed clubs. One test moves clubs about and changes settings, also from an outdated
 * view. The last one follows a single event from the draw through the first pools and both halves
 * to standings, medals and awards; its steps build on each other and cannot be reordered.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { sets } from '../../../rules/catalogue'
import { rawSetOf } from '../../../rules/raw-set'
import { rowOf } from '../../db/rows'
import { LookUpEntries } from '../../db/schema/participants'
import { insertRows } from '../../db/statements'
import { createAwardsStore } from '../awards/awards.store'
import { readBracketEvents } from '../day/day'
import { medalTable } from '../day/medals'
import { eventRanking, finalStandings } from '../day/standings'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { createRoundRobinStore } from '../round-robin/round-robin.store'
import { buildRuleTemplateFromRawSet } from '../rules/rule-template'
import { createTournamentStore } from '../tournaments/tournament.store'
import { cleanTime, daySchedule, parseClubList } from './division-1'
import { createDivision1Store } from './division-1.store'

// Minutes may be missing after the separator, but the separator may not: "930" has none, and a dot
// is not one. "24:00" has the right form and fails on the hour.
test.each([
  ['9h30', '09:30'],
  ['9h', '09:00'],
  ['7H05', '07:05'],
  ['930', ''],
  ['24:00', ''],
  ['7.30', ''],
])('the time %j is %j', (typed, time) => expect(cleanTime(typed)).toBe(time))

// The codes stay texts, so the leading zero survives; the space at the end adds no empty code.
test('a pasted list may be parted in any way', () => {
  expect(parseClubList('0690002, 1304008;x\n7512345 ')).toEqual(['0690002', '1304008', 'x', '7512345'])
})

// Matches take the default 30 minutes. Round 12 of level 2 is the twelfth in its chain: 11 × 30
// minutes after 14:00 is 19:30. Level 4 follows seven rounds of level 3, hence 17:30. The
// overnight chains begin 23 hours 30 minutes after the start, at 13:30 next day.
test('the third day of the old format runs on next morning', () => {
  const rounds = daySchedule('SetFRD12023', 3, { date: '2026-03-28', time: '14:00' })
  const at = (level: number, round: number) => {
    const { date, time } = rounds.find((one) => one.level === level && one.round === round)!
    return `${date} ${time}`
  }
  expect([at(2, 12), at(4, 1), at(4, 5), at(2, 13), at(4, 7)]).toEqual([
    '2026-03-28 19:30:00',
    '2026-03-28 17:30:00',
    '2026-03-28 19:30:00',
    '2026-03-29 13:30:00',
    '2026-03-29 14:00:00',
  ])
  expect(daySchedule('SetFRD12026', 3, { date: '2026-03-28', time: '' })).toEqual([])
})

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createDivision1Store(db)
  // Ascending codes, which later also serve as the clubs' strength.
  const CLUBS = Array.from({ length: 16 }, (_, index) => String(1300001 + index))

  // The clubs are put into the licence base alone, so placing one for the first time also has to
  // create it in the tournament.
  beforeEach(async () => {
    const set = rawSetOf(sets.find(({ file }) => file.startsWith('SetFRD12026'))!)
    const ruleTemplate = buildRuleTemplateFromRawSet(set, { startDate: '2027-02-06' })
    const day = {
      start_date: '2027-02-06',
      end_date: '2027-04-18',
      organizer_code: 'LOCAL',
      organizer_descr: 'Arc Club',
    }
    await createTournamentStore(db).createFromRulePack({ code: 'D1', name: 'D1', ...day, ruleTemplate })
    const licences = CLUBS.map((LueCountry) => ({
      LueCode: LueCountry,
      LueIocCode: 'FRA',
      LueCountry,
      LueCoShort: `Club ${LueCountry}`,
    }))
    await db.transaction(
      insertRows(
        'LookUpEntries',
        licences.map((licence) => rowOf(LookUpEntries, licence)),
      ),
    )
  })

  test('clubs are placed from a list, move without meeting themselves, and get their times', async () => {
    const { events, bonus } = await store.config(1)
    const event = events.find(({ size }) => size === 16)!.code
    expect(Object.keys(bonus)).toEqual(['8', '16'])

    // The fourth code is unknown, so the call fails with three clubs already placed; the full list
    // that follows must cope with that.
    await expect(store.assignTeams(1, { event, clubs: `${CLUBS.slice(0, 3).join(' ')} 999` })).rejects.toMatchObject({
      code: 'CLUB_NOT_FOUND',
    })
    await store.assignTeams(1, { event, clubs: CLUBS })
    const clubsOf = async () =>
      (await store.config(1)).events.find(({ code }) => code === event)!.teams.map(({ code }) => code)
    expect(await clubsOf()).toEqual(CLUBS)
    await store.assignTeam(1, { event, pos: 1, club: CLUBS[1]! })
    // The second club moved up: its old place is free, and the first club is out of the draw.
    expect((await clubsOf()).slice(0, 3)).toEqual([CLUBS[1], '', CLUBS[2]])
    await recomputeQualificationRanking(db, 1)

    await store.saveSettings(1, { matchLength: 40, bonus: { 16: { 1: 5 } } })
    const { scheduled, matchLength } = await store.saveDay(1, { day: 1, date: '2027-02-06', time: '9h' })
    // The first day has seven rounds, and the length saved just before is the one used.
    expect([scheduled, matchLength]).toEqual([7, 40])
    const { matches } = await createRoundRobinStore(db).listMatches(1, event)
    const met = matches.filter(({ round }) => round === 2)
    // Sixteen places make eight matches a round; the second begins 40 minutes after 09:00.
    expect(met.map(({ time }) => time)).toEqual(Array(8).fill('09:40'))
    const own = matches.filter(({ sides }) => sides.some(({ teamCode }) => teamCode === CLUBS[1]))
    // One match against each of the other fifteen places, the free one included. Had the club kept
    // its old place in the matches, it would meet itself in one of them.
    expect(own).toHaveLength(15)
    expect(own.filter(({ sides }) => sides[0].teamId === sides[1].teamId)).toEqual([])
    // The free place has no team, even after the ranking was computed again.
    expect(await db.query('SELECT TeRank FROM Teams WHERE TeEvent = ? ORDER BY TeRank', [event])).toHaveLength(15)
    // The 5 points for the first place were not sent again and stay; the third place never had any
    // and shows 0.
    expect((await store.saveSettings(1, { bonus: { 16: { 2: 3 } } })).bonus[16]).toMatchObject({ 1: 5, 2: 3, 3: 0 })

    // Who has seen something else takes nothing back.
    const late = { event, clubs: [CLUBS[4]!], was: { places: { 1: CLUBS[0]! } } }
    // The caller still saw the first club at place 1, where the second now stands, and is told
    // what is stored.
    await expect(store.assignTeams(1, late)).rejects.toMatchObject({ stored: { places: { 1: CLUBS[1] } } })
    const points = { bonus: { 16: { 2: 9 } }, was: { bonus: { 16: { 2: 0 } } } }
    await expect(store.saveSettings(1, points)).rejects.toMatchObject({ stored: { bonus: { 16: { 2: 3 } } } })
  })

  test('the best eight clubs go on into pools of their own, which keep the third day', async () => {
    const pools = createRoundRobinStore(db)
    await store.assignTeams(1, { event: 'HCL', clubs: CLUBS })
    await store.saveDay(1, { day: 3, date: '2027-04-17', time: '14:00' })
    // Only the town is sent, so the date and time saved before must still be there.
    expect((await store.saveDay(1, { day: 3, place: 'Lyon' })).days[2]).toMatchObject({
      date: '2027-04-17',
      time: '14:00',
    })
    // Who moves the first day moves nobody's third.
    await store.saveDay(1, { day: 1, date: '2027-02-06', time: '9h' })
    // The longer code puts this half on the third day alone; the set shows at once whether its
    // matches share one date.
    const third = async () => new Set((await pools.listMatches(1, 'HCLA')).matches.map(({ date }) => date))
    expect(await third()).toEqual(new Set(['2027-04-17']))
    expect(await pools.listTeams(1, 'HCLA')).toMatchObject({ promoted: [] })

    /** The clubs of the higher codes win. */
    async function play(event: string) {
      for (const { round, sides } of (await pools.listMatches(1, event)).matches) {
        const [a, b] = sides.map(({ teamCode }) => Number(teamCode)) as [number, number]
        const ends = (isBetter: boolean) => Array(4).fill(isBetter ? 55 : 50)
        // Each side looks at the match from its own end, so exactly one of them gets the ends of
        // 55.
        const entries = sides.map(({ matchNo }, side) => ({ matchNo, irm: 0, ends: ends(side ? b > a : a > b) }))
        if (round <= 15) await pools.saveMatchScore(1, event, { group: 1, round, sides: entries })
      }
    }
    await play('HCL')
    const { promoted, teams } = await pools.listTeams(1, 'HCLA')
    const codes = promoted.map((key) => teams.find((team) => team.key === key)!.code)
    // The upper half of the codes, strongest first: 1300016 down to 1300009.
    expect(codes).toEqual(CLUBS.slice(8).reverse())
    await pools.generate(1, 'HCLA', { groups: [promoted] })
    // Filling the pool with clubs must not lose the dates saved before.
    expect(await third()).toEqual(new Set(['2027-04-17']))
    const { promoted: others } = await pools.listTeams(1, 'HCLB')
    expect(others).toHaveLength(8)

    // The papers name the places of the halves, and none of the draw.
    const events = () => readBracketEvents(db, { ToId: 1, ToType: 0 })
    const men = async () => (await events()).find(({ code }) => code === 'HCL')!.detail
    expect(finalStandings(await men())).toEqual([])
    await pools.generate(1, 'HCLB', { groups: [others] })
    for (const half of ['HCLA', 'HCLB']) await play(half)
    // The first half gives ranks 1 to 8 and the second 9 to 16, so 1300016 is first and 1300001
    // last.
    expect(finalStandings(await men()).map(({ rank, clubCode }) => [rank, clubCode])).toEqual(
      CLUBS.toReversed().map((club, index) => [index + 1, club]),
    )
    expect(eventRanking(await men())).toEqual([])
    // The halves are not listed beside the event they belong to, which would count its medals
    // twice.
    expect((await events()).filter(({ detail }) => finalStandings(detail).length)).toHaveLength(1)
    expect(medalTable(await events()).medallists).toHaveLength(1)
    const { available } = await createAwardsStore(db).config(1)
    const isOffered = (code: string) => available.find(({ event }) => event === code)!.isMain
    expect(['HCL', 'HCLA', 'HCLB'].map(isOffered)).toEqual([true, false, false])
  })
})
