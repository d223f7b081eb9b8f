/*
 * Writes ends of arrows through the results store for measurements to time.
 */
import type { Database } from '../../../app/core/db/database'
import { createResultsStore } from '../../../app/core/engine/results/results.store'

const LETTERS = 'KLJIHG'
let saved = 0

/** Saves an end of six arrows, other ones each time. */
export function saveEnd(db: Database, archer: number, end: number) {
  const letter = LETTERS[saved++ % LETTERS.length]!
  // Arrow numbers run on across ends: end 3 fills 19 to 24.
  const arrows = Object.fromEntries([1, 2, 3, 4, 5, 6].map((arrow) => [6 * end + arrow, letter]))
  return createResultsStore(db).setArrowString(1, { QuId: 10_001 + archer, serie: 2, arrows })
}
