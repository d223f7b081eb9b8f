/*
 * Runs whole races through the store against a real database, once for each dialect. Most tests
 * begin with raceOf, which enters athletes, draws their starts and imports times, and leaves their
 * keys in order of speed in the shared variable keys. Later steps build on that order: keys[0] has
 * run 400 seconds, keys[1] 401 and so on. Expected ranks, pools and places follow from these
 * numbers, so changing the times in raceOf changes what many tests expect.
 */
import { describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { insertRaces } from '../../../../tests/support/races'
import { readBracketEvents } from '../day/day'
import { finalStandings } from '../day/standings'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { createRegistrationsStore } from '../registrations/registrations.store'
import { RUN_ARCHERY_TYPE } from './formats'
import { createRunArcheryStore } from './run-archery.store'

const START = '2027-05-01 09:00:00'

describe.each(DIALECTS)('races on %s', (dialect) => {
  const db = useDatabase(dialect)
  // A constant instead of a random number makes each draw repeatable, so a failure can be
  // reproduced.
  const store = createRunArcheryStore(db, () => 0.5)
  // Filled anew by raceOf. Tests that insert their races themselves must not rely on it.
  let keys: string[]

  /** All archers of the first event, each with a start and a time: the first one is the quickest. */
  async function raceOf(archers: number) {
    await insertRaces(db, { archers, individualEvents: 1, teamEvents: 0 })
    // Before anybody is entered, the qualification lists all who may enter, which is where keys
    // and bibs come from.
    const { rows } = await store.participants(1, 0, 'CLS1F', 0)
    keys = rows.map(({ key }) => key)
    await store.setParticipants(1, 0, 'CLS1F', { keys })
    await store.drawStart(1, 0, 'CLS1F', 0, { start: START })
    // One line an athlete, bib and seconds, rising by one second, so that no two share a time and
    // the ranks are certain.
    const sheet = rows.map(({ bib }, index) => `${bib};${400 + index}`).join('\n')
    return store.importTimes(1, 0, 'CLS1F', 0, { text: sheet })
  }
  const race = (phase = 0) => store.race(1, 0, 'CLS1F', phase)
  // Reads the race afresh on each call, so it shows what is stored now and not what an earlier
  // save returned.
  const row = async (key: string, phase = 0) => (await race(phase)).rows.find((row) => row.key === key)!

  test('runners go from the start list through two semi-finals to the finals', async () => {
    const { imported, errors } = await raceOf(25)
    expect([imported, errors]).toEqual([25, []])
    const { events } = await store.configurePhases(1, 0, 'CLS1F', { firstPhase: 2, semi: 20, final: 20 })
    // Setting up phases only makes places: 20 in each, none filled until advance is called.
    expect(events[0]).toMatchObject({ racing: 25, phases: { 2: { slots: 20, filled: 0 }, 1: { slots: 20 } } })

    expect(await store.advance(1, 0, 'CLS1F', 0)).toMatchObject({ next: 2, sent: 20 })
    const semi = await race(2)
    const pools = keys.slice(0, 4).map((key) => semi.rows.find((row) => row.key === key)?.pool)
    // Places are dealt in a snake: ranks 1 and 4 go to the first pool, 2 and 3 to the second.
    expect(pools).toEqual([1, 2, 2, 1])
    await store.drawStart(1, 0, 'CLS1F', 2, { start: '2027-05-01 14:00:00', groupGap: 20 })
    for (const [index, key] of keys.slice(0, 20).entries()) {
      // Times rise with the index, so the order of the semi-finals is again the order of keys and
      // the best ten are known beforehand.
      await store.saveAthlete(1, 0, 'CLS1F', 2, key, { running: 300 + index })
    }

    await store.advance(1, 0, 'CLS1F', 2)
    const final = await store.participants(1, 0, 'CLS1F', 1)
    const inA = final.rows.filter(({ pool }) => pool === 1).map(({ key }) => keys.indexOf(key) + 1)
    expect(inA.toSorted((a, b) => a - b)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])
    // keys[10] is eleventh and therefore the best of those who missed the first pool of the final.
    const inB = final.rows.find(({ key }) => key === keys[10])!
    await store.saveAthlete(1, 0, 'CLS1F', 1, inB.key, { running: 200 })
    // With 200 seconds he is quicker than all others will be, yet the second pool ranks from 11
    // on, behind the ten places of the first.
    expect((await row(inB.key, 1)).rank).toBe(11)
    await expect(store.advance(1, 0, 'CLS1F', 1)).rejects.toMatchObject({ code: 'NO_NEXT', status: 422 })

    // Papers and ceremonies name the places once everybody is at the line, or out.
    const standings = async () => {
      const [event] = await readBracketEvents(db, { ToId: 1, ToType: RUN_ARCHERY_TYPE })
      return event && finalStandings(event.detail).map(({ rank }) => rank)
    }
    // One finisher is not enough: while others still have neither a time nor a reason to be out,
    // there are no standings.
    expect(await standings()).toBeUndefined()
    for (const { key } of final.rows.filter(({ key }) => key !== inB.key)) {
      await store.saveAthlete(
        1,
        0,
        'CLS1F',
        1,
        key,
        key === keys[0] ? { irm: 7 } : { running: 300 + keys.indexOf(key) },
      )
    }
    // Ten start in the first pool and one does not finish, so nine take ranks 1 to 9. The second
    // pool still begins at 11 and the five who were not sent on follow from 21, which leaves 10
    // vacant.
    expect(await standings()).toEqual(Array.from({ length: 25 }, (_, index) => index + 1).filter((rank) => rank !== 10))
  })

  test('of many who save at once, nobody loses a time', async () => {
    await raceOf(20)
    // The new times run against the imported ones: the last of 20 goes from 419 to 481 seconds and
    // becomes the quickest. A lost save would show as an old time, and a ranking made from a
    // partial view as a wrong winner.
    await Promise.all(keys.map((key, index) => store.saveAthlete(1, 0, 'CLS1F', 0, key, { running: 500 - index })))
    const { rows } = await race()
    expect(keys.map((key) => rows.find((row) => row.key === key)!.running)).toEqual(keys.map((_, index) => 500 - index))
    expect(rows.find(({ rank }) => rank === 1)!.key).toBe(keys.at(-1))
  })

  test('a corrected time of the winner keeps him in front of those with lap times', async () => {
    await raceOf(3)
    const [first, second] = [await row(keys[0]!), await row(keys[1]!)]
    await store.importTimes(1, 0, 'CLS1F', 0, {
      text: `${first.bib};6:00;2:00;2:00;2:00\n${second.bib};6:03;2:01;2:01;2:01`,
    })
    // The three laps add up to 360 seconds and no longer fit a running time of 360.1, so they stop
    // counting. He must still lead, although the second has three laps to show.
    await store.saveAthlete(1, 0, 'CLS1F', 0, first.key, { running: '6:00.1' })
    expect(await row(first.key)).toMatchObject({ rank: 1, running: 360.1, lapsDone: 0 })
    expect(await row(second.key)).toMatchObject({ rank: 2, lapsDone: 3 })

    // Whoever has run longer than his timed laps has run them all; he who has not may be running still.
    await store.importTimes(1, 0, 'CLS1F', 0, { text: `${first.bib};5:55;2:00;;2:00` })
    // 5:55 is 355 seconds against 240 in timed laps. The surplus shows that the untimed lap was
    // run as well, so two laps are enough for the lead.
    expect(await row(first.key)).toMatchObject({ rank: 1, lapsDone: 2 })
    // Here 4:00 equals the two laps exactly, so nothing speaks for a third one. He falls behind
    // both others, though his time is the lowest.
    await store.importTimes(1, 0, 'CLS1F', 0, { text: `${first.bib};4:00;2:00;;2:00` })
    expect((await row(first.key)).rank).toBe(3)
  })

  test('a lap that was mistyped leaves nothing in the running time, which a measured one does not follow', async () => {
    await raceOf(3)
    const [timed, measured] = [keys[0]!, keys[1]!]
    // Clearing the imported time first lets the running time be built from the laps; with a
    // measured time they would not change it.
    await store.saveAthlete(1, 0, 'CLS1F', 0, timed, { running: 0 })
    const times = [160, 100, 100.1, '']
    const laps = [await store.saveLap(1, 0, 'CLS1F', 0, timed, 2, { lapTime: 120 })]
    for (const lapTime of times) laps.push(await store.saveLap(1, 0, 'CLS1F', 0, timed, 1, { lapTime }))
    const runningOf = ({ rows }: (typeof laps)[number]) => rows.find(({ key }) => key === timed)!.running
    // Lap 2 gives 120. Lap 1 then replaces its own former value each time: 120 + 160 = 280, 120 +
    // 100 = 220, 220.1, and 120 once it is emptied. Adding without taking the old value out would
    // give 380 at the third step.
    expect(laps.map(runningOf)).toEqual([120, 280, 220, 220.1, 120])
    await store.saveLap(1, 0, 'CLS1F', 0, timed, 2, { lapTime: '' })
    expect(await row(timed)).toMatchObject({ running: 0, final: 0, rank: 0 })

    for (const lapTime of [160, 100]) await store.saveLap(1, 0, 'CLS1F', 0, measured, 1, { lapTime })
    // This athlete keeps the 401 seconds of the sheet, whatever is entered for his lap.
    expect((await row(measured)).running).toBe(401)
  })

  test('a start that is corrected afterwards moves the clock at the line or the running time, as it was measured', async () => {
    await raceOf(2)
    const key = keys[0]!
    await store.updateEntry(1, 0, 'CLS1F', 0, key, { startAt: '2027-05-01T09:00' })
    await store.saveAthlete(1, 0, 'CLS1F', 0, key, { finish: '09:06:40' })
    const late = { startAt: '2027-05-01 09:00:30' }
    await store.updateEntry(1, 0, 'CLS1F', 0, key, late)
    // Without keepFinish the running time of 400 seconds stands and the clock at the line moves
    // along with the start, from 09:06:40 to 09:07:10.
    expect(await row(key)).toMatchObject({ running: 400, startAt: '2027-05-01T09:00:30' })
    await store.updateEntry(1, 0, 'CLS1F', 0, key, { startAt: '2027-05-01 09:01:00', keepFinish: true })
    // Now the clock at the line stands: from 09:01:00 to 09:07:10 are 370 seconds.
    expect((await row(key)).running).toBe(370)
    const tooEarly = store.saveAthlete(1, 0, 'CLS1F', 0, key, { finish: '08:59:00' })
    await expect(tooEarly).rejects.toMatchObject({ code: 'BAD_FINISH' })
  })

  test('sending on again keeps lots and results, and names those that would go', async () => {
    await raceOf(13)
    await store.configurePhases(1, 0, 'CLS1F', { firstPhase: 1, final: 10 })
    await store.advance(1, 0, 'CLS1F', 0)
    await store.drawStart(1, 0, 'CLS1F', 1, { start: '2027-05-01 15:00:00' })
    // Targets are remembered with the keys, because sending on again must not disturb a draw that
    // has been made.
    const before = (await race(1)).rows.map(({ key, target }) => [key, target])
    await store.saveLap(1, 0, 'CLS1F', 1, keys[0]!, 1, { arrows: 6, hits: 2 })
    await store.saveAthlete(1, 0, 'CLS1F', 1, keys[9]!, { running: 300 })

    await store.setParticipants(1, 0, 'CLS1F', { keys: [keys[2]!], isIn: false })
    // A count of 0 says that no result may be lost. It passes, since keys[2], who has gone, had
    // none in the final.
    await store.advance(1, 0, 'CLS1F', 0, { results: 0 })
    const after = await race(1)
    const standing = before.filter(([key]) => key !== keys[2])
    // Only those who stayed are compared; the one who moves up into the free place is additional
    // and may have any target.
    expect(after.rows.map(({ key, target }) => [key, target])).toEqual(expect.arrayContaining(standing))
    expect(after.rows.find(({ key }) => key === keys[0])).toMatchObject({ loopPenalty: 90 })
    expect(after.rows.map(({ key }) => key)).toContain(keys[10])

    // With 999 seconds keys[9] drops out of the best ten, but he already has a time in the final.
    // That is the one result the next call has to name.
    await store.saveAthlete(1, 0, 'CLS1F', 0, keys[9]!, { running: 999 })
    const again = store.advance(1, 0, 'CLS1F', 0, { results: 0 })
    await expect(again).rejects.toMatchObject({ code: 'RESULTS_ENTERED', stored: { results: 1 } })
    await store.advance(1, 0, 'CLS1F', 0, { results: 1 })
    expect((await race(1)).rows.map(({ key }) => key)).not.toContain(keys[9])
  })

  test('two with one bib get no time from a sheet, and unknown people none at all', async () => {
    await raceOf(3)
    const twin = await row(keys[0]!)
    await store.saveAthlete(1, 0, 'CLS1F', 0, keys[1]!, { bib: twin.bib })
    const { imported, errors } = await store.importTimes(1, 0, 'CLS1F', 0, { text: `${twin.bib};5:00\n999;5:00` })
    // A bib worn by two is as unusable as one worn by nobody: both are reported, and neither
    // athlete gets a time.
    expect([imported, errors]).toEqual([0, [twin.bib, '999']])
    await expect(store.saveLap(1, 0, 'CLS1F', 0, '7-0', 1, { hits: 1 })).rejects.toMatchObject({ code: 'NOT_FOUND' })
    await expect(store.race(1, 0, 'NONE', 0)).rejects.toMatchObject({ code: 'NOT_FOUND' })
  })

  test('archers without a licence get short numbers that nobody else wears', async () => {
    await insertRaces(db, { archers: 4, individualEvents: 1, teamEvents: 0 })
    await db.execute("UPDATE Entries SET EnCode = '1' WHERE EnId = 10001")
    // Two archers share one made-up code, so neither a bib taken from the code nor the code itself
    // could tell them apart.
    await db.execute("UPDATE Entries SET EnCode = 'MANUAL-1E1F2A3B4C5D' WHERE EnId IN (10002, 10003)")
    const { rows } = await store.participants(1, 0, 'CLS1F', 0)
    const entered = await store.setParticipants(1, 0, 'CLS1F', { keys: rows.map(({ key }) => key) })
    const bibs = entered.rows.map(({ key, bib }) => [key, bib]).toSorted()
    // The code 1 is taken as a bib, so 2 and 3 are the next free numbers. Which of the two gets
    // which is left open.
    expect(bibs.slice(0, 3)).toEqual([
      ['10001-0', '1'],
      ['10002-0', expect.stringMatching(/^[23]$/)],
      ['10003-0', expect.stringMatching(/^[23]$/)],
    ])
    expect(new Set(bibs.map(([, bib]) => bib)).size).toBe(4)
  })

  test('a save that rests on a former value is refused, and a note comes and goes', async () => {
    await raceOf(2)
    const key = keys[0]!
    await store.saveAthlete(1, 0, 'CLS1F', 0, key, { note: 'Fell', was: { note: '' } })
    expect((await row(key)).note).toBe('Fell')
    // The sheet gave 400 seconds, so a save that believes in 399 is refused and returns the stored
    // value.
    const stale = store.saveAthlete(1, 0, 'CLS1F', 0, key, { running: 1, was: { running: 399 } })
    await expect(stale).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE', stored: { running: 400 } })
    await store.saveAthlete(1, 0, 'CLS1F', 0, key, { note: '' })
    // An emptied note removes its row instead of storing an empty text.
    expect(await db.query("SELECT MpValue FROM ModulesParameters WHERE MpParameter LIKE 'Notes-%'")).toEqual([])
  })

  test('whoever is no longer registered leaves no race behind', async () => {
    await raceOf(3)
    // A key is the registration's id, a dash and a second number; parseInt stops at the dash, so
    // 10001-0 gives 10001.
    const enId = Number.parseInt(keys[0]!, 10)
    await createRegistrationsStore(db).removeArcherFromSession(enId)
    const { rows } = await race()
    expect(rows.map(({ key }) => key)).toEqual(expect.not.arrayContaining([keys[0]]))
    expect(await db.query('SELECT RaLap FROM RunArchery WHERE RaEntry = ?', [enId])).toEqual([])
  })

  test('a relay is a team of its club, which outlives a new ranking and loses a runner who is gone', async () => {
    await insertRaces(db, { archers: 32, individualEvents: 2, teamEvents: 1 })
    const [event] = (await store.overview(1)).events.filter(({ team }) => team)
    const { rows } = await store.participants(1, 1, event!.code, 0)
    const [relay] = rows
    const entered = await store.setParticipants(1, 1, event!.code, { keys: rows.map(({ key }) => key) })
    expect(entered.rows.map(({ bib }) => bib).toSorted()).toEqual(rows.map((_, index) => String(index + 1)).toSorted())

    // Takes the first and the fourth member: the fourth is to replace the first on lap 1.
    const [first, , , spare] = relay!.members!
    await store.updateEntry(1, 1, event!.code, 0, relay!.key, { runner: { lap: 1, id: spare!.id } })
    // Computing the ranking anew must leave the teams and the changed runner alone, which the
    // following queries check.
    await recomputeQualificationRanking(db, 1)
    const teams = await db.query('SELECT TeCoId FROM Teams WHERE TeEvent = ?', [event!.code])
    expect(teams).toHaveLength(rows.length)
    const components = await db.query<{ TfcId: number }>(
      'SELECT TfcId FROM TeamFinComponent WHERE TfcCoId = ? ORDER BY TfcOrder',
      [Number(relay!.key.split('-')[0])],
    )
    expect(components[0]!.TfcId).toBe(spare!.id)

    // Only members of the club's team may run a lap, so an unknown id is refused.
    const stranger = store.updateEntry(1, 1, event!.code, 0, relay!.key, { runner: { lap: 2, id: 99 } })
    await expect(stranger).rejects.toMatchObject({ code: 'NO_MEMBER' })
    expect(first!.id).not.toBe(spare!.id)
  })
})
