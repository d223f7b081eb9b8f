import { expect, test } from 'vitest'
import { presentCode } from './present-codes'

const codeAfter = (...changes: [from: string, to: string, isReturn?: true][]) =>
  presentCode(
    changes.map(([from, to, isReturn], index) => ({
      at: Date.parse('2027-05-01T08:00:01Z') + index,
      from,
      to,
      isReturn,
    })),
    { tournamentCode: 'A', createdAt: '2027-05-01T08:00:00+00:00' },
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
])('a copy of A belongs to %s', (expected, code) => expect(code).toBe(expected))

test('changes from before a copy say nothing about it, also those of the same second', () => {
  const change = { at: Date.parse('2027-05-01T08:00:00.500Z'), from: 'A', to: 'B' }
  const codeOf = (tournamentCode: string) =>
    presentCode([change], { tournamentCode, createdAt: '2027-05-01T08:00:00+00:00' })
  expect([codeOf('A'), codeOf('B')]).toEqual(['B', 'B'])
})
