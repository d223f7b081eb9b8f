/*
 * Checks in a table when a value holds something that a former schema would pass over unnoticed,
 * using two small schemas written by hand.
 */
import { expect, test } from 'vitest'
import { isOverlooked } from './overlooked'

const text = {}
const former = {
  properties: { name: text, kind: text, place: text, lines: { items: { properties: { kind: { enum: ['A'] } } } } },
}
const own = {
  properties: {
    name: text,
    phone: text,
    phones: text,
    was: text,
    takenBack: text,
    place: { properties: { hall: text } },
    kind: { enum: ['A'] },
    lines: { items: { properties: { kind: { enum: ['A', 'B'] }, note: text } } },
  },
}

// An empty phone counts as not filled in, while '06' is overlooked, as `former` has no phone. Kind
// B is in `own` alone; C is in neither and says nothing.
test.each([
  [{ name: 'Jo', was: { name: 'J' }, takenBack: ['W'], phone: '', unnamed: 1, lines: [{ kind: 'A' }] }, false],
  [{ kind: 'A' }, false],
  [{ place: { hall: 'B' }, phones: [], phone: '' }, false],
  [{ phone: '06' }, true],
  [{ lines: [{ kind: 'A' }, { kind: 'B' }] }, true],
  [{ lines: [{ kind: 'C' }] }, false],
  [{ lines: [{ kind: 'A', note: 'wet' }] }, true],
])('whether a former version overlooks something in %j: %s', (sent, expected) => {
  expect(isOverlooked(sent, own, former)).toBe(expected)
})
