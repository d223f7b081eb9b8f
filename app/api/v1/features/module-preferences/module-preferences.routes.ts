import { migrateLegacyEntryPrivacyRows } from '../../../../core/engine/entries/entry-privacy.store'
import { get, post } from '../../../../core/engine/operations/declare'
import { record, text, whole } from '../../../../core/engine/operations/fields'
import { isProtected } from '../../../../core/engine/settings/protected-parameters'
import { createSettingsStore, SETTINGS_MODULE_NAME } from '../../../../core/engine/settings/settings.store'
import { badRequest, codedError } from '../../../../core/errors'
import { competitionOf } from '../../access/competitions'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'
import { preferenceAccess } from './preference-access'

/** MariaDB takes é for e and skips what cannot be seen: a name of such letters could be that of another row. */
function plainName(name: string) {
  if (!/^[ -~]+$/.test(name)) throw badRequest('Module parameters are named in plain letters')
  return name
}

async function openModule(request: ApiRequest, module?: string) {
  const tournamentId = await competitionOf(request)
  const name = plainName(module || SETTINGS_MODULE_NAME)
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

/** The settings know which of them are whose. */
const right = 'anybody'

const scope = {
  module: text({ default: SETTINGS_MODULE_NAME }),
  tournamentId: whole({ default: 0, description: "A competition's id, or 0 for the whole installation" }),
}

export const modulePreferences = [
  route(
    get('/module-preferences', {
      summary: 'List the parameters of a module',
      description: 'Credentials, rights and payments are left out.',
      right,
      takes: scope,
      answer: 'ModuleParameters',
    }),
    async (request, { module }) => {
      const { name, store, access } = await openModule(request, module)
      return access.readable((await store.list()).filter(({ parameter }) => !isProtected(name, parameter)))
    },
  ),

  route(
    post('/module-preferences', {
      summary: 'Store parameters of a module, all or none',
      right,
      takes: {
        ...scope,
        values: record({
          description: 'By parameter; anything but a text, a number or a boolean is kept as JSON',
          additionalProperties: true,
        }),
      },
    }),
    async (request, { module, values }) => {
      const { name, store, access } = await openModule(request, module)
      const given = Object.entries(values)
      for (const [parameter] of given) refuseProtected(name, plainName(parameter))
      await access.requireWrite(given.map(([parameter]) => parameter))
      await store.setMany(given.map(([parameter, value]) => [parameter, storedText(value)]))
      return { ok: true, count: given.length }
    },
  ),

  route(
    post('/module-preferences/reset', { summary: 'Remove the parameters of a module', right, takes: scope }),
    async (request, { module }) => {
      const { name, store, access } = await openModule(request, module)
      refuseProtected(name)
      await access.requireWrite([])
      await store.reset(undefined, (parameter) => isProtected(name, parameter))
      return { ok: true }
    },
  ),

  route(
    post('/module-preferences/migrate-legacy-entry-privacy', {
      summary: 'Give the publication choices of earlier versions to their competitions',
      right,
    }),
    async ({ db }) => ({ ok: true, migrated: await migrateLegacyEntryPrivacyRows(db) }),
  ),
]
