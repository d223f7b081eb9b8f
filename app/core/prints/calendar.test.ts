/*
 * Checks how a stored competition becomes calendar items, and how an item becomes the text of an
 * ics file. The tests of items write rows to SQLite and read them back through the day store; the
 * last test needs no database and gives `toIcs` one item full of awkward characters.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { useDatabase } from '../../../tests/support/databases'
import { english } from '../../../tests/support/document-context'
import { rowOf } from '../db/rows'
import { Scheduler, Session } from '../db/schema/competition'
import { FinSchedule, FinWarmup } from '../db/schema/finals'
import { insertRows } from '../db/statements'
import { createDayStore } from '../engine/day/day.store'
import { createBracketStore } from '../engine/finals/bracket.store'
import { calendarItems } from './calendar'
import { type CalendarItem, toIcs } from './ics'

const db = useDatabase('sqlite')
const SUNDAY = '2026-05-17'

test('has the sessions to their last distance, the programme, and each round of the finals that starts together', async () => {
  const competition = createCompetition({ archers: 14, individualEvents: 1, teamEvents: 0 })
  Object.assign(competition.DistanceInformation[0]!, { DiDuration: 60, DiWarmStart: '09:00:00', DiWarmDuration: 30 })
  Object.assign(competition.DistanceInformation[1]!, { DiDuration: 60 })
  const pool = { SesTournament: 1, SesType: 'E', SesName: 'Pools', SesDtStart: `${SUNDAY} 23:00:00` }
  // This end is the midnight before the start, so the item is expected to run two hours instead,
  // from 23:00 to 01:00.
  competition.Session.push(rowOf(Session, { ...pool, SesOrder: 1, SesDtEnd: `${SUNDAY} 00:00:00` }))
  await insertCompetition(db, competition)
  await createBracketStore(db).shootOff(1, 'CLS1F')
  const line = { SchTournament: 1, SchDay: '2026-05-16' }
  const at = { FSTournament: 1, FSEvent: 'CLS1F', FSScheduledDate: SUNDAY, FSScheduledTime: '10:00:00' }
  await db.transaction([
    ...insertRows('Scheduler', [
      rowOf(Scheduler, { ...line, SchStart: '09:30:00', SchSesType: 'Q', SchSesOrder: 1, SchTitle: 'Qualification' }),
      rowOf(Scheduler, { ...line, SchStart: '12:30:00', SchTitle: 'Lunch', SchSubTitle: 'Bar', SchTargets: '1-4' }),
    ]),
    ...insertRows('FinSchedule', [
      rowOf(FinSchedule, { ...at, FSMatchNo: 8, FSTarget: '001', FSScheduledLen: 25 }),
      rowOf(FinSchedule, { ...at, FSMatchNo: 10, FSTarget: '002' }),
      rowOf(FinSchedule, { ...at, FSMatchNo: 4, FSScheduledTime: '11:00:00' }),
    ]),
    ...insertRows('FinWarmup', [
      rowOf(FinWarmup, { FwTournament: 1, FwEvent: 'CLS1F', FwDay: SUNDAY, FwTime: '09:40:00', FwTargets: '1-4' }),
    ]),
  ])

  const items = calendarItems(await createDayStore(db).readPrinted(1, {}), english.t)
  const event = 'Arc classique Senior 1 Femme'
  // Ends are compared by clock time alone. The first session runs from its warm-up at 09:00 to
  // 11:45, as its last distance begins at 10:45 and takes 60 minutes. Matches 8 and 10 start
  // together and make one item, which lasts the 25 minutes that only one of them gives; the
  // semi-final, without a length, gets 20.
  expect(items.map(({ start, end, title }) => [start, end.slice(-5), title])).toEqual([
    ['2026-05-16 09:00', '11:45', 'Départ 1'],
    ['2026-05-16 09:30', '10:00', 'Qualification'],
    ['2026-05-16 12:30', '13:00', 'Lunch — Bar'],
    [`${SUNDAY} 09:40`, '10:00', `${event} — Warm-up`],
    [`${SUNDAY} 10:00`, '10:25', `${event} — Quarter-finals`],
    [`${SUNDAY} 11:00`, '11:20', `${event} — Semi-finals`],
    [`${SUNDAY} 23:00`, '01:00', 'Pools'],
  ])
  expect(items[4]!.description.split('\n')).toHaveLength(2)
  expect(items[5]!.description).toBe('— · ? — ?')
  // Both sessions have the order 1, so the type in the identifier keeps them apart.
  expect(items.map(({ uid }) => uid)).toEqual(expect.arrayContaining(['ses-Q1', 'ses-E1']))
})

// The last distance begins at 10:45. A session end at 12:00 lies after that and is taken; one at
// 10:30 lies before it, so two hours are added, which gives 12:45.
test.each([
  ['with its session', '12:00:00', '12:00'],
  ['after two hours', '10:30:00', '12:45'],
])('a last distance of unknown length ends %s', async (_, end, expected) => {
  const competition = createCompetition({ archers: 2, individualEvents: 1, teamEvents: 0 })
  competition.Session[0]!.SesDtEnd = `2026-05-16 ${end}`
  await insertCompetition(db, competition)
  const [session] = calendarItems(await createDayStore(db).readPrinted(1, {}), english.t)
  expect(session).toMatchObject({ start: '2026-05-16 09:30', end: `2026-05-16 ${expected}` })
})

const item: CalendarItem = {
  uid: 'a\r\nSUMMARY:forged',
  start: '2026-05-16 09:30',
  end: '2026-05-16 10:00',
  title: 'Lunch, bar; \\o/',
  location: '',
  description: `One\r\nTwo ${'é'.repeat(60)}`,
}

test('writes lines that every calendar program reads', () => {
  const options = { name: 'Cup', code: 'TAE 2024_B', domain: 'club.example', now: Date.UTC(2026, 4, 1, 8) }
  const text = toIcs([item], options)
  const lines = text.split('\r\n')
  // The limit counts bytes, not characters: unfolded, the description line has 81 characters but
  // 141 bytes, as each é takes two.
  expect(Math.max(...lines.map((line) => new TextEncoder().encode(line).length))).toBeLessThanOrEqual(75)
  // Joins the folded lines again and skips the first six, which precede the event. The empty
  // location yields no line, and the last empty string shows that the text ends with a line break.
  expect(text.replaceAll('\r\n ', '').split('\r\n').slice(6)).toEqual([
    'BEGIN:VEVENT',
    'UID:aSUMMARY:forged@tae-2024-b.club.example',
    'DTSTAMP:20260501T080000Z',
    'DTSTART:20260516T093000',
    'DTEND:20260516T100000',
    'SUMMARY:Lunch\\, bar\\; \\\\o/',
    `DESCRIPTION:One\\nTwo ${'é'.repeat(60)}`,
    'END:VEVENT',
    'END:VCALENDAR',
    '',
  ])
})
