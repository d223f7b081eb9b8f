import type { Database, Statement } from '../../db/database'
import type { SessionRow } from '../../db/schema'
import { deleteRows, insertRows, updateRows } from '../../db/statements'
import { badRequest } from '../../errors'
import { LAST_TARGET, placesOf } from './session-places'

const SIZE = ['SesTar4Session', 'SesAth4Target', 'SesFirstTarget'] as const
type Sized = Pick<SessionRow, 'SesTournament' | 'SesOrder' | (typeof SIZE)[number]>

/** Makes a place for each archer on the targets of a session, instead of those that it had. */
export function placeStatements({
  SesTournament,
  SesOrder,
  SesTar4Session,
  SesAth4Target,
  SesFirstTarget,
}: Sized): Statement[] {
  const first = SesFirstTarget || 1
  if (first + SesTar4Session - 1 > LAST_TARGET) throw badRequest(`Target numbers end at ${LAST_TARGET}`)
  return [
    deleteRows('AvailableTarget', { AtTournament: SesTournament, AtSession: SesOrder }),
    ...insertRows('AvailableTarget', placesOf(SesTournament, SesOrder, first, SesTar4Session, SesAth4Target)),
  ]
}

interface Layout {
  firstTarget: number
  targets: number
  perTarget: number
}

/** Sets the targets of a session, and makes its places. */
export function layOut(
  tournamentId: number,
  session: number,
  { firstTarget, targets, perTarget }: Layout,
): Statement[] {
  const size = { SesTar4Session: targets, SesAth4Target: perTarget, SesFirstTarget: firstTarget }
  return [
    updateRows('Session', size, { SesTournament: tournamentId, SesOrder: session, SesType: 'Q' }),
    ...placeStatements({ SesTournament: tournamentId, SesOrder: session, ...size }),
  ]
}

/**
 * Makes the places of those sessions that have none, or had another size, each with the row by which it was stored.
 * Somebody may have taken single places out of the others, which stay as they are.
 */
export async function followPlaces(
  db: Database,
  tournamentId: number,
  sessions: readonly (readonly [session: Sized, before?: Sized])[],
): Promise<Statement[]> {
  const rows = await db.query<{ AtSession: number }>(
    'SELECT DISTINCT AtSession FROM AvailableTarget WHERE AtTournament = ?',
    [tournamentId],
  )
  const placed = new Set(rows.map(({ AtSession }) => AtSession))
  return sessions
    .filter(
      ([session, before]) =>
        !placed.has(session.SesOrder) || SIZE.some((column) => session[column] !== before?.[column]),
    )
    .flatMap(([session]) => placeStatements(session))
}
