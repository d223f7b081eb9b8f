import { mergeDistanceArrows } from './staged-arrows'

/** An end with its arrows; `end` counts from 1. */
export interface PlacedEnd {
  distance: number
  end: number
  arrows: string
}

/** An end as it came last from a place. */
export interface KeptEnd extends PlacedEnd {
  /** The archer who got it. */
  archer: number
  /** Somebody has decided that nobody gets it. */
  isDropped: boolean
}

/** Where an end arrives. */
interface Arrival {
  /** Who stands on its place now. */
  archer: number
  /** What his card has there. */
  stored: string
  /** All that has come from the place. */
  kept: readonly KeptEnd[]
  /** Whether its session has arrows on the next distance. */
  isNextShot: boolean
}

/**
 * What becomes of an end: the card has it already (`known`) or takes it, or it waits for somebody, since others stood on
 * its place before (`moved`), somebody has typed other arrows (`corrected`), or it may be one of the next distance.
 */
export type Verdict = 'known' | 'taken' | 'moved' | 'corrected' | 'nextDistance'

const momentOf = ({ distance, end }: PlacedEnd) => 1000 * distance + end

const isSame = (one: string, other: string) => one.trimEnd().toUpperCase() === other.trimEnd().toUpperCase()

/** Whether the arrows say nothing else than what stands. */
const repeats = (stands: string, arrows: string) => isSame(mergeDistanceArrows(stands, arrows), stands)

const onlyFills = (stands: string, arrows: string) =>
  [...stands].every((arrow, index) => !arrow.trim() || !arrows[index]?.trim() || isSame(arrow, arrows[index]))

/** The archer who stood on the place when the end was shot, as far as another one got what came before it. */
export function formerArcher(sent: PlacedEnd, { archer, kept }: Pick<Arrival, 'archer' | 'kept'>): number | undefined {
  const moment = momentOf(sent)
  // Those before it come first, the last of them in front.
  const distanceTo = (one: KeptEnd) => (momentOf(one) <= moment ? moment - momentOf(one) : momentOf(one) + moment)
  let nearest = kept[0]
  for (const one of kept) if (distanceTo(one) < distanceTo(nearest!)) nearest = one
  return nearest?.archer === archer ? undefined : nearest?.archer
}

/** Decides whether an end that a device sends, be it hours late, goes on the card as that stands. */
export function judgeEnd(sent: PlacedEnd, { archer, stored, kept, isNextShot }: Arrival): Verdict {
  const last = kept.find((one) => momentOf(one) === momentOf(sent))
  if (last && repeats(last.arrows, sent.arrows) && (last.isDropped || stored.trim())) return 'known'
  if (formerArcher(sent, { archer, kept })) return 'moved'
  if (onlyFills(stored, sent.arrows)) return 'taken'
  if (!last || !isSame(stored, last.arrows)) return 'corrected'
  return isNextShot ? 'nextDistance' : 'taken'
}
