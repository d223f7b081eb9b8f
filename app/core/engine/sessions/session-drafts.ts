import { groupBy } from '../../collections'
import { type Day, dayOf } from '../../days'
import { type DistanceInformationRow, type SessionRow, type TournamentRow, ZERO_TIME } from '../../db/schema'
import { addProgramMinutes, computeDurationMinutes, timeToMinutes } from '../../times'
import type { DistanceDetail, SessionScheduleItem } from './session-schedule'

/** What is shot over one distance, and when. */
export type DistanceDraft = Required<Omit<DistanceDetail, 'durationMinutes' | 'warmupDurationMinutes' | 'maxPoints'>>

/** A shooting session as its organiser plans it: a request holds it as it is. */
export interface SessionDraft
  extends Required<
    Pick<SessionScheduleItem, 'name' | 'location' | 'targetsCount' | 'archersPerTarget' | 'isDifferentiatedDistances'>
  > {
  /** The number under which it is stored, or null. */
  originalOrder: number | null
  /** Empty while it has none; then its times mean nothing. */
  date: Day
  /** By their numbers. */
  distanceDetails: [DistanceDraft, ...DistanceDraft[]]
}

/** What sessions take from their competition. */
export interface SessionSetting {
  /** Its first day. */
  from: Day
  location: string
  distances: number
  ends: number
  maxScore: number
}

export const sessionSetting = ({
  ToWhenFrom,
  ToWhere,
  ToNumDist,
  ToNumEnds,
  ToMaxDistScore,
}: Pick<TournamentRow, 'ToWhenFrom' | 'ToWhere' | 'ToNumDist' | 'ToNumEnds' | 'ToMaxDistScore'>): SessionSetting => ({
  from: dayOf(ToWhenFrom) ?? '',
  location: ToWhere.trim(),
  distances: ToNumDist,
  ends: ToNumEnds,
  maxScore: ToMaxDistScore,
})

const THREE_HOURS = 180

/** A column of MariaDB goes on counting behind midnight. */
export const timeOf = (stored: string) => addProgramMinutes(stored, 0)

/** A schedule without a note and a warm-up. */
const plainSchedule = ({ startTime, endTime }: Pick<DistanceDraft, 'startTime' | 'endTime'>) => ({
  startTime,
  endTime,
  comments: '',
  warmupEnabled: false,
  warmupStartTime: '08:30',
  warmupEndTime: startTime,
})

/** When a session takes place, where Ianseo knows no times of its distances; a new competition stores midnight. */
function ownTimes(session: SessionRow | undefined) {
  const [start = '', end = ''] = [session?.SesDtStart, session?.SesDtEnd].map((moment) => moment?.slice(11, 16))
  return start && start !== '00:00'
    ? { start, minutes: end && end !== '00:00' ? computeDurationMinutes(start, end) : 0 }
    : undefined
}

/**
 * When a distance is shot, else its session, and for how many minutes: 0 where nobody said it. Nothing as long as there
 * is no time: a new competition stores midnight and no length.
 */
export function storedTimes(distance?: DistanceInformationRow, session?: SessionRow) {
  const { DiDay = '', DiStart = ZERO_TIME, DiDuration = 0 } = distance ?? {}
  const isTimed = dayOf(DiDay) && (DiStart !== ZERO_TIME || DiDuration > 0)
  return isTimed ? { start: timeOf(DiStart), minutes: DiDuration } : ownTimes(session)
}

/** When a session begins as long as nobody has said it. */
const MORNING = { start: '09:00', minutes: 0 }

/** When a stored session begins, by its first distance where that has a day and a time. */
export const beginningOf = (first?: DistanceInformationRow, session?: SessionRow) => ({
  date: dayOf(first?.DiDay ?? '') ?? dayOf(session?.SesDtStart ?? '') ?? '',
  ...(storedTimes(first, session) ?? MORNING),
})

/** As long as most distances take, and no longer than until the next one of that day. */
function usualMinutes({ DiDay, DiStart }: DistanceInformationRow, rows: readonly DistanceInformationRow[]): number {
  const later = rows.filter((row) => row.DiDay === DiDay && row.DiStart > DiStart)
  return Math.min(THREE_HOURS, ...later.map((row) => computeDurationMinutes(DiStart, row.DiStart)))
}

