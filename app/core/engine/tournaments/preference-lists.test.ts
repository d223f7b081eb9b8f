/*
 * Pins down how stored preference lists are read and how each change answers: with a new list if
 * something changed, with the one it was given if not. The lists made along the way are used again
 * in later steps, so the order matters.
 */
import { expect, test } from 'vitest'
import {
  addOfficialRole,
  readPreferredList,
  removeOfficialRolePerson,
  toggleRuleModule,
  upsertOfficialRolePerson,
} from './preference-lists'

// Valid JSON is not enough: an object with numbered keys gives the fallback too.
test.each([
  ['["round-robin"]', ['round-robin']],
  [['round-robin'], ['round-robin']],
  ['{"0":"round-robin"}', ['none']],
  ['round-robin', ['none']],
  ['', ['none']],
])('the stored list %j is read as %j', (stored, list) => {
  expect(readPreferredList(stored, ['none'])).toEqual(list)
})

test('only what has changed is a new list', () => {
  const available = ['team-finals', 'round-robin']
  const modules = toggleRuleModule(['team-finals'], ' round-robin ', available)
  expect(modules).toEqual(['team-finals', 'round-robin'])
  expect(toggleRuleModule(modules, 'team-finals', available)).toEqual(['round-robin'])
  // `toBe` asks for the very same array, not merely an equal one.
  expect(toggleRuleModule(modules, 'para', available)).toBe(modules)

  const officials = upsertOfficialRolePerson([], 'Jury', { id: 'a', name: ' Anne ', license: '1A' })
  expect(officials).toEqual([{ id: 'a', roleId: 'Jury', displayName: 'Anne', license: '1A' }])
  // The id alone decides what is replaced: the entry moves from Jury to Judge, and its old licence
  // is not carried over.
  expect(upsertOfficialRolePerson(officials, 'Judge', { id: 'a', displayName: 'Zoé' })).toMatchObject([
    { roleId: 'Judge', displayName: 'Zoé', license: '' },
  ])
  expect(upsertOfficialRolePerson(officials, 'Jury', { license: '2B' })).toBe(officials)
  expect(removeOfficialRolePerson(officials, 'b')).toBe(officials)
  expect(removeOfficialRolePerson(officials, 'a')).toEqual([])

  const roles = addOfficialRole([5], 30)
  expect(roles).toEqual([5, 30])
  expect([addOfficialRole(roles, 5), addOfficialRole(roles, 0)]).toEqual([roles, roles])
})
