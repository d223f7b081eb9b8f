import type { QualificationsRow } from '../../db/schema'
import type { Distance } from '../ranking/distances'
import { changeArrows, placeArrows, requireSeenScore } from '../scoring/placed-arrows'
import { typedScoreOf, typedTotalOf } from './score-card'
import type { ArrowsChange } from './score-change'

/** The arrow string of a distance with the given arrows. They replace no typed number that their sender has not seen. */
export function enterArrows(
  row: QualificationsRow,
  serie: Distance,
  { arrows = {}, was }: Pick<ArrowsChange, 'arrows' | 'was'>,
  length: number,
) {
  const stored = row[`QuD${serie}Arrowstring`]
  if (was) {
    const nothingTyped = { typedScore: 0, typedTotal: 0 }
    const typed = { typedScore: typedScoreOf(row, serie), typedTotal: typedTotalOf(row) }
    requireSeenScore(
      { arrows: placeArrows(stored, length), ...typed },
      { arrows, ...nothingTyped, was: { ...nothingTyped, ...was } },
    )
  }
  return changeArrows(stored, arrows, length)
}
