import type { RightsApi } from '../../../../core/engine/access/rights.operations'
import { requireOwner } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { requireAdminWhileOpen } from '../auth/user-administration'
import { assignRoles } from './assigning'
import { applyMigration, reportMigration } from './migration'
import { describeGrid, readGridChanges } from './role-grid'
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
  async function saveGrid(owner: string, roles: unknown) {
    const changes = readGridChanges(roles)
    await createRolesStore(tenantDb).saveGrid(changes, owner)
    return describeGrid(changes)
  }
  return {
    getGrid: asOwner(async () => describeGrid(await createRolesStore(tenantDb).gridChanges())),
    saveGrid: asOwner((owner, { roles }) => saveGrid(owner, roles)),
    resetGrid: asOwner((owner) => saveGrid(owner, {})),
    proposeRoles: asOwner(async () => ({ items: await reportMigration(tenantDb) })),
    convertRights: asOwner(async (owner, { items }) => ({ items: await applyMigration(tenantDb, items, owner) })),
    giveRolesEverywhere: asOwner((_owner, user, given) => assignRoles(request, 0, user, given)),
  }
}
