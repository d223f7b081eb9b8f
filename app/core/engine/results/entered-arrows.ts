import type { QualificationsRow } from '../../db/schema'
import type { Distance } from '../ranking/distances'
import { arrowValue } from '../scoring/arrows'
import { changeArrows, placeArrows, requireSeenScore } from '../scoring/placed-arrows'
import type { ArrowsChange } from './score-change'

/** The arrow string of a distance with the given arrows. They do not replace a score that somebody else has typed. */
export function enterArrows(
  row: QualificationsRow,
  serie: Distance,
  { arrows = {}, was }: Pick<ArrowsChange, 'arrows' | 'was'>,
  length: number,
) {
  const stored = row[`QuD${serie}Arrowstring`]
  const score = row[`QuD${serie}Score`]
  const typedScore = score === arrowValue(stored) ? 0 : score
  if (was) {
    requireSeenScore({ arrows: placeArrows(stored, length), typedScore }, { arrows, was: { typedScore: 0, ...was } })
  }
  return changeArrows(stored, arrows, length)
}
