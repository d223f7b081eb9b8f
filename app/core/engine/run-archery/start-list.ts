import { sqlDateTime } from '../../db/date-time'
import type { Fields } from '../../records'
import type { EventFormat } from './event-format'

/** How a start list is drawn. */
export interface StartSettings {
  /** One by one, or groups at once. */
  mode: 'interval' | 'mass'
  /** The first start, "2026-05-16 09:00:00". */
  start: string
  /** Seconds between two athletes of a group. */
  interval: number
  groupSize: number
  /** Minutes after every other group, and the longer ones between them. */
  groupGap: number
  longGap: number
  targets: number
}

const BOUNDS = {
  interval: { least: 10, most: 300, otherwise: 30, isWhole: true },
  groupSize: { least: 1, most: 60, otherwise: 10, isWhole: true },
  groupGap: { least: 0, most: 120, otherwise: 3, isWhole: false },
  longGap: { least: 0, most: 180, otherwise: 25, isWhole: false },
  targets: { least: 1, most: 60, otherwise: 10, isWhole: true },
}

/** A number as people type it, with a comma or a point. */
function numberIn(value: unknown) {
  const text = String(value ?? '').trim()
  return text ? Number(text.replace(',', '.')) : Number.NaN
}

/** Fills in what is missing, and keeps the rest within what a race can do. */
export function cleanStartSettings(given: Fields, { start }: Pick<EventFormat, 'start'>): StartSettings {
  const read = (name: keyof typeof BOUNDS) => {
    const { least, most, otherwise, isWhole } = BOUNDS[name]
    const number = numberIn(given[name])
    if (Number.isNaN(number)) return otherwise
    return Math.min(most, Math.max(least, isWhole ? Math.trunc(number) : number))
  }
  return {
    mode: given.mode === 'interval' || given.mode === 'mass' ? given.mode : start,
    start: String(given.start ?? '')
      .trim()
      .slice(0, 19),
    interval: read('interval'),
    groupSize: read('groupSize'),
    groupGap: read('groupGap'),
    longGap: read('longGap'),
    targets: read('targets'),
  }
}

/** Groups as equal as they can be, the larger ones first. */
export function startGroups(starters: number, size = 10): number[] {
  const groups = Math.ceil(starters / Math.max(1, size))
  return Array.from({ length: groups }, (_, index) => Math.floor(starters / groups) + Number(index < starters % groups))
}

/** Times on the wall, which no change of clocks disturbs. */
export const laterBy = (start: string, seconds: number) =>
  sqlDateTime(Date.parse(`${start.replace(' ', 'T')}Z`) + 1000 * seconds)

type Gaps = Pick<StartSettings, 'groupGap' | 'longGap'>
/** Minutes behind the nth group of those who start one by one. */
const gapAfter = (group: number, { groupGap, longGap }: Gaps) => (group % 2 ? groupGap : longGap)

/** Who starts when: each with his group, his target where the range has enough of them, and his time. */
export function startList(starters: number, settings: StartSettings) {
  const { mode, start, interval, groupSize, groupGap, targets } = settings
  let seconds = 0
  return startGroups(starters, groupSize).flatMap((size, index) => {
    const group = index + 1
    const entries = Array.from({ length: size }, (_, place) => ({
      group,
      target: size <= targets ? place + 1 : 0,
      at: laterBy(start, Math.round(seconds + (mode === 'interval' ? place * interval : 0))),
    }))
    seconds += mode === 'interval' ? (size - 1) * interval + 60 * gapAfter(group, settings) : 60 * groupGap
    return entries
  })
}

/** How long a race and what surrounds it take, in minutes. */
export function racePlan(
  format: Pick<EventFormat, 'id' | 'team' | 'mixed' | 'start'>,
  starters: number,
  { mode = format.start, groupSize, ...gaps }: Gaps & { groupSize: number; mode?: StartSettings['mode'] },
) {
  const groups = Math.max(1, startGroups(starters, groupSize).length)
  const betweenMassStarts = (groups - 1) * gaps.groupGap
  const isLong = format.id === '4k'
  function race() {
    if (isLong) return 40 + betweenMassStarts
    if (format.team) return format.mixed ? 10 : 12
    if (mode === 'mass') return 10 + betweenMassStarts
    let minutes = 10 + Math.ceil(starters / 2)
    for (let group = 1; group < groups; group++) minutes += gapAfter(group, gaps)
    return minutes
  }
  return { race: race(), protests: 15, callRoom: 10, recovery: isLong ? 90 : 60, betweenPhases: 40 }
}
