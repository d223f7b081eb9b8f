import type { Database } from '../db/database'
import { noneWhereMissing } from '../db/missing'
import { DISTANCES } from '../db/schema/columns'
import type { SessionMoves } from './session-moves'

/** A table whose rows name a shooting session by its number. */
interface Reference {
  table: string
  session: string
  /** A text that starts with the session's number, as in 10021A. */
  place?: string
  /** Which rows are the competition's, whose id stands for the ?. */
  owned: string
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
    owned: 'QuId IN (SELECT EnId FROM Entries WHERE EnTournament = ?)',
    shot: [
      'QuScore > 0 OR QuIrmType <> 0 OR QuArrow <> 0',
      ...[...DISTANCES].map((distance) => `QuD${distance}Score > 0 OR TRIM(QuD${distance}Arrowstring) <> ''`),
    ].join(' OR '),
  },
  {
    table: 'IskData',
    session: 'IskDtSession',
    place: 'IskDtTargetNo',
    owned: "IskDtTournament = ? AND IskDtType = 'Q'",
    shot: "TRIM(IskDtArrowstring) <> ''",
  },
  { table: 'AvailableTarget', session: 'AtSession', place: 'AtTargetNo', owned: 'AtTournament = ?' },
  { table: 'Scheduler', session: 'SchSesOrder', owned: "SchTournament = ? AND SchSesType = 'Q'" },
  { table: 'TVParams', session: 'TVPSession', owned: 'TVPTournament = ?', stays: true },
]

/** Where rows that wait for their new number stand meanwhile, so that sessions can change places. */
const PARKING = 100
export const MOST_SESSIONS = PARKING - 1

async function move(db: Database, tournamentId: number, from: number, to: number) {
  for (const { table, session, place, owned } of REFERENCES) {
    // The place comes first: MariaDB would already see the new session in it.
    const placed =
      place && `${place} = CASE WHEN ${place} LIKE ? THEN CONCAT(?, SUBSTR(${place}, ?)) ELSE ${place} END, `
    const sql = `UPDATE ${table} SET ${placed ?? ''}${session} = ? WHERE ${session} = ? AND ${owned}`
    const placeParams = place ? [`${from}%`, to, String(from).length + 1] : []
    await db.execute(sql, [...placeParams, to, from, tournamentId]).catch(noneWhereMissing)
  }
}

async function remove(db: Database, tournamentId: number, number: number) {
  for (const { table, session, owned, shot = '0', stays } of REFERENCES) {
    const rows = `${session} = ? AND ${owned}`
    const params = [number, tournamentId]
    const sql = stays
      ? `UPDATE ${table} SET ${session} = 0 WHERE ${rows}`
      : `DELETE FROM ${table} WHERE ${rows} AND (${shot}) IS NOT TRUE`
    await db.execute(sql, params).catch(noneWhereMissing)
    const [left] = await db.query(`SELECT 1 FROM ${table} WHERE ${rows} LIMIT 1`, params).catch(noneWhereMissing)
    if (left) throw new Error('Des scores sont saisis sur cette session, impossible de la supprimer.')
  }
}

/**
 * Takes the archers, places and programme lines of sessions along to their new numbers, and removes those of removed
 * ones. Call it within a transaction, which a session that was shot in undoes.
 */
export async function renumberReferences(db: Database, tournamentId: number, { moves, removed }: SessionMoves) {
  for (const number of removed) await remove(db, tournamentId, number)
  for (const { from, to } of moves) await move(db, tournamentId, from, PARKING + to)
  for (const { to } of moves) await move(db, tournamentId, PARKING + to, to)
}
