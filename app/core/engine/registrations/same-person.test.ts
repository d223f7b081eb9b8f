/*
 * Holds pairs of names, written as family name first, against what isSamePerson says of them. The
 * table runs without any sex and asks in both directions, while the second test adds the sex,
 * which overrules a name that is merely short for another.
 */
import { expect, test } from 'vitest'
import { isSamePerson } from './same-person'

test.each([
  ['Petit Jeanne', 'PETIT JEANNE', true],
  ['De-La-Tour Zoé', 'DELATOUR Zoe', true],
  ['Petit Jean', 'Petit Jean-Pierre', true],
  ['Petit J.-P.', 'Petit Jean Pierre', true],
  ['Petit JP', 'Petit Jean-Pierre', true],
  ['Petit Marie', 'Petit Anne-Marie', true],
  ['Petit', 'Petit Jeanne', true],
  ['Petit Jeanne', 'Grand Paul', false],
  ['Petit Jeanne', 'Petit Paul', false],
  ['Petit Jeanne', 'Grand Jeanne', false],
])('%s and %s may be one person: %j', (one, other, isSame) => {
  // The captured rest keeps every later word together: "Petit Jean Pierre" becomes "Petit" and
  // "Jean Pierre", and "Petit" alone gets an empty given name.
  const [first, second] = [one, other].map((name) => {
    const [familyName = '', givenName = ''] = name.split(/ (.*)/)
    return { familyName, givenName }
  })
  expect(isSamePerson(first!, second!)).toBe(isSame)
  expect(isSamePerson(second!, first!)).toBe(isSame)
})

test('a brother is not his sister, though his name begins hers', () => {
  const [jean, jeanne] = [
    { familyName: 'Petit', givenName: 'Jean', sex: 'H' },
    { familyName: 'Petit', givenName: 'Jeanne', sex: 'F' },
  ] as const
  expect(isSamePerson(jean, jeanne)).toBe(false)
  expect(isSamePerson(jean, { ...jeanne, sex: '' })).toBe(true)
  // Equal given names match before the sex is asked, so a differing sex does not part them.
  expect(isSamePerson(jean, { ...jean, sex: 'F' })).toBe(true)
})
