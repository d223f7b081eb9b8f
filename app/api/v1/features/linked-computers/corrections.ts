import type { Database } from '../../../../core/db/database'
import {
  deleteRows,
  insertRow,
  matching,
  placeholders,
  type RowValues,
  updateRows,
} from '../../../../core/db/statements'
import { type LiveColumn, tableColumns } from '../../../../core/db/table-columns'
import { ACL_READ_WRITE } from '../../../../core/engine/access/access-rules'
import type { Area } from '../../../../core/engine/access/areas'
import { recomputeAfter } from '../../../../core/engine/ranking/qualification-ranking.store'
import { isForeign } from '../../../../core/engine/settings/protected-parameters'
import {
  ownedByEntry,
  tournamentColumns,
  tournamentReferences,
} from '../../../../core/engine/tournaments/tournament-references'
import { codedError } from '../../../../core/errors'
import { readBytes } from '../../../../core/node/rows-in-json'
import { type Fields, recordOf } from '../../../../core/records'
import { isAllowed, requireCaller } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { RIGHTS, requireCompetition } from './snapshot'

interface Correction {
  table?: string
  op?: string
  pk?: Fields
  set?: Fields
}

const { country, countryJoined, entry, globalTables, involved } = tournamentReferences

/** Columns that name people and clubs, by table, and where these stand. */
const NAMED = [
  [entry, 'Entries', 'EnId', 'EnTournament'],
  [country, 'Countries', 'CoId', 'CoTournament'],
  [involved, 'TournamentInvolved', 'TiId', 'TiTournament'],
] as const

/**
 * By how the name of a table begins; `$` ends a whole name. The first that matches counts. Judges get roles by the list
 * of officials, which therefore belongs to the competition itself, as on its screen.
 */
const AREAS: readonly (readonly [RegExp, Area])[] = [
  [/^(Entries|Countries|ExtraData|ExtraDataCountries|Photos|AccEntries|AccPrice)$/, 'marwen.registrations'],
  [/^(Finals|TeamFinals|Eliminations|Grids|TeamFinComponent|RoundRobin)/, 'marwen.finals'],
  [/^(Qualifications|ElabQualifications|QuTieBreakExtra|Vegas|Awarded|RunArchery)/, 'marwen.results'],
]
const OTHER_AREA: Area = 'marwen.tournaments'
const areaOfTable = (table: string): Area => AREAS.find(([names]) => names.test(table))?.[1] ?? OTHER_AREA

const invalid = (message: string) => codedError('INVALID_ROWS', message, { status: 400 })
const foreign = (table: string) => invalid(`Ligne d'une autre compétition (${table})`)

const isTied = (table: string) =>
  ![...globalTables, ...RIGHTS].includes(table) &&
  (tournamentColumns.has(table) || table in ownedByEntry || table in countryJoined)

/** The values of the columns that the table has, ready to be stored. */
const valuesFor = (columns: readonly LiveColumn[], given: Fields): RowValues =>
  Object.fromEntries(
    columns.flatMap(({ name }) => {
      const value = given[name]
      if (value === undefined) return []
      return [[name, typeof value === 'boolean' ? Number(value) : (readBytes(name, value) as RowValues[string])]]
    }),
  )

/** Whether the archer or the club that the row names is one of the competition's. */
async function namesOwn(db: Database, tournamentId: number, table: string, row: RowValues) {
  const [column, people, id, owner] =
    table in ownedByEntry
      ? [ownedByEntry[table]!, 'Entries', 'EnId', 'EnTournament']
      : [countryJoined[table]!, 'Countries', 'CoId', 'CoTournament']
  const sql = `SELECT 1 FROM ${people} WHERE ${id} = ? AND ${owner} = ?`
  return (await db.query(sql, [row[column] ?? 0, tournamentId])).length > 0
}

