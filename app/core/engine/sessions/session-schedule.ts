import { sqlDateTime } from '../../db/date-time'
import { badRequest } from '../../errors'
import { notNegative, positive } from '../../numbers'
import { isGroup } from '../../records'
import { computeDurationMinutes } from '../../times'

/** What sessions and distances say alike: a distance that leaves something out takes it from its session. */
interface Schedule {
  /** HH:MM, as all times here. */
  startTime?: string
  endTime?: string
  durationMinutes?: number
  comments?: string
  ends?: number
  arrowsPerEnd?: number
  maxScore?: number
  maxPoints?: number
  scoringEnds?: number
  scoringOffset?: number
  warmupEnabled?: boolean
  warmupStartTime?: string
  warmupEndTime?: string
  warmupDurationMinutes?: number
}

export interface DistanceDetail extends Schedule {
  distanceNo?: number
}

/** A shooting session as screens and other programs send it. Of a stored one that stays as it is, its number is enough. */
export interface SessionScheduleItem extends Schedule {
  /** The number under which the session is stored, or null for a new one. */
  originalOrder?: number | null
  name?: string
  /** YYYY-MM-DD; empty while the session has no date. */
  date?: string
  /** Date and time, as YYYY-MM-DD HH:MM:SS. */
  startAt?: string
  endAt?: string
  duration?: number
  options?: string
  location?: string
  targetsCount?: number
  archersPerTarget?: number
  firstTarget?: number
  /** Whether each distance has a schedule of its own; otherwise only the first has one. */
  isDifferentiatedDistances?: boolean
  distanceDetails?: DistanceDetail[]
}

/** What is shot, and below on how many targets, is left out where the list does not say it. */
export interface PlannedDistance {
  number: number
  start: string
  minutes: number
  comments: string
  warmUp?: { start: string; minutes: number }
  ends?: number
  arrows?: number
  maxScore?: number
  scoringEnds?: number
  scoringOffset?: number
}

export interface PlannedSession {
  originalOrder?: number | null
  name: string
  date: string
  location: string
  targets?: number
  archersPerTarget?: number
  firstTarget?: number
  isDifferentiated: boolean
  /** It is stored and stays as it is: only its number counts. */
  isUnchanged: boolean
  /** By their numbers; the first gives the session its start and duration. */
  distances: [PlannedDistance, ...PlannedDistance[]]
}

const MOST_DISTANCES = 8

const textOf = (length: number, ...values: unknown[]) =>
  String(values.find((value) => value != null) ?? '')
    .trim()
    .slice(0, length)

/** The first time of day in a text. */
const timeIn = (text?: string) => /([01]\d|2[0-3]):[0-5]\d/.exec(text ?? '')?.[0]

function minutesUntil(start: string, end?: string) {
  const until = timeIn(end)
  return until ? computeDurationMinutes(start, until) : undefined
}

const instantOf = (dateTime = '') => Date.parse(`${dateTime.replace(' ', 'T')}Z`)

/** The time so many minutes later, on whichever day it falls. */
export const addMinutes = (dateTime: string, minutes: number) => sqlDateTime(instantOf(dateTime) + 60_000 * minutes)

function readWarmUp({ warmupEnabled, warmupStartTime, warmupEndTime, warmupDurationMinutes }: Schedule, end: string) {
  if (!warmupEnabled) return
  const start = timeIn(warmupStartTime) ?? '08:30'
  return { start, minutes: positive(warmupDurationMinutes) ?? minutesUntil(start, warmupEndTime ?? end) ?? 0 }
}

type SessionSchedule = Schedule & Required<Pick<Schedule, 'startTime' | 'durationMinutes' | 'comments'>>

function readDistance(detail: DistanceDetail, index: number, session: SessionSchedule): PlannedDistance {
  const start = timeIn(detail.startTime) ?? session.startTime
  return {
    number: Math.min(MOST_DISTANCES, positive(detail.distanceNo, index + 1)!),
    start,
    minutes: positive(detail.durationMinutes) ?? minutesUntil(start, detail.endTime) ?? session.durationMinutes,
    comments: textOf(255, detail.comments) || (index ? '' : session.comments),
    warmUp: readWarmUp(detail, start),
    ends: positive(detail.ends, session.ends),
    arrows: positive(detail.arrowsPerEnd, session.arrowsPerEnd),
    maxScore: positive(detail.maxScore, detail.maxPoints, session.maxScore, session.maxPoints),
    scoringEnds: notNegative(detail.scoringEnds, session.scoringEnds),
    scoringOffset: notNegative(detail.scoringOffset, session.scoringOffset),
  }
}

/** Nothing for a date that was never set. */
function dateIn(given?: string) {
  const date = textOf(10, given)
  if (!date || date.startsWith('0000')) return ''
  if (Number.isNaN(instantOf(`${date} 00:00`))) throw badRequest('Invalid date')
  return date
}

function readSession(item: SessionScheduleItem, index: number): PlannedSession {
  const startTime = timeIn(item.startTime) ?? timeIn(item.startAt) ?? '09:00'
  const durationMinutes =
    positive(item.durationMinutes, item.duration) ??
    minutesUntil(startTime, item.endTime) ??
    positive((instantOf(item.endAt) - instantOf(item.startAt)) / 60_000) ??
    180
  const session = { ...item, startTime, durationMinutes, comments: textOf(255, item.comments, item.options) }
  // A session without distances is its own first one.
  const details = [item.distanceDetails ?? []].flat().filter(isGroup)
  const distances = (details.length ? details : [session]).map((detail, index) => readDistance(detail, index, session))

  return {
    originalOrder: item.originalOrder,
    name: textOf(100, item.name) || `Session ${index + 1}`,
    date: dateIn(item.date),
    location: textOf(255, item.location),
    targets: positive(item.targetsCount),
    archersPerTarget: positive(item.archersPerTarget),
    firstTarget: positive(item.firstTarget),
    isDifferentiated: Boolean(item.isDifferentiatedDistances),
    isUnchanged: Boolean(item.originalOrder) && Object.keys(item).length === 1,
    distances: distances.sort((a, b) => a.number - b.number) as PlannedSession['distances'],
  }
}

/** By this, sessions are numbered: by date and start, those without a date behind. */
export const startKey = (date: string, start: string) => (date ? `${date} ${start.slice(0, 5)}` : 'undated')

/** Reads a list of sessions and puts them in order. `startOf` says when a stored one begins that stays as it is. */
export function readSchedule(
  items: readonly SessionScheduleItem[],
  startOf: (number: number) => string = () => 'undated',
): PlannedSession[] {
  const keyOf = ({ date, distances, isUnchanged, originalOrder }: PlannedSession) =>
    isUnchanged ? startOf(originalOrder!) : startKey(date, distances[0].start)
  return items.map(readSession).sort((a, b) => keyOf(a).localeCompare(keyOf(b)))
}
