/*
 * Reads and writes the parameters of one module, bound to a tournament unless a call names
 * another. Values pass through the vault both ways if they are link codes, so callers handle plain
 * texts while the table holds sealed ones. The store for all modules builds on this: under a lock
 * it reads what is stored, compares it with what the caller last saw, and only then writes
 * everything in one transaction.
 */
import type { Database } from '../../db/database'
import type { Fields } from '../../records'
import { requireSeen } from '../operations/seen'
import { isLinkCode, type Vault } from './link-codes'
import { parameterTexts, type Wanted } from './parameters'
import { SETTINGS_MODULE_NAME, SETTINGS_TOURNAMENT_ID } from './settings-place'

/** Held while parameters are compared and written. */
const PARAMETERS_LOCK = 'parameters'

/**
 * The value is already opened here, even if the table holds it sealed.
 */
export interface ModuleParameter {
  module: string
  parameter: string
  tournamentId: number
  value: string
}

/**
 * The small texts that a module keeps in Ianseo's table of module parameters, for a tournament or for all (0). With a
 * vault, codes of outside services are stored sealed.
 */
export function createSettingsStore(
  db: Database,
  moduleName: string = SETTINGS_MODULE_NAME,
  boundTournament: number = SETTINGS_TOURNAMENT_ID,
  vault?: Vault,
) {
  const textsOf = (tournamentId: number) => parameterTexts(db, moduleName, tournamentId)
  // Decides for writing and reading alike, so both must keep using it. With a vault,
  // inscriptionsSync.code.12 is sealed, but an empty value for it stays empty.
  const isSealed = (parameter: string, value: string) => vault && value !== '' && isLinkCode(parameter)

  // Only builds the statement; the caller has to run it. Being async, it turns a name that is too
  // long into a rejected promise.
  const upsert = async (parameter: string, value: string, tournamentId: number) =>
    textsOf(tournamentId).set(parameter, isSealed(parameter, value) ? await vault!.seal(value) : value)

  async function list(tournamentId = boundTournament, wanted?: Wanted): Promise<ModuleParameter[]> {
    const parameters: ModuleParameter[] = []
    for (const { parameter, text } of await textsOf(tournamentId).list(wanted)) {
      const value = isSealed(parameter, text) ? await vault!.open(text) : text
      parameters.push({ module: moduleName, parameter, tournamentId, value })
    }
    return parameters
  }

  return {
    list,

    async getAllSettings(tournamentId = boundTournament, wanted?: Wanted): Promise<Record<string, string>> {
      return Object.fromEntries((await list(tournamentId, wanted)).map(({ parameter, value }) => [parameter, value]))
    },

    // The value is stored as text but returned as given: 5 is written as "5" and comes back as 5.
    async setSetting(key: string, value: unknown, tournamentId = boundTournament) {
      const { sql, params } = await upsert(key, String(value), tournamentId)
      await db.execute(sql, params)
      return { settingKey: key, settingValue: value }
    },

    /** Stores all the values or none. */
    async setMany(values: readonly (readonly [parameter: string, value: string])[], tournamentId = boundTournament) {
      // All statements are ready before the transaction starts, so a failed sealing or a refused
      // name leaves the table untouched.
      const statements = values.map(([parameter, value]) => upsert(parameter, value, tournamentId))
      await db.transaction(await Promise.all(statements))
    },

    /** Removes the module's parameters of a tournament, save those that `isKept` names. */
    async reset(tournamentId = boundTournament, isKept: (parameter: string) => boolean = () => false) {
      // The filter sees full names, also for those that MariaDB keeps shortened; without one,
      // everything goes.
      const removed = (await list(tournamentId)).filter(({ parameter }) => !isKept(parameter))
      await db.transaction(removed.map(({ parameter }) => textsOf(tournamentId).remove(parameter)))
    },

    async getStorageInfo() {
      // An aggregate without grouping gives exactly one row, even for a module with no parameters,
      // where COALESCE turns the missing sum into 0. Sealed values count at their sealed length.
      const [size] = await db.query<{ storedBytes: number; itemCount: number }>(
        `SELECT COUNT(*) AS itemCount, COALESCE(SUM(LENGTH(MpParameter) + LENGTH(MpValue)), 0) AS storedBytes
         FROM ModulesParameters WHERE MpModule = ? AND MpTournament = ?`,
        [moduleName, boundTournament],
      )
      return { storageDriver: 'sqlite-modules-parameters', storageKey: `${moduleName}:${boundTournament}`, ...size! }
    },
  }
}
export type SettingsStore = ReturnType<typeof createSettingsStore>

interface ParameterChange {
  /**
   * Left out, this and the tournament fall back to the installation's own settings.
   */
  module?: string
  tournamentId?: number
  /** By parameter. */
  values: Fields
  was?: { values?: Fields }
}

/**
 * Null counts as an object here and becomes the text null; 20 becomes "20" and ['A'] becomes ["A"]
 * in JSON.
 */
const storedText = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))
/**
 * Names whose value is undefined are dropped, so their stored rows stay as they are.
 */
const storedTexts = (values: Fields = {}) =>
  Object.fromEntries(
    Object.entries(values).flatMap(([name, value]) => (value === undefined ? [] : [[name, storedText(value)]])),
  )

/** The parameters of all modules, as screens and other programs change them. */
export const createParametersStore = (db: Database, vault?: Vault) => ({
  /** Stores all the values or none. */
  async saveParameters({ module, tournamentId, values, was }: ParameterChange) {
    const texts = storedTexts(values)
    // The inner db hides the outer one on purpose of scope: reading, comparing and writing all
    // have to go through it while the lock is held, or another save could slip in between.
    await db.exclusive(async (db) => {
      const store = createSettingsStore(db, module, tournamentId, vault)
      const stored = { values: await store.getAllSettings() }
      // All sides are compared as texts, so 5 and "5" are the same. This must precede setMany: an
      // error thrown here leaves nothing written.
      requireSeen(stored, { values: texts, was: { values: storedTexts(was?.values) } })
      await store.setMany(Object.entries(texts))
    }, PARAMETERS_LOCK)
    // Counts the values that were handed over, whether or not they differ from the stored ones.
    return { ok: true, count: Object.keys(texts).length }
  },
})
export type ParametersStore = ReturnType<typeof createParametersStore>
