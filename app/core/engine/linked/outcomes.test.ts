/*
 * Runs two SQLite databases side by side, one as a linked computer and one as the web, and checks
 * what becomes of a change made on the first when it reaches the second later. Each test fills
 * both alike, makes a call here through `keep`, lets somebody change the web meanwhile, then
 * replays the settled call there with `run`. Either both sides end up the same, or the replay is
 * rejected with a code or with what the web has stored. The order matters: what is settled before
 * a call describes the state that the web is compared with.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { insertRaces } from '../../../../tests/support/races'
import type { Database } from '../../db/database'
import type { FinalsRow, IndividualsRow } from '../../db/schema'
import type { Api } from '../operations/domains'
import { stores } from '../operations/stores'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import type { Call } from './journal'
import { settleAfter, settleBefore } from './outcomes'

const here = useDatabase('sqlite')
const web = useDatabase('sqlite')
/**
 * Setup loops over both, so that ids, ranks and bibs agree at the start; a call carries such
 * values as they are, without translating them.
 */
const both = [here, web]

type Functions = Record<string, (...args: readonly unknown[]) => Promise<unknown>>
/**
 * Finds the store by domain and the method by name, as a call names them in plain text. The casts
 * switch off type checks, so a misspelt name shows up as a TypeError when the test runs.
 */
const run = (db: Database, { domain, name, args }: Call) =>
  (stores[domain as keyof Api](db) as unknown as Functions)[name]!(...args)

/** Makes a change here as a linked computer does, and answers how the web gets it. */
async function keep(domain: keyof Api, name: string, ...args: unknown[]): Promise<Call> {
  // Has to come before the change: it reads earlier values and choices from the same database that
  // `run` is about to alter.
  const meant = await settleBefore(here, { domain, name, args })
  await run(here, meant)
  return settleAfter(here, meant)
}

test('who goes on by lot in a race, and whose time a bib stands for, is the same on the web', async () => {
  for (const db of both) await insertRaces(db, { archers: 25, individualEvents: 1, teamEvents: 0 })
  const race = [1, 0, 'CLS1F'] as const
  const { rows } = await stores.runArchery(here).participants(...race, 0)
  const keys = rows.map(({ key }) => key)
  for (const db of both) {
    const store = stores.runArchery(db)
    await store.setParticipants(...race, { keys })
    await store.drawStart(...race, 0, { start: '2027-05-01 09:00:00' })
    // Ten go on out of 25. With 400 for everybody, times alone can't say which ten.
    await store.configurePhases(...race, { firstPhase: 1, final: 10 })
  }
  // All are equal, and somebody else wears the first bib by now.
  const sheet = rows.map(({ bib }) => `${bib};400`).join('\n')
  const times = await keep('runArchery', 'importTimes', ...race, 0, { text: sheet })
  // Now the first bib belongs to the second athlete, and the second bib to nobody. Read by bib
  // alone, the sheet would give the second athlete his 400 from the first line and leave the first
  // athlete without a time, so the check for 400 in every row would fail.
  await stores.runArchery(web).updateEntry(...race, 0, keys[0]!, { bib: 'new' })
  await stores.runArchery(web).updateEntry(...race, 0, keys[1]!, { bib: rows[0]!.bib })
  await run(web, times)
  expect((await stores.runArchery(web).race(...race, 0)).rows.every(({ running }) => running === 400)).toBe(true)

  const sent = await keep('runArchery', 'advance', ...race, 0, {})
  // A correction comes too late for the final that is run already.
  await stores.runArchery(web).saveAthlete(...race, 0, keys[0]!, { running: 390 })
  await run(web, sent)
  // Sorted, because who is in the final counts here, not the order of the rows.
  const finalists = async (db: Database) =>
    (await stores.runArchery(db).race(...race, 1)).rows.map(({ key }) => key).sort()
  expect(await finalists(web)).toEqual(await finalists(here))
  // Two empty finals would be equal as well, so the number is checked too.
  expect(new Set(await finalists(web)).size).toBe(10)

  // The sheet says 400 for this athlete and the web has 380 by now. Replaying the same call must
  // not overwrite that; the rejection names the stored time under his bib.
  await stores.runArchery(web).saveAthlete(...race, 0, keys[2]!, { running: 380 })
  await expect(run(web, times)).rejects.toMatchObject({ stored: { times: { [rows[2]!.bib]: 380 } } })
})

