import { notNegative } from '../../numbers'

/** The type of competitions that count the arrows of each zone, Beursault and Bouquet. */
export const BEURSAULT_TYPE = 50
export const BEURSAULT_MAX_ARROWS = 40

/** The most points of an arrow: 3 at the Bouquet, 4 at the Beursault. */
export type TopZone = 3 | 4

/** How many arrows landed in each zone, by its points. */
export type ZoneCounts = Readonly<Record<number, number>>

export const topZone = ({ ToGolds }: { ToGolds: string }): TopZone => (Number.parseInt(ToGolds, 10) === 3 ? 3 : 4)

const count = (value: unknown) => Math.max(0, Number.parseInt(String(value), 10) || 0)

const zonesUpTo = (top: TopZone) => [1, 2, 3, 4].slice(0, top)

export interface BeursaultScore {
  zones: Record<number, number>
  /** The arrows in the scoring zones. */
  honours: number
  points: number
  /** The arrows of the top zone, and of the one below it. */
  gold: number
  xnine: number
  valid: boolean
}

/** Scores the counts of an archer; more honours than arrows are not valid. */
export function computeScore(
  counts: Readonly<Record<number, unknown>>,
  top: TopZone = 4,
  maxArrows = BEURSAULT_MAX_ARROWS,
): BeursaultScore {
  const zones: Record<number, number> = {}
  let honours = 0
  let points = 0
  for (const zone of zonesUpTo(top)) {
    zones[zone] = count(counts[zone])
    honours += zones[zone]
    points += zone * zones[zone]
  }
  return { zones, honours, points, gold: zones[top]!, xnine: zones[top - 1]!, valid: honours <= maxArrows }
}

/** The counts that stored sums stand for; none where these do not add up. */
export function zonesFromColumns(
  columns: { honours: number; points: number; gold: number; xnine: number },
  top: TopZone = 4,
) {
  const [honours, points, gold, xnine] = [columns.honours, columns.points, columns.gold, columns.xnine].map(count) as [
    number,
    number,
    number,
    number,
  ]
  const restHonours = honours - gold - xnine
  const restPoints = points - top * gold - (top - 1) * xnine
  const twos = top === 4 ? restPoints - restHonours : xnine
  const ones = top === 4 ? restHonours - twos : restPoints === restHonours ? restHonours : -1
  const zones: ZoneCounts = top === 4 ? { 1: ones, 2: twos, 3: xnine, 4: gold } : { 1: ones, 2: xnine, 3: gold }
  const valid = Object.values(zones).every((number) => notNegative(number) !== undefined)
  return { zones: valid ? zones : null, honours, points, valid }
}
