import { groupBy } from '../../collections'
import { addDays, type Day, dayOf, daysBetween } from '../../days'
import type { Database, Statement } from '../../db/database'
import { rowOf } from '../../db/rows'
import { type DistanceInformationRow, type SessionRow, ZERO_DATE, ZERO_DATE_TIME, ZERO_TIME } from '../../db/schema'
import { DistanceInformation, Session } from '../../db/schema/competition'
import { alignRows, insertRows } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import type { Fields } from '../../records'
import { beginningOf } from './session-drafts'
import { MOST_ARCHERS_PER_TARGET } from './session-places'
import { addMinutes, type PlannedDistance, type PlannedSession, startKey } from './session-schedule'

/** The rows of a competition's shooting sessions, all of the type Q. */
interface SessionRows {
  sessions: SessionRow[]
  distances: DistanceInformationRow[]
}

export const readSessionRows = async (db: Database, tournamentId: number): Promise<SessionRows> => ({
  sessions: await db.query("SELECT * FROM Session WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder", [
    tournamentId,
  ]),
  distances: await db.query(
    "SELECT * FROM DistanceInformation WHERE DiTournament = ? AND DiType = 'Q' ORDER BY DiSession, DiDistance",
    [tournamentId],
  ),
})

/** The statements that turn the stored rows into the wanted ones. */
export const sessionChanges = async (db: Database, stored: SessionRows, wanted: SessionRows): Promise<Statement[]> => [
  ...alignRows(
    'Session',
    ['SesTournament', 'SesOrder', 'SesType'],
    stored.sessions,
    await fitRows(db, 'Session', wanted.sessions),
  ),
  ...alignRows(
    'DistanceInformation',
    ['DiTournament', 'DiSession', 'DiDistance', 'DiType'],
    stored.distances,
    await fitRows(db, 'DistanceInformation', wanted.distances),
  ),
]

/** The numbers of the sessions; one may have distances and no row of its own. */
export function sessionNumbers({ sessions, distances }: SessionRows): number[] {
  const numbers = [...sessions.map(({ SesOrder }) => SesOrder), ...distances.map(({ DiSession }) => DiSession)]
  return [...new Set(numbers)].sort((a, b) => a - b)
}

/** When a stored session begins, as the sessions of a list are put in order. */
export function startOfStored({ sessions, distances }: SessionRows, number: number): string {
  const { date, start } = beginningOf(
    distances.find(({ DiSession }) => DiSession === number),
    sessions.find(({ SesOrder }) => SesOrder === number),
  )
  return startKey(date, start)
}

/** A schedule as somebody has read it, by the names under which a competition's bundle holds it. */
export interface StoredSchedule {
  /** With the columns of their first distance where they were listed on their own. */
  sessions?: readonly object[]
  distance_info?: readonly object[]
}

/** What a new schedule changes. Who shoots where stands in the same rows and may change meanwhile. */
const SCHEDULED = [
  ...['SesOrder', 'SesName', 'SesTar4Session', 'SesAth4Target', 'SesFirstTarget', 'SesDtStart', 'SesDtEnd'],
  ...['SesLocation', 'DiSession', 'DiDistance', 'DiDay', 'DiStart', 'DiDuration', 'DiWarmStart', 'DiWarmDuration'],
  ...['DiOptions', 'DiEnds', 'DiArrows', 'DiMaxpoints', 'DiScoringEnds', 'DiScoringOffset'],
]

/** Whether these are still the stored rows, as far as they were read at all. */
function areStored(stored: readonly Fields[], read: readonly Fields[] | undefined): boolean {
  if (!read) return true
  const rows = read.filter(({ SesType = 'Q', DiType = 'Q' }) => SesType === 'Q' && DiType === 'Q')
  const isSame = (one: Fields, other: Fields) =>
    SCHEDULED.every((column) => !(column in one) || (one[column] ?? null) === (other[column] ?? null))
  return rows.length === stored.length && rows.every((row) => stored.some((now) => isSame(row, now)))
}

export function isStoredSchedule({ sessions, distances }: SessionRows, was: StoredSchedule): boolean {
  const firstOf = ({ SesOrder }: SessionRow) =>
    distances.find(({ DiSession, DiDistance }) => DiSession === SesOrder && DiDistance === 1)
  const listed = sessions.map((session) => ({ ...firstOf(session), ...session }))
  return areStored(listed, was.sessions as Fields[]) && areStored(distances, was.distance_info as Fields[])
}

const UNSCHEDULED = {
  DiOptions: '',
  DiDay: ZERO_DATE,
  DiStart: ZERO_TIME,
  DiDuration: 0,
  DiWarmStart: ZERO_TIME,
  DiWarmDuration: 0,
  DiTargets: '',
}

/**
 * Gives all sessions that many distances, since no arrow can be entered of one that they lack: each is shot as their first
 * one, and has no times yet.
 */
