import { arrowValue, arrowValueSO, cutIntoEnds, isShot, raiseStars } from '../scoring/arrows'
import { ahead, bothSides, type FinalsState, type Match, type MatchRow } from './bracket'

/**
 * The winner of a shoot-off in which a side shoots `so` arrows an end: the one with more points in its last end, else the
 * one whose arrow is closest to the centre. Where nobody said which that is, the only X or the heavier arrow tells, unless
 * an arrow is doubtful.
 */
export function shootOffWinner({ event }: FinalsState, match: Match, so: number): MatchRow | undefined {
  const ends = bothSides(match, (side) => cutIntoEnds(side.FinTiebreak.trimEnd(), so))
  const [last, other] = ends.map((shot) => shot.at(-1) ?? '') as [string, string]
  const isComplete = so > 0 && ends[0].length === ends[1].length && ends.flat().every((end) => isShot(end, so))

  const better = isComplete && ahead(match, arrowValue(last) - arrowValue(other))
  if (better) {
    better.FinTbClosest = 0
    return better
  }
  if (ends.flat().some((end) => raiseStars(end, event.TarStars))) return undefined
  const closest = match.find((side) => side.FinTbClosest)
  if (closest || !isComplete) return closest

  const innerChars = event.EvCheckGolds ? event.GoldChars : event.EvCheckXNines ? event.XNineChars : undefined
  const a = arrowValueSO(last, innerChars)
  const b = arrowValueSO(other, innerChars)
  const nearer = ahead(match, a.inner + b.inner === 1 ? a.inner - b.inner : a.weight - b.weight)
  if (nearer) nearer.FinTbClosest = 1
  return nearer
}
