/*
 * Finds the competition to show by default, among those open to whoever asks, and marks another
 * one as current for the whole server.
 */
import { noneWhereMissing } from '../../../../core/db/missing'
import { createTournamentStore } from '../../../../core/engine/tournaments/tournament.store'
import { currentOf } from '../../../../core/engine/tournaments/tournament-details'
import { badRequest } from '../../../../core/errors'
import { openOnes } from '../../access/caller'
import { ok } from '../../lib/answers'
import type { ApiRequest } from '../../lib/request'

/** The competition that the server marks as current, else the newest. Each browser keeps a selection of its own. */
export async function currentTournament(request: ApiRequest) {
  const current = currentOf(await openOnes(request, await createTournamentStore(request.db).listTournaments()))
  return ok(current ? { ToId: current.ToId, ToCode: current.ToCode, ToName: current.ToName } : null)
}

export async function markCurrent({ db, body }: ApiRequest) {
  const id = Number(body.ToId || body.id)
  // Written this way round, the test also refuses NaN, which a missing or unreadable id becomes.
  if (!(id > 0)) throw badRequest('Missing tournament id')
  // One statement sets the mark on the chosen row and clears it on the others, so two are not
  // current at once.
  await db.execute('UPDATE Tournament SET ToCurrent = (ToId = ?)', [id]).catch(noneWhereMissing)
  return { ok: true, id }
}
