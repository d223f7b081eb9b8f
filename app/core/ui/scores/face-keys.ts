import type { TargetsRow } from '../../db/schema'
import { LETTERS, letterOf, resolveTargetFaceLetters } from '../../engine/scoring/arrows'
import { RING_KEYS, type Ring, type ScoreKey } from './entry'

const MISS = 'A'

/** The colours of rings as the faces of databases have them. */
const RINGS: readonly [Ring, red: number, green: number, blue: number][] = [
  ['gold', 255, 229, 82],
  ['red', 246, 80, 88],
  ['blue', 0, 180, 228],
  ['black', 0, 0, 0],
  ['white', 255, 255, 255],
]

/** The ring whose colour comes nearest to one such as "FFE552". */
function ringOf(colour: string): Ring {
  const [red, green, blue] = [0, 2, 4].map((start) => Number.parseInt(colour.slice(start, start + 2), 16) || 0)
  const distances = RINGS.map(([, r, g, b]) => Math.hypot(red! - r, green! - g, blue! - b))
  return RINGS[distances.indexOf(Math.min(...distances))]![0]
}

/** The values that an archer's face offers, from its centre outwards; without a face, those of ten rings. */
export function faceKeys(face?: TargetsRow | null): readonly ScoreKey[] {
  const letters = resolveTargetFaceLetters(face)
  if (!face || !letters || letters.size === 1) return RING_KEYS
  const colours = face as unknown as Record<string, string>
  return LETTERS.filter(({ letter }) => letters.has(letter))
    .toSorted((a, b) => b.weight - a.weight)
    .map(({ letter, print }) => ({
      label: print,
      ring: letter === MISS ? 'miss' : ringOf(colours[`${letter}_color`] ?? ''),
    }))
}

/** A stored arrow as a card shows it, a doubtful one with its star. */
export function printOf(arrow: string): string {
  const letter = letterOf(arrow.toUpperCase())
  return letter ? letter.print + (letter.letter === arrow ? '' : '*') : ''
}