test('what was decided by ranks, or switched over, comes to the same on the web, and once', async () => {
  for (const db of both) {
    await insertCompetition(db, createCompetition({ archers: 40, individualEvents: 2, teamEvents: 1, arrows: 36 }))
    await recomputeQualificationRanking(db, 1)
  }
  const places = (db: Database) => db.query('SELECT QuId, QuTarget, QuLetter FROM Qualifications ORDER BY QuId')
  const placed = await keep('participants', 'bulk', 1, { op: 'targets-from-ranking', params: { startTarget: 1 } })
  // The archer with the lowest score gets 360 on the web, which changes the ranking there. The
  // targets must still come out as they did here, so the replay can't work them out from the web's
  // own ranks.
  const [last] = await web.query<{ QuId: number }>('SELECT QuId FROM Qualifications ORDER BY QuScore LIMIT 1')
  await stores.results(web).set(1, { QuId: last!.QuId, QuD1Score: 360 })
  await run(web, placed)
  expect(await places(web)).toEqual(await places(here))
  // A shift is relative. An archer on target 5 goes to 7 here and to 6 on the web; shifting him by
  // 2 again would put him on 8, which nobody wanted, so the replay is refused.
  const shifted = await keep('participants', 'bulk', 1, { op: 'shift-targets', params: { offset: 2 } })
  await stores.participants(web).bulk(1, { op: 'shift-targets', params: { offset: 1 } })
  await expect(run(web, shifted)).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE' })

  const { events } = await stores.brackets(here).overview(1)
  const { code } = events[0]!
  const { pendingTies } = await stores.brackets(here).detail(1, code)
  // Settles each open tie by taking the ids in the order in which they are listed, keyed by the
  // rank they share.
  const order = Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids]))
  const draw = await keep('brackets', 'shootOff', 1, code, { order })
  // Somebody has come since, whom the draw does not know.
  const { entryId } = await stores.registration(web).upsertRegistration({
    tournamentId: 1,
    session: 1,
    archerCode: '900001A',
    firstName: 'Jo',
    lastName: 'Late',
    sex: 0,
    divisionCode: 'CL',
    ageClassCode: 'S1F',
    classCode: 'S1F',
    clubCode: '9901',
    clubName: 'Late',
  })
  await stores.results(web).set(1, { QuId: entryId, QuD1Score: 359 })
  await run(web, draw)
  const bracket = async (db: Database) =>
    (await stores.brackets(db).detail(1, code)).finals.map(({ FinMatchNo, FinAthlete }) => [FinMatchNo, FinAthlete])
  // Takes the even number of a pair that has an athlete; the opponent has the next number, as the
  // sides of the result below show.
  const full = (await bracket(here)).find(([matchNo, athlete]) => matchNo! % 2 === 0 && athlete)!
  const swap = await keep('brackets', 'swap', 1, code, full[0])
  // The web has made the same swap already. Swapping once more would undo it, so the replay has to
  // leave the bracket alone.
  await stores.brackets(web).swap(1, code, full[0]!)
  await run(web, swap)
  expect(await bracket(web)).toEqual(await bracket(here))

  // A result is nobody else's.
  const sides = [6, 0].map((score, side) => ({ matchNo: full[0]! + side, score }))
  const result = await keep('brackets', 'enterMatch', 1, code, full[0], { mode: 'result', sides })
  // After this swap the two match numbers stand for the other athlete each, and the 6 points would
  // go to the loser. Hence the replay is rejected.
  await stores.brackets(web).swap(1, code, full[0]!)
  await expect(run(web, result)).rejects.toMatchObject({ code: 'MATCHES_REDRAWN' })
})

