import {
  ACL_MODULES,
  ACL_READ_ONLY,
  ACL_READ_WRITE,
  type AccessLevel,
  type FeatureRule,
  levelFor,
  type ScopedRule,
} from './access-rules'
import { ANY_AREA, AREAS } from './areas'
import shipped from './roles.matrix.json'
import type { AccessMap, RoleAssignment, SignIn } from './sign-in-state'

export const ROLE_IDS = ['owner', 'organizer', 'greffe', 'scoring', 'referee', 'reader'] as const
export type RoleId = (typeof ROLE_IDS)[number]

/** An owner is one by the account itself. */
const isAssignable = (role: RoleId) => role !== 'owner'
export const ASSIGNABLE_ROLES = ROLE_IDS.filter(isAssignable)

export interface RoleRights {
  acl: [feature: string, subFeature: string, level: AccessLevel][]
  actions: string[]
  /** Granted only to a chief. */
  chiefActions: string[]
}

/** What each role grants, and the names under which it is known. */
export interface RolesMatrix {
  roles: Record<RoleId, RoleRights>
  /** Other names for one or more roles. */
  aliases: Record<string, RoleId[]>
  /** The names by which the companion app knows the roles. */
  legacyNames: Partial<Record<RoleId, string>>
  aclFeatures: Record<string, number>
  /** The part of the application that each screen belongs to; `modules` stands for every screen not named. */
  features: Record<string, string>
  actions: string[]
}

/** The screens whose rights the roles know. */
export type FeatureName = keyof typeof shipped.features

/** The rights as they come with the application. */
export const shippedMatrix = shipped as unknown as RolesMatrix

/** The roles that a name stands for; none where it is unknown. */
export function rolesNamed({ roles, aliases }: RolesMatrix, name: string): RoleId[] | undefined {
  if (Object.hasOwn(roles, name)) return [name as RoleId]
  return Object.hasOwn(aliases, name) ? aliases[name] : undefined
}

/** The roles that the names stand for, each once and in their fixed order. */
export function normalizeRoles(matrix: RolesMatrix, names: readonly string[]): RoleId[] {
  const named = new Set(names.flatMap((name) => rolesNamed(matrix, name.trim()) ?? []))
  return ROLE_IDS.filter((role) => named.has(role))
}

/** Those of the roles that can be given to somebody. */
export const assignableRoles = (matrix: RolesMatrix, names: readonly string[]): RoleId[] =>
  normalizeRoles(matrix, names).filter(isAssignable)

/** The rules that the roles give together: the highest level on each part of a feature. */
export function aclRulesForRoles(matrix: RolesMatrix, names: readonly string[]): FeatureRule[] {
  const rules = new Map<string, FeatureRule>()
  for (const [name, subFeature, level] of normalizeRoles(matrix, names).flatMap((role) => matrix.roles[role].acl)) {
    const feature = matrix.aclFeatures[name] ?? 0
    const key = `${feature}|${subFeature}`
    if (feature > 0 && level > (rules.get(key)?.level ?? -1)) rules.set(key, { feature, subFeature, level })
  }
  return [...rules.values()]
}

/** The names by which the companion app knows the roles. */
export const legacyNames = (matrix: RolesMatrix, names: readonly string[]): string[] =>
  normalizeRoles(matrix, names).flatMap((role) => matrix.legacyNames[role] ?? [])

/** The actions that the roles permit. */
export function actionsForRoles(matrix: RolesMatrix, { roles, chief }: Pick<RoleAssignment, 'roles' | 'chief'>) {
  const rights = normalizeRoles(matrix, roles).map((role) => matrix.roles[role])
  const granted = rights.flatMap(({ actions, chiefActions }) => (chief ? [...actions, ...chiefActions] : actions))
  return matrix.actions.filter((action) => granted.includes(action))
}

