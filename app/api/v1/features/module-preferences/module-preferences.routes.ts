import { moveLegacyOptOuts } from '../../../../core/engine/entry-privacy.store'
import {
  createSettingsStore,
  SETTINGS_MODULE_NAME,
  SETTINGS_TOURNAMENT_ID,
} from '../../../../core/engine/settings.store'
import { badRequest, codedError } from '../../../../core/errors'
import type { ApiRequest } from '../../lib/request'
import { get, post } from '../../lib/routes'
import { isProtected } from './protected-parameters'

/** MariaDB takes é for e and skips what cannot be seen: a name of such letters could be that of another row. */
function plainName(name: string) {
  if (!/^[ -~]+$/.test(name)) throw badRequest('Module parameters are named in plain letters')
  return name
}

function storeFor({ db }: ApiRequest, { module, tournamentId }: Readonly<Record<string, unknown>>) {
  const tournament = Number(tournamentId || SETTINGS_TOURNAMENT_ID)
  if (!Number.isInteger(tournament) || tournament < 0) throw badRequest('Invalid tournament id')
  const moduleName = plainName(String(module || SETTINGS_MODULE_NAME))
  return { moduleName, store: createSettingsStore(db, moduleName, tournament) }
}

function refuseProtected(module: string, parameter?: string) {
  if (isProtected(module, parameter)) {
    throw codedError('PROTECTED', 'These parameters are not changed here', { status: 403 })
  }
}

const textOf = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))

export const modulePreferences = [
  get('/module-preferences', async (request) => {
    const { moduleName, store } = storeFor(request, request.query)
    return (await store.list()).filter(({ parameter }) => !isProtected(moduleName, parameter))
  }),

  post('/module-preferences', async (request) => {
    const { moduleName, store } = storeFor(request, request.body)
    const { values } = request.body
    const given = Object.entries(typeof values === 'object' ? (values ?? {}) : {})
    for (const [parameter] of given) refuseProtected(moduleName, plainName(parameter))
    await store.setMany(given.map(([parameter, value]) => [parameter, textOf(value)]))
    return { ok: true, count: given.length }
  }),

  post('/module-preferences/reset', async (request) => {
    const { moduleName, store } = storeFor(request, request.body)
    refuseProtected(moduleName)
    await store.reset(undefined, (parameter) => isProtected(moduleName, parameter))
    return { ok: true }
  }),

  post('/module-preferences/migrate-legacy-entry-privacy', async ({ db }) => ({
    ok: true,
    migrated: await moveLegacyOptOuts(db),
  })),
]