test('a draw ranks everybody behind the cut on the web by what counts there, whoever has come since', async () => {
  const ranks = async (db: Database) => {
    const rows = await db.query<{ IndRank: number }>('SELECT IndRank FROM Individuals ORDER BY IndId')
    return rows.map(({ IndRank }) => IndRank)
  }
  for (const db of both) {
    const competition = createCompetition({ archers: 12, individualEvents: 1, teamEvents: 0 })
    // The cut lies behind rank 8.
    Object.assign(competition.Events[0]!, { EvFinalFirstPhase: 4, EvNumQualified: 8 })
    for (const [index, row] of competition.Qualifications.entries()) {
      // Scores fall from 300 to 220 over the first nine archers, and the last three share 210.
      // Without golds or nines nothing parts them, so all three rank 10th.
      Object.assign(row, { QuScore: 300 - 10 * Math.min(index, 9), QuGold: 0, QuXnine: 0 })
    }
    await insertCompetition(db, competition)
    await recomputeQualificationRanking(db, 1)
  }
  const draw = await keep('brackets', 'shootOff', 1, 'CLS1F', {})
  expect(await ranks(here)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 10, 10])
  const { entryId } = await stores.registration(web).upsertRegistration({
    tournamentId: 1,
    session: 1,
    archerCode: '900001A',
    firstName: 'Jo',
    lastName: 'Late',
    sex: 0,
    divisionCode: 'CL',
    ageClassCode: 'S1F',
    classCode: 'S1F',
    clubCode: '9901',
    clubName: 'Late',
  })
  // With 360 the newcomer leads the web by score, yet the eight places drawn stay. He comes first
  // behind the cut, as 9th; the former 9th becomes 10th and the three level ones 11th. His rank
  // stands last in the list because it is sorted by id.
  await stores.results(web).set(1, { QuId: entryId, QuD1Score: 360 })
  await run(web, draw)
  const expected = [1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 11, 11, 9]
  expect(await ranks(web)).toEqual(expected)
  await stores.brackets(web).enterMatch(1, 'CLS1F', 8, { mode: 'result', sides: [{ matchNo: 8, score: 6 }] })
  // A new ranking after the first result must not lift the newcomer above those drawn.
  await recomputeQualificationRanking(web, 1)
  expect(await ranks(web)).toEqual(expected)
})

test('whoever is gone on the web leaves his place in a draw to the first one behind, and moves nobody else', async () => {
  const competition = createCompetition({ archers: 12, individualEvents: 1, teamEvents: 0, arrows: 36 })
  const [main] = competition.Events
  Object.assign(main!, { EvFinalFirstPhase: 2, EvNumQualified: 4 })
  // Copied after the phase and the number of places are set, so this event has four places too. It
  // starts at rank 5 and takes ranks 5 to 8, which makes rank 9 the first one behind.
  competition.Events.push({ ...main!, EvCode: 'LEVEL', EvCodeParent: main!.EvCode, EvFirstQualified: 5 })
  // One competition object serves both databases, so slots can be compared by athlete id.
  for (const db of both) {
    await insertCompetition(db, competition)
    await recomputeQualificationRanking(db, 1)
  }
  const draw = await keep('brackets', 'shootOff', 1, main!.EvCode, {})
  const slots = async (db: Database) => {
    const rows = await db.query<FinalsRow>('SELECT * FROM Finals WHERE FinAthlete > 0 ORDER BY FinEvent, FinMatchNo')
    return rows.map(({ FinEvent, FinMatchNo, FinAthlete }) => [FinEvent, FinMatchNo, FinAthlete])
  }
  const [next] = await here.query<IndividualsRow>('SELECT * FROM Individuals WHERE IndRank = 9')
  const [gone] = await here.query<IndividualsRow>('SELECT * FROM Individuals WHERE IndRank = 2')
  await web.execute('UPDATE Entries SET EnIndFEvent = 0 WHERE EnId = ?', [gone!.IndId])
  await run(web, draw)
  const drawn = await slots(here)
  expect(drawn).toHaveLength(8)
  // Rank 9 steps straight into the slot of rank 2. Nobody moves up within the first event, and
  // nobody changes over from the second.
  expect(await slots(web)).toEqual(
    drawn.map(([event, match, id]) => [event, match, id === gone!.IndId ? next!.IndId : id]),
  )
})

