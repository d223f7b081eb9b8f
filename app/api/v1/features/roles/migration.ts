import type { Database } from '../../../../core/db/database'
import {
  ACL_MODULES,
  type FeatureRule,
  levelFor,
  type ScopedRule,
  type StoredRule,
} from '../../../../core/engine/access/access-rules'
import type { ConvertedRights, RoleProposal } from '../../../../core/engine/access/rights.operations'
import { aclRulesForRoles, moduleLevel, type RoleId, type RolesMatrix } from '../../../../core/engine/access/roles'
import { isCoded } from '../../../../core/errors'
import { textOf, textsOf } from '../../lib/body'
import { ACCOUNTS_LOCK, createAccountsStore } from '../auth/accounts.store'
import { fittingName } from './people'
import { createRolesStore } from './roles.store'

/** From the role that grants most to the one that grants least. */
const CANDIDATES: readonly RoleId[] = ['organizer', 'scoring', 'greffe', 'referee', 'reader']

const covers = (rule: ScopedRule) => {
  const scope = [{ ...rule, pattern: '*' }]
  return ({ feature, subFeature, level }: FeatureRule) =>
    (feature === ACL_MODULES ? moduleLevel(scope, subFeature) : levelFor(scope, feature, subFeature)) >= level
}

/** The first role that grants nothing beyond the rule. */
const closestRole = (matrix: RolesMatrix, rule: ScopedRule) =>
  CANDIDATES.find((role) => aclRulesForRoles(matrix, [role]).every(covers(rule)))

/** The accounts whose rights were written by hand, with the roles that come closest. Nothing is written. */
export async function reportMigration(db: Database): Promise<RoleProposal[]> {
  const roles = createRolesStore(db)
  const [matrix, managed] = [await roles.matrix(), await roles.managedUsernames()]
  const tournaments = await db.query<{ ToId: number; ToCode: string }>('SELECT ToId, ToCode FROM Tournament')

  const scopeOf = (rule: StoredRule): RoleProposal['scopes'][number] => {
    const found = tournaments.find(({ ToCode }) => ToCode.toLowerCase() === rule.pattern.toLowerCase())
    const tournamentId = rule.pattern === '*' ? 0 : (found?.ToId ?? null)
    const closest = closestRole(matrix, rule)
    return {
      pattern: rule.pattern,
      tournamentId,
      proposedRoles: closest ? [closest] : [],
      status: tournamentId === null ? 'manual' : closest ? 'proposed' : 'no_access',
    }
  }
  const others = (await createAccountsStore(db).listUsers()).filter(
    ({ user, authAdmin }) => !authAdmin && !managed.includes(user),
  )
  return others.map(({ user, name, enabled, rules }) => ({ user, name, enabled, scopes: rules.map(scopeOf) }))
}

type Status = 'applied' | 'removed' | 'not_found' | 'invalid'

/** Gives accounts roles in place of their rules, and answers what became of each item. */
export const applyMigration = (db: Database, items: readonly ConvertedRights[], by: string) =>
  db.exclusive(async (db) => {
    const results: { user: string; status: Status }[] = []
    for (const item of items) {
      const typed = textOf(item.user)
      const user = (await createAccountsStore(db).findTyped(typed))?.AclUsUser
      results.push({ user: user ?? typed, status: user ? await applyItem(db, user, item, by) : 'not_found' })
    }
    return results
  }, ACCOUNTS_LOCK)

async function applyItem(db: Database, user: string, item: ConvertedRights, by: string) {
  const tournamentId = item.tournamentId
  // A pattern for several competitions has none: it must not become a role on all of them.
  if (typeof tournamentId !== 'number') return 'invalid'
  try {
    const assignment = { user, tournamentId, roles: textsOf(item.roles), name: fittingName(item.name), by }
    return (await createRolesStore(db).set({ ...assignment, chief: item.chief === true })) ? 'applied' : 'removed'
  } catch (error) {
    if (isCoded(error, 'TOURNAMENT_NOT_FOUND')) return 'invalid'
    throw error
  }
}
