/*
 * Checks the path from role names to rights: names become roles, roles become rules and actions,
 * and these become the access map that screens and actions are asked of. The role tests run
 * against the shipped matrix itself, so a change to what a role grants there has to be repeated
 * here. Rules written by hand enter as text through `rulesOf`, roles as plain assignments.
 */
import { expect, test } from 'vitest'
import { readFeatureRules } from './access-rules'
import {
  accessOfPerson,
  aclRulesForRoles,
  actionsForRoles,
  isActionAllowed,
  isActionAllowedOn,
  isFeatureAllowed,
  moduleLevel,
  normalizeRoles,
  type RoleId,
  rolesForTournament,
  rulesOfPerson,
  shippedMatrix,
} from './roles'

const rulesOf = (text: string) => [{ pattern: '*', featureRules: readFeatureRules(text) }]

/**
 * The order counts: each digit of a `levels` string below belongs to the module at the same
 * position.
 */
const MODULES = 'dashboard tournaments registrations field zedazire results finals devices live settings users'.split(
  ' ',
)

// For greffe, '11210000000' means level 2 on registrations, 1 on dashboard, tournaments and field,
// and 0 from there on. Actions stand in the order of the matrix, which `actionsForRoles` keeps.
test.each<[RoleId, levels: string, actions: string, chiefActions?: string]>([
  ['owner', '22222222222', shippedMatrix.actions.join(' ')],
  [
    'organizer',
    '22222222220',
    'team.manage greffe.checkin greffe.payment entries.addOnSite scorecards.check results.publish',
  ],
  ['greffe', '11210000000', 'greffe.checkin greffe.payment entries.addOnSite'],
  ['scoring', '11002222100', 'scorecards.check'],
  ['referee', '11112110100', 'scorecards.check referee.report', 'referee.sign'],
  ['reader', '11111110100', ''],
])('%s opens what the work takes, and nothing else', (role, levels, actions, chiefActions = '') => {
  const rules = [{ pattern: '*', featureRules: aclRulesForRoles(shippedMatrix, [role]) }]
  expect(MODULES.map((module) => moduleLevel(rules, `marwen.${module}`)).join('')).toBe(levels)
  expect(actionsForRoles(shippedMatrix, { roles: [role], chief: false }).join(' ')).toBe(actions)
  expect(actionsForRoles(shippedMatrix, { roles: [role], chief: true }).join(' ')).toBe(
    [actions, chiefActions].filter(Boolean).join(' '),
  )
})

// `constructor` is a property that every plain object inherits, so it would pass for a role if the
// lookup did not ask for own keys.
test.each([
  [['manager', 'organizer', 'nobody', 'constructor'], ['organizer']],
  [
    ['reader', ' organizer '],
    ['organizer', 'reader'],
  ],
  [['bar'], []],
])('the names %j stand for %j', (names, roles) => {
  expect(normalizeRoles(shippedMatrix, names)).toEqual(roles)
})

test('several roles together reach the highest level of each', () => {
  const results = aclRulesForRoles(shippedMatrix, ['reader', 'scoring']).filter(
    ({ subFeature }) => subFeature === 'marwen.results',
  )
  // Scoring is walked before reader, so the reader's lower level comes second and must not replace
  // the 2.
  expect(results).toEqual([{ feature: 14, subFeature: 'marwen.results', level: 2 }])
})

test('roles hold for one competition, or for all of them', () => {
  const assignments = [
    { tournamentId: 0, roles: ['reader'], chief: false },
    { tournamentId: 12, roles: ['referee'], chief: true },
    { tournamentId: 13, roles: ['organizer'], chief: false },
  ]
  expect(rolesForTournament(assignments, 12)).toEqual({ roles: ['reader', 'referee'], chief: true })
  expect(rolesForTournament(assignments, 0)).toEqual({ roles: ['reader'], chief: false })
})

// Each of the refused codes would be read as the pattern of other competitions.
test.each([
  ['TEST12', ['*', 'TEST12']],
  ['', ['*']],
  [' ', ['*']],
  ['%', ['*']],
  ['TEST*', ['*']],
  [undefined, ['*']],
])('a role on the competition %j becomes rules for %j', (code, patterns) => {
  // Competition 12 stands first on purpose: the rules are sorted by competition, so '*' still
  // leads.
  const assignments = [12, 0].map((tournamentId) => ({ tournamentId, roles: ['reader'], chief: false }))
  const codes = new Map(code === undefined ? [] : [[12, code]])
  expect(rulesOfPerson(shippedMatrix, assignments, codes).map(({ pattern }) => pattern)).toEqual(patterns)
})

test.each([
  ['14|marwen|1', ['results', 'finals', 'settings', 'devtools', 'add-on'], []],
  ['14|marwen.results|2', ['results'], ['finals', 'round-robin', 'settings', 'add-on']],
  ['14|marwen.dashboard|1', ['dashboard', 'add-on'], ['results']],
  ['', [], ['dashboard', 'add-on']],
])('the rules %j open %j but not %j', (text, open, closed) => {
  const access = accessOfPerson(shippedMatrix, rulesOf(text), [])
  const isOpen = (feature: string) => isFeatureAllowed(access, feature)
  // Comparing both lists at once makes a failure name the screens that are wrong.
  expect([open.filter(isOpen), closed.filter(isOpen)]).toEqual([open, []])
})

test('rules written by hand can make somebody the administrator of users, and permit nothing else', () => {
  const access = accessOfPerson(shippedMatrix, rulesOf('14|marwen|2#14|marwen.users|2'), [])
  // Even level 2 on all of marwen yields no other action, since those come from roles alone.
  expect(shippedMatrix.actions.filter((action) => isActionAllowed(access, action))).toEqual(['users.manage'])
})

test.each([
  [12, true],
  [13, false],
  [0, false],
])('who manages the team of competition 12 manages that of %i: %j', (tournamentId, isAllowed) => {
  const roles = [
    { tournamentId: 12, roles: ['organizer'], chief: false, actions: ['team.manage'] },
    { tournamentId: 13, roles: ['reader'], chief: false, actions: [] },
  ]
  const access = accessOfPerson(shippedMatrix, [], roles)
  // The map says yes because the action is granted on some competition; only the assignments tell
  // on which.
  expect(isActionAllowed(access, 'team.manage')).toBe(true)
  // With no user and no `all`, the assignments' own `actions` decide. An assignment to 12 does not
  // reach 0, which only one for every competition would.
  expect(isActionAllowedOn({ user: null, roles, access }, 'team.manage', tournamentId)).toBe(isAllowed)
})
