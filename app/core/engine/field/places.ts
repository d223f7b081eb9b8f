import { groupBy } from '../../collections'
import type { BoardArcher } from './board'

/** The column of a butt in which a letter hangs: 0 for A, C, E and so on, 1 for the others; -1 for what is no letter. */
export function columnOf(letter: string): 0 | 1 | -1 {
  const position = letter.trim().toUpperCase().charCodeAt(0) - 65
  if (!(position >= 0 && position < 26)) return -1
  return position % 2 === 0 ? 0 : 1
}

/** The other letter of its pair: A and B, C and D. */
export function neighbourOf(letter: string, letters: readonly string[]): string | undefined {
  const position = letters.indexOf(letter)
  return position < 0 ? undefined : letters[position % 2 ? position - 1 : position + 1]
}

export const letterOf = ({ QuLetter }: Pick<BoardArcher, 'QuLetter'>) => QuLetter.trim().toUpperCase()

/** Why a place is kept free: by hand, or for an archer beside it who needs two. */
export type Reservation<Archer> = { reason: 'manual'; label: string } | { reason: 'double'; by: Archer }

type Placed = Pick<BoardArcher, 'QuLetter' | 'EnDoubleSpace'>

/** The reserved places of one target by their letters; `blocked` are those that were reserved by hand. */
export function reservedPlaces<Archer extends Placed>(
  archers: readonly Archer[],
  letters: readonly string[],
  blocked: Readonly<Record<string, string>> = {},
): Map<string, Reservation<Archer>> {
  const reserved = new Map<string, Reservation<Archer>>()
  for (const letter of letters) {
    const label = blocked[letter]
    if (label !== undefined) reserved.set(letter, { reason: 'manual', label })
  }
  for (const archer of archers) {
    const beside = archer.EnDoubleSpace === 1 && neighbourOf(letterOf(archer), letters)
    if (beside && !reserved.has(beside)) reserved.set(beside, { reason: 'double', by: archer })
  }
  return reserved
}

/** The letters that several archers hold. */
export const sharedLetters = (archers: readonly Placed[]) =>
  [...groupBy(archers, letterOf)].filter(([, { length }]) => length > 1).map(([letter]) => letter)
