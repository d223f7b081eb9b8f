import type { DistanceInformationRow } from '../../../db/schema'
import type { ScoreCardContext } from '../../score-card-context'

const USUAL = 6

/** What is shot at a distance. */
export interface CardDistance {
  /** 0 on blank cards. */
  number: number
  /** Ends, or the targets of a course. */
  ends: number
  /** Arrows an end. */
  arrows: number
  /** Of a course: how many targets count, 0 for all, and by how many the first is shifted. */
  scoringEnds: number
  scoringOffset: number
}

/** The distances of the session, each as it is laid down, or else as the first one or the competition says. */
export function sessionDistances({ distanceInfo, selectedSessionId, tournament }: ScoreCardContext): CardDistance[] {
  const rows = distanceInfo.filter(
    ({ DiSession, DiType }) => DiSession === selectedSessionId && (DiType === 'Q' || !DiType.trim()),
  )
  const rowOf = (number: number): Partial<DistanceInformationRow> =>
    rows.find(({ DiDistance }) => DiDistance === number) ?? {}
  const first = { ...rows[0], ...rowOf(1) }

  return Array.from({ length: rows.length || tournament?.ToNumDist || 1 }, (_, index) => {
    const row = rowOf(index + 1)
    return {
      number: index + 1,
      ends: row.DiEnds || first.DiEnds || tournament?.ToNumEnds || USUAL,
      arrows: row.DiArrows || first.DiArrows || USUAL,
      scoringEnds: row.DiScoringEnds ?? 0,
      scoringOffset: row.DiScoringOffset ?? 0,
    }
  })
}