/** Whether the row, as it is stored by now, names nobody of another competition. */
async function namesNoOthers(db: Database, tournamentId: number, table: string, key: RowValues) {
  const [row] = await db.query<RowValues>(`SELECT * FROM ${table} WHERE ${matching(key)}`, Object.values(key))
  for (const [columns, people, id, owner] of NAMED) {
    const ids = columns[table]?.map((column) => row?.[column] ?? 0) ?? []
    const sql = `SELECT 1 FROM ${people} WHERE ${id} IN (${placeholders(ids)}) AND ${owner} <> ?`
    if (ids.length && (await db.query(sql, [...ids, tournamentId])).length) return false
  }
  return row !== undefined
}

/** Writes one row, and answers what became of it. */
async function correct(db: Database, tournamentId: number, { table = '', op, pk = {}, set = {} }: Correction) {
  const columns = isTied(table) ? await tableColumns(db, table) : []
  if (!columns.length) throw invalid(`Table refusée : ${table}`)
  const keys = columns.filter(({ key }) => key)
  const isWholeKey = keys.length === Object.keys(pk).length && keys.every(({ name }) => name in pk)
  if (!keys.length || !isWholeKey) throw invalid(`Clé invalide pour ${table}`)

  const key = valuesFor(keys, pk)
  const owner = tournamentColumns.get(table)
  // Rights go by the code of a competition, which is changed elsewhere.
  const others = columns.filter(({ key, name }) => !key && name !== owner && name !== 'ToCode')
  const changes = valuesFor(others, set)
  const [standing] = await db.query<RowValues>(`SELECT * FROM ${table} WHERE ${matching(key)}`, Object.values(key))
  const row = standing ?? { ...key, ...changes, ...(owner && !(owner in key) && { [owner]: tournamentId }) }
  const isOwn = owner ? Number(row[owner]) === tournamentId : await namesOwn(db, tournamentId, table, row)
  const isRight = table === 'ModulesParameters' && isForeign(String(row.MpModule), String(row.MpParameter))
  if (!isOwn || isRight) throw foreign(table)

  // What a competition leaves behind without its row would belong to whoever gets its code or id next.
  if (table === 'Tournament' && (op === 'delete' || !standing)) throw invalid(`Table refusée : ${table}`)

  if (op === 'delete') {
    if (!standing) return
    await db.transaction([deleteRows(table, key)])
    return 'deleted'
  }
  if (standing && !Object.keys(changes).length) return
  await db.transaction([standing ? updateRows(table, changes, key) : insertRow(table, row)])
  if (!(await namesNoOthers(db, tournamentId, table, key))) throw foreign(table)
  return standing ? 'updated' : 'inserted'
}

const forbidden = () =>
  codedError('FORBIDDEN', "Ton rôle ne permet pas d'enregistrer ces choix sur le Marwen web.", { status: 403 })

/** Refuses whoever may correct nothing at all in the competition. */
export async function requireCorrector(request: ApiRequest) {
  await requireCaller(request)
  const tournamentId = await requireCompetition(request, String(request.params.code))
  for (const module of [...AREAS.map(([, area]) => area), OTHER_AREA]) {
    if (await isAllowed(request, { module, level: ACL_READ_WRITE, tournamentId })) return
  }
  throw forbidden()
}

/** Corrects rows of a competition, all or none, as far as who asks may write there. */
export async function correctRows(request: ApiRequest, code: string, { rows }: { rows: readonly Fields[] }) {
  const tournamentId = await requireCompetition(request, code)
  const corrections = rows.map((row): Correction => ({ ...row, pk: recordOf(row.pk), set: recordOf(row.set) }))
  for (const module of new Set(corrections.map(({ table }) => areaOfTable(String(table))))) {
    if (!(await isAllowed(request, { module, level: ACL_READ_WRITE, tournamentId }))) throw forbidden()
  }
  return recomputeAfter(request.db, tournamentId, async (db) => {
    const counts = { updated: 0, inserted: 0, deleted: 0 }
    for (const correction of corrections) {
      const outcome = await correct(db, tournamentId, correction)
      if (outcome) counts[outcome]++
    }
    return counts
  })
}
