import { type AccessLevel, clampLevel } from '../../../../core/engine/access/access-rules'
import { AREAS, type Area } from '../../../../core/engine/access/areas'
import type { GivenGrid, RoleGrid, RoleSettings } from '../../../../core/engine/access/rights.operations'
import { changedSince } from '../../../../core/engine/access/role-settings'
import {
  ASSIGNABLE_ROLES,
  aclRulesForRoles,
  moduleLevel,
  type RoleId,
  type RoleRights,
  type RolesMatrix,
  shippedMatrix,
} from '../../../../core/engine/access/roles'
import { type Change, requireSeen } from '../../../../core/engine/operations/seen'
import { areAlike, recordOf } from '../../../../core/records'
import { textsOf } from '../../lib/body'

/** The actions that the owner may give to a role or take from it. */
const GRID_ACTIONS = [
  'team.manage',
  'greffe.checkin',
  'greffe.payment',
  'entries.addOnSite',
  'scorecards.check',
  'results.publish',
  'referee.report',
  'referee.sign',
]

/** The roles that the owner changed. */
export type GridChanges = Partial<Record<RoleId, RoleSettings>>

const levelsWhere = (levelOf: (module: Area) => AccessLevel) =>
  Object.fromEntries(AREAS.map((module) => [module, levelOf(module)])) as Record<Area, AccessLevel>

/** A role's rights as its line of the grid shows them. */
function settingsOf(matrix: RolesMatrix, role: RoleId): RoleSettings {
  const rules = [{ pattern: '*', featureRules: aclRulesForRoles(matrix, [role]) }]
  const { actions, chiefActions } = matrix.roles[role]
  return {
    modules: levelsWhere((module) => moduleLevel(rules, module)),
    actions: GRID_ACTIONS.filter((action) => actions.includes(action)),
    chiefActions: GRID_ACTIONS.filter((action) => chiefActions.includes(action)),
  }
}

/** The rules that a role's levels come to: for the application's own parts, and for Ianseo's screens beside them. */
function rulesFor(levels: RoleSettings['modules']): RoleRights['acl'] {
  const highest = (...modules: Area[]) => Math.max(...modules.map((module) => levels[module])) as AccessLevel
  const rules: RoleRights['acl'] = [
    ...AREAS.map((module): RoleRights['acl'][number] => ['AclModules', module, levels[module]]),
    ['AclCompetition', '', levels['marwen.tournaments']],
    ['AclParticipants', '', levels['marwen.registrations']],
    ['AclQualification', '', highest('marwen.field', 'marwen.zedazire', 'marwen.finals')],
    ['AclOutput', '', levels['marwen.results'] || (Math.min(highest(...AREAS), 1) as AccessLevel)],
    ['AclISKServer', '', levels['marwen.devices']],
    ['AclISKServer', 'iskUser', levels['marwen.zedazire'] === 2 ? 2 : 0],
  ]
  return rules.filter(([, , level]) => level > 0)
}

/** The settings of the roles that were sent. */
function linesIn(sent: unknown): GridChanges {
  const given = recordOf(sent)
  const lines = ASSIGNABLE_ROLES.filter((role) => given[role]).map((role) => {
    const { modules, actions, chiefActions } = recordOf(given[role])
    const levels = recordOf(modules)
    const settings: RoleSettings = {
      modules: levelsWhere((module) => clampLevel(levels[module])),
      actions: GRID_ACTIONS.filter((action) => textsOf(actions).includes(action)),
      chiefActions: GRID_ACTIONS.filter((action) => textsOf(chiefActions).includes(action)),
    }
    return [role, settings]
  })
  return Object.fromEntries(lines)
}

/** Takes from what was sent the roles whose settings differ from the shipped ones. */
export function readGridChanges(sent: unknown): GridChanges {
  const isChanged = ([role, settings]: [string, RoleSettings]) =>
    !areAlike(settings, settingsOf(shippedMatrix, role as RoleId))
  return Object.fromEntries(Object.entries(linesIn(sent)).filter(isChanged))
}

const levelsIn = (lines: GridChanges) => ({
  roles: Object.fromEntries(Object.entries(lines).map(([role, { modules }]) => [role, { modules }])),
})

/**
 * What was sent, with what others have stored since its sender read the grid: `was` has what he saw. A level that both
 * have changed is refused.
 */
export function withOthersChanges(stored: GridChanges, { roles, was }: Change<GivenGrid>): GridChanges {
  const [sent, seen, matrix] = [linesIn(roles), linesIn(recordOf(was).roles), matrixWith(stored)]
  const lines = Object.entries(sent).map(([name, settings]) => {
    const role = name as RoleId
    return [role, seen[role] ? changedSince(seen[role], settings, settingsOf(matrix, role)) : settings]
  })
  const joined: GridChanges = Object.fromEntries(lines)
  const now = Object.fromEntries(ASSIGNABLE_ROLES.map((role) => [role, settingsOf(matrix, role)]))
  requireSeen(levelsIn(now), { ...levelsIn(joined), was: levelsIn(seen) })
  return joined
}

/** The shipped rights with the owner's changes. */
export function matrixWith(changes: GridChanges): RolesMatrix {
  const changed = ASSIGNABLE_ROLES.flatMap((role) => {
    const { modules, ...granted } = changes[role] ?? {}
    return modules ? [[role, { acl: rulesFor(modules), ...granted }]] : []
  })
  return { ...shippedMatrix, roles: { ...shippedMatrix.roles, ...Object.fromEntries(changed) } }
}

export function describeGrid(changes: GridChanges): RoleGrid {
  const matrix = matrixWith(changes)
  const lines = ASSIGNABLE_ROLES.map((role) => [
    role,
    { ...settingsOf(matrix, role), custom: role in changes, defaults: settingsOf(shippedMatrix, role) },
  ])
  return { modules: AREAS, actions: GRID_ACTIONS, chiefCapable: ['referee'], roles: Object.fromEntries(lines) }
}
