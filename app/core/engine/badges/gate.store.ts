import { groupBy, sum } from '../../collections'
import type { Database } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import type { EntriesRow, GateLogRow } from '../../db/schema'
import { insertRow } from '../../db/statements'
import { listedName } from '../names'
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

type Passage = Pick<GateLogRow, 'GLEntry'> & { direction: number } & {
  [Column in 'EnCode' | 'EnFirstName' | 'EnName']: EntriesRow[Column] | null
}

/** The people who have come in and not left, be it with the badge of another start. */
async function readInside(db: Database, tournamentId: number) {
  const rows = await db.query<Passage>(
    `SELECT GLEntry, SUM(GLDirection) AS direction, EnCode, EnFirstName, EnName
     FROM GateLog LEFT JOIN Entries ON EnId = GLEntry
     WHERE GLTournament = ? GROUP BY GLEntry, EnCode, EnFirstName, EnName`,
    [tournamentId],
  )
  const people = groupBy(rows, ({ GLEntry, EnCode, EnFirstName, EnName }) =>
    identityOf({ id: GLEntry, code: EnCode ?? '', familyName: EnFirstName ?? '', givenName: EnName ?? '' }),
  )
  const inside = [...people].filter(([, starts]) => sum(starts.map(({ direction }) => Number(direction))) > 0)
  return new Set(inside.map(([identity]) => identity))
}

export async function scanBadge(
  db: Database,
  tournamentId: number,
  { code = '', zone = -1, direction = 1, at = '' }: GateScan,
  address: string,
): Promise<ScanResult> {
  const match = matchScan(code, await readPeople(db, tournamentId))
  if (!match) return { found: false }
  const [person = match] = await readPeople(db, tournamentId, { photos: true, ids: [match.id] })
  const allowed = zone < 0 || person.star || Boolean(person.areas[zone])
  const passage = {
    ...{ GLEntry: person.id, GLDateTime: DATE_TIME.test(at) ? at : localSqlDateTime(), GLTournament: tournamentId },
    GLIP: address.replace(/^::ffff:/, '').slice(0, LONGEST_ADDRESS),
    ...{ GLDirection: allowed ? (direction < 0 ? -1 : 1) : 0, GLStatus: Number(allowed) },
  }
  const { GLEntry, GLDateTime, GLDirection } = passage
  const told = 'SELECT 1 FROM GateLog WHERE GLTournament = ? AND GLEntry = ? AND GLDateTime = ? AND GLDirection = ?'
  // What is told later may come again, since its answer was lost.
  const isTold = at && (await db.query(told, [tournamentId, GLEntry, GLDateTime, GLDirection])).length > 0
  if (!isTold) await db.transaction([insertRow('GateLog', passage)])
  const inside = await readInside(db, tournamentId)
  return { found: true, allowed, person, inside: inside.has(identityOf(person)) }
}

/** How many are inside, and who has passed the gates last. */
export async function readGate(db: Database, tournamentId: number) {
  const inside = await readInside(db, tournamentId)
  const rows = await db.query<GateLogRow & { EnFirstName: string | null; EnName: string | null }>(
    `SELECT GateLog.*, EnFirstName, EnName FROM GateLog LEFT JOIN Entries ON EnId = GLEntry
     WHERE GLTournament = ? ORDER BY GLDateTime DESC LIMIT ${LATEST}`,
    [tournamentId],
  )
  return {
    inside: inside.size,
    last: rows.map((row) => ({
      ...{ id: row.GLEntry, when: row.GLDateTime, direction: row.GLDirection, allowed: row.GLStatus === 1 },
      name: listedName(row.EnFirstName, row.EnName),
    })),
  }
}
export type GateSituation = Awaited<ReturnType<typeof readGate>>
