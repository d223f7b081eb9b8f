import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import { codedError } from '../../errors'

/**
 * Refuses to change who stands on places, named as in 10021A, for which devices have sent ends that are not imported
 * yet: they would count for whoever stands there then.
 */
export async function requireNoStagedEnds(db: Database, tournamentId: number, places: readonly string[]) {
  if (!places.length) return
  const staged = await db
    .query<{ place: string }>(
      `SELECT DISTINCT IskDtTargetNo AS place FROM IskData
       WHERE IskDtTournament = ? AND IskDtType = 'Q' AND TRIM(IskDtArrowstring) <> ''`,
      [tournamentId],
    )
    .catch(noneWhereMissing)
  const waiting = staged.map(({ place }) => place.toUpperCase()).filter((place) => places.includes(place))
  if (waiting.length) throw codedError('ENDS_WAITING', 'field.errors.endsWaiting', { status: 409, places: waiting })
}
