/*
 * Runs the same scenarios on every supported database, each on a competition inserted afresh. The
 * bracket stores work on the same rows as the setup stores: they draw the brackets and enter
 * arrows, which brings an event into the states where a change of its set-up must be refused.
 * Within a test the calls build on one another, so their order matters. Refusals are told apart
 * mostly by their `code`, since a caller has to know whether data changed meanwhile, a match has
 * started or a bracket is already drawn.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { updateRows } from '../../../db/statements'
import { classificationEvents } from '../../rules/classification-events'
import { createBracketStore } from '../bracket.store'
import { createFinalsSetupStore } from './finals-setup.store'
import { createLineupsStore } from './lineups.store'

const [WOMEN, TEAMS] = ['CLS1F', 'CLS1T']

describe.each(DIALECTS)('around the brackets on %s', (dialect) => {
  const db = useDatabase(dialect)
  const [brackets, teamBrackets] = [createBracketStore(db), createBracketStore(db, { team: true })]
  const [setup, teamSetup] = [createFinalsSetupStore(db), createFinalsSetupStore(db, { team: true })]

  beforeEach(async () => {
    const competition = createCompetition({ archers: 40 })
    // Adds the events for the lower places, among them the one ending in `R13` that the first test
    // reads.
    competition.Events.push(...classificationEvents(competition.Events[0]!, 16, []))
    await insertCompetition(db, competition)
  })

  test('the format reaches all classification events, until somebody has shot', async () => {
    const change = { fin: { ends: 4 }, phases: [{ phase: 4, elim: true, twoPerTarget: true }] }
    const saved = await setup.saveSettings(1, WOMEN, { ...change, was: { fin: { ends: 5 } } })
    expect(saved).toMatchObject({ fin: { ends: 4, arrows: 3 }, started: false })
    // The length of the list counts too: no phase but 4 may have taken on both flags.
    expect(saved.phases.filter(({ elim, twoPerTarget }) => elim && twoPerTarget)).toMatchObject([{ phase: 4 }])
    expect(await setup.settings(1, `${WOMEN}R13`)).toMatchObject({ fin: { ends: 4 } })
    // The save above has made it 4, so a sender who still believes in 5 is turned away.
    await expect(setup.saveSettings(1, WOMEN, { fin: { ends: 3 }, was: { fin: { ends: 5 } } })).rejects.toMatchObject({
      code: 'CHANGED_MEANWHILE',
    })

    await brackets.shootOff(1, WOMEN)
    // A single arrow on one side is enough for the event to count as started.
    await brackets.enterMatch(1, WOMEN, 16, { sides: [{ matchNo: 16, arrows: 'L' }] })
    await expect(setup.saveSettings(1, WOMEN, { matchMode: 0 })).rejects.toMatchObject({ code: 'MATCHES_STARTED' })
    // The start does not close everything: two matches for a phase can still be set, and
    // `matchMode` 1 passes where 0 was refused.
    await setup.saveSettings(1, WOMEN, { matchMode: 1, phases: [{ phase: 8, twoMatches: true }] })
  })

  test('the field goes on to the last target of a session that begins behind another one', async () => {
    // The last target is 21 + 10 - 1 = 30; the size of the session alone would give 10.
    await db.transaction([updateRows('Session', { SesFirstTarget: 21, SesTar4Session: 10 }, { SesTournament: 1 })])
    expect((await setup.settings(1, WOMEN)).targetCount).toBe(30)
  })

  test('a schedule keeps what is not sent, and its warm-ups move along with their round', async () => {
    const at = { date: '2027-06-13', time: '14:30' }
    const warmup = { day: at.date, matchTime: at.time, time: '14:00', duration: 900, targets: '1-8', options: '' }
    // Of these three warm-ups one is left: the second replaces the first, which has the same day
    // and times, and the third names no match time.
    await setup.saveSchedule(1, WOMEN, {
      rows: [
        { matchNo: 16, target: '12', letter: 'b', ...at },
        { matchNo: 17, ...at },
        { matchNo: 18, len: 20 },
      ],
      warmups: [warmup, { ...warmup, duration: 10 }, { ...warmup, matchTime: '' }],
    })
    const moved = await setup.saveSchedule(1, WOMEN, {
      rows: [16, 17].map((matchNo) => ({ matchNo, time: '15:15', was: { time: '14:30' } })),
    })
    // The round moves by 45 minutes and takes its warm-up from 14:00 to 14:45, though no warm-ups
    // were sent. Side 18 has a length but no day or time, so it is not listed.
    expect(moved).toEqual({
      rows: [
        { matchNo: 16, target: '0012', letter: 'B', date: at.date, time: '15:15', len: 0 },
        { matchNo: 17, target: '', letter: '', date: at.date, time: '15:15', len: 0 },
      ],
      warmups: [{ ...warmup, matchTime: '15:15', time: '14:45', duration: 600 }],
    })
    // Target 0012 stands there, not the 0011 that this sender saw.
    const late = { matchNo: 16, target: '13', was: { target: '0011' } }
    await expect(setup.saveSchedule(1, WOMEN, { rows: [late] })).rejects.toMatchObject({ status: 409 })
    await expect(setup.saveSchedule(1, WOMEN, { rows: [{ ...late, matchNo: 256 }] })).rejects.toThrow('No bracket')
    const emptied = await setup.saveSchedule(1, WOMEN, { rows: [{ matchNo: 17, date: '', time: '' }], warmups: [] })
    expect(emptied).toMatchObject({ rows: [{ matchNo: 16 }], warmups: [] })
  })

  test('opponents who have changed places go on as they stand', async () => {
    await brackets.shootOff(1, WOMEN)
    const enter = (matchNo: number, arrows: string[]) =>
      brackets.enterMatch(1, WOMEN, matchNo, {
        sides: arrows.map((arrows, side) => ({ matchNo: matchNo + side, arrows })),
      })
    const athletesIn = ({ finals }: { finals: { FinMatchNo: number; FinAthlete: number }[] }, ...slots: number[]) =>
      slots.map((slot) => finals.find(({ FinMatchNo }) => FinMatchNo === slot)!.FinAthlete)
    const [WIN, LOSS] = ['LLLLLLLLL', 'JJJJJJJJJ']
    await enter(16, [WIN, LOSS])
    // Notes who won match 16 (slot 8), who won match 18 (slot 9) and who lost in slot 17.
    const before = athletesIn(await enter(18, [WIN, LOSS]), 8, 9, 17)
    // Either side may name the match; the answer gives the lower number of the two.
    expect(await setup.swap(1, WOMEN, 9)).toEqual({ ok: true, matchNo: 8 })
    // Slot 9 now belongs to whoever comes out of match 16. When its result is turned round, the
    // archer of slot 17 must go there, and the winner of match 18 must stay in slot 8.
    expect(athletesIn(await enter(16, [LOSS, WIN]), 8, 9)).toEqual([before[1], before[2]])
    await expect(setup.swap(1, WOMEN, 16)).rejects.toMatchObject({ code: 'MATCH_STARTED' })
  })

  test('an archer of the same club may come into a team, and the line-up of each time is kept', async () => {
    const lineups = createLineupsStore(db)
    const [team] = (await teamBrackets.detail(1, TEAMS)).entrants
    await expect(lineups.lineup(1, TEAMS, team!.id)).rejects.toMatchObject({ code: 'BRACKET_NOT_READY' })
    await teamBrackets.shootOff(1, TEAMS)
    // The draw that opens the line-ups also closes the settings of how teams are made up.
    await expect(teamSetup.saveSettings(1, TEAMS, { team: { partial: true } })).rejects.toMatchObject({
      code: 'BRACKET_DRAWN',
    })

    const { members, candidates } = await lineups.lineup(1, TEAMS, team!.id)
    const [out, coming] = [members[1]!, candidates[0]!]
    const changed = await lineups.substitute(1, TEAMS, team!.id, { out: out.id, in: coming.id, at: '2027-06-13T14:30' })
    // Who comes in takes over the position of the one who leaves, so the order of the other
    // members holds.
    expect(changed.members.map(({ id }) => id)).toEqual([members[0]!.id, coming.id, members[2]!.id])
    expect(changed.log).toEqual([{ order: out.order, out: out.name, in: coming.name, at: '2027-06-13 14:30' }])
    await expect(lineups.substitute(1, TEAMS, team!.id, { out: out.id, in: 1 })).rejects.toMatchObject({
      code: 'LINEUP_INVALID',
    })

    // Two changes of one time are kept as one: who shot until then, and who does from then on.
    const others = { out: members[2]!.id, in: changed.candidates.find(({ id }) => id !== out.id)!.id }
    const both = await lineups.substitute(1, TEAMS, team!.id, { ...others, at: '2027-06-13T14:30' })
    expect(both.log.map(({ order }) => order)).toEqual([2, 3])
    // Taking back the first change at its own time leaves nobody replaced in position 2, so that
    // entry goes and only the one for position 3 stays.
    const back = { out: coming.id, in: out.id, at: '2027-06-13T14:30' }
    expect((await lineups.substitute(1, TEAMS, team!.id, back)).log.map(({ order }) => order)).toEqual([3])
  })
})
