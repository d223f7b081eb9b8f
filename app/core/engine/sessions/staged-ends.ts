import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { IskDataRow } from '../../db/schema'
import { codedError } from '../../errors'
import { normalizeTarget } from '../devices/device-target'
import { placeNumber } from './session-places'

type StagedEnd = Pick<IskDataRow, 'IskDtSession' | 'IskDtTargetNo'>

/** How the places begin for which a device has sent an end; one without a letter is of its whole target. */
function beginningOf({ IskDtSession, IskDtTargetNo }: StagedEnd): string[] {
  const { target, letter } = normalizeTarget(IskDtTargetNo, null, IskDtSession)
  return target ? [placeNumber(IskDtSession, target, letter ?? '')] : []
}

/**
 * Refuses to change who stands on places, named as in 10021A, for which devices have sent ends that are not imported
 * yet: they would count for whoever stands there then.
 */
export async function requireNoStagedEnds(db: Database, tournamentId: number, places: readonly string[]) {
  if (!places.length) return
  const staged = await db
    .query<StagedEnd>(
      `SELECT DISTINCT IskDtSession, IskDtTargetNo FROM IskData
       WHERE IskDtTournament = ? AND IskDtType = 'Q' AND TRIM(IskDtArrowstring) <> ''`,
      [tournamentId],
    )
    .catch(noneWhereMissing)
  const beginnings = staged.flatMap(beginningOf)
  const waiting = places.filter((place) => beginnings.some((beginning) => place.startsWith(beginning)))
  if (waiting.length) throw codedError('ENDS_WAITING', 'field.errors.endsWaiting', { status: 409, places: waiting })
}