export async function addDistances(db: Database, tournamentId: number, count: number): Promise<Statement[]> {
  const { distances } = await readSessionRows(db, tournamentId)
  const added = [...groupBy(distances, ({ DiSession }) => DiSession).values()].flatMap((rows) =>
    Array.from({ length: count }, (_, index) => index + 1)
      .filter((number) => !rows.some(({ DiDistance }) => DiDistance === number))
      .map((number) => ({ ...rows[0]!, ...UNSCHEDULED, DiDistance: number })),
  )
  return insertRows('DistanceInformation', await fitRows(db, 'DistanceInformation', added))
}

/** The distances that a new session starts from: those of the first session that has any. */
const modelDistances = (stored: readonly DistanceInformationRow[]): DistanceInformationRow[] =>
  stored.filter(({ DiSession }) => DiSession === stored[0]?.DiSession).map((row) => ({ ...row, ...UNSCHEDULED }))

function sessionRow(plan: PlannedSession, stored = rowOf(Session, {})): SessionRow {
  const { start, minutes } = plan.distances[0]
  const SesDtStart = plan.date ? `${plan.date} ${start}:00` : ZERO_DATE_TIME
  return {
    ...stored,
    SesName: plan.name,
    SesTar4Session: plan.targets ?? (stored.SesTar4Session || 1),
    SesAth4Target: Math.min(MOST_ARCHERS_PER_TARGET, plan.archersPerTarget ?? (stored.SesAth4Target || 4)),
    SesFirstTarget: plan.firstTarget ?? (stored.SesFirstTarget || 1),
    SesDtStart,
    SesDtEnd: plan.date ? addMinutes(SesDtStart, minutes) : ZERO_DATE_TIME,
    SesLocation: plan.location,
  }
}

/** A distance that is shot some days after the first one moves along with it. */
function dayAfterMove(date: Day, first: DistanceInformationRow | undefined, distance: DistanceInformationRow): Day {
  const [from, day] = [dayOf(first?.DiDay ?? ''), dayOf(distance.DiDay)]
  return date && from && day ? addDays(date, daysBetween(from, day)) : date
}

function scheduleOf({ start, minutes, comments, warmUp }: PlannedDistance, date: Day) {
  const timeOf = (time?: string) => (date && time ? `${time}:00` : ZERO_TIME)
  return {
    DiOptions: comments,
    DiDay: date || ZERO_DATE,
    DiStart: timeOf(start),
    DiDuration: minutes,
    DiWarmStart: timeOf(warmUp?.start),
    DiWarmDuration: warmUp?.minutes ?? 0,
  }
}

/** One row for each distance, whether planned or known before; the first one stands in for those without a plan. */
function distanceRows(plan: PlannedSession, stored: readonly DistanceInformationRow[]): DistanceInformationRow[] {
  const count = Math.max(...plan.distances.map(({ number }) => number), ...stored.map(({ DiDistance }) => DiDistance))
  return Array.from({ length: count }, (_, index) => {
    const number = index + 1
    const distance = plan.distances.find((planned) => planned.number === number) ?? plan.distances[0]
    const before = stored.find(({ DiDistance }) => DiDistance === number) ?? rowOf(DistanceInformation, {})
    const ends = distance.ends ?? (before.DiEnds || 10)
    const arrows = distance.arrows ?? (before.DiArrows || 3)
    return {
      ...before,
      ...(number === 1 || plan.isDifferentiated
        ? scheduleOf(distance, dayAfterMove(plan.date, stored[0], before))
        : UNSCHEDULED),
      DiDistance: number,
      DiEnds: ends,
      DiArrows: arrows,
      DiMaxpoints: distance.maxScore ?? (before.DiMaxpoints || 10 * ends * arrows),
      DiTourRules: '',
      DiScoringEnds: distance.scoringEnds ?? before.DiScoringEnds,
      DiScoringOffset: distance.scoringOffset ?? before.DiScoringOffset,
    }
  })
}

/**
 * The rows of a planned session under its number. `source` is the number under which it is stored: what the plan does
 * not say, such as who shoots where, comes from there.
 */
export function rowsOfSession(
  tournamentId: number,
  number: number,
  plan: PlannedSession,
  stored: SessionRows,
  source?: number,
): SessionRows {
  const session = stored.sessions.find(({ SesOrder }) => SesOrder === source)
  const distances = stored.distances.filter(({ DiSession }) => DiSession === source)
  const keys = { DiTournament: tournamentId, DiSession: number, DiType: 'Q' }
  const isStored = plan.isUnchanged && session
  const wanted = isStored
    ? { session, distances }
    : {
        session: sessionRow(plan, session),
        distances: distanceRows(plan, distances.length ? distances : modelDistances(stored.distances)),
      }
  return {
    sessions: [{ ...wanted.session, SesTournament: tournamentId, SesOrder: number, SesType: 'Q' }],
    distances: wanted.distances.map((row) => ({ ...row, ...keys })),
  }
}
