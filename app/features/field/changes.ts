import type { Board, BoardArcher, BoardSession, FieldChange, Move, Place } from '../../core/engine/field/board'
import { isLetterOf } from '../../core/engine/sessions/session-places'
import { NOWHERE, sessionOf } from './shown'

// What an action of the user moves. Archers who stay where they are do not appear.

const move = ({ QuId, QuTarget, QuLetter }: BoardArcher, to: Place): Move => ({
  QuId,
  QuTarget: to.QuTarget,
  QuLetter: to.QuLetter,
  was: { QuTarget, QuLetter },
})

const isAt = (one: Place, other: Place) => one.QuTarget === other.QuTarget && one.QuLetter === other.QuLetter

/** Gives an archer a place. Whoever stands there waits for another. */
export const place = ({ archers }: Board, archer: BoardArcher, to: Place): Move[] => [
  ...archers.filter((other) => to.QuTarget && other !== archer && isAt(other, to)).map((other) => move(other, NOWHERE)),
  ...(isAt(archer, to) ? [] : [move(archer, to)]),
]

export const emptyTarget = ({ archers }: Board, target: number): Move[] =>
  archers.filter(({ QuTarget }) => QuTarget === target).map((archer) => move(archer, NOWHERE))

/** Gives the archers of each target its new number; without one, they wait. Places that do not exist have none. */
function renumber(board: Board, numberOf: (target: number) => number): Move[] {
  const { firstTarget, targets, perTarget } = sessionOf(board)
  return board.archers.flatMap((archer) => {
    const isTarget = archer.QuTarget >= firstTarget && archer.QuTarget < firstTarget + targets
    if (!isTarget || !isLetterOf(archer.QuLetter, perTarget)) return []
    const QuTarget = numberOf(archer.QuTarget)
    return QuTarget === archer.QuTarget ? [] : move(archer, QuTarget ? { ...archer, QuTarget } : NOWHERE)
  })
}

type Resize = Omit<FieldChange, 'session'>

const resize = ({ targets }: BoardSession, by: number, moves: Move[]): Resize => ({
  moves,
  targets: targets + by,
  was: { targets },
})

/** Puts an empty target before that number, or behind the last one. */
export const insertTarget = (board: Board, at: number): Resize =>
  resize(
    sessionOf(board),
    1,
    renumber(board, (target) => (target >= at ? target + 1 : target)),
  )

/** Takes a target away. Its archers wait, and those behind it move up. */
export const deleteTarget = (board: Board, gone: number): Resize =>
  resize(
    sessionOf(board),
    -1,
    renumber(board, (target) => (target === gone ? 0 : target > gone ? target - 1 : target)),
  )

/** Moves a target to the gap before that number. Those between move up or down. */
export function moveTarget(board: Board, from: number, gap: number): Move[] {
  const to = gap > from ? gap - 1 : gap
  return renumber(board, (target) => {
    if (target === from) return to
    if (target > from && target <= to) return target - 1
    if (target < from && target >= to) return target + 1
    return target
  })
}

/** Places everybody anew. Whoever got no place waits. */
export const placeAll = (board: Board, places: ReadonlyMap<number, Place>): Move[] =>
  placeThese(board, new Map(board.archers.map(({ QuId }) => [QuId, places.get(QuId) ?? NOWHERE])))

/** Gives some archers the places that were found for them. */
export const placeThese = ({ archers }: Board, places: ReadonlyMap<number, Place>): Move[] =>
  archers.flatMap((archer) => {
    const to = places.get(archer.QuId)
    return to && !isAt(archer, to) ? move(archer, to) : []
  })
