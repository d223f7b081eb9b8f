import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import { DISTANCES, type Distance, type DistanceScores, shotDistances } from './distances'

/** The best score of each distance, in a single row. */
export const readBestScores = (db: Database, tournamentId: number) =>
  db.query<DistanceScores>(
    `SELECT ${DISTANCES.map((distance) => `MAX(QuD${distance}Score) AS QuD${distance}Score`).join(', ')}
     FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = ?`,
    [tournamentId],
  )

/** How many archers have shot one of these distances, in the session that is named or in any. */
export async function countShooters(
  db: Database,
  tournamentId: number,
  distances: readonly { distance: Distance; session?: number }[],
) {
  if (!distances.length) return 0
  const conditions = distances.map(({ distance, session }) => ({
    sql: `(QuD${distance}Score > 0 OR TRIM(QuD${distance}Arrowstring) <> '')${session ? ' AND QuSession = ?' : ''}`,
    params: session ? [session] : [],
  }))
  const [row] = await db.query<{ shot: number }>(
    `SELECT COUNT(*) AS shot FROM Entries JOIN Qualifications ON QuId = EnId
     WHERE EnTournament = ? AND (${conditions.map(({ sql }) => sql).join(' OR ')})`,
    [tournamentId, ...conditions.flatMap(({ params }) => params)],
  )
  return row!.shot
}

/** What a competition shoots in each session, as far as that is planned. */
export async function readShotDistances(db: Database, tournamentId: number) {
  const planned = await db
    .query<{ DiSession: number; DiDistance: Distance; count: number }>(
      `SELECT DISTINCT DiSession, DiDistance, ToNumDist AS count
       FROM DistanceInformation JOIN Tournament ON ToId = DiTournament
       WHERE DiTournament = ? AND DiType = 'Q' AND DiSession > 0 AND DiDistance > 0 ORDER BY DiSession, DiDistance`,
      [tournamentId],
    )
    .catch(noneWhereMissing)
  return shotDistances(planned, planned[0]?.count ?? 0, await readBestScores(db, tournamentId))
}
