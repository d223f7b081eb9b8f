/*
 * Lists, saves and resets the parameters of a module, for one competition or for none in
 * particular. Each way first opens the module, which checks its name and yields its store and the
 * access rules of the caller. Two filters then apply: protected parameters are closed to everybody
 * here, and the rest are subject to what the caller may read or write. Both checks come before a
 * change, so a refused request leaves the rows as they were.
 */
import { get, post } from '../../../../core/engine/operations/declare'
import { text } from '../../../../core/engine/operations/fields'
import { migrateLegacyEntryPrivacyRows } from '../../../../core/engine/registrations/entry-privacy.store'
import type { Wanted } from '../../../../core/engine/settings/parameters'
import { protectedOf } from '../../../../core/engine/settings/protected-parameters'
import { SCOPE } from '../../../../core/engine/settings/settings.operations'
import { createParametersStore, createSettingsStore } from '../../../../core/engine/settings/settings.store'
import { SETTINGS_MODULE_NAME } from '../../../../core/engine/settings/settings-place'
import { badRequest, codedError } from '../../../../core/errors'
import { createVault } from '../../../../core/node/vault'
import { competitionOf } from '../../access/competitions'
import type { Answering } from '../../lib/domains'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'
import { preferenceAccess } from './preference-access'

/** MariaDB takes é for e and skips what cannot be seen: a name of such letters could be that of another row. */
function plainName(name: string) {
  // Accepts printable ASCII from the blank to the tilde, and at least one character: MarwenDévices
  // is refused with a bad request, as is an empty name.
  if (!/^[ -~]+$/.test(name)) throw badRequest('Module parameters are named in plain letters')
  return name
}

const vaultOf = ({ databases }: ApiRequest) => createVault(databases.folder)

async function openModule(request: ApiRequest, module?: string) {
  const tournamentId = await competitionOf(request)
  // The name is checked before store and access are made from it, so both work with the same plain
  // name. A missing or empty module means the general settings.
  const name = plainName(module || SETTINGS_MODULE_NAME)
  return {
    name,
    store: createSettingsStore(request.db, name, tournamentId, vaultOf(request)),
    access: preferenceAccess(request, name, tournamentId),
  }
}

function wantedOf(only?: string, without?: string): Wanted | undefined {
  // If both are given, only wins and without is ignored. The text a,b becomes two names; blanks
  // around a comma are not removed here.
  if (only) return { only: only.split(',') }
  return without ? { without: without.split(',') } : undefined
}

/**
 * Called with a parameter, it judges that one; called without, as by a reset, it asks about an
 * empty name, and so refuses only modules that protect even that.
 */
function refuseProtected(module: string, parameter = '') {
  if (protectedOf(module)(parameter)) {
    throw codedError('PROTECTED', 'These parameters are not changed here', { status: 403 })
  }
}

/** On the web, some parameters are only some people's business, and some nobody's. */
export const answerSettings: Answering<'settings'> = (request) => ({
  async saveParameters({ module, values, was }) {
    const tournamentId = await competitionOf(request)
    const { name, access } = await openModule(request, module)
    // A refusal tells what stands there.
    const parameters = Object.keys({ ...values, ...was?.values })
    // One protected name refuses the whole save, even beside harmless ones. The names in was are
    // checked like those in values, or a caller could ask for a protected value by pretending to
    // know it.
    for (const parameter of parameters) refuseProtected(name, plainName(parameter))
    await access.requireWrite(parameters)
    return createParametersStore(request.db, vaultOf(request)).saveParameters({
      module: name,
      tournamentId,
      values,
      was,
    })
  },
})

/** The settings know which of them are whose. */
const right = 'anybody'

export const modulePreferences = [
  route(
    get('/module-preferences', {
      summary: 'List the parameters of a module',
      description: 'Credentials, rights and payments are left out.',
      right,
      takes: {
        ...SCOPE,
        only: text({ description: 'Lists these alone: their names, separated by commas' }),
        without: text({ description: 'Leaves these out: their names, separated by commas' }),
      },
      answer: 'ModuleParameters',
    }),
    async (request, { module, only, without }) => {
      const { name, store, access } = await openModule(request, module)
      const isProtected = protectedOf(name)
      const listed = await store.list(undefined, wantedOf(only, without))
      // Protected rows go first, for everybody; what remains is cut down to what this caller may
      // read.
      return access.readable(listed.filter(({ parameter }) => !isProtected(parameter)))
    },
  ),

  route(
    post('/module-preferences/reset', { summary: 'Remove the parameters of a module', right, takes: SCOPE }),
    async (request, { module }) => {
      const { name, store, access } = await openModule(request, module)
      refuseProtected(name)
      // No single parameter is named, so the right is asked for the module as such.
      await access.requireWrite([])
      // A module may be open and still hold protected rows, as Marwen does with auth.recovery; the
      // predicate lets the store spare them.
      await store.reset(undefined, protectedOf(name))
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
