import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import { DISTANCES } from '../../db/schema/columns'
import { placeholders } from '../../db/statements'
import { codedError } from '../../errors'
import type { SessionMoves } from './session-moves'

/** A table whose rows name a shooting session by its number. */
interface Reference {
  table: string
  session: string
  /** A text that starts with the session's number, as in 10021A. */
  place?: string
  /** The column that holds the competition's id, or the archer's. */
  owner: string
  /** Which of the competition's rows are meant, where not all are. */
  only?: string
  /** Which rows hold arrows that somebody shot. */
  shot?: string
  /** Whether the rows of a removed session stay, for all sessions. */
  stays?: true
}

const REFERENCES: readonly Reference[] = [
  {
    table: 'Qualifications',
    session: 'QuSession',
    place: 'QuTargetNo',
    owner: 'QuId',
    shot: [
      'QuScore > 0 OR QuIrmType <> 0 OR QuArrow <> 0',
      ...[...DISTANCES].map((distance) => `QuD${distance}Score > 0 OR TRIM(QuD${distance}Arrowstring) <> ''`),
    ].join(' OR '),
  },
  {
    table: 'IskData',
    session: 'IskDtSession',
    place: 'IskDtTargetNo',
    owner: 'IskDtTournament',
    only: "IskDtType = 'Q'",
    shot: "TRIM(IskDtArrowstring) <> ''",
  },
  { table: 'MwDeviceEnds', session: 'DeSession', owner: 'DeTournament' },
  { table: 'AvailableTarget', session: 'AtSession', place: 'AtTargetNo', owner: 'AtTournament' },
  { table: 'Scheduler', session: 'SchSesOrder', owner: 'SchTournament', only: "SchSesType = 'Q'" },
  { table: 'TVParams', session: 'TVPSession', owner: 'TVPTournament', stays: true },
]

interface Owners {
  tournamentId: number
  entries: readonly number[]
}

/** Where rows that wait for their new number stand meanwhile, so that sessions can change places. */
const PARKING = 100
export const MOST_SESSIONS = PARKING - 1

/** The rows of a session in a table. Named one by one, archers of other competitions stay unlocked. */
function rowsIn({ session, owner, only }: Reference, number: number, { tournamentId, entries }: Owners) {
  const ids = owner === 'QuId' ? entries : [tournamentId]
  const sql = `${session} = ? AND ${owner} IN (${placeholders(ids)})${only ? ` AND ${only}` : ''}`
  return { sql, params: [number, ...ids] }
}

async function move(db: Database, owners: Owners, from: number, to: number) {
  for (const reference of REFERENCES) {
    const { table, session, place } = reference
    const rows = rowsIn(reference, from, owners)
    // The place comes first: MariaDB would already see the new session in it.
    const placed = place
      ? `${place} = CASE WHEN ${place} LIKE ? THEN CONCAT(?, SUBSTR(${place}, ?)) ELSE ${place} END,`
      : ''
    const placeParams = place ? [`${from}%`, to, String(from).length + 1] : []
    await db
      .execute(`UPDATE ${table} SET ${placed} ${session} = ? WHERE ${rows.sql}`, [...placeParams, to, ...rows.params])
      .catch(noneWhereMissing)
  }
}

const hasScores = () =>
  codedError('INTERNAL_ERROR', 'Des scores sont saisis sur cette session, impossible de la supprimer.', {
    status: 500,
    reason: 'sessionHasScores',
  })

async function remove(db: Database, owners: Owners, number: number) {
  for (const reference of REFERENCES) {
    const { table, session, shot = '0', stays } = reference
    const { sql, params } = rowsIn(reference, number, owners)
    const removal = stays
      ? `UPDATE ${table} SET ${session} = 0 WHERE ${sql}`
      : `DELETE FROM ${table} WHERE ${sql} AND (${shot}) IS NOT TRUE`
    await db.execute(removal, params).catch(noneWhereMissing)
    const [left] = await db.query(`SELECT 1 FROM ${table} WHERE ${sql} LIMIT 1`, params).catch(noneWhereMissing)
    if (left) throw hasScores()
  }
}

/**
 * Takes the archers, places and programme lines of sessions along to their new numbers, and removes those of removed
 * ones. Call it within a transaction, which a session that was shot in undoes.
 */
export async function renumberReferences(db: Database, tournamentId: number, { moves, removed }: SessionMoves) {
  const archers = await db.query<{ EnId: number }>('SELECT EnId FROM Entries WHERE EnTournament = ?', [tournamentId])
  const owners = { tournamentId, entries: archers.map(({ EnId }) => EnId) }
  for (const number of removed) await remove(db, owners, number)
  for (const { from, to } of moves) await move(db, owners, from, PARKING + to)
  for (const { to } of moves) await move(db, owners, PARKING + to, to)
}
