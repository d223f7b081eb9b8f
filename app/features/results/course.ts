import { sum } from '../../core/collections'
import { placeLabel } from '../../core/engine/names'
import type { Distance } from '../../core/engine/ranking/distances'
import type { DistanceStatus } from '../../core/engine/results/completeness'
import type { ScoreRow } from '../../core/engine/results/score-rows'

/** The archers of one session in the order of their places. */
export interface Session {
  session: number
  archers: readonly ScoreRow[]
}

/** The scores of a competition in the order in which they are entered. */
export interface Course {
  sessions: readonly Session[]
  distances: readonly Distance[]
  statusOf: (archer: ScoreRow, distance: Distance) => DistanceStatus
}

/** Whose scores are being entered, and of which distance. */
export interface Spot {
  session: number
  distance: Distance
  /** The entry's id; 0 in a session without archers. */
  archer: number
  /** Whether the end of the list was reached, and only those are visited again who were left out. */
  isBack?: boolean
  /** Where the archer stood as he was called, and who came behind him there. */
  place?: string
  behind?: number
}

const archersOf = ({ sessions }: Course, session: number) =>
  sessions.find((each) => each.session === session)?.archers ?? []

/** Calls an archer where he stands now. */
export function callAt(course: Course, spot: Spot): Spot {
  const archers = archersOf(course, spot.session)
  const index = archers.findIndex(({ QuId }) => QuId === spot.archer)
  return { ...spot, place: archers[index] && placeLabel(archers[index]), behind: archers[index + 1]?.QuId }
}

/** Whether the archer has got another place since he was called. */
export const isMoved = ({ session, place }: Spot, archer: ScoreRow) =>
  place !== undefined && (place !== placeLabel(archer) || session !== (archer.QuSession || 1))

/**
 * Who comes before and behind somebody in the list. Whoever has been moved since he was called, or has gone, takes his
 * user nowhere: the next card in the hand is that of who came behind him.
 */
function around(archers: readonly ScoreRow[], spot: Spot) {
  const { archer, place, behind } = spot
  const index = archers.findIndex(({ QuId }) => QuId === archer)
  const hasLeft = place !== undefined && (index < 0 || isMoved(spot, archers[index]!))
  const next = hasLeft ? archers.findIndex(({ QuId }) => QuId === behind) : index + 1
  const end = next < 0 ? archers.length : next
  return { before: archers.slice(0, end).filter(({ QuId }) => QuId !== archer), behind: archers.slice(end) }
}

/** The status of several archers together. */
export function joinStatus(statuses: readonly DistanceStatus[]): DistanceStatus {
  if (statuses.length && statuses.every((status) => status === 'complete')) return 'complete'
  return statuses.some((status) => status !== 'empty') ? 'partial' : 'empty'
}

const isOpen =
  ({ statusOf }: Course, distance: Distance) =>
  (archer: ScoreRow) =>
    statusOf(archer, distance) !== 'complete'

export interface Progress {
  done: number
  total: number
}

/** How many archers of a session have all scores of a distance. */
export function progressOf(course: Course, { archers }: Session, distance: Distance): Progress {
  const open = archers.filter(isOpen(course, distance))
  return { done: archers.length - open.length, total: archers.length }
}

/** How many scores are still missing in the whole competition, or in the given part of it. */
export const missingIn = (course: Course, { sessions, distances }: Pick<Course, 'sessions' | 'distances'> = course) =>
  sum(
    sessions.flatMap((session) =>
      distances.map((distance) => {
        const { done, total } = progressOf(course, session, distance)
        return total - done
      }),
    ),
  )

/** How many scores are missing at the distance that somebody leaves, or in its whole session where he leaves that, too. */
export const missingBehind = (course: Course, from: Spot, to: Spot) =>
  missingIn(course, {
    sessions: course.sessions.filter(({ session }) => session === from.session),
    distances: to.session === from.session ? [from.distance] : course.distances,
  })

/** Whom to begin with at a distance: somebody on this target, else the first, and who has no score before all others. */
export function enterAt(course: Course, session: number, distance: Distance, target = 0): Spot {
  const archers = archersOf(course, session)
  const open = archers.filter(isOpen(course, distance))
  const onTarget = ({ QuTarget }: ScoreRow) => target > 0 && QuTarget === target
  const archer = open.find(onTarget) ?? open[0] ?? archers.find(onTarget) ?? archers[0]
  return { session, distance, archer: archer?.QuId ?? 0 }
}

const firstOpenDistance = (course: Course, session: Session) =>
  course.distances.find((distance) => progressOf(course, session, distance).done < session.archers.length)

const enterSession = (course: Course, session: Session) =>
  enterAt(course, session.session, firstOpenDistance(course, session) ?? course.distances[0]!)

/** Where the first score is missing. */
export function firstSpot(course: Course): Spot {
  const session = course.sessions.find((each) => firstOpenDistance(course, each)) ?? course.sessions[0]
  return session ? enterSession(course, session) : { session: 1, distance: 1, archer: 0 }
}

/** Names an archer's card of a distance. */
export const cardKey = ({ distance, archer }: Pick<Spot, 'distance' | 'archer'>) => `${distance}/${archer}`

/**
 * Where to go on after an archer; nowhere after the last one. At the end of the list, whoever was left out comes before the
 * next distance, but for cards that were `passed` as they are: their archers are not there. With totals, a session has one
 * score an archer.
 */
export function nextSpot(
  course: Course,
  spot: Spot,
  byTotal = false,
  passed: ReadonlySet<string> = new Set(),
): Spot | undefined {
  const { sessions, distances } = course
  const index = sessions.findIndex(({ session }) => session === spot.session)
  const archers = sessions[index]?.archers ?? []
  const { before, behind: later } = around(archers, spot)
  const lacksScore = isOpen(course, spot.distance)
  const isLeftOut = (archer: ScoreRow) => lacksScore(archer) && !passed.has(cardKey({ ...spot, archer: archer.QuId }))
  const archer = spot.isBack ? later.find(isLeftOut) : (later.find(lacksScore) ?? later[0])
  if (archer) return { ...spot, archer: archer.QuId }
  const leftOut = before.find(isLeftOut)
  if (leftOut) return { ...spot, archer: leftOut.QuId, isBack: true }
  const distance = distances[distances.indexOf(spot.distance) + 1]
  if (distance && archers.length && !byTotal) return enterAt(course, spot.session, distance)
  const session = sessions.slice(index + 1).find(({ archers }) => archers.length)
  return session && enterSession(course, session)
}

/** One archer back, on the way of `nextSpot`. */
export function previousSpot({ sessions, distances }: Course, spot: Spot, byTotal = false): Spot | undefined {
  const index = sessions.findIndex(({ session }) => session === spot.session)
  const archers = sessions[index]?.archers ?? []
  const before = around(archers, spot).before.at(-1)
  if (before) return { ...spot, archer: before.QuId }
  const distance = byTotal ? undefined : distances[distances.indexOf(spot.distance) - 1]
  if (distance && archers.length) return { ...spot, distance, archer: archers.at(-1)!.QuId }
  const session = sessions.slice(0, Math.max(0, index)).findLast(({ archers }) => archers.length)
  return session && { session: session.session, distance: distances.at(-1)!, archer: session.archers.at(-1)!.QuId }
}
