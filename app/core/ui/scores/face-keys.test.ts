/*
 * Looks up four faces in the schema's own target list and compares their keys, from the highest
 * value to the miss, with the ring colours expected. Stored arrows are checked one letter at a
 * time.
 */
import { expect, test } from 'vitest'
import { targets } from '../../db/schema/target-faces'
import type { TargetsRow } from '../../db/schema/targets'
import { faceKeys, printOf } from './face-keys'

test.each([
  [5, 'X gold, 10 gold, 9 gold, 8 red, 7 red, 6 blue, 5 blue, 4 black, 3 black, 2 white, 1 white, M miss'],
  [4, '10 gold, 9 gold, 8 red, 7 red, 6 blue, M miss'],
  [6, '6 gold, 5 gold, 4 black, 3 black, 2 black, 1 black, M miss'],
  [8, '11 red, 10 gold, 8 white, 5 white, M miss'],
])('face %i offers its own values in its colours', (id, expected) => {
  const face = targets.find(({ TarId }) => TarId === id) as unknown as TargetsRow
  expect(
    faceKeys(face)
      .map(({ label, ring }) => `${label} ${ring}`)
      .join(', '),
  ).toBe(expected)
})

test('arrows keep their star while they are doubtful', () => {
  // The lower-case l and j print as 10 and 9 with a star, while the blank matches no letter and
  // prints as nothing.
  expect([...'KlA j'].map(printOf)).toEqual(['X', '10*', 'M', '', '9*'])
})
