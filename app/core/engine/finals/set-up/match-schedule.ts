/*
 * Keeps the times and targets of an event's matches, and the warm-ups before them. Stored rows are
 * turned into plain values with empty strings for what is not set, changes are laid over these,
 * and the result is turned back into rows. scheduleChanges writes nothing itself: it returns
 * statements for its caller to run in one transaction, under a lock that also covers its reading.
 * Warm-ups refer to matches only by day and time, so they are moved along when a round gets a new
 * start.
 */
import { dayOf } from '../../../days'
import type { Database, Statement } from '../../../db/database'
import { localSqlDateTime } from '../../../db/date-time'
import { rowOf } from '../../../db/rows'
import { ZERO_DATE } from '../../../db/schema/columns'
import { FinSchedule, type FinScheduleRow, type FinWarmupRow } from '../../../db/schema/finals'
import { alignRows, type RowValues } from '../../../db/statements'
import { badRequest } from '../../../errors'
import { notNegative } from '../../../numbers'
import { type Change, requireSeen } from '../../operations/seen'
import { phaseOf, requireSlot } from '../bracket'
import { minutesOf, timeOf } from './round-times'
import { padTarget } from './target-filling'

/** When and where one side of a match shoots. */
export interface ScheduleRow {
  /**
   * Numbers one side, not the pair: a match has an even number and the odd one after it.
   */
  matchNo: number
  /** Four digits; empty for none. */
  target: string
  /**
   * The bare letter, although the table keeps it together with the target.
   */
  letter: string
  date: string
  /**
   * Hours and minutes, "14:30"; empty for none.
   */
  time: string
  /** Minutes. */
  len: number
}
/** One of any event. */
export interface PlannedSide extends Omit<ScheduleRow, 'len'> {
  eventCode: string
  teamEvent: number
}
/** What is left out stays as it is. */
export type ScheduleChange = Change<Pick<ScheduleRow, 'matchNo'> & Partial<ScheduleRow>>

/** A warm-up before the matches of one day and time. */
export interface Warmup {
  day: string
  /**
   * Start of the matches that it precedes; with `day` this is the only link to them.
   */
  matchTime: string
  /**
   * When the warm-up itself begins.
   */
  time: string
  /**
   * Held between 0 and 600 by warmupRows.
   */
  duration: number
  targets: string
  options: string
}

export interface MatchSchedule {
  rows: ScheduleRow[]
  warmups: Warmup[]
}

/**
 * `code` goes into queries and new rows as it is, so it should be the event's stored code.
 */
interface EventKey {
  tournamentId: number
  team: boolean
  code: string
}

/**
 * Cuts the seconds off: "14:30:00" gives "14:30", and null gives an empty string.
 */
const timeIn = (stored: string | null) => (stored ?? '').slice(0, 5)

/**
 * FSLetter holds target and letter together, so the leading digits are removed: "0012B" gives "B",
 * and "0012" gives an empty letter.
 */
const readRow = (row: FinScheduleRow): ScheduleRow => ({
  matchNo: row.FSMatchNo,
  target: row.FSTarget,
  letter: row.FSLetter.replace(/^\d+/, ''),
  date: dayOf(row.FSScheduledDate) ?? '',
  time: timeIn(row.FSScheduledTime),
  len: row.FSScheduledLen,
})

const readWarmup = (row: FinWarmupRow): Warmup => ({
  day: row.FwDay.slice(0, 10),
  matchTime: timeIn(row.FwMatchTime),
  time: timeIn(row.FwTime),
  duration: row.FwDuration,
  targets: row.FwTargets,
  options: row.FwOptions,
})

/**
 * Returns raw rows, because scheduleChanges needs their other columns and compares them with the
 * wanted ones.
 */
const readStored = async (db: Database, { tournamentId, team, code }: EventKey) => ({
  rows: await db.query<FinScheduleRow>(
    'SELECT * FROM FinSchedule WHERE FSTournament = ? AND FSTeamEvent = ? AND FSEvent = ? ORDER BY FSMatchNo',
    [tournamentId, Number(team), code],
  ),
  warmups: await db.query<FinWarmupRow>(
    `SELECT * FROM FinWarmup WHERE FwTournament = ? AND FwTeamEvent = ? AND FwEvent = ?
     ORDER BY FwDay, FwMatchTime, FwTime`,
    [tournamentId, Number(team), code],
  ),
})

