import type { Database } from '../../db/database'
import { takeIds } from '../../db/ids'
import { noneWhereMissing } from '../../db/missing'
import { insertRows, placeholders, type RowValues, updateRows } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { isForeign } from '../settings/protected-parameters'
import { renewParameter } from './renewed-parameters'
import { type NewIds, renewReferences } from './renewed-references'
import { codeOf, holderOf, tournamentCode } from './tournament-code'
import { clearTournament } from './tournament-deletion'
import { ownedByEntry, tournamentColumns, tournamentReferences } from './tournament-references'

/** Rows by table. */
export type Tables = Record<string, RowValues[]>

/** Where the rows of a competition are found, by table: all that goes when it is deleted. */
const OWN: Readonly<Record<string, string>> = {
  ...Object.fromEntries(
    [...tournamentColumns].map(([table, column]) => [table, `SELECT * FROM ${table} WHERE ${column} = ?`]),
  ),
  ...Object.fromEntries(
    Object.entries(ownedByEntry).map(([table, column]) => [
      table,
      `SELECT ${table}.* FROM Entries JOIN ${table} ON ${column} = EnId WHERE EnTournament = ?`,
    ]),
  ),
  ...Object.fromEntries(
    Object.entries(tournamentReferences.countryJoined).map(([table, column]) => [
      table,
      `SELECT ${table}.* FROM Countries JOIN ${table} ON ${column} = CoId WHERE CoTournament = ?`,
    ]),
  ),
}

/** Rights and credentials are no part of a state to which anybody may go back. */
const isOpen = ({ MpModule, MpParameter }: RowValues) => !isForeign(String(MpModule), String(MpParameter))

/**
 * All rows of a competition, from one moment. Who is about to replace them `holds` them, so that nobody changes one in
 * between; call it within that transaction.
 */
export const readTournamentState = (db: Database, tournamentId: number, { holds = false } = {}): Promise<Tables> =>
  db.exclusive(async (db) => {
    const tables: Tables = {}
    const lock = holds && db.dialect === 'mysql' ? ' LOCK IN SHARE MODE' : ''
    for (const [table, sql] of Object.entries(OWN)) {
      const rows = await db.query<RowValues>(sql + lock, [tournamentId]).catch(noneWhereMissing)
      tables[table] = table === 'ModulesParameters' ? rows.filter(isOpen) : rows
    }
    return tables
  })

const PEOPLE = {
  entry: ['Entries', 'EnId'],
  country: ['Countries', 'CoId'],
  involved: ['TournamentInvolved', 'TiId'],
} as const
const KINDS = ['entry', 'country', 'involved'] as const

const MOST_ASKED = 10_000

async function isTaken(db: Database, table: string, column: string, ids: readonly number[]) {
  for (let start = 0; start < ids.length; start += MOST_ASKED) {
    const asked = ids.slice(start, start + MOST_ASKED)
    const sql = `SELECT 1 FROM ${table} WHERE ${column} IN (${placeholders(asked)}) LIMIT 1`
    if ((await db.query(sql, asked)).length) return true
  }
  return false
}

/** The ids that people and clubs get; none where all can have those that they had. */
async function idsFor(db: Database, tables: Tables): Promise<NewIds | undefined> {
  const ids: NewIds = { entry: new Map(), country: new Map(), involved: new Map() }
  let isChanged = false
  for (const kind of KINDS) {
    const [table, column] = PEOPLE[kind]
    const former = (tables[table] ?? []).map((row) => Number(row[column])).sort((a, b) => a - b)
    const first = (await isTaken(db, table, column, former)) ? await takeIds(db, table, former.length) : undefined
    for (const [index, id] of former.entries()) ids[kind].set(id, first === undefined ? id : first + index)
    isChanged ||= first !== undefined
  }
  return isChanged ? ids : undefined
}

/** The rows of a table under the ids that the competition and its people have now. */
function moved(table: string, rows: readonly RowValues[], tournamentId: number, ids?: NewIds): RowValues[] {
  const column = tournamentColumns.get(table)
  const own = KINDS.find((kind) => PEOPLE[kind][0] === table)
  return rows.flatMap((row) => {
    const renewed = table === 'ModulesParameters' && ids ? renewParameter(row, ids) : row
    if (!renewed) return []
    const next = ids ? renewReferences(table, renewed, ids) : { ...renewed }
    if (ids && own) next[PEOPLE[own][1]] = ids[own].get(Number(row[PEOPLE[own][1]]))!
    if (column) next[column] = tournamentId
    return [next]
  })
}

const STATEMENT_LENGTH = 1_000_000
const lengthOf = (value: unknown) => (typeof value === 'string' || value instanceof Uint8Array ? 2 * value.length : 16)

/** As many rows at a time as a statement may hold: pictures are long. */
function* inParts(rows: readonly RowValues[]): Generator<RowValues[]> {
  let part: RowValues[] = []
  let length = 0
  for (const row of rows) {
    part.push(row)
    for (const name in row) length += lengthOf(row[name])
    if (length < STATEMENT_LENGTH) continue
    yield part
    part = []
    length = 0
  }
  if (part.length) yield part
}

async function insert(db: Database, table: string, rows: readonly RowValues[]) {
  const fitting = await fitRows(db, table, rows)
  for (const part of inParts(fitting)) await db.transaction(insertRows(table, part))
}

/** Settings of the installation that belong to one competition, by its id. */
const LINKS = ['inscriptionsSync.code.', 'resultsSync.token.']

/**
 * Reads what is part of no state and stands as it is: rights, credentials, links to services, the devices in use, and
 * whether the competition is the current one. Answers how to put it back, be it under another id.
 */
