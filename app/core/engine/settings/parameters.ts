import type { Database, Statement } from '../../db/database'
import { deleteRows, placeholders, upsertRow } from '../../db/statements'
import { codedError } from '../../errors'
import { type Fields, isRecord } from '../../records'
import { decodeModuleParam, encodeModuleParam } from './module-params'

const MODULE_LENGTH = 50
const PARAMETER_LENGTH = 30

/** Settings whose names outgrow Ianseo's column: on MariaDB they are kept under the part that fits. */
const LONG_PARAMETERS = ['Competition.DefaultRulesProfile', 'inscriptionsAutoSyncIntervalMinutes']
const fitting = (parameter: string) => parameter.slice(0, PARAMETER_LENGTH)

const tooLong = (name: string) =>
  codedError('NAME_TOO_LONG', `The database has no room for a name this long: ${name}`, { status: 400 })

/** Where a module's parameter stands. MariaDB would cut a longer name silently, and so write another one's row. */
function rowKey({ dialect }: Database, module: string, tournamentId: number, parameter: string) {
  const key = { MpModule: module, MpParameter: parameter, MpTournament: tournamentId }
  if (dialect === 'sqlite') return key
  if (module.length > MODULE_LENGTH) throw tooLong(module)
  if (parameter.length > PARAMETER_LENGTH && !LONG_PARAMETERS.includes(parameter)) throw tooLong(parameter)
  return { ...key, MpParameter: fitting(parameter) }
}

/** Which parameters are read: these alone, or all but these. */
export type Wanted = { only: readonly string[] } | { without: readonly string[] }

function conditionOf(wanted?: Wanted) {
  if (!wanted) return { condition: '', names: [] }
  const [operator, names] = 'only' in wanted ? ['IN', wanted.only] : ['NOT IN', wanted.without]
  return { condition: `AND MpParameter ${operator} (${placeholders(names)})`, names }
}

/** The texts that a module keeps in Ianseo's table of module parameters, for a competition or for all (0). */
export function parameterTexts(db: Database, module: string, tournamentId: number) {
  const keyOf = (parameter: string) => rowKey(db, module, tournamentId, parameter)
  const fullName = (stored: string) =>
    (db.dialect === 'mysql' && LONG_PARAMETERS.find((parameter) => fitting(parameter) === stored)) || stored
  /** Each under its full name. */
  async function list(wanted?: Wanted) {
    const { condition, names } = conditionOf(wanted)
    const rows = await db.query<{ MpParameter: string; MpValue: string }>(
      `SELECT MpParameter, MpValue FROM ModulesParameters
       WHERE MpModule = ? AND MpTournament = ? ${condition} ORDER BY MpParameter`,
      [module, tournamentId, ...names],
    )
    return rows.map(({ MpParameter, MpValue }) => ({ parameter: fullName(MpParameter), text: MpValue }))
  }

  return {
    list,
    read: async (wanted?: Wanted): Promise<Record<string, string>> =>
      Object.fromEntries((await list(wanted)).map(({ parameter, text }) => [parameter, text])),

    set(parameter: string, text: string): Statement {
      const key = keyOf(parameter)
      return upsertRow(db.dialect, 'ModulesParameters', { ...key, MpValue: text }, Object.keys(key))
    },

    remove: (parameter: string): Statement => deleteRows('ModulesParameters', keyOf(parameter)),
  }
}

/** Parameters as they were read, in whichever form each of them is stored. */
function valuesOf(texts: Readonly<Record<string, string>>) {
  const value = (name: string) => (name in texts ? decodeModuleParam(texts[name]) : undefined)
  const items = (name: string) => {
    const stored = value(name)
    return isRecord(stored) ? stored : {}
  }
  return {
    /** As stored. */
    texts,
    value,
    text: (name: string) => String(value(name) ?? ''),
    isOn: (name: string) => Boolean(Number(value(name) ?? 0)),
    // Ianseo's form doesn't tell a list from a map whose keys count from 0, such as one with key 0 alone.
    list: (name: string): unknown[] => Object.values(items(name)),
    map: <Value extends object = Fields>(name: string) => ({ ...items(name) }) as Value,
  }
}
export type ParameterValues = ReturnType<typeof valuesOf>

/**
 * What a module keeps for a competition. `set` gives the statement that stores a value, or forgets it where there is
 * none. Values are written in Ianseo's form, unless the module has always kept them in another one.
 */
export function parametersOf(
  db: Database,
  module: string,
  tournamentId: number,
  encode: (value: unknown) => string = encodeModuleParam,
) {
  const { read, set, remove } = parameterTexts(db, module, tournamentId)
  return {
    read: async () => valuesOf(await read()),
    set: (name: string, value?: unknown) => (value === undefined ? remove(name) : set(name, encode(value))),
  }
}
