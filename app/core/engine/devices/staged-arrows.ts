import type { IskDataRow } from '../../db/schema'
import { cutIntoEnds } from '../scoring/arrows'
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

interface SentEnd {
  /** From 1. */
  end: number
  arrows: string
}

/** The ends that a device has sent as one row: itself, or those of a whole distance, as far as something was shot. */
export function endsOf(
  { IskDtEndNo: end, IskDtArrowstring }: Pick<IskDataRow, 'IskDtEndNo' | 'IskDtArrowstring'>,
  shape: DistanceLayout,
): SentEnd[] {
  const arrows = IskDtArrowstring.toUpperCase()
  const ends = end
    ? [{ end, arrows: arrows.slice(0, shape.arrows || arrows.length) }]
    : cutIntoEnds(arrows, shape.arrows).map((arrows, index) => ({ end: index + 1, arrows }))
  return ends.filter(({ arrows }) => arrows.trim())
}

/** Writes an end over the stored arrows of its distance. */
export const writeEnd = (stored: string, { end, arrows }: SentEnd, shape: DistanceLayout) =>
  mergeEndArrows(stored, arrows, { end, arrowsPerEnd: shape.arrows || arrows.length, total: shape.ends * shape.arrows })

/** What is stored in the place of an end that was sent. */
export const readEnd = (stored: string, { end, arrows }: SentEnd, shape: DistanceLayout) => {
  const length = shape.arrows || arrows.length
  return stored.slice((end - 1) * length, end * length)
}

/** Writes an end in the place of all that is stored there. */
export const replaceEnd = (stored: string, end: SentEnd, shape: DistanceLayout) => {
  const start = (end.end - 1) * (shape.arrows || end.arrows.length)
  const former = readEnd(stored, end, shape)
  return writeEnd(stored.slice(0, start) + ' '.repeat(former.length) + stored.slice(start + former.length), end, shape)
}

export const countShot = (arrows: string) => arrows.replace(/[^A-Z0-9*]/gi, '').length

export const isFullDistance = (arrows: string, { ends, arrows: perEnd }: DistanceLayout) =>
  ends * perEnd > 0 && arrows.replaceAll(' ', '').length >= ends * perEnd