/** Whether somebody may do something on one competition, which the access map alone tells only of any. */
export const isActionAllowedOn = (
  { user, roles, access }: Pick<SignIn, 'user' | 'roles' | 'access'>,
  action: string,
  tournamentId: number,
) =>
  access.all === true ||
  user?.authAdmin === true ||
  roles.some(({ actions, ...role }) => [0, tournamentId].includes(role.tournamentId) && actions?.includes(action))

/** The roles that a person has on one competition; on competition 0, those for every competition alone. */
export function rolesForTournament(assignments: readonly RoleAssignment[], tournamentId: number) {
  const applying = assignments.filter((assignment) => [0, tournamentId].includes(assignment.tournamentId))
  return {
    roles: [...new Set(applying.flatMap(({ roles }) => roles))],
    chief: applying.some(({ chief }) => chief),
  }
}

/** The pattern under which rules for one competition are stored; none where its code would stand for others too. */
export function patternOf(code = ''): string | undefined {
  const pattern = code.trim()
  return pattern && !/[*%]$/.test(pattern) ? pattern : undefined
}

/** The access rules that a person's roles come to, given the codes of the competitions. */
export const rulesOfPerson = (
  matrix: RolesMatrix,
  assignments: readonly RoleAssignment[],
  codes: ReadonlyMap<number, string>,
): ScopedRule[] =>
  [...assignments]
    .sort((a, b) => a.tournamentId - b.tournamentId)
    .flatMap(({ tournamentId, roles }) => {
      const pattern = tournamentId ? patternOf(codes.get(tournamentId)) : '*'
      return pattern && roles.length ? [{ pattern, featureRules: aclRulesForRoles(matrix, roles) }] : []
    })

/** The level on one part of the application, or the highest on any. A competition's code limits the rules as in `levelFor`. */
export function moduleLevel(rules: readonly ScopedRule[], module: string, code?: string) {
  const modules = ['marwen', ...(module === ANY_AREA ? AREAS : [module])]
  return Math.max(...modules.map((each) => levelFor(rules, ACL_MODULES, each, code))) as AccessLevel
}

const accessWhere = (
  { features, actions }: RolesMatrix,
  opens: (module: string) => boolean,
  grants: (action: string) => boolean,
): AccessMap => ({
  features: Object.fromEntries(Object.entries(features).map(([feature, module]) => [feature, opens(module)])),
  actions: Object.fromEntries(actions.map((action) => [action, grants(action)])),
})

const always = () => true

export const allAccess = (matrix: RolesMatrix) => accessWhere(matrix, always, always)

/** What somebody may open who is not signed in: nothing, once the installation has an owner. */
export const visitorAccess = (matrix: RolesMatrix, setupRequired: boolean) =>
  accessWhere(
    matrix,
    () => setupRequired,
    (action) => setupRequired && action === 'users.manage',
  )

/** What a person may open and do on any competition at all. */
export function accessOfPerson(
  matrix: RolesMatrix,
  rules: readonly ScopedRule[],
  assignments: readonly RoleAssignment[],
): AccessMap {
  const granted = assignments.flatMap((assignment) => actionsForRoles(matrix, assignment))
  // Rules written by hand can make somebody the users' administrator too.
  if (levelFor(rules, ACL_MODULES, 'marwen.users') === ACL_READ_WRITE) granted.push('users.manage')
  const opens = (module: string) => moduleLevel(rules, module) >= ACL_READ_ONLY
  const { features, actions } = accessWhere(matrix, opens, (action) => granted.includes(action))
  // Everybody finds there what is open to him.
  return { features: { ...features, dashboard: opens(ANY_AREA) }, actions }
}

/** A screen that the map does not know, such as one of an add-on, goes by `modules`. */
export const isFeatureAllowed = ({ all, features }: AccessMap, feature: string) =>
  all === true || (features[feature] ?? features.modules) === true

export const isActionAllowed = ({ all, actions }: AccessMap, action: string) => all === true || actions[action] === true
