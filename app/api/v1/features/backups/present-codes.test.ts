import { expect, test } from 'vitest'
import { presentCode } from './present-codes'

/** None where another one has it. The first change is the first moment. */
function codeAfter(...changes: [from: string, to: string, lostAt?: number][]) {
  const { code, takenAt } = presentCode(
    // The copy was made after the one before, whatever the clock said.
    [['Z', 'A'] as const, ...changes].map(([from, to, lostAt], at) => ({ at, from, to, lostAt })),
    { tournamentCode: 'A', lastCodeChange: 0 },
  )
  return takenAt ? undefined : code
}

test.each([
  ['A', codeAfter()],
  ['A', codeAfter(['B', 'C'])],
  ['C', codeAfter(['A', 'B'], ['B', 'C'], ['D', 'A'], ['A', 'B'])],
  ['A', codeAfter(['A', 'B'], ['B', 'A'])],
  // Another one has taken the code of a deleted one.
  [undefined, codeAfter(['B', 'A'])],
  ['A', codeAfter(['B', 'A'], ['A', 'C'])],
  // It has come back from a copy, or another one that had lost the same code.
  ['A2', codeAfter(['B', 'A'], ['A', 'A2', 1], ['A', 'C'])],
  [undefined, codeAfter(['B', 'A'], ['A', 'A2', 0.5])],
  ['A', codeAfter(['A', 'A2', 0.5])],
  // Ianseo's codes may have small letters.
  ['C', codeAfter(['a', 'C'])],
  [undefined, codeAfter(['B', 'a'])],
])('a copy of A belongs to %s', (expected, code) => expect(code).toBe(expected))
