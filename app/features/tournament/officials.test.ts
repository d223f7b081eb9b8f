/*
 * Checks in which order the roles are offered, which one is suggested next, and how the names of
 * roles are split into words.
 */
import { expect, test } from 'vitest'
import { OFFICIAL_TYPES } from '../../core/engine/tournaments/official-input'
import type { Official } from '../../core/engine/tournaments/officials.store'
import { getOfficialRoleDefinitions, humanizeToken, missingRole } from './officials'

/**
 * Gives the built-in types the field names that getOfficialRoleDefinitions reads from listed ones.
 */
const types = OFFICIAL_TYPES.map(({ id, description }) => ({ ItId: id, ItDescription: description }))
const [JUDGE, CHAIRMAN, JURY] = [1, 5, 10]

// After the title come the preferences, the types already present, the expected order and the
// expected suggestion. In the last row the wished 30 follows the 5 and 10 of the rules, and 77,
// known only from an official, comes last.
test.each([
  ['with nobody yet', {}, [], [5, 10, 1, 20, 30, 40], CHAIRMAN],
  ['with a chairman', {}, [CHAIRMAN], [5, 10, 1, 20, 30, 40], JURY],
  ['with all that the rules ask for', {}, [CHAIRMAN, JURY, JUDGE], [5, 10, 1, 20, 30, 40], JUDGE],
  ['in a discipline without a jury', { disciplineId: 'beursault' }, [CHAIRMAN], [5, 1, 20, 10, 30, 40], JUDGE],
  ['with a wish and an unknown type', { officialRoleIds: '[30]' }, [77], [5, 10, 30, 1, 20, 40, 77], CHAIRMAN],
])('%s, the roles begin with those of the rules', async (_title, preferences, present, offered, next) => {
  const officials = present.map((typeId) => ({ typeId }) as Official)
  const roles = await getOfficialRoleDefinitions({ ToType: 3, preferences }, types, officials)
  expect(roles.map(({ typeId }) => typeId)).toEqual(offered)
  expect(missingRole(roles, officials)?.typeId).toBe(next)
})

test.each([
  ['ChairmanJudgeDeputy', 'Chairman Judge Deputy'],
  ['individual-finals', 'Individual Finals'],
  ['Role7', 'Role7'],
])('%s reads as "%s"', (token, text) => {
  expect(humanizeToken(token)).toBe(text)
})
