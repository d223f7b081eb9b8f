import { migrateLegacyEntryPrivacyRows } from '../../../../core/engine/entries/entry-privacy.store'
import { createSettingsStore, SETTINGS_MODULE_NAME } from '../../../../core/engine/settings/settings.store'
import { badRequest, codedError } from '../../../../core/errors'
import { type Fields, recordOf } from '../../../../core/records'
import { competitionOf } from '../../access/competitions'
import type { ApiRequest } from '../../lib/request'
import { get, post } from '../../lib/routes'
import { preferenceAccess } from './preference-access'
import { isProtected } from './protected-parameters'

/** MariaDB takes é for e and skips what cannot be seen: a name of such letters could be that of another row. */
function plainName(name: string) {
  if (!/^[ -~]+$/.test(name)) throw badRequest('Module parameters are named in plain letters')
  return name
}

async function openModule(request: ApiRequest, { module }: Fields) {
  const tournamentId = await competitionOf(request)
  const name = plainName(String(module || SETTINGS_MODULE_NAME))
  return {
    name,
    store: createSettingsStore(request.db, name, tournamentId),
    access: preferenceAccess(request, name, tournamentId),
  }
}

function refuseProtected(module: string, parameter?: string) {
  if (isProtected(module, parameter)) {
    throw codedError('PROTECTED', 'These parameters are not changed here', { status: 403 })
  }
}

const storedText = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))

export const modulePreferences = [
  get('/module-preferences', async (request) => {
    const { name, store, access } = await openModule(request, request.query)
    return access.readable((await store.list()).filter(({ parameter }) => !isProtected(name, parameter)))
  }),

  post('/module-preferences', async (request) => {
    const { name, store, access } = await openModule(request, request.body)
    const given = Object.entries(recordOf(request.body.values))
    for (const [parameter] of given) refuseProtected(name, plainName(parameter))
    await access.requireWrite(given.map(([parameter]) => parameter))
    await store.setMany(given.map(([parameter, value]) => [parameter, storedText(value)]))
    return { ok: true, count: given.length }
  }),

  post('/module-preferences/reset', async (request) => {
    const { name, store, access } = await openModule(request, request.body)
    refuseProtected(name)
    await access.requireWrite([])
    await store.reset(undefined, (parameter) => isProtected(name, parameter))
    return { ok: true }
  }),

  post('/module-preferences/migrate-legacy-entry-privacy', async ({ db }) => ({
    ok: true,
    migrated: await migrateLegacyEntryPrivacyRows(db),
  })),
]
