/*
 * Turns loaded score cards, sessions and devices into plain data for display, without reading the
 * database itself. Each card row is reduced once to an archer's progress, and the planning, the
 * targets of the current session and the ties are all worked out from that one list. The planning
 * has to come first, because its statuses decide which session is current and which is next. The
 * device alerts stand apart and take the time as an argument, so they depend on their inputs
 * alone.
 */
import { groupBy, sum } from '../../../../core/collections'
import type { SessionRow } from '../../../../core/db/schema'
import type { Device } from '../../../../core/engine/devices/monitor'
import { placeLabel } from '../../../../core/engine/names'
import { DISTANCES } from '../../../../core/engine/ranking/distances'
import { losesRank } from '../../../../core/engine/ranking/irm'
import { byScore, categoryOf, competitionRanks } from '../../../../core/engine/ranking/ranking'
import { distanceStatus } from '../../../../core/engine/results/completeness'
import { arrowsOf } from '../../../../core/engine/scoring/arrows'
import { distanceLayout } from '../../../../core/engine/scoring/distance-rules'
import {
  type CardRow,
  type Cards,
  expectedDistances,
  isOver,
} from '../../../../core/engine/zedazire/qualification-cards'
import { personOf } from './people'

/** Who has more does not shoot. */
const MOST_STATUS = 1

const LATE_ENDS = 2
const PODIUM = 3
const QUIET_SECONDS = 180
const LOW_BATTERY = 20

export type PlannedSession = Pick<SessionRow, 'SesOrder' | 'SesName' | 'SesTar4Session' | 'SesDtStart'>

interface Archer {
  row: CardRow
  /** Whole ends that are entered. */
  ends: number
  /**
   * A total without arrows counts as well, unless the archer carries a mark.
   */
  hasShot: boolean
  isComplete: boolean
  /** With a mark such as DNS or DNF, he waits for nobody and nobody for him. */
  isOut: boolean
}

/** How far an archer is, by the same rules as on the screens of judges and scorers. */
function createReader(planned: Pick<Cards, 'layouts' | 'count'>) {
  // Archers of a session share their layouts, so each session and distance is worked out once for
  // the life of the reader.
  const shapes = new Map<string, ReturnType<typeof distanceLayout>>()
  const shapeOf = (session: number, distance: number) => {
    const key = `${session}/${distance}`
    const shape = shapes.get(key) ?? distanceLayout(planned.layouts, session, distance)
    shapes.set(key, shape)
    return shape
  }
  return (row: CardRow): Archer => {
    const isOut = row.QuIrmType !== 0
    const distances = DISTANCES.slice(0, expectedDistances(row, planned)).map((distance) => {
      const shape = shapeOf(row.QuSession, distance)
      const needed = shape.ends * shape.arrows
      const isComplete = isOver(distance, planned) || distanceStatus(row, distance, shape) === 'complete'
      // A score that was typed as a whole stands for all its arrows.
      const arrows = isComplete && !isOut ? needed : arrowsOf(row[`QuD${distance}Arrowstring`]).length
      // Surplus letters must not add ends, so arrows stop at what the layout asks. Where the
      // layout gives 0, that cap would wipe out real arrows, so the count stays as it is.
      return { isComplete, perEnd: shape.arrows, arrows: needed ? Math.min(arrows, needed) : arrows }
    })
    // The first distance with a known end size sets it for all: 36 and 10 arrows at 3 per end make
    // floor(46 / 3) = 15 whole ends.
    const perEnd = distances.find((distance) => distance.perEnd)?.perEnd
    const arrows = sum(distances.map((distance) => distance.arrows))
    return {
      row,
      ends: perEnd ? Math.floor(arrows / perEnd) : 0,
      hasShot: arrows > 0 || (!isOut && row.QuScore > 0),
      isComplete: distances.every((distance) => distance.isComplete),
      isOut,
    }
  }
}

const isPlaced = ({ row }: Archer) => row.QuTarget > 0

/**
 * Pairs of target number and archers, without those who have no target. The numeric comparison
 * matters, since a plain sort would put 10 before 2.
 */
const byTarget = (archers: readonly Archer[]) =>
  [...groupBy(archers.filter(isPlaced), ({ row }) => row.QuTarget)].sort(([a], [b]) => a - b)

/**
 * The empty check must stay first, because `every` holds for an empty list and would call a
 * session without placed archers done.
 */
function statusOf(placed: readonly Archer[]) {
  if (!placed.length) return 'empty'
  if (placed.every(({ isComplete }) => isComplete)) return 'done'
  return placed.some(({ hasShot }) => hasShot) ? 'running' : 'upcoming'
}

/** The archers of each category whom score, golds and X leave level once they have shot all their arrows. */
function findTies(archers: readonly Archer[]) {
  // This is a narrower test than `isOut`: an archer whose mark does not cost him his rank can
  // still be part of a tie.
  const ranked = archers.filter(({ row }) => !losesRank(row.QuIrmType))
  const categories = groupBy(ranked, ({ row }) => categoryOf(row.EnDivision, row.EnClass))
  const ties = [...categories.values()].flatMap((group) => {
    const complete = group
      .filter(({ isComplete, row }) => isComplete && row.QuScore > 0)
      .map(({ row }) => ({ row, score: row.QuScore, gold: row.QuGold, xnine: row.QuXnine }))
      .sort(byScore)
    // Ranks are matched to archers by index, so `complete` must be sorted before this and keep its
    // order after it. `groupComplete` looks at the whole category, so a tie found while others
    // still shoot is told apart from a final one.
    const ranks = competitionRanks(complete, (one, other) => byScore(one, other) === 0)
    const groupComplete = group.every(({ isComplete }) => isComplete)
    return [...groupBy(complete.keys(), (index) => ranks[index]!)].flatMap(([rank, level]) =>
      level.length > 1 ? [{ rank, groupComplete, level: level.map((index) => complete[index]!) }] : [],
    )
  })
  // That puts those for a medal first.
  return ties.sort((one, other) => one.rank - other.rank)
}