async function readLasting(db: Database, formerId: number) {
  const parameters = await db.query<RowValues>(
    `SELECT * FROM ModulesParameters WHERE MpTournament = ? OR MpTournament = 0 AND MpParameter IN (${placeholders(LINKS)})`,
    [formerId, ...LINKS.map((name) => name + formerId)],
  )
  const devices = await db
    .query<{ IskDvDevice: string }>('SELECT IskDvDevice FROM IskDevices WHERE IskDvTournament = ?', [formerId])
    .catch(noneWhereMissing)
  const [standing] = await db
    .query<{ ToCurrent: number }>('SELECT ToCurrent FROM Tournament WHERE ToId = ?', [formerId])
    .catch(noneWhereMissing)

  return (tournamentId: number) => {
    const lasting = parameters.flatMap((row): RowValues[] => {
      if (row.MpTournament !== 0) return isOpen(row) ? [] : [{ ...row, MpTournament: tournamentId }]
      return [{ ...row, MpParameter: String(row.MpParameter).replace(/\d+$/, String(tournamentId)) }]
    })
    return [
      ...insertRows('ModulesParameters', lasting),
      ...devices.map(({ IskDvDevice }) => updateRows('IskDevices', { IskDvTournament: tournamentId }, { IskDvDevice })),
      ...(standing ? [updateRows('Tournament', standing, { ToId: tournamentId })] : []),
    ]
  }
}
type Lasting = Awaited<ReturnType<typeof readLasting>>

/** Writes a competition where nothing stands under its id. Its people get new ids where others have theirs. */
async function write(db: Database, tables: Tables, tournamentId: number, lasting: Lasting) {
  const ids = await idsFor(db, tables)
  for (const [table, rows] of Object.entries(tables)) {
    if (table in OWN) await insert(db, table, moved(table, rows, tournamentId, ids))
  }
  await db.transaction(lasting(tournamentId))
}

/**
 * Takes the competition with that code back to a state, and answers its id. Others stay untouched: where one of them has an
 * id by now, this one gets a new one. Call it within a transaction.
 */
export async function restoreTournamentState(db: Database, state: Tables, code: string): Promise<number> {
  const [own] = state.Tournament ?? []
  if (!own) throw new Error('This copy holds no competition')
  const tables = { ...state, Tournament: [{ ...own, ToCode: code }] }
  const formerId = Number(own.ToId)
  // Whatever its id has become.
  const standing = await holderOf(db, codeOf(code))
  const isFree = (await tournamentCode(db, formerId)) === undefined
  const tournamentId = standing ?? (isFree ? formerId : await takeIds(db, 'Tournament'))
  const lasting = await readLasting(db, tournamentId)
  await clearTournament(db, tournamentId)
  await write(db, tables, tournamentId, lasting)
  return tournamentId
}

/**
 * Puts a state in the place of the competition `formerId`, if it replaces one, under exactly the ids that it brings along: whoever has one of
 * them gets another. Answers the new ids of the competitions that have moved, by their former ones. Call it within a
 * transaction.
 */
export async function replaceTournament(db: Database, tables: Tables, formerId?: number): Promise<Map<number, number>> {
  const tournamentId = Number(tables.Tournament![0]!.ToId)
  const others: { id: number; tables: Tables; lasting: Lasting }[] = []
  for (const id of await inTheWay(db, tables, formerId)) {
    others.push({ id, tables: await readTournamentState(db, id), lasting: await readLasting(db, id) })
  }
  const lasting = formerId === undefined ? () => [] : await readLasting(db, formerId)
  for (const id of [formerId ?? [], ...others.map((other) => other.id)].flat()) await clearTournament(db, id)
  await write(db, tables, tournamentId, lasting)

  const moves = new Map(formerId === undefined || formerId === tournamentId ? [] : [[formerId, tournamentId]])
  for (const other of others) {
    const isFree = (await tournamentCode(db, other.id)) === undefined
    const next = isFree ? other.id : await takeIds(db, 'Tournament')
    await write(db, other.tables, next, other.lasting)
    moves.set(other.id, next)
  }
  return moves
}

/** The competitions that have an id of the state, other than the one that it replaces. */
async function inTheWay(db: Database, tables: Tables, formerId?: number): Promise<number[]> {
  const found = new Set([Number(tables.Tournament![0]!.ToId)])
  for (const kind of KINDS) {
    const [table, column] = PEOPLE[kind]
    const ids = (tables[table] ?? []).map((row) => Number(row[column]))
    const owner = tournamentColumns.get(table)!
    for (let start = 0; start < ids.length; start += MOST_ASKED) {
      const asked = ids.slice(start, start + MOST_ASKED)
      const sql = `SELECT DISTINCT ${owner} AS id FROM ${table} WHERE ${column} IN (${placeholders(asked)})`
      for (const { id } of await db.query<{ id: number }>(sql, asked)) found.add(id)
    }
  }
  if (formerId !== undefined) found.delete(formerId)
  const present = await Promise.all([...found].map(async (id) => (await tournamentCode(db, id)) !== undefined))
  return [...found].filter((_id, index) => present[index])
}

/** Adds those of the rows whose key no other has. */
export async function addMissingRows(db: Database, table: string, rows: readonly RowValues[]) {
  const fitting = await fitRows(db, table, rows)
  const insertion = db.dialect === 'mysql' ? 'INSERT IGNORE' : 'INSERT OR IGNORE'
  for (const part of inParts(fitting)) {
    const statements = insertRows(table, part)
    await db.transaction(statements.map(({ sql, params }) => ({ sql: sql.replace('INSERT', insertion), params })))
  }
}