/** Without a length of its own, a warm-up lasts until its distance begins. */
function readSchedule(row: DistanceInformationRow, rows: readonly DistanceInformationRow[], session?: SessionRow) {
  const { DiDay, DiDuration, DiOptions, DiWarmStart, DiWarmDuration } = row
  const { start: startTime, minutes } = storedTimes(row, session) ?? MORNING
  const endTime = addProgramMinutes(startTime, DiDuration || minutes || usualMinutes(row, rows))
  const schedule = { ...plainSchedule({ startTime, endTime }), comments: DiOptions.trim() }
  if (DiWarmStart === ZERO_TIME && !DiWarmDuration) return schedule
  const warmupStartTime = dayOf(DiDay) ? timeOf(DiWarmStart) : '08:30'
  const warmupEndTime = DiWarmDuration ? addProgramMinutes(warmupStartTime, DiWarmDuration) : startTime
  return { ...schedule, warmupEnabled: true, warmupStartTime, warmupEndTime }
}

function readDistance(
  row: DistanceInformationRow,
  rows: readonly DistanceInformationRow[],
  session?: SessionRow,
): DistanceDraft {
  const [ends, arrowsPerEnd] = [row.DiEnds || 10, row.DiArrows || 3]
  return {
    ...readSchedule(row, rows, session),
    distanceNo: row.DiDistance,
    ends,
    arrowsPerEnd,
    maxScore: row.DiMaxpoints || 10 * ends * arrowsPerEnd,
    scoringEnds: row.DiScoringEnds,
    scoringOffset: row.DiScoringOffset,
  }
}

const hasSchedule = ({ DiStart, DiDuration, DiWarmStart, DiWarmDuration, DiOptions }: DistanceInformationRow) =>
  DiStart !== ZERO_TIME || DiDuration > 0 || DiWarmStart !== ZERO_TIME || DiWarmDuration > 0 || DiOptions.trim() !== ''

/** Without a schedule of its own, it has that of the main one; and the same shape, where nothing is stored of it. */
function readFurther(main: DistanceDraft, distanceNo: number, rows: readonly DistanceInformationRow[]): DistanceDraft {
  const row = rows.find(({ DiDistance }) => DiDistance === distanceNo)
  return {
    ...main,
    ...(row && readDistance(row, rows)),
    distanceNo,
    ...(!(row && hasSchedule(row)) && plainSchedule(main)),
  }
}

export const isQualification = (type: string) => type.trim().toUpperCase() === 'Q'

function readSession(
  number: number,
  session: SessionRow | undefined,
  rows: readonly DistanceInformationRow[],
  setting: SessionSetting,
): SessionDraft {
  // The competition may shoot fewer distances by now, or more.
  const numbers = Array.from({ length: setting.distances || rows.length }, (_, index) => index + 1)
  const [first, ...others] = rows.filter(({ DiDistance }) => numbers.includes(DiDistance))
  const main = first && readDistance(first, others, session)
  const { date, start, minutes } = beginningOf(first, session)
  return {
    originalOrder: number,
    name: session?.SesName.trim() || `Session ${number}`,
    date,
    targetsCount: session?.SesTar4Session || 1,
    archersPerTarget: session?.SesAth4Target || 1,
    location: session?.SesLocation.trim() ?? '',
    isDifferentiatedDistances: others.some(hasSchedule),
    distanceDetails: main
      ? [main, ...numbers.slice(1).map((number) => readFurther(main, number, others))]
      : plainDistances(setting, start, minutes),
  }
}

const compareDrafts = (one: SessionDraft, other: SessionDraft) => {
  const keyOf = ({ date, distanceDetails: [{ startTime }], originalOrder }: SessionDraft) =>
    [date ? `${date} ${startTime}` : 'undated', String(originalOrder ?? 9999).padStart(4, '0')].join(' ')
  return keyOf(one).localeCompare(keyOf(other))
}

/**
 * The competition's sessions by date and start, those without a date behind. One that has none yet starts with a session
 * on its first day, which is not stored.
 */
export function normalizeSessionDrafts(
  sessions: readonly SessionRow[],
  distanceRows: readonly DistanceInformationRow[],
  setting: SessionSetting,
): SessionDraft[] {
  const rows = sessions.filter(({ SesType }) => isQualification(SesType))
  const distances = groupBy(
    distanceRows.filter(({ DiType, DiSession }) => isQualification(DiType) && DiSession > 0),
    ({ DiSession }) => DiSession,
  )
  const numbers = new Set([...rows.map(({ SesOrder }) => SesOrder), ...distances.keys()])
  const drafts = [...numbers].map((number) => {
    const session = rows.find(({ SesOrder }) => SesOrder === number)
    return readSession(number, session, distances.get(number) ?? [], setting)
  })
  if (drafts.length || !setting.from) return drafts.sort(compareDrafts)
  return [createSuggestedSession([], setting, setting.from, getDefaultFirstSession(setting.from))]
}