interface Overview extends Cards {
  sessions: readonly PlannedSession[]
  clubs: ReadonlyMap<number, string>
  /** The session to look at, in place of the one that is being shot. */
  session?: number
}

/** The day as the phones on the field show it: how far each session and target is, who comes next, and what is tied. */
export function liveOverview({ rows, layouts, count, sessions, clubs, session }: Overview) {
  // The reader is made once for all rows, which is what lets them share its layouts. Rows dropped
  // here are missing from every count, target and tie below.
  const archers = rows.filter(({ EnStatus }) => EnStatus <= MOST_STATUS).map(createReader({ layouts, count }))
  const inSession = groupBy(archers, ({ row }) => row.QuSession)
  const of = (order: number) => inSession.get(order) ?? []

  // Status and `complete` look at placed archers alone, so someone without a target cannot keep a
  // session open, though `archers` counts him. Planned ends add up over the session's layouts: two
  // of 10 ends give 20.
  const planning = sessions.map(({ SesOrder: order, SesName, SesDtStart, SesTar4Session }) => {
    const placed = of(order).filter(isPlaced)
    return {
      order,
      name: SesName,
      startsAt: SesDtStart,
      targets: SesTar4Session,
      archers: of(order).length,
      placed: placed.length,
      complete: placed.filter(({ isComplete }) => isComplete).length,
      ends: sum(layouts.map(({ DiSession, DiEnds }) => (DiSession === order ? DiEnds : 0))),
      status: statusOf(placed),
    }
  })
  // With statuses done, empty, upcoming, the third session is taken. When none is open the last
  // one stays on show, and only an empty list of sessions leaves this undefined.
  const open = planning.find(({ status }) => status === 'running' || status === 'upcoming') ?? planning.at(-1)
  // A requested session of 0 counts as no request.
  const order = session || open?.order
  // Takes the first match, so it relies on sessions arriving in ascending order. Sessions without
  // placed archers are skipped.
  const next = planning.find((one) => order !== undefined && one.order > order && one.placed > 0)

  const short = ({ row }: Pick<Archer, 'row'>) => ({
    id: row.EnId,
    ...personOf(row, clubs),
    seat: placeLabel(row) || null,
  })

  // A requested session that is not in the planning still gets an answer, with 0 planned ends.
  function currentSession(order: number) {
    const targets = byTarget(of(order)).map(([target, group]) => {
      // The slowest archer still shooting sets the pace of a target. If all are out, the whole
      // group is used, as the minimum of nothing would be Infinity.
      const shooting = group.filter(({ isOut }) => !isOut)
      return {
        target,
        archers: group.map(({ row, ends, isComplete }) => ({
          id: row.EnId,
          letter: row.QuLetter.trim(),
          ...personOf(row, clubs),
          score: row.QuScore,
          ends,
          complete: isComplete,
        })),
        ends: Math.min(...(shooting.length ? shooting : group).map(({ ends }) => ends)),
        complete: group.every(({ isComplete }) => isComplete),
      }
    })
    const leaderEnds = Math.max(0, ...targets.map(({ ends }) => ends))
    // With the leader at 7 ends, a target at 5 is 2 behind and counts as late, while one at 6 does
    // not. A complete target is never behind, even with fewer ends than the leader.
    const paced = targets.map((target) => ({ ...target, behind: target.complete ? 0 : leaderEnds - target.ends }))
    return {
      session: order,
      leaderEnds,
      ends: planning.find((one) => one.order === order)?.ends ?? 0,
      targets: paced,
      late: paced.filter(({ behind }) => behind >= LATE_ENDS).map(({ target }) => target),
      unplaced: of(order)
        .filter((archer) => !isPlaced(archer))
        .map(short),
    }
  }

  return {
    planning,
    current: order === undefined ? null : currentSession(order),
    next: next
      ? {
          session: next.order,
          targets: byTarget(of(next.order)).map(([target, group]) => ({ target, archers: group.map(short) })),
        }
      : null,
    ties: findTies(archers).map(({ rank, groupComplete, level }) => {
      // A tie holds at least two archers, so the first exists, and his score, golds and X stand
      // for all of them.
      const [{ row, score, gold, xnine }] = level as [(typeof level)[number]]
      return {
        category: personOf(row, clubs).category,
        rank,
        podium: rank <= PODIUM,
        groupComplete,
        score,
        gold,
        xnine,
        archers: level.map(short),
      }
    }),
  }
}

/** The scoring devices that somebody should look after. */
export function deviceAlerts(devices: readonly Device[], now: number) {
  const active = devices.filter((device) => device.active)
  // A device can have several reasons at once. An unknown last contact or battery raises none, and
  // the limits themselves are still fine: 180 seconds of silence or a level of 20 gives no alert.
  const reasonsOf = ({ connected, lastSeenAt, battery }: Device) => [
    ...(connected ? [] : ['disconnected']),
    ...(lastSeenAt && Date.parse(lastSeenAt) < now - 1000 * QUIET_SECONDS ? ['quiet'] : []),
    ...(battery && battery.level < LOW_BATTERY && !battery.charging ? ['battery'] : []),
  ]
  return {
    total: active.length,
    alerts: active
      .map((device) => ({ device, reasons: reasonsOf(device) }))
      .filter(({ reasons }) => reasons.length)
      .map(({ device: { label, targetNo, battery, lastSeenAt }, reasons }) => ({
        label,
        targetNo,
        battery: battery?.level ?? null,
        lastSeenAt,
        reasons,
      })),
  }
}
