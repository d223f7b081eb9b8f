import type { IskDataRow } from '../../db/schema'
import type { DistanceLayout } from '../scoring/distance-rules'

interface End {
  /** From 1. */
  end: number
  arrowsPerEnd: number
  /** Of the whole distance; 0 where nobody has said it. */
  total?: number
}

/** Puts the arrows over those that are stored; a blank leaves what is there. */
function overlay(stored: string, arrows: string, start: number, length: number): string {
  const shot = [...stored.padEnd(length)]
  for (const [index, arrow] of [...arrows].entries()) if (arrow.trim()) shot[start + index] = arrow
  return shot.join('')
}

/** Writes one end at its place in the arrow string of a distance. */
export function mergeEndArrows(stored: string, arrows: string, { end, arrowsPerEnd, total = 0 }: End): string {
  const length = Math.max(stored.length, total, end * arrowsPerEnd)
  return overlay(stored, arrows.slice(0, arrowsPerEnd), (Math.max(1, end) - 1) * arrowsPerEnd, length)
}

/** Writes a whole distance over the stored one. */
export const mergeDistanceArrows = (stored: string, arrows: string) =>
  overlay(stored, arrows, 0, Math.max(stored.length, arrows.length))

/** Writes an end that a device has sent over the stored arrows; without a number it is a whole distance. */
export function mergeStaged(
  stored: string,
  { IskDtEndNo: end, IskDtArrowstring }: Pick<IskDataRow, 'IskDtEndNo' | 'IskDtArrowstring'>,
  shape: DistanceLayout,
) {
  const arrows = IskDtArrowstring.toUpperCase()
  if (!end) return mergeDistanceArrows(stored, arrows)
  const total = shape.ends * shape.arrows
  return mergeEndArrows(stored, arrows, { end, arrowsPerEnd: shape.arrows || arrows.length, total })
}

export const countShot = (arrows: string) => arrows.replace(/[^A-Z0-9*]/gi, '').length

export const isFullDistance = (arrows: string, { ends, arrows: perEnd }: DistanceLayout) =>
  ends * perEnd > 0 && arrows.replaceAll(' ', '').length >= ends * perEnd
