/*
 * Reads a competition's day through its store, for each database dialect. Every test starts from a
 * newly inserted competition of 32 archers, changes it through the bracket and line-up stores or
 * by direct statements, and reads it again. Results are compared with what the bracket stores
 * return, or searched as JSON text for what must not appear.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { type Competition, createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { insertRow, updateRows } from '../../db/statements'
import { createBracketStore } from '../finals/bracket.store'
import { createLineupsStore } from '../finals/set-up/lineups.store'
import { publicationChoice } from '../registrations/entry-privacy.store'
import { classificationEvents } from '../rules/classification-events'
import { bracketMatches } from './bracket-matches'
import { createDayStore } from './day.store'
import { participantRows } from './participants'

const WOMEN = 'CLS1F'
const TEAMS = 'CLS1T'

describe.each(DIALECTS)('the day of a competition on %s', (dialect) => {
  const db = useDatabase(dialect)
  const day = createDayStore(db)
  const archers = createBracketStore(db)
  const teams = createBracketStore(db, { team: true })
  let competition: Competition

  beforeEach(async () => {
    competition = createCompetition({ archers: 32 })
    // Adds events below the first one; the first test expects CLS1FR05 among them, with CLS1F as
    // its parent.
    competition.Events.push(...classificationEvents(competition.Events[0]!, 8, []))
    await insertCompetition(db, competition)
  })

  // A match takes two neighbouring slots and is named by the lower one: `win(teams, TEAMS, 4)`
  // gives slot 4 a score of 6 and slot 5 a score of 2.
  const win = (store: typeof archers, code: string, matchNo: number) =>
    store.enterMatch(1, code, matchNo, {
      sides: [
        { matchNo, score: 6 },
        { matchNo: matchNo + 1, score: 2 },
      ],
      mode: 'result',
    })

  test('it has every bracket as it is read by itself', async () => {
    await archers.shootOff(1, WOMEN)
    await win(archers, WOMEN, 16)
    await teams.shootOff(1, TEAMS)
    await win(teams, TEAMS, 4)

    const { events } = await day.readDay(1, {})
    // Archers before teams, as `readBracketEvents` joins them; the comparison below depends on
    // that order.
    const overviews = [await archers.overview(1), await teams.overview(1)]
    expect(events.map(({ code, team }) => [code, team])).toEqual(
      overviews.flatMap(({ events }) => events.map(({ code, team }) => [code, team])),
    )
    for (const { code, team, detail } of events) {
      // `archers: false` fits `readDay`, which reads teams without the other archers of their
      // clubs.
      expect(await (team ? teams : archers).detail(1, code, { archers: false })).toMatchObject(detail)
    }
    const [match] = bracketMatches(events[0]!.detail)
    // The time of storing comes from the clock, so only its beginning is checked.
    expect(match).toMatchObject({ matchNo: 16, won: 'shooting', stored: expect.stringMatching(/^20\d\d-/) })
    // CLS1FR05 still waits but counts as played, because `eventOf` also accepts a slot in which
    // someone is awaited.
    expect(events.map(({ code, parent, status, isPlayed }) => [code, parent, status, isPlayed])).toEqual([
      [WOMEN, '', 'running', true],
      ['CLS1FR05', WOMEN, 'waiting', true],
      ['CLS1H', '', 'ready', false],
      [TEAMS, '', 'running', true],
    ])
  })

  test('a match that is over keeps who shot it for a team, and the next one has who came in since', async () => {
    await teams.shootOff(1, TEAMS)
    await win(teams, TEAMS, 4)
    const { finals } = await win(teams, TEAMS, 6)
    // The winner of slot 4 moves on to slot 0, so one team can be looked at in a finished match
    // and in the one after it.
    const team = finals.find(({ FinMatchNo }) => FinMatchNo === 4)!.FinAthlete
    const lineups = createLineupsStore(db)
    const { members, candidates } = await lineups.lineup(1, TEAMS, team)
    const [out, coming] = [members[0]!, candidates[0]!]
    // A moment this far ahead lies after the end of match 4, whenever the test runs.
    // `findEntrants` undoes only those replacements that came after a match's end.
    await lineups.substitute(1, TEAMS, team, { out: out.id, in: coming.id, at: '2099-05-16T14:30' })

    const { events } = await day.readDay(1, {})
    const matches = bracketMatches(events.at(-1)!.detail)
    // A team's `club` text lists its members. The substitute takes the place of `members[0]`, so
    // the first name shows the exchange: the old one in slot 4, the new one in slot 0.
    const shooters = [4, 0].map((number) => matches.find(({ matchNo }) => matchNo === number)!.a.club.split(', ')[0])
    expect(shooters).toEqual([out.name, coming.name])
  })

  test('reading it writes nothing; for a document, whatever waits for its draw is ranked, and teams have all archers', async () => {
    const { events } = await day.readDay(1, {})
    expect(events.map(({ status, detail }) => [status, detail.entrants.length])).toEqual(Array(4).fill(['waiting', 0]))
    // Had the read ranked anyone, as `readPrinted` does beforehand, there would be rows here.
    expect(await db.query('SELECT IndId FROM Individuals')).toEqual([])

    const printed = await day.readPrinted(1, {})
    // The second event gets its archers from the main one, which is ranked but not yet drawn, so
    // it goes on waiting.
    expect(printed.brackets.map(({ status }) => status)).toEqual(['ready', 'waiting', 'ready', 'ready'])
    expect(printed.brackets.at(-1)!.detail.entrants[0]!.archers).not.toEqual([])
    // Documents hand the rows to whatever shapes them.
    expect(participantRows(printed)).toHaveLength(32)
  })

  test('who opposes publication has no name anywhere, and a namesake keeps his', async () => {
    const { brackets } = await day.readPrinted(1, {})
    // This first read also ranks the teams; without it there would be no entrants to take two
    // members from.
    const [member, other] = brackets.at(-1)!.detail.entrants[0]!.members!
    const name = { EnFirstName: 'Unmistakable', EnName: 'Anne' }
    await db.transaction([
      updateRows('Entries', { ...name, EnCode: 'SECRET' }, { EnId: member!.id }),
      updateRows('Entries', name, { EnId: other!.id }),
      publicationChoice(db, 1, member!.id, true),
    ])

    const shown = await day.readDay(1, { anonymous: true })
    const text = JSON.stringify([shown, await day.readPrinted(1, { anonymous: true })])
    expect(text).not.toContain('SECRET')
    expect(text).toContain(`"name":"ARCHER #${member!.id}"`)
    // No brace or opening bracket may stand between the id and the family name, so both belong to
    // the same object.
    const peopleNamed = [...text.matchAll(/\{"id":(\d+)[^{}[]*"familyName":"Unmistakable"/g)].map(([, id]) =>
      Number(id),
    )
    expect(new Set(peopleNamed)).toEqual(new Set([other!.id]))
    // Shows that the licence does appear without the flag, so its absence above means something.
    expect(JSON.stringify(await day.readDay(1, {}))).toContain('SECRET')
  })

  test('it has no birth dates, and no brackets of races', async () => {
    await db.transaction([
      updateRows('Tournament', { ToType: 48 }, { ToId: 1 }),
      insertRow('FinSchedule', { FSEvent: WOMEN, FSTeamEvent: 0, FSMatchNo: 0, FSTournament: 1, FSTarget: '0001' }),
    ])
    const { tournament, participants, sessions, events, schedule } = await day.readDay(1, {})
    expect(tournament).toMatchObject({ ToCode: 'TEST1' })
    expect(participants).toHaveLength(32)
    expect(JSON.stringify(participants)).not.toContain('-03-14')
    expect(sessions).toEqual([{ order: 1, name: 'Départ 1', firstTarget: 1 }])
    // The schedule is read from its own table, so the inserted row stays although no event is left
    // to show it.
    expect([events, schedule.length]).toEqual([[], 1])
    await expect(day.readDay(2, {})).rejects.toMatchObject({ status: 404 })
  })
})
