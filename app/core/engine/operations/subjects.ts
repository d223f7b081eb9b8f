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

const idsIn = (records: readonly Fields[], fields: readonly string[]) =>
  records.flatMap((record) =>
    Object.entries(record).flatMap(([name, value]) => (fields.includes(name) ? [readId(value)] : [])),
  )

/** Lists may hold lists, as deep as whoever sends them likes. */
function recordsIn(value: unknown): Fields[] {
  const records: Fields[][] = []
  for (let level = [value]; level.length; level = level.filter(Array.isArray).flat()) {
    records.push(level.filter(isGroup).filter((record) => Object.keys(record).length))
  }
  return records.flat()
}

/** The records of a value: itself, what it wraps as `json`, and the items of the lists in either. */
function recordsOf(value: unknown): Fields[] {
  const records = recordsIn(value).flatMap((record) => [record, ...recordsIn(record.json)])
  return [...records, ...records.flatMap((record) => Object.values(record).filter(Array.isArray).flatMap(recordsIn))]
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
  const records = values.flatMap(recordsOf)
  if (!records.length) return []
  const named = idsIn(records, COMPETITION_FIELDS).filter(Boolean)
  const entries = idsIn(records, ENTRY_FIELDS).filter(Boolean)
  return [...new Set([...named, ...(await competitionsOfEntries(db, entries))])]
}
