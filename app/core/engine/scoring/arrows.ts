import { sum } from '../../collections'
import type { Fields } from '../../records'

/** One letter of the arrow alphabet. The heavier of two arrows lies nearer to the centre. */
interface ArrowLetter {
  letter: string
  print: string
  points: number
  weight: number
}

/**
 * Every arrow is stored as one of these letters, a doubtful one in lower case. Several print the same value, and
 * whoever looks a value up takes the first in this order.
 */
const ALPHABET: readonly [letter: string, print: string, points: number, weight: number][] = [
  ['A', 'M', 0, 0],
  ['B', '1', 1, 110],
  ['C', '2', 2, 120],
  ['D', '3', 3, 130],
  ['E', '4', 4, 140],
  ['F', '5', 5, 150],
  ['G', '6', 6, 160],
  ['H', '7', 7, 170],
  ['I', '8', 8, 180],
  ['J', '9', 9, 190],
  ['K', 'X', 10, 205],
  ['L', '10', 10, 200],
  ['M', '11', 11, 210],
  ['N', '12', 12, 220],
  ['O', 'O', 1, 110],
  ['P', 'X', 0, 0],
  ['Q', 'X', 15, 250],
  ['R', 'IX', 5, 265],
  ['V', '20', 20, 290],
  ['W', '16', 16, 260],
  ['X', 'X', 11, 205],
  ['Y', 'X', 6, 205],
  ['Z', 'X', 5, 205],
  ['1', '13', 13, 225],
  ['2', '14', 14, 230],
  ['3', '16', 16, 255],
  ['4', '17', 17, 260],
  ['5', '18', 18, 265],
  ['6', '21', 21, 295],
  ['7', '19', 19, 270],
  ['8', '22', 22, 300],
  ['9', '15', 15, 280],
  ['(', 'M$', 0, 0],
  [')', '5$', 5, 150],
  ['[', '8$', 8, 180],
  [']', '10$', 10, 200],
]

export const LETTERS: readonly ArrowLetter[] = ALPHABET.map(([letter, print, points, weight]) => ({
  letter,
  print,
  points,
  weight,
}))

const MISS = 'A'

const byLetter = new Map(LETTERS.map((known) => [known.letter, known]))

/** The letter as the alphabet lists it; a blank, a lower-case letter or any other character has none. */
export const letterOf = (character: string) => byLetter.get(character)

/** The letters shot, doubtful ones like any other; blanks and unknown characters are no arrows. */
export function arrowsOf(arrows: string): ArrowLetter[] {
  const shot: ArrowLetter[] = []
  for (const character of arrows.toUpperCase()) {
    const known = letterOf(character)
    if (known) shot.push(known)
  }
  return shot
}

export const pointsOf = (shot: readonly ArrowLetter[]) => sum(shot.map(({ points }) => points))

/** The points of some arrows together. */
export const arrowValue = (arrows: string) => pointsOf(arrowsOf(arrows))

export const letterPrinting = (print: string) => LETTERS.find((known) => known.print === print)

/** The value as stored: known letters and blanks only, filled up or cut to `length` where one is given. */
export function normalizeArrowString(value: string, length = 0): string {
  const arrows = [...value.toUpperCase()].map((character) => (letterOf(character) ? character : ' ')).join('')
  return length > 0 ? arrows.padEnd(length).slice(0, length) : arrows
}

interface ArrowScore {
  score: number
  /** All arrows shot, misses among them. */
  hits: number
  gold: number
  xnine: number
  /** The arrows that hit the target. */
  arrowCount: number
}

/** Scores a distance; `goldChars` and `xnineChars` are the letters that the competition counts as golds and X/9. */
export function scoreArrowString(arrows: string, goldChars = '', xnineChars = ''): ArrowScore {
  const golds = (goldChars || 'KL').toUpperCase()
  const xnines = (xnineChars || 'K').toUpperCase()
  const shot = arrowsOf(arrows)
  return {
    score: pointsOf(shot),
    hits: shot.length,
    gold: shot.filter(({ letter }) => golds.includes(letter)).length,
    xnine: shot.filter(({ letter }) => xnines.includes(letter)).length,
    arrowCount: shot.filter(({ letter }) => letter !== MISS).length,
  }
}

/** The letter of a value as a keypad prints it, in lower case for a doubtful "9*"; `face` holds the letters to prefer. */
export function encodeLetterFromPrint(value: string, face?: ReadonlySet<string> | null): string {
  const print = value.toUpperCase().replaceAll('*', '')
  const found = LETTERS.find((known) => known.print === print && face?.has(known.letter)) ?? letterPrinting(print)
  if (!found) return ' '
  return value.includes('*') ? found.letter.toLowerCase() : found.letter
}

export const encodeArrowsToLetters = (values: readonly string[], face?: ReadonlySet<string> | null) =>
  values.map((value) => encodeLetterFromPrint(value, face)).join('')

/** The letters that a target face offers: a miss, and every ring that has a size. */
export function resolveTargetFaceLetters(face?: Fields | null): Set<string> | null {
  if (!face) return null
  const rings = LETTERS.filter(({ letter }) => Number(face[`${letter}_size`]))
  return new Set([MISS, ...rings.map(({ letter }) => letter)])
}

/** Cuts arrows into ends, the last one as long as it is; an `end` of 0 leaves them in one piece. */
export function cutIntoEnds(arrows: string, end: number): string[] {
  const length = end || arrows.length
  const ends: string[] = []
  for (let start = 0; start < arrows.length; start += length) ends.push(arrows.slice(start, start + length))
  return ends
}

interface ShootOffValue {
  points: number
  /** The weight of the arrow nearest to the centre. */
  weight: number
  doubtful: number
  inner: number
}

/** Weighs shoot-off arrows; `innerChars` are the letters that count as an X, by default all that print one. */
export function arrowValueSO(arrows: string, innerChars?: string): ShootOffValue {
  const shot = arrowsOf(arrows)
  return {
    points: pointsOf(shot),
    weight: Math.max(0, ...shot.map(({ weight }) => weight)),
    doubtful: arrows.match(/[a-z]/g)?.length ?? 0,
    inner: shot.filter(({ letter, print }) => innerChars?.includes(letter) ?? print === 'X').length,
  }
}

/** A shoot-off as shown: single arrows as printed, longer ends as their points, "+" for the one closest to the centre. */
export function decodeShootOff(arrows: string, end: number, closest: boolean): string {
  const show = (arrows: string) => (end === 1 ? arrowsOf(arrows)[0]?.print : arrowValue(arrows))
  return cutIntoEnds(arrows.trimEnd(), end).map(show).join(',') + (closest ? '+' : '')
}

/** Whether that many arrows are there, without a gap for one still to come. */
export const isShot = (arrows: string, count: number) => arrows.replaceAll(' ', '').length === count

/** By how many points the doubtful arrows may yet raise an end; `starRange` has the letters that mark them. */
export function raiseStars(arrows: string, starRange: string): number {
  const ranges = starRange.match(/.-.|./g) ?? []
  return [...arrows].filter((arrow) => ranges.some((range) => arrow >= range[0]! && arrow <= range.at(-1)!)).length
}
