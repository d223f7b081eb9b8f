import { ACL_READ_ONLY, ACL_READ_WRITE, type AccessLevel } from '../../../core/engine/access/access-rules'
import { ANY_AREA, type Area, isArea } from '../../../core/engine/access/areas'
import { levelOf } from '../../../core/engine/operations/declare'
import { bearerUser } from '../features/auth/session'
import { hasRoles, mayDo } from '../features/roles/permissions'
import { deviceTokenOf } from '../lib/device-token'
import type { ApiRequest } from '../lib/request'
import { forbidden, isAllowed, ownerRequired, requireCaller, requireModule, requireOwner } from './caller'
import { competitionsInAddress, competitionsOf } from './competitions'

const isFirstSetUp = ({ config, operation }: ApiRequest) => config.isFirstRun && operation.right === 'setUp'

async function requireServerOwner(request: ApiRequest) {
  await requireOwner(request)
  if (request.tenant !== 'default') throw ownerRequired()
}

/** The level that the operation takes on a competition; none where the roles of who asks do not permit it. */
async function levelTaken(request: ApiRequest, tournamentId: number): Promise<AccessLevel | undefined> {
  const { action, needs } = request.operation
  const asked = needs ?? action
  if (asked && (await mayDo(request, asked, tournamentId))) return ACL_READ_ONLY
  if (!needs) return levelOf(request.operation)
  return (await hasRoles(request)) ? undefined : ACL_READ_WRITE
}

/** Refuses whoever lacks the level on a part of the application, on one of the competitions that are concerned. */
async function requireArea(request: ApiRequest, module: Area, competitions: readonly number[]) {
  const { operation } = request
  async function requireLevel(level: AccessLevel, tournamentId?: number) {
    const opening = operation.everyScreen ? ANY_AREA : module
    if (!(await isAllowed(request, { module: opening, level, tournamentId }))) throw forbidden({ module, level })
  }
  if (!competitions.length && levelOf(operation) === ACL_READ_ONLY) return requireLevel(ACL_READ_ONLY)
  for (const tournamentId of competitions.length ? competitions : [0]) {
    const level = await levelTaken(request, tournamentId)
    if (level === undefined) throw forbidden({ module, level: ACL_READ_WRITE })
    await requireLevel(level, tournamentId)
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
  await requireArea(request, right, await competitionsOf(request))
}

/**
 * Judges by the address alone who may send more than a few fields: whoever may change nothing there could only fill the
 * server's memory and disk.
 */
export async function admitLong(request: ApiRequest) {
  const { right } = request.operation
  if (isFirstSetUp(request)) return
  if (right === 'server' || right === 'setUp') return requireServerOwner(request)
  await requireCaller(request)
  const competitions = isArea(right) ? await competitionsInAddress(request) : undefined
  if (isArea(right) && competitions) return requireArea(request, right, competitions)
  await requireModule(request, { module: isArea(right) ? right : 'marwen.settings', level: ACL_READ_WRITE })
}
