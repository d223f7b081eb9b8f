import { actionsForRoles, rolesForTournament } from '../../../../core/engine/access/roles'
import { callerOf } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { createRolesStore } from './roles.store'

/** Whether who asks may do something on a competition: as the owner, or by a role there. Rules never permit actions. */
export async function mayDo(request: ApiRequest, action: string, tournamentId: number): Promise<boolean> {
  const caller = await callerOf(request)
  if (!caller || caller.isOwner) return Boolean(caller)
  const store = createRolesStore(request.tenantDb)
  const roles = rolesForTournament(await store.assignmentsFor(caller.user), tournamentId)
  return actionsForRoles(await store.matrix(), roles).includes(action)
}

/** Whether roles say what who asks may do, rather than rules written by hand. */
export async function hasRoles(request: ApiRequest): Promise<boolean> {
  const caller = await callerOf(request)
  return Boolean(caller) && (await createRolesStore(request.tenantDb).assignmentsFor(caller!.user)).length > 0
}
