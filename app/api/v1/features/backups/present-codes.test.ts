import { expect, test } from 'vitest'
import { presentCode } from './present-codes'

const codeAfter = (...changes: [from: string, to: string, isReturn?: true][]) =>
  presentCode(
    // The copy was made after the first of them, whatever the clock said.
    [['Z', 'A'] as const, ...changes].map(([from, to, isReturn], at) => ({ at, from, to, isReturn })),
    { tournamentCode: 'A', lastCodeChange: 0 },
  )

test.each([
  ['A', codeAfter()],
  ['A', codeAfter(['B', 'C'])],
  ['C', codeAfter(['A', 'B'], ['B', 'C'], ['D', 'A'], ['A', 'B'])],
  ['A', codeAfter(['A', 'B'], ['B', 'A'])],
  // Another one has taken the code of a deleted one.
  [undefined, codeAfter(['B', 'A'])],
  ['A', codeAfter(['B', 'A'], ['A', 'C'])],
  ['A2', codeAfter(['B', 'A'], ['A', 'A2', true], ['A', 'C'])],
  // Ianseo's codes may have small letters.
  ['C', codeAfter(['a', 'C'])],
  [undefined, codeAfter(['B', 'a'])],
])('a copy of A belongs to %s', (expected, code) => expect(code).toBe(expected))
