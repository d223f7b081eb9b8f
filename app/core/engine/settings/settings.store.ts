import type { Database } from '../../db/database'
import { deleteRows, upsertRow } from '../../db/statements'
import { codedError } from '../../errors'
import type { Fields } from '../../records'
import { requireSeen } from '../operations/seen'
import { isLinkCode, type Vault } from './link-codes'
import { SETTINGS_MODULE_NAME, SETTINGS_TOURNAMENT_ID } from './settings-place'

/** Held while parameters are compared and written. */
const PARAMETERS_LOCK = 'parameters'

export interface ModuleParameter {
  module: string
  parameter: string
  tournamentId: number
  value: string
}

const MODULE_LENGTH = 50
const PARAMETER_LENGTH = 30

/** Settings whose names outgrow Ianseo's column: on MariaDB they are kept under the part that fits. */
const LONG_PARAMETERS = ['Competition.DefaultRulesProfile', 'inscriptionsAutoSyncIntervalMinutes']
const fitting = (parameter: string) => parameter.slice(0, PARAMETER_LENGTH)

const tooLong = (name: string) =>
  codedError('NAME_TOO_LONG', `The database has no room for a name this long: ${name}`, { status: 400 })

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
  // MariaDB would cut a longer name silently, and so write another module's row.
  function storedName(parameter: string) {
    if (db.dialect === 'sqlite') return parameter
    if (moduleName.length > MODULE_LENGTH) throw tooLong(moduleName)
    if (parameter.length > PARAMETER_LENGTH && !LONG_PARAMETERS.includes(parameter)) throw tooLong(parameter)
    return fitting(parameter)
  }

  const fullName = (stored: string) =>
    (db.dialect === 'mysql' && LONG_PARAMETERS.find((parameter) => fitting(parameter) === stored)) || stored

  const isSealed = (parameter: string, value: string) => vault && value !== '' && isLinkCode(parameter)

  const upsert = async (parameter: string, value: string, tournamentId: number) => {
    const MpValue = isSealed(parameter, value) ? await vault!.seal(value) : value
    return upsertRow(
      db.dialect,
      'ModulesParameters',
      { MpModule: moduleName, MpParameter: storedName(parameter), MpTournament: tournamentId, MpValue },
      ['MpModule', 'MpParameter', 'MpTournament'],
    )
  }

  async function list(tournamentId = boundTournament): Promise<ModuleParameter[]> {
    const rows = await db.query<{ MpParameter: string; MpValue: string }>(
      'SELECT MpParameter, MpValue FROM ModulesParameters WHERE MpModule = ? AND MpTournament = ? ORDER BY MpParameter',
      [moduleName, tournamentId],
    )
    const parameters: ModuleParameter[] = []
    for (const { MpParameter, MpValue } of rows) {
      const value = isSealed(MpParameter, MpValue) ? await vault!.open(MpValue) : MpValue
      parameters.push({ module: moduleName, parameter: fullName(MpParameter), tournamentId, value })
    }
    return parameters
  }

  return {
    list,

    async getAllSettings(tournamentId = boundTournament): Promise<Record<string, string>> {
      return Object.fromEntries((await list(tournamentId)).map(({ parameter, value }) => [parameter, value]))
    },

    async setSetting(key: string, value: unknown, tournamentId = boundTournament) {
      const { sql, params } = await upsert(key, String(value), tournamentId)
      await db.execute(sql, params)
      return { settingKey: key, settingValue: value }
    },

    /** Stores all the values or none. */
    async setMany(values: readonly (readonly [parameter: string, value: string])[], tournamentId = boundTournament) {
      const statements = values.map(([parameter, value]) => upsert(parameter, value, tournamentId))
      await db.transaction(await Promise.all(statements))
    },

    /** Removes the module's parameters of a tournament, save those that `isKept` names. */
    async reset(tournamentId = boundTournament, isKept: (parameter: string) => boolean = () => false) {
      const removed = (await list(tournamentId)).filter(({ parameter }) => !isKept(parameter))
      await db.transaction(
        removed.map(({ parameter }) =>
          deleteRows('ModulesParameters', {
            MpModule: moduleName,
            MpParameter: storedName(parameter),
            MpTournament: tournamentId,
          }),
        ),
      )
    },

    async getStorageInfo() {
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
  module?: string
  tournamentId?: number
  /** By parameter. */
  values: Fields
  was?: { values?: Fields }
}

const storedText = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))
const storedTexts = (values: Fields = {}) =>
  Object.fromEntries(
    Object.entries(values).flatMap(([name, value]) => (value === undefined ? [] : [[name, storedText(value)]])),
  )

/** The parameters of all modules, as screens and other programs change them. */
export const createParametersStore = (db: Database, vault?: Vault) => ({
  /** Stores all the values or none. */
  async saveParameters({ module, tournamentId, values, was }: ParameterChange) {
    const texts = storedTexts(values)
    await db.exclusive(async (db) => {
      const store = createSettingsStore(db, module, tournamentId, vault)
      const stored = { values: await store.getAllSettings() }
      requireSeen(stored, { values: texts, was: { values: storedTexts(was?.values) } })
      await store.setMany(Object.entries(texts))
    }, PARAMETERS_LOCK)
    return { ok: true, count: Object.keys(texts).length }
  },
})
export type ParametersStore = ReturnType<typeof createParametersStore>
