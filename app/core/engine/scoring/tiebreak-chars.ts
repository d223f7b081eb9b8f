import { letterOf, letterPrinting } from './arrows'

/** The names of the fields that hold the letters counted for a tie-break, with or without a distance's number. */
export const TIEBREAK_CHAR_FIELD = /(GoldsChars|XNineChars|TieBreaker3Chars)\d*$/

/** The values that a tie-break field's letters print: "KL" is "X, 10". */
export const charsToValues = (chars: string) =>
  [...chars].map((character) => letterOf(character)?.print ?? character).join(', ')

/** The letters of values typed as "X, 10" or "10+X". Capital letters alone are taken as letters already. */
export function valuesToChars(values: string): string {
  const typed = values.trim()
  if (/^[A-Z()[\]]+$/.test(typed)) return typed
  const letters = typed.split(/[\s,;+/]+/).flatMap((value) => letterPrinting(value.toUpperCase())?.letter ?? [])
  return [...new Set(letters)].join('')
}
