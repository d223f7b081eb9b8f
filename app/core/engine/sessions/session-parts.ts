import { type Day, dayOf } from '../../days'
import type { DistanceInformationRow } from '../../db/schema'
import type { DistanceDraft, SessionDraft } from './session-drafts'

/** What takes place of a session at one time: the shooting over a distance, or the warm-up before it. */
export interface SessionPart {
  day: Day
  distance: DistanceDraft
  isMain: boolean
  isWarmup: boolean
  start: string
  end: string
}

type DayRow = Pick<DistanceInformationRow, 'DiSession' | 'DiDistance' | 'DiDay'>

/** The parts of a session that has a day, one distance after the other. */
export function partsOfSession(
  { originalOrder, date, distanceDetails }: SessionDraft,
  rows: readonly DayRow[],
): SessionPart[] {
  const [main] = distanceDetails
  return (
    distanceDetails
      // Whatever starts with the first one is shot along with it.
      .filter((distance) => distance === main || distance.startTime !== main.startTime)
      .flatMap((distance): SessionPart[] => {
        const { distanceNo, startTime, endTime, warmupEnabled, warmupStartTime, warmupEndTime } = distance
        const row = rows.find(({ DiSession, DiDistance }) => DiSession === originalOrder && DiDistance === distanceNo)
        const part = { day: dayOf(row?.DiDay ?? '') ?? date, distance, isMain: distance === main }
        return [
          ...(warmupEnabled ? [{ ...part, isWarmup: true, start: warmupStartTime, end: warmupEndTime }] : []),
          { ...part, isWarmup: false, start: startTime, end: endTime },
        ]
      })
      .filter(({ day }) => day)
  )
}
