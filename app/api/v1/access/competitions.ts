import type { Database } from '../../../core/db/database'
import { placeholders } from '../../../core/db/statements'
import { badRequest } from '../../../core/errors'
import { type Fields, isRecord } from '../../../core/records'
import { type ApiRequest, oncePerRequest } from '../lib/request'

const IN_PATH =
  /^\/(?:tournaments|results|rules|league|sessions(?:\/tournament)?|registrations(?:\/sessions)?)\/(\d+)(?=\/|$)/
const ENTRY_IN_PATH = /^\/(?:entries|qualifications|registrations\/session)\/(\d+)(?=\/|$)/

/** Where writes take their competition from what is sent. Elsewhere one that is named there counts for nothing. */
const IN_BODY = /^\/(?:sessions|entries|qualifications|registrations?|organizer|zedazire|module-preferences)(?=\/|$)/
const IN_QUERY = /^\/(?:devices|registration\/club-badges)(?=\/|$)/

const COMPETITION_FIELDS = ['tournamentId', 'tournament_id', 'EnTournament', 'ToId', 'CoTournament']
/** An archer's entry and its qualification have the same id. */
const ENTRY_FIELDS = ['EnId', 'QuId', 'enId', 'entryId', 'qualificationId']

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

const recordsIn = (value: unknown): Fields[] => {
  if (Array.isArray(value)) return value.flatMap(recordsIn)
  return isRecord(value) ? [value] : []
}

/** The records of a body: itself, what it wraps as `json`, and the items of the lists in either. */
function recordsOf(body: Fields): Fields[] {
  const records = [...recordsIn(body), ...recordsIn(body.json)]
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

/**
 * Every competition that a request concerns, by its id or by an entry; none where it concerns the installation. Access,
 * locks and handlers all go by this answer, so that none of them judges another competition than the one that is
 * written.
 */
export const competitionsOf = oncePerRequest(async ({ method, path, query, body, db }): Promise<number[]> => {
  const isRead = method === 'GET'
  const inPath = IN_PATH.exec(path)?.[1]
  const entryInPath = ENTRY_IN_PATH.exec(path)?.[1]
  const inQuery = isRead || IN_QUERY.test(path)
  if (!inPath && !entryInPath && !inQuery && !IN_BODY.test(path)) return []

  const records = recordsOf(body)
  const named = [readId(inPath), ...idsIn(inQuery ? [query, ...records] : records, COMPETITION_FIELDS)]
  const entries = [readId(entryInPath), ...idsIn(records, ENTRY_FIELDS)].filter(Boolean)
  return [...new Set([...named.filter(Boolean), ...(await competitionsOfEntries(db, entries))])]
})

/** The competition that a handler works on; 0 stands for the installation. */
export async function competitionOf(request: ApiRequest): Promise<number> {
  const [competition = 0, ...others] = await competitionsOf(request)
  if (others.length) throw badRequest('This concerns one competition at a time')
  return competition
}
