/*
 * Runs the store of finals groups against a real database in each dialect, together with the store
 * that enters matches. The tests follow a group from its making through ties, draw and shooting to
 * its deletion, and matches from their first plan to the draw. Each starts from a competition
 * inserted anew, whose scores hold a tie across the cut of eight. What is expected is often read
 * from the tables themselves, to show that a save left other columns and events alone.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import type { EventsRow } from '../../../db/schema'
import { insertRow, updateRows } from '../../../db/statements'
import { recomputeQualificationRanking } from '../../ranking/qualification-ranking.store'
import { classificationEvents } from '../../rules/classification-events'
import { createBracketStore } from '../bracket.store'
import type { BracketDetail } from '../bracket-detail'
import { fieldsOf } from './finals-groups'
import { createFinalsGroupsStore } from './finals-groups.store'

const [WOMEN, MEN, TEAMS] = ['CLS1F', 'CLS1H', 'CLS1T']
/**
 * The store makes the code `OPEN1` of this, without the space and in capitals, so the tests ask
 * for that one later.
 */
const OPEN = { code: 'open 1', label: 'Open', sourceCodes: [WOMEN!, MEN!], startPhase: 4 }

describe.each(DIALECTS)('finals groups on %s', (dialect) => {
  const db = useDatabase(dialect)
  const [groups, brackets] = [createFinalsGroupsStore(db), createBracketStore(db)]
  // The same code may stand once for archers and once for teams, so the kind belongs to the
  // search. The result is undefined when the event is gone, which the tests of deletion rely on.
  const eventOf = async (code: string, team = 0) => {
    const [event] = await db.query<EventsRow>('SELECT * FROM Events WHERE EvCode = ? AND EvTeamEvent = ?', [code, team])
    return event
  }

  /** Twelve women and twelve men; four of them share the seventh place of all. */
  beforeEach(async () => {
    const competition = createCompetition()
    for (const [index, row] of competition.Qualifications.entries()) {
      // Index 5 has 650 and index 10 has 600, so the four with 635 stand on places 7 to 10. A cut
      // after eight runs right through them. Golds and Xs are all 0, or they would break the tie.
      const score = index >= 6 && index < 10 ? 635 : 700 - 10 * index
      Object.assign(row, { QuScore: score, QuD1Score: score, QuD2Score: 0, QuGold: 0, QuXnine: 0 })
    }
    competition.Events.push(...classificationEvents(competition.Events[0]!, 8, []))
    await insertCompetition(db, competition)
  })

  test('one of two events, with arbitrated ties and a level after the cut, gives every place once', async () => {
    // A bracket from phase 4 takes 8, so the level of 4 begins at place 9. The count of 6 gives no
    // level at all, which is why only one child is expected.
    const saved = await groups.createGroup(1, { ...OPEN, classificationLevels: [{ count: 4 }, { count: 6 }] })
    expect(saved).toMatchObject({
      code: 'OPEN1',
      type: 'individual',
      numQualified: 8,
      generated: false,
      sourceCodes: [WOMEN, MEN],
      children: [{ code: 'OPEN12', label: 'Open (9e-12e)', firstQualified: 9, numQualified: 4, startPhase: 2 }],
    })
    // The new group draws on the women's event without taking anything from it.
    expect(await groups.getGroup(1, WOMEN!)).toMatchObject({ sourceCodes: [WOMEN] })
    const [tied] = await groups.listTiedIndividuals(1, 'OPEN1')
    // Turned round, so that the order given differs from the one listed. The first two of `ids`
    // get places 7 and 8 in the bracket, the other two 9 and 10 in the level.
    const ids = tied!.map(({ indId }) => indId).toReversed()
    expect(tied).toHaveLength(4)
    await groups.setIndividualShootOff(1, 'OPEN1', {
      decisions: ids.map((indId, index) => ({ indId, shootOff: index + 1 })),
    })
    // The order given must outlast a new ranking, before the draw as well as after it.
    await recomputeQualificationRanking(db, 1)
    // `matchCount` counts sides here: 8 matches of the bracket, with the one for bronze, make 16,
    // and 4 matches of the level make 8.
    expect(await groups.generateGroup(1, 'OPEN1')).toMatchObject({
      rankedCount: 24,
      targets: [
        { eventCode: 'OPEN1', matchCount: 16, seededCount: 8, byeCount: 0 },
        { eventCode: 'OPEN12', matchCount: 8, seededCount: 4, byeCount: 0 },
      ],
    })
    await recomputeQualificationRanking(db, 1)

    let detail: BracketDetail | undefined
    for (const [code, matches] of [
      ['OPEN1', 8],
      ['OPEN12', 4],
    ] as const) {
      // From the highest number down, because later rounds have lower ones: matches 7 to 4 are the
      // quarter-finals, 3 and 2 the semi-finals, 1 is for bronze and 0 for gold. The other way
      // round, the final would be entered before its archers are known.
      for (let match = matches - 1; match >= 0; match--) {
        const sides = ['LLLLLLLLL', 'JJJJJJJJJ'].map((arrows, side) => ({ matchNo: 2 * match + side, arrows }))
        detail = await brackets.enterMatch(1, code, 2 * match, { sides })
      }
    }
    const { entrants } = detail!
    expect(entrants.slice(6, 10).map(({ id }) => id)).toEqual(ids)
    // Places 1 to 8 come from the bracket, 9 to 12 from the level, and 13 to 24 stay as qualified.
    const places = entrants.map(({ finalRank }) => finalRank).sort((a, b) => a - b)
    // Those who lost alike in the quarter-finals share a place.
    expect(places).toEqual(Array.from({ length: 24 }, (_, index) => (index > 4 && index < 8 ? 5 : index + 1)))

    const open = { ...OPEN, classificationLevels: [{ count: 4 }] }
    // The stored label is "Open", not "Closed", so the sender has seen something else and nothing
    // may be saved.
    await expect(
      groups.saveGroup(1, 'OPEN1', { ...open, label: 'All', was: { label: 'Closed' } }),
    ).rejects.toMatchObject({
      code: 'CHANGED_MEANWHILE',
    })
    await expect(groups.saveGroup(1, 'OPEN1', { ...open, startPhase: 8 })).rejects.toMatchObject({
      code: 'BRACKET_DRAWN',
    })
    // A new label is still allowed after the draw, and the level takes it over, since its own was
    // made from that of the group.
    expect(await groups.saveGroup(1, 'OPEN1', { ...open, label: 'All' })).toMatchObject({
      label: 'All',
      generated: true,
      children: [{ label: 'All (9e-12e)', generated: true }],
    })
    // The 12 are the 8 matches of the bracket and the 4 of its level. Whoever knows of only 3
    // would delete more than he expects.
    await expect(groups.generateGroup(1, 'OPEN1', { shotMatches: 3 })).rejects.toMatchObject({
      code: 'MATCHES_SHOT',
      stored: { shotMatches: 12 },
    })

    // The level stays behind the cut, wherever that is.
    await brackets.setPhase(1, 'OPEN1', { phase: 8 })
    // From phase 8, 16 archers qualify, so the same level of four moves from places 9 to 12 to
    // places 17 to 20.
    expect(await groups.getGroup(1, 'OPEN1')).toMatchObject({
      children: [{ label: 'All (17e-20e)', firstQualified: 17 }],
    })
  })

  test('a level that somebody has named, and given places of his own, stays when its group is renamed', async () => {
    const own = { EvCode: 'CONS', EvCodeParent: WOMEN!, EvEventName: 'Consolation', EvMedals: 1 }
    // Place 11 is not the one after the cut, so a save that worked out the places anew would show
    // in the row.
    const places = { EvFirstQualified: 11, EvWinnerFinalRank: 11, EvNumQualified: 12, EvFinalFirstPhase: 8 }
    await db.transaction([insertRow('Events', { ...(await eventOf(WOMEN!)), ...own, ...places })])
    const level = await eventOf('CONS')
    // Serves twice: as the fields to send back and as the state seen before.
    const was = fieldsOf(await groups.getGroup(1, WOMEN!))
    await groups.saveGroup(1, WOMEN!, { ...was, label: 'Women', was })
    expect(await eventOf('CONS')).toEqual(level)

    // Whoever takes the first level away means that one.
    const levels = [...was.classificationLevels, { count: 4 }]
    const { children } = await groups.saveGroup(1, WOMEN!, { ...was, classificationLevels: levels })
    // Levels must not be matched by position alone. With the first one left out, the level of four
    // has to keep its own event and code, rather than take over those of "Consolation".
    const saved = await groups.saveGroup(1, WOMEN!, { ...was, classificationLevels: levels.slice(1) })
    expect(saved.children).toMatchObject([{ code: children[1]!.code, numQualified: 4 }])
  })

  test('an event of the rules keeps what a save does not concern', async () => {
    // Both opponents for bronze on one target, which a group does not tell.
    await db.transaction([updateRows('Events', { EvFinalAthTarget: 2 }, { EvCode: WOMEN! })])
    const below = await eventOf(`${WOMEN}R05`)
    const before = await groups.getGroup(1, WOMEN!)
    expect(before).toMatchObject({ sourceCodes: [WOMEN], children: [] })
    // Sending back what was read, with no levels, must not delete the event for places 5 to 8. It
    // hangs below this one but is not told among `children`; only the bracket shows it.
    const saved = await groups.saveGroup(1, WOMEN!, { ...before, label: 'Women', classificationLevels: [] })
    expect(saved).toEqual({ ...before, label: 'Women' })
    expect(await eventOf(WOMEN!)).toMatchObject({ EvFinalAthTarget: 2 })
    expect(await eventOf(`${WOMEN}R05`)).toEqual(below)
    expect(await groups.getBracket(1, WOMEN!)).toMatchObject({
      brackets: [{ code: WOMEN }, { fromRank: 5, toRank: 8 }],
    })

    // Too high a place is brought down to 10,000 instead of being refused.
    const late = await groups.saveGroup(1, WOMEN!, { ...before, firstQualified: 1e9, classificationLevels: [] })
    expect(late).toMatchObject({ firstQualified: 10_000 })

    // Only archers have a round of 64.
    const teams = { ...OPEN, type: 'team', sourceCodes: [TEAMS!] }
    await expect(groups.createGroup(1, { ...teams, startPhase: 32 })).rejects.toThrow('no bracket of that size')

    // A team group may have the code of an event of archers.
    await groups.createGroup(1, { ...OPEN, code: WOMEN, type: 'mixed_team', sourceCodes: [TEAMS!] })
    // Only the team group goes, although the archers' event has the same code. The next call names
    // no kind, finds the event of the archers and takes the event below along.
    expect(await groups.deleteGroup(1, WOMEN!, { teamEvent: 1 })).toEqual({
      ok: true,
      code: WOMEN,
      deletedChildren: [],
    })
    expect(await groups.deleteGroup(1, WOMEN!)).toMatchObject({ deletedChildren: [`${WOMEN}R05`] })
    expect(await Promise.all([eventOf(WOMEN!), eventOf(WOMEN!, 1), eventOf(`${WOMEN}R05`)])).toEqual([
      ...[undefined, undefined, undefined],
    ])
  })

  test('a match takes its targets by the layout of its round, on both sides', async () => {
    // With this layout both opponents of a semi-final share one target, so sides 4 and 5 get 0012.
    // In the quarter-finals each has his own: side 8 gets 0003 and side 9 the next, 0004.
    await db.transaction([updateRows('Events', { EvFinalAthTarget: 4 }, { EvCode: WOMEN! })])
    const at = { eventCode: WOMEN, teamEvent: 0, date: '2027-06-13', time: '14:30' }
    const rows = [
      { ...at, matchNo: 4, target: '12' },
      { ...at, matchNo: 8, target: '3' },
      { ...at, matchNo: 10, target: '' },
    ]
    // Three rows are sent but two count: the one without a target is left out of the number,
    // though its day and time are kept for sides 10 and 11.
    expect(await groups.saveSchedule(1, { rows })).toEqual({ ok: true, written: 2 })
    const placesOf = async () =>
      (await groups.getSchedule(1)).schedule.map(({ matchNo, target, time }) => [matchNo, target, time])
    const expected = [
      ...[4, 5].map((matchNo) => [matchNo, '0012', '14:30']),
      ...[
        [8, '0003', '14:30'],
        [9, '0004', '14:30'],
      ],
      ...[10, 11].map((matchNo) => [matchNo, '', '14:30']),
    ]
    expect(await placesOf()).toEqual(expected)
    // Refused because 0012 is stored, not 11. Further down, 12 is accepted for the same 0012, so
    // the zeros do not matter to the comparison.
    const late = { ...at, matchNo: 4, target: '13', was: { target: '11' } }
    await expect(groups.saveSchedule(1, { rows: [late] })).rejects.toMatchObject({ status: 409 })
    await expect(groups.saveSchedule(1, { rows: [{ ...late, matchNo: 1e9 }] })).rejects.toThrow('No bracket')
    // With target, day and time all empty, the plan of both sides disappears, and the first two
    // expected rows with it.
    await groups.saveSchedule(1, { rows: [{ ...late, target: '', date: '', time: '', was: { target: '12' } }] })
    expect(await placesOf()).toEqual(expected.slice(2))
  })

  test('a match that returns to a target which two share takes the places that are free', async () => {
    // In the quarter-finals, two matches shoot on the same two targets.
    await db.transaction([updateRows('Events', { EvFinalAthTarget: 0, EvMatchMultipleMatches: 8 }, { EvCode: WOMEN! })])
    const move = (matchNo: number, target: string, time = '14:30') =>
      groups.saveSchedule(1, { rows: [{ eventCode: WOMEN, teamEvent: 0, matchNo, target, date: '2027-06-13', time }] })
    const placesOf = async () =>
      (await groups.getSchedule(1)).schedule.map(({ target, letter }) => Number(target) + letter).join(' ')
    // One after the other, as each move depends on the places taken by then. Match 8 holds 1A and
    // 2A, so match 10 gets the C places, and must get them again when it comes back from target 5.
    for (const [matchNo, target] of [
      [8, '1'],
      [10, '1'],
      [10, '5'],
      [10, '1'],
    ] as const)
      await move(matchNo, target)
    expect(await placesOf()).toBe('1A 2A 1C 2C')
    // Places are free or taken for one time only. At 15:00 match 8 has the A places again, and
    // match 10 joins it there by way of target 3.
    await move(8, '1', '15:00')
    await move(10, '3', '15:00')
    await move(10, '1', '15:00')
    expect(await placesOf()).toBe('1A 2A 1C 2C')
  })

  test('every event can be planned before its draw, which keeps the plan', async () => {
    // Of 56 archers, the eight best skip the first of their rounds.
    await brackets.setPhase(1, MEN!, { phase: 24 })
    // Takes the drawn brackets away, so that what the schedule lists can only come from the
    // events.
    await db.execute('DELETE FROM Finals')
    const below = `${WOMEN}R05`
    const matchesOf = async (code: string) =>
      (await groups.getSchedule(1)).matches.filter(({ eventCode }) => eventCode === code)
    const roundsOf = async (code: string) => {
      const phases = (await matchesOf(code)).map(({ phase }) => phase)
      // Each match is listed with two sides, hence the half. The phases keep the order in which
      // they were first met.
      return [...new Set(phases)].map((phase) => [phase, phases.filter((other) => other === phase).length / 2])
    }
    expect(await roundsOf(below)).toEqual([
      [2, 2],
      [1, 1],
      [0, 1],
    ])
    // The first round stands on phase 32 of the grid but has 24 matches: the 8 pairs in which one
    // of the best would have no opponent are not listed.
    expect(await roundsOf(MEN!)).toEqual([
      [32, 24],
      [16, 16],
      [8, 8],
      [4, 4],
      [2, 2],
      [1, 1],
      [0, 1],
    ])

    const at = { target: '12', date: '2027-06-13', time: '14:30' }
    await groups.saveSchedule(1, { rows: [{ ...at, eventCode: below, teamEvent: 0, matchNo: 4 }] })
    // Planning writes the schedule alone; no bracket may come into being by it.
    expect(await db.query('SELECT * FROM Finals')).toEqual([])
    await recomputeQualificationRanking(db, 1)
    // The draw of the women's event reaches the event below as well, whose planned targets and
    // time must still be there afterwards.
    await groups.generateGroup(1, WOMEN!)
    expect((await groups.getSchedule(1)).schedule).toMatchObject(
      ['0012', '0013'].map((target) => ({ ...at, eventCode: below, target })),
    )
  })
})
