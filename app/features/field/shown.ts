import { groupBy, sum } from '../../core/collections'
import type { Board, BoardArcher, BoardSession, FieldChange, Place } from '../../core/engine/field/board'
import { evaluateTarget, STATE_SEVERITY, TARGET_STATES, type TargetPlan } from '../../core/engine/field/evaluation'
import { faceOrder } from '../../core/engine/field/face-order'
import { createFaceResolver, type FaceResolver } from '../../core/engine/field/faces'
import { compare } from '../../core/engine/field/order'
import { STATUS_WITHDRAWN } from '../../core/engine/registrations/licence-statuses'
import { lettersOf } from '../../core/engine/sessions/session-places'

export const NOWHERE: Place = { QuTarget: 0, QuLetter: '' }

/** One target as its card shows it. The object stays the same until something on it changes. */
export interface ShownTarget {
  number: number
  archers: BoardArcher[]
  plan: TargetPlan<BoardArcher>
}

/** A session as it stands on the screen. */
export interface ShownField {
  board: Board
  session: BoardSession
  letters: string[]
  targets: ShownTarget[]
  /** Whoever has no place that the session knows, and has not withdrawn; first those who think that they have one. */
  waiting: BoardArcher[]
  faceOf: FaceResolver
}

export const sessionOf = ({ session, sessions }: Board) => sessions.find(({ order }) => order === session)!

const NOBODY: BoardArcher[] = []

const isSameList = <Item>(one: readonly Item[], other: readonly Item[]) =>
  one.length === other.length && one.every((item, place) => item === other[place])

/** Judges each target, unless the one before had the same archers on the same places. */
export function showField(board: Board, before?: ShownField): ShownField {
  const session = sessionOf(board)
  const isAlike =
    before &&
    before.session === session &&
    before.board.targetFaces === board.targetFaces &&
    before.board.targets === board.targets
  const letters = isAlike ? before.letters : lettersOf(session.perTarget)
  const faceOf = isAlike ? before.faceOf : createFaceResolver(board)

  const isPlaced = ({ QuTarget, QuLetter }: Place) =>
    QuTarget >= session.firstTarget && QuTarget < session.firstTarget + session.targets && letters.includes(QuLetter)
  const placed = groupBy(board.archers.filter(isPlaced), ({ QuTarget }) => QuTarget)
  const blocked = board.blocked[session.order]

  const targets = Array.from({ length: session.targets }, (_, index): ShownTarget => {
    const number = session.firstTarget + index
    const archers = placed.get(number) ?? NOBODY
    const known = before?.targets[index]
    const isKnown =
      isAlike &&
      known &&
      isSameList(known.archers, archers) &&
      before.board.blocked[session.order]?.[number] === blocked?.[number]
    if (isKnown) return known
    return { number, archers, plan: evaluateTarget({ archers, letters, blocked: blocked?.[number], faceOf }) }
  })
  const others = board.archers.filter((archer) => !isPlaced(archer) && archer.EnStatus !== STATUS_WITHDRAWN)
  const isLost = ({ QuTarget, QuLetter }: Place) => QuTarget > 0 || QuLetter !== ''
  const waiting = [...others.filter(isLost), ...others.filter((archer) => !isLost(archer))]
  return { board, session, letters, targets, waiting, faceOf }
}

/** An archer at other places, by which cards know that he still stands where they drew him. */
const elsewhere = new WeakMap<BoardArcher, BoardArcher[]>()

function archerAt(archer: BoardArcher, { QuTarget, QuLetter }: Place): BoardArcher {
  const isThere = (other: Place) => other.QuTarget === QuTarget && other.QuLetter === QuLetter
  if (isThere(archer)) return archer
  const copies = elsewhere.get(archer) ?? []
  elsewhere.set(archer, copies)
  const known = copies.find(isThere)
  if (known) return known
  const copy = { ...archer, QuTarget, QuLetter }
  copies.push(copy)
  return copy
}

/** The board once the change is stored: its archers at their new places, and with so many targets. */
export function withChange(board: Board, { session, moves, targets }: FieldChange): Board {
  if (session !== board.session) return board
  const places = new Map(moves.map((archer) => [archer.QuId, archer]))
  const isResized = targets !== undefined && targets !== sessionOf(board).targets
  return {
    ...board,
    archers: board.archers.map((archer) => archerAt(archer, places.get(archer.QuId) ?? archer)),
    sessions: isResized
      ? board.sessions.map((other) => (other.order === session ? { ...other, targets } : other))
      : board.sessions,
  }
}

/** What was read, with each part that is still the same as it was known: drawings leave that alone. */
export function keepSame<Value>(known: unknown, read: Value): Value {
  if (typeof read !== 'object' || read === null || typeof known !== 'object' || known === null) return read
  const [before, now] = [known, read] as Record<string, unknown>[]
  const names = Object.keys(now!)
  let isSame = names.length === Object.keys(before!).length
  for (const name of names) {
    now![name] = keepSame(before![name], now![name])
    isSame &&= now![name] === before![name]
  }
  return isSame ? (known as Value) : read
}

/** A session as it was read, with its archers in the order of their names, in which they also wait. */
export function keepBoard(known: Board | undefined, read: Board): Board {
  const archers = new Map(known?.archers.map((archer) => [archer.QuId, archer]))
  const sorted = read.archers
    .map((archer) => keepSame(archers.get(archer.QuId), archer))
    .sort((a, b) => compare(a.EnFirstName, b.EnFirstName) || compare(a.EnName, b.EnName) || a.QuId - b.QuId)
  return keepSame(known, { ...read, archers: sorted })
}

/** The faces that the session needs, with the spare ones. */
export const orderOf = ({ board, targets, waiting, faceOf, session }: ShownField) =>
  faceOrder(
    targets.flatMap(({ archers }) => archers),
    waiting,
    faceOf,
    board.faces,
    session.perTarget,
  )

/** The figures of a session. */
export function countField({ board, targets, waiting, letters }: ShownField) {
  const placed = sum(targets.map(({ archers }) => archers.length))
  const room = sum(targets.map(({ plan }) => plan.capacity))
  // A club that prevails is only worth a word where nothing else is wrong.
  const told = targets.flatMap(({ plan }) => (plan.issues.length ? plan.issues.map(({ code }) => code) : plan.state))
  return {
    targets: targets.length,
    placed,
    waiting: waiting.length,
    warnings: told.filter((state) => STATE_SEVERITY[state] === 'warning').length,
    errors: told.filter((state) => STATE_SEVERITY[state] === 'error').length,
    wheelchairs: board.archers.filter(({ EnWChair }) => EnWChair === 1).length,
    reserved: sum(targets.map(({ plan }) => plan.reserved.size)),
    free: Math.max(0, room - placed),
    completion: targets.length ? placed / (targets.length * letters.length) : 0,
    states: TARGET_STATES.map((state) => ({ state, count: targets.filter(({ plan }) => plan.state === state).length })),
  }
}
