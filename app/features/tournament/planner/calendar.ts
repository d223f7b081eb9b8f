import type { Day } from '../../../core/days'
import { timeToMinutes } from '../../../core/times'
import type { PlannerBlock } from './blocks'

// Where the planner's calendar draws each block. One minute takes one pixel.

const HOUR = 60
/** What is drawn of a block without an end, so that its text can be read. */
const SHORTEST = 45
const MOST_DAYS = 14

interface Dates {
  from: Day
  to: Day
}

/** The days of the competition, and those on which something else stands. */
export function getPlannerCalendarDays(blocks: readonly Pick<PlannerBlock, 'day'>[], { from, to }: Dates): Day[] {
  const days = new Set(blocks.map(({ day }) => day).filter(Boolean))
  const next = new Date(from)
  for (let count = 0; count < MOST_DAYS && from && next.toISOString().slice(0, 10) <= to; count++) {
    days.add(next.toISOString().slice(0, 10))
    next.setUTCDate(next.getUTCDate() + 1)
  }
  return [...days].sort()
}

export const isOutside = (day: Day, { from, to }: Dates) => from !== '' && (day < from || day > to)

type Timed = Pick<PlannerBlock, 'startTime' | 'endTime'>

function spanOf({ startTime, endTime }: Timed) {
  const start = timeToMinutes(startTime)
  const end = endTime ? timeToMinutes(endTime) : start
  return { start, end: end > start ? end : start + SHORTEST }
}

/** From eight to twenty, or as far as the blocks reach, in full hours; in minutes. */
export function computePlannerCalendarAxis(blocks: readonly Timed[]) {
  const spans = blocks.filter(({ startTime }) => startTime).map(spanOf)
  const start = Math.min(8 * HOUR, ...spans.map((span) => Math.floor(span.start / HOUR) * HOUR))
  const end = Math.max(20 * HOUR, ...spans.map((span) => Math.ceil(span.end / HOUR) * HOUR))
  const hours = Array.from({ length: (end - start) / HOUR + 1 }, (_, index) => start / HOUR + index)
  return { start, end, hours }
}

export interface Placed<Block> {
  block: Block
  start: number
  end: number
  /** Its place among those that it overlaps, of so many side by side. */
  lane: number
  lanes: number
}

/** The timed blocks of a day. Those that overlap share its width in as few lanes as they need. */
export function layoutPlannerDayBlocks<Block extends Timed>(blocks: readonly Block[]): Placed<Block>[] {
  const spans = blocks
    .filter(({ startTime }) => startTime)
    .map((block) => ({ block, ...spanOf(block) }))
    .sort((one, other) => one.start - other.start || one.end - other.end)
  const placed: Placed<Block>[] = []
  /** Those that overlap each other, and the end of the last one in each lane. */
  let cluster: Placed<Block>[] = []
  let ends: number[] = []
  for (const span of spans) {
    if (span.start >= Math.max(0, ...ends)) [cluster, ends] = [[], []]
    const free = ends.findIndex((end) => end <= span.start)
    const lane = free < 0 ? ends.length : free
    ends[lane] = span.end
    const item = { ...span, lane, lanes: 0 }
    cluster.push(item)
    placed.push(item)
    for (const other of cluster) other.lanes = ends.length
  }
  return placed
}