export async function readSchedule(db: Database, event: EventKey): Promise<MatchSchedule> {
  const { rows, warmups } = await readStored(db, event)
  return { rows: rows.map(readRow), warmups: warmups.map(readWarmup) }
}

/** When and where all matches of a competition are shot. */
export async function readSchedules(db: Database, tournamentId: number): Promise<PlannedSide[]> {
  const rows = await db.query<FinScheduleRow>('SELECT * FROM FinSchedule WHERE FSTournament = ?', [tournamentId])
  return rows.map((row) => {
    const { len, ...side } = readRow(row)
    return { eventCode: row.FSEvent, teamEvent: row.FSTeamEvent, ...side }
  })
}

/**
 * The starting point for a match that has no row yet, also when checking what the caller had seen.
 */
const EMPTY: Omit<ScheduleRow, 'matchNo'> = { target: '', letter: '', date: '', time: '', len: 0 }

/**
 * Wants two digits for the hour, from "00:00" to "23:59"; "9:30" and "24:00" fail.
 */
const isTime = (time: string) => /^([01]\d|2[0-3]):[0-5]\d$/.test(time)

/**
 * Returns a new object and leaves `row` as it is; scheduleChanges relies on this to tell touched
 * rows from untouched ones. An empty date or time passes the checks and clears the value. Of a
 * letter, the first A to Z counts, so "12b" becomes "B".
 */
function changed(row: ScheduleRow, { was, ...change }: ScheduleChange): ScheduleRow {
  if (change.date && dayOf(change.date) !== change.date) throw badRequest('Invalid date')
  if (change.time && !isTime(change.time)) throw badRequest('Invalid time')
  return {
    ...row,
    ...change,
    ...(change.target !== undefined && { target: padTarget(change.target) }),
    ...(change.letter !== undefined && { letter: /[A-Z]/.exec((change.letter ?? '').toUpperCase())?.[0] ?? '' }),
    ...(change.len !== undefined && { len: notNegative(change.len) ?? 0 }),
  }
}

/** The valid ones, each start before the same matches once. */
export function warmupRows(warmups: readonly Partial<Warmup>[]): Warmup[] {
  const valid = warmups.flatMap((warmup): Warmup[] => {
    const [day, matchTime, time] = [
      dayOf(String(warmup.day ?? '')),
      timeIn(String(warmup.matchTime ?? '')),
      timeIn(String(warmup.time ?? '')),
    ]
    // An incomplete warm-up is dropped without an error, unlike a match with a bad date or time,
    // which is rejected.
    if (!day || ![matchTime, time].every(isTime)) return []
    return [
      {
        day,
        matchTime,
        time,
        duration: Math.min(600, notNegative(warmup.duration) ?? 0),
        targets: String(warmup.targets ?? '')
          .trim()
          .slice(0, 50),
        options: String(warmup.options ?? '')
          .trim()
          .slice(0, 255),
      },
    ]
  })
  const keyOf = ({ day, matchTime, time }: Warmup) => `${day} ${matchTime} ${time}`
  // The first of several equals wins: going backwards, the earlier one overwrites the later in the
  // map. From a1, b, a2 with a1 and a2 sharing a key, the reversed map holds a1, b, and the result
  // is b, a1.
  return [...new Map(valid.toReversed().map((warmup) => [keyOf(warmup), warmup])).values()].toReversed()
}

/** The first moment of each round, "2027-06-13 14:30". */
export function startsOf(rows: Iterable<ScheduleRow>): Map<number, string> {
  const starts = new Map<number, string>()
  for (const { matchNo, date, time } of rows) {
    if (!date || !time) continue
    const phase = phaseOf(matchNo)
    const start = `${date} ${time}`
    // Text compares like time here because day and time have fixed widths. "~" sorts after any
    // digit, so the first start found for a round is taken.
    if (start < (starts.get(phase) ?? '~')) starts.set(phase, start)
  }
  return starts
}