test('nothing is deleted on which others have gone on working', async () => {
  for (const db of both)
    await insertCompetition(db, createCompetition({ archers: 40, individualEvents: 2, teamEvents: 1 }))
  const [event] = (await stores.teams(web).load(1)).events
  const archers = await web.query<{ EnId: number }>('SELECT EnId FROM Entries ORDER BY EnId')
  const team = { event: event!.EvCode, name: 'Guests', code: 'GUESTS', members: [archers[0]!.EnId] }
  const card = { type: 'A', number: 1, name: 'Guests', template: 'badge-portrait' }
  const official = { license: '', firstName: 'Ada', lastName: 'Martin', typeId: 9 }
  const ids = []
  for (const db of both) {
    await stores.teams(db).setMode(1, { event: team.event, mode: 2 })
    const { teamId } = await stores.teams(db).saveTeam(1, team)
    await stores.awards(db).addCeremony(1, { event: 'RM', finEvent: 1, team: 0 })
    await stores.badges(db).saveCard(1, card)
    await stores.tv(db).addRule(1, { name: 'Hall', id: 7 })
    await stores.tv(db).addPage(1, 7, { kind: 'text', text: 'Welcome', id: 8 })
    ids.push({ teamId, judge: (await stores.tournament(db).createJudge(1, official)).id })
  }
  // The deletions below name teams and judges by id, so they would hit others if the two databases
  // had numbered them differently.
  expect(ids[0]).toEqual(ids[1])
  const [{ teamId, judge } = { teamId: 0, judge: 0 }] = ids

  // The deletions are made here one after another while the list is built; the functions beside
  // them wait for the loop. So each call is settled before anybody goes on working on the web.
  const deletions: [Call, () => Promise<unknown>][] = [
    [
      await keep('tv', 'deletePage', 1, 8),
      () => stores.tv(web).updatePage(1, 8, { kind: 'text', text: 'Lunch at noon' }),
    ],
    [await keep('tv', 'deleteRule', 1, 7), () => stores.tv(web).addPage(1, 7, { kind: 'text', text: 'Bus at six' })],
    [
      await keep('teams', 'deleteTeam', 1, { teamId }),
      () => stores.teams(web).saveTeam(1, { ...team, teamId, members: [archers[1]!.EnId] }),
    ],
    [
      await keep('awards', 'deleteCeremony', 1, { key: 'RM|1|0' }),
      () => stores.awards(web).updateCeremony(1, { key: 'RM|1|0', patch: { awarders: { 1: 2 } } }),
    ],
    [await keep('badges', 'deleteCard', 1, 'A', 1), () => stores.badges(web).saveCard(1, { ...card, name: 'Press' })],
    [
      await keep('tournament', 'deleteJudge', 1, judge),
      () => stores.tournament(web).updateJudge(1, judge, { ...official, lastName: 'Durand' }),
    ],
  ]
  // A refused deletion leaves its row in place, which the TV rule needs: its page must still be
  // there after the first round. The name of the call is the message if an expectation fails.
  for (const [deletion, goOn] of deletions) {
    await goOn()
    await expect(run(web, deletion), deletion.name).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE' })
  }
})

test('an imported list takes back nobody whom others have changed since', async () => {
  for (const db of both) await insertCompetition(db, createCompetition({ archers: 4 }))
  const [one, other] = await web.query<{ EnId: number; EnCode: string; EnDivision: string; EnClass: string }>(
    'SELECT EnId, EnCode, EnDivision, EnClass FROM Entries ORDER BY EnId',
  )
  const rows = [one!, other!].map(({ EnCode, EnDivision, EnClass }, index) => ({
    licenseNumber: EnCode,
    sessionOrder: '1',
    divisionCode: EnDivision,
    classCode: EnClass,
    targetLabel: `${20 + index}A`,
  }))
  const list = { tournamentId: 1, existingMode: 'upsert', rows }
  const imported = await keep('registrationImport', 'commitImportRegistrations', list)
  // The status is not in the list, so this change doesn't stand in the way and the next replay
  // goes through.
  await stores.participants(web).setStatus(1, { enIds: [one!.EnId], status: 5 })
  await run(web, imported)
  // The list put this archer on 21A and somebody has moved him to 9C since. Running the list again
  // would take that back, so it is rejected with the place he has now.
  await stores.registration(web).updateTargetAssignment(1, other!.EnId, { QuSession: 1, QuTarget: 9, QuLetter: 'C' })
  await expect(run(web, imported)).rejects.toMatchObject({
    stored: { archers: { [other!.EnId]: { QuTarget: 9, QuLetter: 'C' } } },
  })
})

