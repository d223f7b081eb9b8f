import type { Place } from './board'
import type { Face } from './faces'
import { columnOf } from './places'

/** What part of a butt's faces an archer shares with others of his target, so that one face hangs for all of them. */
function hangingPlace(layout: Face['layout'], { QuTarget, QuLetter }: Place, index: number) {
  if (layout === 'shared') return `${QuTarget}`
  return layout === 'pair' ? `${QuTarget}|${columnOf(QuLetter)}` : index
}

/** How many archers one face of that layout takes. */
const archersPerFace = (layout: Face['layout'], perTarget: number) =>
  ({ shared: perTarget, pair: 2, trispot: 1, quad: 1 })[layout]

/** How many faces hang for archers on these places, and for others as if each had one. */
export const countHanging = (
  { layout }: Pick<Face, 'layout'>,
  places: readonly Place[],
  waiting: number,
  perTarget: number,
) =>
  new Set(places.map((place, index) => hangingPlace(layout, place, index))).size +
  Math.ceil(waiting / archersPerFace(layout, perTarget))
