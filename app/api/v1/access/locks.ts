import { assertUnlocked } from '../../../core/engine/locks/locks.store'
import { locksOf } from '../../../core/engine/operations/declare'
import { type ApiRequest, sentWith } from '../lib/request'
import { competitionsOf } from './competitions'

/** Refuses a write on a part of a competition that is locked. */
export async function guardLocks(request: ApiRequest) {
  const bits = locksOf(request.operation, sentWith(request))
  if (!bits) return
  for (const tournamentId of await competitionsOf(request)) await assertUnlocked(request.db, tournamentId, bits)
}
