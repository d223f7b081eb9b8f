/*
 * Builds the set of calls through which the owner reads and changes the role grid, converts older
 * rights and gives roles on all competitions. Each call passes through `asOwner`, which checks the
 * request anew and hands the owner's login on as the first argument.
 */
import type { GivenGrid, RightsApi } from '../../../../core/engine/access/rights.operations'
import type { Change } from '../../../../core/engine/operations/seen'
import { requireOwner } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { ACCOUNTS_LOCK } from '../auth/accounts.store'
import { requireAdminWhileOpen } from '../auth/user-administration'
import { assignRoles } from './assigning'
import { applyMigration, reportMigration } from './migration'
import { describeGrid, readGridChanges, withOthersChanges } from './role-grid'
import { createRolesStore } from './roles.store'

/** What the owner may ask about everybody's rights. */
export function answerRights(request: ApiRequest): RightsApi {
  const { tenantDb } = request
  const asOwner =
    <Args extends unknown[], Answer>(answer: (owner: string, ...args: Args) => Promise<Answer>) =>
    async (...args: Args) => {
      const { user } = await requireOwner(request)
      await requireAdminWhileOpen(request)
      return answer(user, ...args)
    }
  const saveGrid = (owner: string, given: Change<GivenGrid>) =>
    tenantDb.exclusive(async (db) => {
      const store = createRolesStore(db)
      // The stored changes are read under the lock, so nothing saved by another holder is missed
      // in the merge. Roles that end up equal to the shipped ones are then dropped.
      const changes = readGridChanges(withOthersChanges(await store.gridChanges(), given))
      await store.saveGrid(changes, owner)
      return describeGrid(changes)
    }, ACCOUNTS_LOCK)
  // `resetGrid` saves a grid without any roles, which leaves no changes and so brings back the
  // shipped rights. `giveRolesEverywhere` passes 0 as the competition.
  return {
    getGrid: asOwner(async () => describeGrid(await createRolesStore(tenantDb).gridChanges())),
    saveGrid: asOwner(saveGrid),
    resetGrid: asOwner((owner) => saveGrid(owner, {})),
    proposeRoles: asOwner(async () => ({ items: await reportMigration(tenantDb) })),
    convertRights: asOwner(async (owner, { items }) => ({ items: await applyMigration(tenantDb, items, owner) })),
    giveRolesEverywhere: asOwner((_owner, user, given) => assignRoles(request, 0, user, given)),
  }
}
