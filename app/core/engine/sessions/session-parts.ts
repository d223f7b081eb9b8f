import { type Day, dayOf } from '../../days'
import { type DistanceInformationRow, type SessionRow, type TournamentRow, ZERO_TIME } from '../../db/schema'
import { timeToMinutes } from '../../times'
import {
  type DistanceDraft,
  isQualification,
  normalizeSessionDrafts,
  type SessionDraft,
  sessionSetting,
  storedTimes,
  timeOf,
} from './session-drafts'

/** What takes place of a session at one time: the shooting over a distance, or the warm-up before it. */
export interface SessionPart {
  day: Day
  distance: DistanceDraft
  isMain: boolean
  isWarmup: boolean
  start: string
  /** 0 where nobody has said how long it takes. */
  minutes: number
}

function partsOf(
  { originalOrder, date, distanceDetails }: SessionDraft,
  sessions: readonly SessionRow[],
  rows: readonly DistanceInformationRow[],
): SessionPart[] {
  const session = sessions.find(({ SesType, SesOrder }) => isQualification(SesType) && SesOrder === originalOrder)
  const timed = distanceDetails.flatMap((distance, index) => {
    const row = rows.find(
      ({ DiType, DiSession, DiDistance }) =>
        isQualification(DiType) && DiSession === originalOrder && DiDistance === distance.distanceNo,
    )
    const isMain = !index
    const times = storedTimes(row, isMain ? session : undefined)
    const day = dayOf(row?.DiDay ?? '') ?? date
    return times && day ? [{ row, times, part: { day, distance, isMain } }] : []
  })
  const [first] = timed
  return (
    timed
      // Whatever starts with the first one is shot along with it.
      .filter((one) => one === first || one.part.day !== first!.part.day || one.times.start !== first!.times.start)
      .flatMap(({ row, times, part }): SessionPart[] => {
        const shooting = { ...part, isWarmup: false, ...times }
        if (!row || row.DiWarmStart === ZERO_TIME) return [shooting]
        const start = timeOf(row.DiWarmStart)
        const minutes = row.DiWarmDuration || Math.max(0, timeToMinutes(times.start) - timeToMinutes(start))
        return [{ ...part, isWarmup: true, start, minutes }, shooting]
      })
  )
}

/** The sessions of the qualification with all that takes place of them at a known time, one distance after the other. */
export const scheduledSessions = (
  tournament: Pick<TournamentRow, 'ToWhenFrom' | 'ToWhere' | 'ToNumDist' | 'ToNumEnds' | 'ToMaxDistScore'>,
  sessions: readonly SessionRow[],
  rows: readonly DistanceInformationRow[],
) =>
  normalizeSessionDrafts(sessions, rows, sessionSetting(tournament)).map((session) => ({
    session,
    parts: partsOf(session, sessions, rows),
  }))
