import { ACL_READ_ONLY, ACL_READ_WRITE } from '../../../core/engine/access/access-rules'
import { bearerUser } from '../features/auth/session'
import { mayDo } from '../features/roles/permissions'
import { deviceTokenOf, isAskedUnpaired } from '../lib/device-token'
import type { ApiRequest } from '../lib/request'
import { moduleForPath } from './areas'
import { ownerRequired, requireCaller, requireModule, requireOwner } from './caller'
import { competitionsOf } from './competitions'

/** The routes of accounts check by themselves who asks, and never work on the offline store. */
const OF_ACCOUNTS = /^\/(?:auth|app)(?=\/|$)/

/** What anybody may read, and the settings, whose routes know which of them are whose. */
const OPEN =
  /^(?:GET \/(?:health|setup\/status|setup\/environment|installed-modules)|\w+ \/module-preferences(?:\/.*)?)$/

/** What concerns the server with all the installations on it. */
const OF_SERVER = /^\/(?:setup|update|release|ianseo-auth)(?=\/|$)/

/** Copies of the whole database, with every competition in them. */
const OF_DATABASE = /^\/(?:backups|recovery-kits)(?=\/|$)/

const FINAL_REPORT = /^\/tournaments\/(\d+)\/final-report$/

const isFirstSetUp = ({ config, path }: ApiRequest) => config.isFirstRun && path.startsWith('/setup/')

/** Whoever may change nothing there could only fill the server's memory and disk. */
export async function admitLong(request: ApiRequest) {
  if (isFirstSetUp(request)) return
  await requireModule(request, { module: moduleForPath(request.path) ?? 'marwen.settings', level: ACL_READ_WRITE })
}

async function requireServerOwner(request: ApiRequest) {
  await requireOwner(request)
  if (request.tenant !== 'default') throw ownerRequired()
}

async function levelNeeded(request: ApiRequest) {
  if (request.method === 'GET') return ACL_READ_ONLY
  const report = FINAL_REPORT.exec(request.path)
  return report && (await mayDo(request, 'referee.report', Number(report[1]))) ? ACL_READ_ONLY : ACL_READ_WRITE
}

/** Refuses a request unless whoever sends it has the level that its path takes, on every competition it concerns. */
export async function guardAccess(request: ApiRequest): Promise<void> {
  const { method, path, headers, isOffline } = request
  // A phone that is no longer paired is told so, whatever it asks for.
  if (deviceTokenOf(headers) && !isAskedUnpaired(path)) await bearerUser(request)
  if (OF_ACCOUNTS.test(path)) return
  if (isOffline) return requireServerOwner(request)
  if (OPEN.test(`${method} ${path}`) || isFirstSetUp(request)) return
  if (OF_SERVER.test(path)) return requireServerOwner(request)

  const caller = await requireCaller(request)
  if (caller.isOwner || path === '/roles/matrix') return
  const module = moduleForPath(path)
  if (!module) throw ownerRequired()
  if (OF_DATABASE.test(path)) return requireModule(request, { module, level: ACL_READ_WRITE, tournamentId: 0 })

  const level = await levelNeeded(request)
  const competitions = await competitionsOf(request)
  if (!competitions.length && method === 'GET') return requireModule(request, { module, level })
  for (const tournamentId of competitions.length ? competitions : [0]) {
    await requireModule(request, { module, level, tournamentId })
  }
}
