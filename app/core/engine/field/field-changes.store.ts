/*
 * Changes places of archers within one session, and its number of targets where that is asked for.
 * Session and archers are read inside the exclusive section and handed to `decide`, whose moves
 * `resolveMoves` then compares with what is stored. A mismatch is thrown as a 409 that carries the
 * stored field; otherwise the statements go into one transaction. The field returned is put
 * together from the archers read and the changes made, without a second read.
 */
import type { Database, Statement } from '../../db/database'
import { ZERO_DATE_TIME } from '../../db/schema/columns'
import { placeholders } from '../../db/statements'
import { badRequest, codedError } from '../../errors'
import { withoutMarksOfMoved } from '../badges/people.store'
import { assertUnlocked } from '../locks/locks.store'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { buildQuTargetNo, placeIn } from '../registrations/placing'
import { readSessionPlaces } from '../registrations/registration-book.store'
import { layOut } from '../sessions/session-layout'
import { sessionsChanged } from '../sessions/session-moves'
import { LAST_TARGET } from '../sessions/session-places'
import { requireNoStagedEnds } from '../sessions/staged-ends'
import type { FieldChange, FoundElsewhere, SessionField } from './board'
import { resolveMoves, type StoredPlace } from './moves'

/**
 * Letters come trimmed and in upper case, so a stored ' b' reaches `decide` and `resolveMoves` as
 * 'B'.
 */
const PLACES = `
  SELECT QuId, QuTarget, UPPER(TRIM(QuLetter)) AS QuLetter FROM Entries JOIN Qualifications ON QuId = EnId
  WHERE EnTournament = ? AND QuSession = ? ORDER BY QuId`

/** The back number of who changes places counts as not printed yet. */
const PLACE = `
  UPDATE Qualifications SET QuTarget = ?, QuLetter = ?, QuTargetNo = ?, QuBacknoPrinted = '${ZERO_DATE_TIME}',
    QuTimestamp = CURRENT_TIMESTAMP
  WHERE QuId = ?`

/**
 * The values of `placeIn` are spread in the order of its properties, which has to match the first
 * three placeholders of `PLACE`. The caller leaves this out where nobody changes places, as `IN`
 * would have no ids then.
 */
function placing(session: number, archers: readonly StoredPlace[]): Statement[] {
  const ids = archers.map(({ QuId }) => QuId)
  return [
    ...archers.map(({ QuId, QuTarget, QuLetter }) => ({
      sql: PLACE,
      params: [...Object.values(placeIn(session, QuTarget, QuLetter)), QuId],
    })),
    {
      sql: `UPDATE Entries SET EnTimestamp = CURRENT_TIMESTAMP, EnMainInfoUpdate = CURRENT_TIMESTAMP
        WHERE EnId IN (${placeholders(ids)})`,
      params: ids,
    },
    withoutMarksOfMoved(ids),
  ]
}

/** Tells what is stored in place of what somebody saw, with the names of those who stand elsewhere than he thought. */
async function fieldChanged(db: Database, tournamentId: number, field: SessionField, ids: readonly number[]) {
  // Not limited to the session, so that somebody who has gone to another one is found there, too.
  const found = await db.query<FoundElsewhere>(
    `SELECT QuId, EnFirstName, EnName, QuSession, QuTarget, QuLetter FROM Entries JOIN Qualifications ON QuId = EnId
     WHERE EnTournament = ? AND EnId IN (${placeholders(ids)}) ORDER BY QuTarget, QuLetter`,
    [tournamentId, ...ids],
  )
  return codedError('FIELD_CHANGED', 'field.errors.changed', { status: 409, field, found })
}

/** Changes who stands where in a session, as `decide` answers to what is stored. All is written, or nothing. */
export const changeField = (
  db: Database,
  tournamentId: number,
  order: number,
  bits: number,
  decide: (archers: readonly StoredPlace[]) => Omit<FieldChange, 'session'>,
): Promise<SessionField> =>
  db.exclusive(async (db) => {
    // It may have been locked since the request was let in.
    await assertUnlocked(db, tournamentId, bits)
    const session = (await readSessionPlaces(db, tournamentId)).find(({ SesOrder }) => SesOrder === order)
    if (!session) throw sessionsChanged()
    const archers = await db.query<StoredPlace>(PLACES, [tournamentId, order])
    // Without `targets` the stored number stands, so nothing counts as resized.
    const { moves, targets = session.SesTar4Session, was } = decide(archers)

    const firstTarget = session.SesFirstTarget || 1
    const isResized = targets !== session.SesTar4Session
    // With the first target 21 and 10 targets the last one is 21 + 10 - 1 = 30. The negated test
    // also refuses NaN.
    if (isResized && !(targets > 0 && firstTarget + targets - 1 <= LAST_TARGET)) {
      throw badRequest('Invalid number of targets')
    }
    const next = { ...session, SesTar4Session: targets }
    const { changes, found } = resolveMoves(session, next, archers, moves)
    // Whoever saw 10 targets and asks for 14 is refused where 12 are stored; had he asked for 12,
    // there would be nothing to resize.
    const wasResized = isResized && (was?.targets ?? session.SesTar4Session) !== session.SesTar4Session
    if (found.length || wasResized) {
      const field = { session: order, targets: session.SesTar4Session, archers }
      throw await fieldChanged(db, tournamentId, field, found)
    }

    const changed = new Map(changes.map((change) => [change.QuId, change]))
    const left = archers.filter(({ QuId }) => changed.has(QuId))
    // Both the places that are left and those that are taken must have no staged ends.
    const places = [...left, ...changes].map(({ QuTarget, QuLetter }) => buildQuTargetNo(order, QuTarget, QuLetter))
    await requireNoStagedEnds(db, tournamentId, places)

    const perTarget = session.SesAth4Target || 4
    await db.transaction([
      ...(isResized ? layOut(tournamentId, order, { firstTarget, targets, perTarget }) : []),
      ...(changes.length ? placing(order, changes) : []),
    ])
    // The order by `QuId` is kept, and whoever did not move is returned as read.
    return { session: order, targets, archers: archers.map((archer) => changed.get(archer.QuId) ?? archer) }
  }, rankingLock(tournamentId))
