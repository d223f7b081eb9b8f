/*
 * Checks how roles and access levels together decide on an operation that needs a named action.
 */
import { expect, test } from 'vitest'
import { put } from '../operations/declare'
import { ACL_MODULES, type AccessLevel } from './access-rules'
import { isPermitted } from './permission'

const collect = put('/tournaments/#tournamentId/payments', {
  summary: '',
  right: 'marwen.registrations',
  needs: 'greffe.payment',
})

// A permitted action lowers the level needed to 1. Roles without that action are refused even at
// level 2, while somebody without roles needs level 2.
test.each<[roles: string[], level: AccessLevel, isAction: boolean, isPermitted: boolean]>([
  [['greffe'], 1, true, true],
  [['organizer'], 2, false, false],
  // Rules written by hand.
  [[], 2, false, true],
  [[], 1, false, false],
])('roles %j with level %i, the action being %j, permit it: %j', (roles, level, isAction, answer) => {
  const featureRules = [{ feature: ACL_MODULES, subFeature: 'marwen.registrations', level }]
  // Without a user or `access.all`, neither shortcut applies.
  const who = {
    authenticated: true,
    user: null,
    roles: roles.length ? [{ tournamentId: 1, roles, chief: false }] : [],
    rules: [{ pattern: 'A1', features: '', featureRules }],
    access: { features: {}, actions: { 'greffe.payment': isAction } },
  }
  expect(isPermitted(who, collect, 'A1')).toBe(answer)
})
