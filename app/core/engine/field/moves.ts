import { badRequest } from '../../errors'
import { isPlaceIn } from '../registrations/placing'
import type { SessionPlaces } from '../registrations/registration'
import type { FieldChange, Move, Place, SessionField } from './board'

export type StoredPlace = Place & { QuId: number }

const letterOf = ({ QuLetter }: Place) =>
  String(QuLetter ?? '')
    .trim()
    .toUpperCase()
/** Names the lack of a place among those of `keyOf`. */
const NOWHERE = '0'
const keyOf = (place: Place) => `${Number(place.QuTarget) || 0}${letterOf(place)}`
export const isSamePlace = (one: Place, other: Place) => keyOf(one) === keyOf(other)

const invalidPlace = () => badRequest('Invalid place', 'placeGone')

/** The place that a move leads to; having none is one way to stand. */
function destinationOf(session: SessionPlaces, move: Move): StoredPlace {
  const [QuId, QuTarget, QuLetter] = [Number(move.QuId) || 0, Number(move.QuTarget), letterOf(move)]
  if (QuTarget === 0) return { QuId, QuTarget, QuLetter: '' }
  const isPlace = Number.isInteger(QuTarget) && QuTarget > 0 && isPlaceIn(session, QuTarget, QuLetter)
  if (!isPlace) throw invalidPlace()
  return { QuId, QuTarget, QuLetter }
}

/** A move with the names of the places between which it leads. */
interface Step {
  place: StoredPlace
  from: string
  to: string
}

/** Two archers may go to one place only where they have shared one before, as when their target is moved. */
function requireOwnPlaces(steps: readonly Step[]) {
  const taken = new Map<string, string>()
  for (const { from, to } of steps) {
    const other = taken.get(to)
    if (to !== NOWHERE && other && (other === NOWHERE || other !== from)) throw invalidPlace()
    taken.set(to, from)
  }
}

/** The moves in sight of who stands where by now: whoever holds one of their places waits for another one. */
export function movesOver({ moves, ...change }: FieldChange, { archers, targets }: SessionField): FieldChange {
  const standing = new Map(archers.map((archer) => [archer.QuId, archer]))
  const wanted = new Set(moves.map(keyOf))
  const holders = archers.filter(
    (archer) => archer.QuTarget && wanted.has(keyOf(archer)) && !moves.some(({ QuId }) => QuId === archer.QuId),
  )
  return {
    ...change,
    moves: [
      ...moves.map((move) => ({ ...move, was: standing.get(move.QuId) ?? move.was })),
      ...holders.map((was) => ({ QuId: was.QuId, QuTarget: 0, QuLetter: '', was })),
    ],
    was: { targets },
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
  moves: readonly Move[],
): { changes: StoredPlace[]; found: number[] } {
  const steps = moves.map((move): Step => {
    const place = destinationOf(next, move)
    return { place, from: move.was ? keyOf(move.was) : NOWHERE, to: keyOf(place) }
  })
  const moved = new Set(steps.map(({ place }) => place.QuId))
  if (moved.size < steps.length) throw invalidPlace()
  requireOwnPlaces(steps)

  const standing = new Map(stored.map((archer) => [archer.QuId, keyOf(archer)]))
  const changes: StoredPlace[] = []
  const found: number[] = []
  const taken = new Set<string>()
  for (const { place, from, to } of steps) {
    const now = standing.get(place.QuId)
    // Who stands there already was moved by the same list, whose answer was lost.
    if (now === to) continue
    if (now !== from) found.push(place.QuId)
    changes.push(place)
    if (to !== NOWHERE) taken.add(to)
  }

  for (const holder of stored) {
    if (moved.has(holder.QuId) || !taken.has(standing.get(holder.QuId)!)) continue
    // A place that the session did not have was no place: whoever it was kept for has been waiting.
    if (isPlaceIn(session, holder.QuTarget, letterOf(holder))) found.push(holder.QuId)
    else changes.push({ QuId: holder.QuId, QuTarget: 0, QuLetter: '' })
  }
  return { changes, found }
}
