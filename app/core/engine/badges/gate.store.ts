import { compareCodes, groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import type { GateLogRow } from '../../db/schema'
import { insertRow, placeholders, upsertRow } from '../../db/statements'
import { listedName } from '../names'
import { isInside, type Passage } from './passages'
import { identityOf, matchScan, type Person } from './people'
import { readPeople } from './people.store'

export interface GateScan {
  /** What a badge says, or a licence. */
  code?: string
  /** Where the gate leads; below 0 it opens for everybody who has a badge. */
  zone?: number
  /** Below 0 for leaving. */
  direction?: number
  /** When that was, by the clock on the wall; now where it is left out. */
  at?: string
}

export type ScanResult = { found: false } | { found: true; allowed: boolean; person: Person; inside: boolean }

const LONGEST_ADDRESS = 15
const DATE_TIME = /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/
const LATEST = 20

/**
 * Who has been let in or out, in the order of time: of all people, or with some badges. Gates are told apart by where they
 * lead, and those of Ianseo by their addresses.
 */
async function readPassages(db: Database, tournamentId: number, ids: readonly number[] = []) {
  const chosen = ids.length ? ` AND GLEntry IN (${placeholders(ids)})` : ''
  const passages = await db.query<Passage & { entry: number; at: string }>(
    `SELECT GLEntry AS entry, GLDateTime AS at, GLDirection AS direction, COALESCE(CAST(GaZone AS CHAR), GLIP) AS gate
     FROM GateLog LEFT JOIN MwGates
       ON GaTournament = GLTournament AND GaEntry = GLEntry AND GaDateTime = GLDateTime AND GaDirection = GLDirection
     WHERE GLTournament = ? AND GLDirection <> 0${chosen}`,
    [tournamentId, ...ids],
  )
  // Those of one second stay as they were noted.
  return passages.sort((one, other) => compareCodes(one.at, other.at))
}

/** How many people have come in and not left, be it with the badge of another start. */
async function countInside(db: Database, tournamentId: number) {
  const [passages, starts] = await Promise.all([
    readPassages(db, tournamentId),
    db.query<Pick<Person, 'id' | 'code' | 'familyName' | 'givenName'>>(
      `SELECT EnId AS id, EnCode AS code, EnFirstName AS familyName, EnName AS givenName
       FROM Entries WHERE EnTournament = ?`,
      [tournamentId],
    ),
  ])
  const identities = new Map(starts.map((start) => [start.id, identityOf(start)]))
  const people = groupBy(passages, ({ entry }) => identities.get(entry) ?? entry)
  return [...people.values()].filter(isInside).length
}

export async function scanBadge(
  db: Database,
  tournamentId: number,
  { code = '', zone = -1, direction = 1, at = '' }: GateScan,
  address: string,
): Promise<ScanResult> {
  const people = await readPeople(db, tournamentId)
  const match = matchScan(code, people)
  if (!match) return { found: false }
  const [person = match] = await readPeople(db, tournamentId, { photos: true, ids: [match.id] })
  const allowed = zone < 0 || person.star || Boolean(person.areas[zone])
  const passage = {
    GLEntry: person.id,
    GLDateTime: DATE_TIME.test(at) ? at : localSqlDateTime(),
    GLTournament: tournamentId,
    GLIP: address.replace(/^::ffff:/, '').slice(0, LONGEST_ADDRESS),
    GLDirection: allowed ? (direction < 0 ? -1 : 1) : 0,
    GLStatus: Number(allowed),
  }
  const { GLEntry, GLDateTime, GLDirection } = passage
  const told = 'SELECT 1 FROM GateLog WHERE GLTournament = ? AND GLEntry = ? AND GLDateTime = ? AND GLDirection = ?'
  // What is told later may come again, since its answer was lost.
  const isTold = at && (await db.query(told, [tournamentId, GLEntry, GLDateTime, GLDirection])).length > 0
  const gate = { GaTournament: tournamentId, GaEntry: GLEntry, GaDateTime: GLDateTime, GaDirection: GLDirection }
  if (!isTold) {
    await db.transaction([
      insertRow('GateLog', passage),
      upsertRow(db.dialect, 'MwGates', { ...gate, GaZone: Math.max(-1, zone) }, Object.keys(gate)),
    ])
  }
  const starts = people.filter((start) => identityOf(start) === identityOf(person)).map(({ id }) => id)
  return { found: true, allowed, person, inside: isInside(await readPassages(db, tournamentId, starts)) }
}

/** How many are inside, and who has passed the gates last. */
export async function readGate(db: Database, tournamentId: number) {
  const inside = await countInside(db, tournamentId)
  const rows = await db.query<GateLogRow & { EnFirstName: string | null; EnName: string | null }>(
    `SELECT GateLog.*, EnFirstName, EnName FROM GateLog LEFT JOIN Entries ON EnId = GLEntry
     WHERE GLTournament = ? ORDER BY GLDateTime DESC LIMIT ${LATEST}`,
    [tournamentId],
  )
  return {
    inside,
    last: rows.map((row) => ({
      id: row.GLEntry,
      when: row.GLDateTime,
      direction: row.GLDirection,
      allowed: row.GLStatus === 1,
      name: listedName(row.EnFirstName, row.EnName),
    })),
  }
}
export type GateSituation = Awaited<ReturnType<typeof readGate>>
