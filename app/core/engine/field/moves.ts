import { badRequest } from '../../errors'
import { isPlaceIn, NO_PLACE } from '../registrations/placing'
import type { SessionPlaces } from '../registrations/registration'
import type { Move, Place } from './board'

export type StoredPlace = Place & { QuId: number }

const letterOf = ({ QuLetter }: Place) =>
  String(QuLetter ?? '')
    .trim()
    .toUpperCase()
const keyOf = (place: Place) => `${Number(place.QuTarget) || 0}${letterOf(place)}`
export const isSamePlace = (one: Place, other: Place) => keyOf(one) === keyOf(other)

const invalidPlace = () => badRequest('Invalid place')

/** The place that a move leads to; having none is one way to stand. */
function destinationOf(session: SessionPlaces, move: Move): StoredPlace {
  const [QuId, QuTarget, QuLetter] = [Number(move.QuId), Number(move.QuTarget), letterOf(move)]
  if (QuTarget === 0) return { QuId, QuTarget, QuLetter: NO_PLACE.QuLetter }
  if (!(QuTarget > 0) || !isPlaceIn(session, QuTarget, QuLetter)) throw invalidPlace()
  return { QuId, QuTarget, QuLetter }
}

/** Two archers may go to one place only where they have shared one before, as when their target is moved. */
function requireOwnPlaces(moves: readonly (StoredPlace & { was: Place })[]) {
  const taken = new Map<string, Place>()
  for (const move of moves) {
    if (!move.QuTarget) continue
    const former = taken.get(keyOf(move))
    if (former && !(former.QuTarget && isSamePlace(former, move.was))) throw invalidPlace()
    taken.set(keyOf(move), move.was)
  }
}

/**
 * What a list of moves changes of the places in a session, which becomes `next`. An archer who stands elsewhere than
 * the list says, or holds a place that it gives to somebody else, is `found`: then nothing may be written.
 */
export function resolveMoves(
  session: SessionPlaces,
  next: SessionPlaces,
  stored: readonly StoredPlace[],
  list: readonly Move[],
): { changes: StoredPlace[]; found: number[] } {
  const moves = list.map((move) => ({ ...destinationOf(next, move), was: move.was ?? NO_PLACE }))
  const moved = new Map(moves.map((move) => [move.QuId, move]))
  if (moved.size < moves.length) throw invalidPlace()
  requireOwnPlaces(moves)

  const standing = new Map(stored.map((archer) => [archer.QuId, archer]))
  const changes: StoredPlace[] = []
  const found: number[] = []
  for (const { was, ...place } of moves) {
    const now = standing.get(place.QuId)
    // Who stands there already was moved by the same list, whose answer was lost.
    if (now && isSamePlace(now, place)) continue
    if (now && isSamePlace(now, was)) changes.push(place)
    else found.push(place.QuId)
  }

  const taken = new Set(changes.filter(({ QuTarget }) => QuTarget).map(keyOf))
  for (const holder of stored) {
    if (moved.has(holder.QuId) || !taken.has(keyOf(holder))) continue
    // A place that the session did not have was no place: whoever it was kept for has been waiting.
    if (isPlaceIn(session, holder.QuTarget, letterOf(holder))) found.push(holder.QuId)
    else changes.push({ QuId: holder.QuId, QuTarget: 0, QuLetter: '' })
  }
  return { changes, found }
}
