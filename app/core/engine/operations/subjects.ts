import type { Database } from '../../db/database'
import { placeholders } from '../../db/statements'
import { badRequest } from '../../errors'
import { type Fields, isGroup, recordOf } from '../../records'
import { sentSchema } from './arguments'
import { oncePerOperation } from './once-per-operation'

// Fields of these names tell which competition is meant, in paths, in what is sent along and in Ianseo's own rows.
const COMPETITION_FIELDS = [
  'tournamentId',
  'masterTournamentId',
  'tournament_id',
  'EnTournament',
  'ToId',
  'CoTournament',
]
/** An archer's entry and its qualification have the same id. */
const ENTRY_FIELDS = ['EnId', 'QuId', 'enId', 'entryId', 'qualificationId']

const NAMES = [...COMPETITION_FIELDS, ...ENTRY_FIELDS]

/** Whether the operation works on competitions; what one names otherwise counts for nothing. */
export const namesCompetitions = oncePerOperation(
  (operation) =>
    [...operation.path.matchAll(/#(\w+)/g)].some(([, name = '']) => NAMES.includes(name)) ||
    Object.keys(recordOf(sentSchema(operation).properties)).some((name) => NAMES.includes(name)),
)

/** What the database would read as a number although it is none must not reach it as an id. */
function readId(value: unknown): number {
  const id = Number(value ?? 0)
  if (!Number.isSafeInteger(id) || id < 0) throw badRequest('Invalid id')
  return id
}

/** Loops, since somebody may send very many. */
function idsIn(records: readonly Fields[], fields: readonly string[]) {
  const ids = new Set<number>()
  for (const record of records) {
    for (const name of fields) if (Object.hasOwn(record, name)) ids.add(readId(record[name]))
  }
  ids.delete(0)
  return [...ids]
}

/** No operation takes lists that go deeper, or as long ones. */
const MOST_LEVELS = 8
const MOST_ITEMS = 200_000

/** The records in a list and in the lists within it: any of them may name another competition. */
function recordsIn(value: unknown): Fields[] {
  const records: Fields[][] = []
  for (let level = [value]; level.length; level = level.filter(Array.isArray).flat()) {
    if (records.length > MOST_LEVELS || level.length > MOST_ITEMS)
      throw badRequest('These lists are too long or too deep')
    records.push(level.filter(isGroup))
  }
  return records.flat()
}

/** The records of a value: itself, what it wraps as `json`, and the items of the lists in either. */
function recordsOf(value: unknown): Fields[] {
  const records = recordsIn(value).flatMap((record) => [record, ...recordsIn(record.json)])
  return records.concat(recordsIn(records.flatMap((record) => Object.values(record).filter(Array.isArray))))
}

async function competitionsOfEntries(db: Database, entries: readonly number[]): Promise<number[]> {
  if (!entries.length) return []
  const rows = await db.query<{ EnTournament: number }>(
    `SELECT DISTINCT EnTournament FROM Entries WHERE EnId IN (${placeholders(entries)})`,
    entries,
  )
  return rows.map(({ EnTournament }) => EnTournament)
}

/** Every competition that the values name, by its id or by an entry. */
export async function competitionsIn(db: Database, ...values: unknown[]): Promise<number[]> {
  // What is sent and the body that it came in are mostly one.
  const records = [...new Set(values)].flatMap(recordsOf)
  const named = idsIn(records, COMPETITION_FIELDS)
  const entries = idsIn(records, ENTRY_FIELDS)
  return [...new Set([...named, ...(await competitionsOfEntries(db, entries))])]
}
