import type { Distance } from '../ranking/distances'
import { arrowsOf, pointsOf } from '../scoring/arrows'
import type { DistanceLayout } from '../scoring/distance-rules'
import { hasDistanceScores } from './score-card'
import type { DistanceColumn, ScoreRow } from './score-rows'

/** How far an archer's card is entered for a distance. */
export type DistanceStatus = 'empty' | 'partial' | 'complete'

type Scored = Pick<ScoreRow, 'QuIrmType' | 'QuScore' | DistanceColumn>

/**
 * By arrow, a distance is complete with its last one, unless its score was typed instead. A total that was typed and a
 * mark of an invalid result complete all distances.
 */
export function distanceStatus(row: Scored, distance: Distance, { ends, arrows }: DistanceLayout): DistanceStatus {
  if (row.QuIrmType) return 'complete'
  const score = row[`QuD${distance}Score`]
  const shot = arrowsOf(row[`QuD${distance}Arrowstring`])
  if (shot.length && pointsOf(shot) === score) return shot.length < ends * arrows ? 'partial' : 'complete'
  if (score || row[`QuD${distance}Status`]) return 'complete'
  return row.QuScore && !hasDistanceScores(row) ? 'complete' : 'empty'
}