/** The sessions as drafts, from the rows of a competition's bundle. */
export const sessionDraftsOf = ({
  tournament,
  sessions,
  distance_info,
}: {
  tournament: Parameters<typeof sessionSetting>[0]
  sessions: readonly SessionRow[]
  distance_info: readonly DistanceInformationRow[]
}) => normalizeSessionDrafts(sessions, distance_info, sessionSetting(tournament))

/** When the first session of a competition begins: on Saturdays after lunch. */
export const getDefaultFirstSession = (day: Day) => (new Date(day).getUTCDay() === 6 ? '14:00' : '09:00')

/** One for each distance of the competition, as long as no session says what is shot there. */
function plainDistances({ distances, ends, maxScore }: SessionSetting, startTime: string, minutes = 0) {
  const shape = { ends: ends || 10, arrowsPerEnd: 3, scoringEnds: 0, scoringOffset: 0 }
  return Array.from({ length: Math.max(1, distances) }, (_, index) => ({
    ...plainSchedule({ startTime, endTime: addProgramMinutes(startTime, minutes || THREE_HOURS) }),
    ...shape,
    distanceNo: index + 1,
    maxScore: maxScore || 10 * shape.ends * shape.arrowsPerEnd,
  })) as SessionDraft['distanceDetails']
}

/** The next of names that count: "Départ 2" beside "Départ 1". */
function nextName(drafts: readonly SessionDraft[]) {
  const names = drafts.map(({ name }) => name)
  const [word = 'Qualification '] = names.flatMap((name) => name.match(/^.* (?=\d{1,2}$)/) ?? []).slice(-1)
  let number = drafts.length + 1
  while (names.includes(word + number)) number++
  return word + number
}

/** A new session of three hours, in the shape of those that there are. */
export function createSuggestedSession(
  drafts: readonly SessionDraft[],
  setting: SessionSetting,
  date: Day,
  startTime: string,
): SessionDraft {
  const [model] = drafts
  return {
    originalOrder: null,
    name: nextName(drafts),
    date,
    targetsCount: model?.targetsCount ?? 20,
    archersPerTarget: model?.archersPerTarget ?? 4,
    location: setting.location,
    isDifferentiatedDistances: false,
    distanceDetails: plainDistances(setting, startTime).map((distance, index) => {
      const known = model?.distanceDetails[index] ?? model?.distanceDetails[0]
      if (!known) return distance
      const { ends, arrowsPerEnd, maxScore, scoringEnds, scoringOffset } = known
      return { ...distance, ends, arrowsPerEnd, maxScore, scoringEnds, scoringOffset }
    }) as SessionDraft['distanceDetails'],
  }
}

/** What was shot over the distances alike is shot alike in its new shape, and its best score follows. */
export const reshapeDistances = (
  distances: SessionDraft['distanceDetails'],
  { ends, arrowsPerEnd }: Pick<DistanceDraft, 'ends' | 'arrowsPerEnd'>,
) => {
  const [former] = distances
  return distances.map((distance) => {
    const shape = {
      ends: distance.ends === former.ends ? ends : distance.ends,
      arrowsPerEnd: distance.arrowsPerEnd === former.arrowsPerEnd ? arrowsPerEnd : distance.arrowsPerEnd,
    }
    const growth = (shape.ends * shape.arrowsPerEnd) / (distance.ends * distance.arrowsPerEnd)
    return { ...distance, ...shape, maxScore: Math.round(distance.maxScore * growth) }
  }) as SessionDraft['distanceDetails']
}

/** Whether it ends on the day after its date. */
export const endsNextDay = ({ startTime, endTime }: Pick<DistanceDraft, 'startTime' | 'endTime'>) =>
  timeToMinutes(endTime) <= timeToMinutes(startTime)

/** The list as a request holds it: of what is stored and stays as it is, the number alone. */
export const buildSessionsPayload = (
  drafts: readonly SessionDraft[],
  stored: readonly SessionDraft[],
): SessionScheduleItem[] =>
  drafts.map((draft) =>
    draft.originalOrder && stored.includes(draft) ? { originalOrder: draft.originalOrder } : draft,
  )
