import type { Statement } from '../../db/database'
import { deleteRows, insertRows, updateRows } from '../../db/statements'
import { placesOf } from './session-places'

interface Layout {
  firstTarget: number
  targets: number
  perTarget: number
}

/** Sets the targets of a session, and makes a place for each archer on them. */
export function layOut(
  tournamentId: number,
  session: number,
  { firstTarget, targets, perTarget }: Layout,
): Statement[] {
  const size = { SesTar4Session: targets, SesAth4Target: perTarget, SesFirstTarget: firstTarget }
  return [
    updateRows('Session', size, { SesTournament: tournamentId, SesOrder: session, SesType: 'Q' }),
    deleteRows('AvailableTarget', { AtTournament: tournamentId, AtSession: session }),
    ...insertRows('AvailableTarget', placesOf(tournamentId, session, firstTarget, targets, perTarget)),
  ]
}
