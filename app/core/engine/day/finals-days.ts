/*
 * Builds the programme of the finals, day by day, from brackets, schedule rows and warm-ups that
 * the caller has read. Each event turns its matches and warm-ups into slots with common fields,
 * which are then filtered, grouped by date and sorted. An empty date or time means that nothing is
 * planned yet.
 */
import { compareCodes, groupBy } from '../../collections'
import { dayOf } from '../../days'
import type { FinWarmupRow } from '../../db/schema'
import { compareText } from '../names'
import { isSameCode } from '../rules/codes'
import { type BracketEvent, type BracketMatch, bracketMatches } from './bracket-matches'
import type { ScheduleRow } from './match-times'

type ScheduledEvent = Pick<BracketEvent, 'code' | 'name' | 'team' | 'detail'>
type WarmupRow = Pick<
  FinWarmupRow,
  'FwEvent' | 'FwTeamEvent' | 'FwDay' | 'FwTime' | 'FwTargets' | 'FwDuration' | 'FwOptions'
>

interface OfEvent {
  event: string
  eventCode: string
  team: boolean
}

export interface MatchSlot extends OfEvent, BracketMatch {
  /**
   * Undefined here and `true` in `WarmupSlot`, so testing it tells the two kinds apart.
   */
  warmup?: undefined
}

export interface WarmupSlot extends OfEvent {
  warmup: true
  date: string
  time: string
  target: string
  /** Minutes. */
  duration: number
  note: string
}

const ofEvent = ({ code, name, team }: ScheduledEvent): OfEvent => ({ event: name, eventCode: code, team })

function slotsOf(event: ScheduledEvent, schedule: readonly ScheduleRow[], warmups: readonly WarmupRow[]) {
  // A match needs only one of date, time and target to be listed; with a target alone it lands in
  // the group without a date.
  const matches = bracketMatches(event.detail, schedule)
    .filter(({ date, time, target }) => date || time || target)
    .map((match): MatchSlot => ({ ...match, ...ofEvent(event) }))
  // The kind is compared as well as the code, so an individual and a team event never share
  // warm-ups.
  const own = warmups
    .filter(({ FwEvent, FwTeamEvent }) => FwTeamEvent === Number(event.team) && isSameCode(FwEvent, event.code))
    .map(
      (row): WarmupSlot => ({
        warmup: true,
        date: dayOf(row.FwDay) ?? '',
        time: row.FwTime.slice(0, 5),
        target: row.FwTargets.trim(),
        duration: row.FwDuration,
        note: row.FwOptions.trim(),
        ...ofEvent(event),
      }),
    )
  return [...matches, ...own]
}

/** Behind all others where there is none. */
const orLast = (moment: string) => moment || '99'

/** What is shot on each day of the finals, one after the other; what has no day or time yet comes last. */
export function finalsSchedule(
  events: readonly ScheduledEvent[],
  schedule: readonly ScheduleRow[],
  { warmups = [], day = '' }: { warmups?: readonly WarmupRow[]; day?: string } = {},
) {
  // Asking for one day also drops the slots that have no date.
  const slots = events.flatMap((event) => slotsOf(event, schedule, warmups)).filter(({ date }) => !day || date === day)
  // Only the leading number counts: '12 / 13' gives 12, and a missing target gives 0, ahead of
  // target 1.
  const firstTarget = ({ target }: MatchSlot | WarmupSlot) => Number.parseInt(target, 10) || 0
  return [...groupBy(slots, ({ date }) => date)]
    .sort(([a], [b]) => compareCodes(orLast(a), orLast(b)))
    .map(([date, slots]) => ({
      date,
      slots: slots.sort(
        (a, b) =>
          compareCodes(orLast(a.time), orLast(b.time)) ||
          firstTarget(a) - firstTarget(b) ||
          compareText(a.event, b.event),
      ),
    }))
}