/** The warm-ups of an event once its matches have moved: each goes along with the round that it precedes. */
export function followRounds(
  warmups: readonly Warmup[],
  rowsBefore: Iterable<ScheduleRow>,
  rowsAfter: Iterable<ScheduleRow>,
): Warmup[] {
  const [before, after] = [startsOf(rowsBefore), startsOf(rowsAfter)]
  // Moments at which some round still starts after the change; warm-ups for these must not be
  // pulled away.
  const stays = new Set(after.values())
  return warmups.map((warmup) => {
    const start = `${warmup.day} ${warmup.matchTime}`
    // Matches only the first moment of a round. Where two rounds began together, the one that
    // comes first in the rows decides.
    const phase = [...before].find(([, former]) => former === start)?.[0]
    const next = phase === undefined ? undefined : after.get(phase)
    // Stays put if it preceded no round's start, if its round has no time any more, or if another
    // round starts at that moment now.
    if (!next || stays.has(start)) return warmup
    const [day, matchTime] = next.split(' ') as [string, string]
    // Keeps the gap to the matches: a warm-up at 14:00 for 14:30, whose round moves to 16:00, goes
    // to 840 + 960 - 870 = 930 minutes, 15:30.
    const time = timeOf(minutesOf(warmup.time) + minutesOf(matchTime) - minutesOf(warmup.matchTime))
    return { ...warmup, day, matchTime, time }
  })
}

/**
 * A length or a letter alone does not make a match planned.
 */
const isPlanned = ({ target, date, time }: ScheduleRow) => Boolean(target || date || time)

/** The statements that change the schedule of an event's matches; without `warmups`, those that stand stay. */
export async function scheduleChanges(
  db: Database,
  event: EventKey,
  changes: readonly ScheduleChange[],
  warmups?: readonly Partial<Warmup>[],
): Promise<Statement[]> {
  const stored = await readStored(db, event)
  const before = new Map(stored.rows.map((row) => [row.FSMatchNo, readRow(row)]))
  // Copies the map but shares its row objects, so an untouched row is the very same object in
  // both.
  const after = new Map(before)
  for (const change of changes) {
    const { was } = change
    const matchNo = requireSlot(change.matchNo)
    const row = after.get(matchNo) ?? { matchNo, ...EMPTY }
    const next = changed(row, change)
    // Compared with the row as it stands after earlier changes in the same list, so a second
    // change to one side has to reckon with the first.
    requireSeen(row, { ...next, was })
    after.set(matchNo, next)
  }

  const now = localSqlDateTime()
  const ofEvent = { FSEvent: event.code, FSTeamEvent: Number(event.team), FSTournament: event.tournamentId }
  const wanted = [...after.values()].flatMap((row): RowValues[] => {
    const old = stored.rows.find(({ FSMatchNo }) => FSMatchNo === row.matchNo)
    // Untouched rows pass through exactly as stored, without being rewritten from their shortened
    // values.
    if (old && before.get(row.matchNo) === row) return [old]
    // A row that was emptied is left out of the wanted ones, so it does not stay in the schedule.
    if (!isPlanned(row)) return []
    // Starts from the old row to keep columns that are not set here. Target "0012" and letter "B"
    // are stored as "0012B"; without a target the letter is dropped as well.
    return [
      {
        ...(old ?? rowOf(FinSchedule, ofEvent)),
        FSMatchNo: row.matchNo,
        FSTarget: row.target,
        FSLetter: row.target && row.target + row.letter,
        FSScheduledDate: row.date || ZERO_DATE,
        FSScheduledTime: row.time ? `${row.time}:00` : null,
        FSScheduledLen: row.len,
      },
    ]
  })
  const kept = warmups ? warmupRows(warmups) : stored.warmups.map(readWarmup)
  // Runs through warmupRows again, since two warm-ups that follow their rounds may land on the
  // same day and times, which the key columns below allow only once.
  const moved = warmupRows(followRounds(kept, before.values(), after.values()))
  return [
    ...alignRows('FinSchedule', [...Object.keys(ofEvent), 'FSMatchNo'], stored.rows, wanted, { FSTimestamp: now }),
    ...alignRows(
      'FinWarmup',
      ['FwTournament', 'FwEvent', 'FwTeamEvent', 'FwDay', 'FwMatchTime', 'FwTime'],
      stored.warmups,
      moved.map(({ day, matchTime, time, duration, targets, options }) => ({
        FwTournament: event.tournamentId,
        FwEvent: event.code,
        FwTeamEvent: Number(event.team),
        FwDay: day,
        FwMatchTime: `${matchTime}:00`,
        FwTime: `${time}:00`,
        FwDuration: duration,
        FwTargets: targets,
        FwOptions: options,
      })),
      { FwTimestamp: now },
    ),
  ]
}
