import { ACL_READ_ONLY, ACL_READ_WRITE } from '../../../core/engine/access/access-rules'
import { type Area, isArea } from '../../../core/engine/access/areas'
import { levelOf } from '../../../core/engine/operations/declare'
import { bearerUser } from '../features/auth/session'
import { mayDo } from '../features/roles/permissions'
import { deviceTokenOf } from '../lib/device-token'
import type { ApiRequest } from '../lib/request'
import { ownerRequired, requireCaller, requireModule, requireOwner } from './caller'
import { competitionsOf } from './competitions'

const isFirstSetUp = ({ config, operation }: ApiRequest) => config.isFirstRun && operation.right === 'setUp'

/** Whoever may change nothing there could only fill the server's memory and disk. */
export async function admitLong(request: ApiRequest) {
  if (isFirstSetUp(request)) return
  const { right } = request.operation
  await requireModule(request, { module: isArea(right) ? right : 'marwen.settings', level: ACL_READ_WRITE })
}

async function requireServerOwner(request: ApiRequest) {
  await requireOwner(request)
  if (request.tenant !== 'default') throw ownerRequired()
}

/** Refuses whoever lacks the level on a part of the application, on one of the competitions that are concerned. */
async function requireArea(request: ApiRequest, module: Area) {
  const { operation } = request
  const { action } = operation
  const level = levelOf(operation)
  const competitions = await competitionsOf(request)
  if (!competitions.length && level === ACL_READ_ONLY) return requireModule(request, { module, level })
  for (const tournamentId of competitions.length ? competitions : [0]) {
    const isPermitted = action && (await mayDo(request, action, tournamentId))
    await requireModule(request, { module, level: isPermitted ? ACL_READ_ONLY : level, tournamentId })
  }
}

/** Refuses a request unless whoever sends it has the right that its operation takes. */
export async function guardAccess(request: ApiRequest): Promise<void> {
  const { operation, headers, isOffline } = request
  const { right, accounts } = operation
  const isOpen = right === 'anybody' || right === 'everybody'
  // A phone that is no longer paired is told so, whatever it asks for.
  if (deviceTokenOf(headers) && right !== 'everybody') await bearerUser(request)
  if (isOpen && accounts) return
  if (isOffline) return requireServerOwner(request)
  if (isOpen || isFirstSetUp(request)) return
  if (right === 'server' || right === 'setUp') return requireServerOwner(request)

  const caller = await requireCaller(request)
  if (caller.isOwner || right === 'signedIn') return
  if (!right) throw ownerRequired()
  await requireArea(request, right)
}
