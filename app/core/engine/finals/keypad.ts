import type { TargetsRow } from '../../db/schema'
import { LETTERS, letterOf } from '../scoring/arrows'

/** A value that an arrow may have on a target face. */
export interface Key {
  /** As arrows are stored. */
  letter: string
  /** As it is printed, "X" or "10". */
  label: string
  value: number
}

const MISS = 'A'
/** A miss, 1 to 9, X and 10. */
const COMMON = [...'ABCDEFGHIJKL']

/** The keys to score with on a target face, highest first; without one, those of the common face. */
export function targetKeypad(face?: Partial<TargetsRow>): Key[] {
  const letters = LETTERS.map(({ letter }) => letter).filter((letter) => /[A-Z]/.test(letter))
  const onFace = letters.filter((letter) => letter === MISS || Number(face?.[`${letter}_size` as keyof TargetsRow]) > 0)
  const keys = (onFace.length > 1 ? onFace : COMMON).map((letter) => {
    const { print, points } = letterOf(letter)!
    return { letter, label: print, value: points }
  })
  return keys.sort((a, b) => b.value - a.value || Number(b.label === 'X') - Number(a.label === 'X'))
}
