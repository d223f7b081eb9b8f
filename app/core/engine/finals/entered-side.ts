/*
 * Turns the untyped body of a request into the sides and the mode of a match. Values of the wrong
 * kind are dropped without an error, and a side without a usable match number goes altogether.
 */
import { integer } from '../../numbers'
import { type Fields, isRecord, recordOf } from '../../records'
import { ENTRY_MODES } from './entry-modes'
import type { EnteredSide, MatchEntry } from './match-entry'

const textIn = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : undefined)

const NUMBERS = ['athlete', 'irm', 'golds', 'xnines', 'closest', 'score', 'tie', 'shootOff'] as const
const TEXTS = ['arrows', 'total', 'tiebreak'] as const

function readSide(given: Fields): EnteredSide[] {
  const matchNo = integer(given.matchNo)
  if (matchNo === undefined) return []
  // An end that cannot be read keeps its place, so that those behind it do not move up.
  const values = [
    ...NUMBERS.map((name) => [name, integer(given[name])] as const),
    ...TEXTS.map((name) => [name, textIn(given[name])] as const),
    ['ends', Array.isArray(given.ends) ? given.ends.map((end) => textIn(end) ?? '') : undefined] as const,
  ]
  // Leaves out undefined values: spread over defaults, as `chosen` does with `athlete`, they would
  // erase them.
  return [{ matchNo, ...Object.fromEntries(values.filter(([, value]) => value !== undefined)) }]
}

/** The sides of a match in a request; a value of the wrong kind counts as left out. */
export const readSides = (given: unknown): EnteredSide[] =>
  Array.isArray(given) ? given.filter(isRecord).flatMap(readSide) : []

export const readMode = (given: unknown) => ENTRY_MODES.find((mode) => mode === given)

export function readEntry(given: unknown): MatchEntry {
  const { sides, mode } = recordOf(given)
  return { sides: readSides(sides), mode: readMode(mode) }
}