test('neither pools nor events go with matches that were shot on the web since', async () => {
  for (const db of both) {
    await insertCompetition(db, createCompetition({ archers: 56, individualEvents: 4, teamEvents: 1 }))
    await recomputeQualificationRanking(db, 1)
  }
  const { code } = (await stores.roundRobin(here).context(1)).events[0]!
  for (const db of both) await stores.roundRobin(db).generate(1, code, { settings: { groups: 1 } })
  const days = (time: string) => ({ days: [{ date: '2027-03-14', time, rounds: [1, 2, 3] }], firstTarget: 1 })
  const planned = await keep('roundRobin', 'saveSchedule', 1, code, days('09:00'))
  await stores.roundRobin(web).saveSchedule(1, code, days('10:00'))
  await expect(run(web, planned)).rejects.toMatchObject({ stored: { days: days('10:00').days } })

  const deletions = [
    await keep('roundRobin', 'deleteConfig', 1, code),
    await keep('rules', 'setRules', 1, { kind: 'team-event', id: code, action: 'delete' }),
  ]
  const { matches } = await stores.roundRobin(web).listMatches(1, code)
  // A match with a bye has no two opponents to enter scores for.
  const { group, round, sides } = matches.find(({ sides }) => sides.every(({ isBye }) => !isBye))!
  // The second side gets 51 in one end, so the match ends 200 to 201 and not in a tie.
  const scores = sides.map(({ matchNo }, side) => ({ matchNo, ends: [50, 50 + side, 50, 50], irm: 0 }))
  await stores.roundRobin(web).saveMatchScore(1, code, { group, round, sides: scores })
  for (const deletion of deletions) {
    await expect(run(web, deletion)).rejects.toMatchObject({
      code: 'MATCHES_SHOT',
      stored: { shotMatches: expect.any(Number) },
    })
  }
  // Whoever takes an event away because nobody shoots it has said so.
  const unshot = [1, { kind: 'team-event', id: code, action: 'delete', was: { shotMatches: 0 } }]
  // The call brings its own `was`, so settling keeps the 0 it claims and doesn't count the web's
  // matches in its place. The web has one shot by now, and the deletion fails.
  const meant = await settleBefore(web, { domain: 'rules', name: 'setRules', args: unshot })
  await expect(run(web, meant)).rejects.toMatchObject({ code: 'MATCHES_SHOT' })
})

test('lists of records that somebody has renewed since stay', async () => {
  const record = {
    recordCode: 'FR',
    category: 'CLS1F',
    distance: '70 m',
    total: 600,
    maxScore: 720,
    date: '2026-01-01',
  }
  for (const db of both) {
    await insertCompetition(db, createCompetition({ archers: 2 }))
    await stores.records(db).importRecords(1, { rows: [record] })
  }
  const activated = await keep('records', 'activate', 1, { codes: ['FR'] })
  // The web activates a newer list with 610 points, then imports the old one again. What was sent
  // would now put 600 back in force, and the rejection shows the date of the list that stays.
  await stores.records(web).importRecords(1, { rows: [{ ...record, total: 610, date: '2026-06-01' }] })
  await stores.records(web).activate(1, { codes: ['FR'] })
  await stores.records(web).importRecords(1, { rows: [record] })
  await expect(run(web, activated)).rejects.toMatchObject({ stored: { lists: { FR: '1 · 2026-06-01' } } })
})
