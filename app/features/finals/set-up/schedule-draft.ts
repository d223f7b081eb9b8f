import type { Day } from '../../../core/days'
import { phaseOf } from '../../../core/engine/finals/bracket'
import { clashing } from '../../../core/engine/finals/set-up/match-places'
import {
  followRounds,
  type MatchSchedule,
  type ScheduleChange,
  type ScheduleRow,
  startsOf,
  type Warmup,
} from '../../../core/engine/finals/set-up/match-schedule'
import { previousRoundTime, resolveTime } from '../../../core/engine/finals/set-up/round-times'
import {
  fillTargets,
  type Placement,
  padTarget,
  type TargetLayout,
} from '../../../core/engine/finals/set-up/target-filling'

/** The targets and times of an event's matches while the organiser works on them. */
export interface ScheduleDraft {
  rows: readonly ScheduleRow[]
  /** The warm-ups as the organiser has left them, with the matches as they stood then. */
  warmed: MatchSchedule
  hasOtherWarmups: boolean
}

export const draftSchedule = (read: MatchSchedule): ScheduleDraft => ({
  rows: read.rows,
  warmed: read,
  hasOtherWarmups: false,
})

const EMPTY = { target: '', letter: '', date: '', time: '', len: 0 }

type Rows = Pick<ScheduleDraft, 'rows'>

export const rowOf = ({ rows }: Rows, matchNo: number): ScheduleRow =>
  rows.find((row) => row.matchNo === matchNo) ?? { matchNo, ...EMPTY }

/** "12B", as it is typed and read. */
export const targetText = ({ target, letter }: Pick<ScheduleRow, 'target' | 'letter'>) =>
  target && `${Number(target)}${letter}`

function change(draft: ScheduleDraft, changes: readonly (Partial<ScheduleRow> & Pick<ScheduleRow, 'matchNo'>)[]) {
  const rows = new Map(draft.rows.map((row) => [row.matchNo, row]))
  for (const one of changes) rows.set(one.matchNo, { ...rowOf(draft, one.matchNo), ...one })
  draft.rows = [...rows.values()]
}

const bothSides = (matchNo: number) => [matchNo - (matchNo % 2), matchNo - (matchNo % 2) + 1]

/** A match is one line of the programme: both of its sides begin together. */
export function setMoment(
  draft: ScheduleDraft,
  matchNo: number,
  moment: Partial<Pick<ScheduleRow, 'date' | 'time' | 'len'>>,
) {
  change(
    draft,
    bothSides(matchNo).map((matchNo) => ({ matchNo, ...moment })),
  )
}

/** Whether a side would share this place with another one. */
function isTaken(draft: ScheduleDraft, place: Placement) {
  const row = { ...rowOf(draft, place.matchNo), ...place }
  return clashing([row, ...draft.rows.filter(({ matchNo }) => matchNo !== row.matchNo)]).has(row)
}

/** Takes up what was typed as the target of one side, "12B" or "12+"; false where it is not understood. */
export function setTarget(
  draft: ScheduleDraft,
  matchNo: number,
  typed: string,
  layout: TargetLayout,
  byes: ReadonlySet<number>,
): boolean {
  const text = typed.trim().toUpperCase()
  const [, target, letter] = /^(\d{1,3})([A-Z])$/.exec(text) ?? []
  const fill = (layout: TargetLayout) => fillTargets({ phase: phaseOf(matchNo), matchNo, input: text, layout, byes })
  const places = target ? [{ matchNo, target: padTarget(target), letter: letter! }] : fill(layout)
  if (!places) return false
  // A side that returns to a target which two matches share takes the place that is free.
  const other = !target && layout.twoMatches && places.length === 1 && fill({ ...layout, waves: 'CD' })
  const isBetter = other && isTaken(draft, places[0]!) && !isTaken(draft, other[0]!)
  change(draft, isBetter ? other : places)
  return true
}

/** What was typed for a whole round. */
export interface RoundMoment {
  /** Empty where it is taken away, and null where it stays. */
  day: Day | '' | null
  time: string
  len: number | null
}

/** Gives all matches of a round a day, a time and a length; false where the time is not understood. */
export function setRound(draft: ScheduleDraft, matches: readonly number[], { day, time, len }: RoundMoment): boolean {
  const previous = previousRoundTime(draft.rows, phaseOf(matches[0]!))
  const start = resolveTime(time, previous?.time)
  if (start === undefined) return false

  const isLater = time.trim().startsWith('+')
  const dayFor = (row: ScheduleRow) => {
    if (day) return day
    if (day === '') return (isLater && previous?.date) || ''
    return row.date || (start && previous?.date) || ''
  }
  change(
    draft,
    matches.flatMap(bothSides).map((matchNo) => {
      const row = rowOf(draft, matchNo)
      return { ...row, date: dayFor(row), time: start || row.time, len: len ?? row.len }
    }),
  )
  return true
}

/** When a round begins, as its warm-ups know it; nothing before it has a day and a time. */
export function slotOf({ rows }: Rows, phase: number): Pick<Warmup, 'day' | 'matchTime'> | undefined {
  const [day, matchTime] = startsOf(rows).get(phase)?.split(' ') ?? []
  return day && matchTime ? { day, matchTime } : undefined
}

const isSameSlot = (one: Pick<Warmup, 'day' | 'matchTime'>, other: Pick<Warmup, 'day' | 'matchTime'>) =>
  one.day === other.day && one.matchTime === other.matchTime

/** All warm-ups, each moved along with its round. */
const warmupsIn = ({ rows, warmed }: ScheduleDraft) => followRounds(warmed.warmups, warmed.rows, rows)

export function warmupsOf(draft: ScheduleDraft, phase: number): Warmup[] {
  const slot = slotOf(draft, phase)
  return slot ? warmupsIn(draft).filter((warmup) => isSameSlot(warmup, slot)) : []
}

/** Puts a warm-up in place of one at the same time before the same matches; with nothing to add, takes that one away. */
export function replaceWarmup(draft: ScheduleDraft, gone: Warmup, added: readonly Warmup[] = []) {
  const others = warmupsIn(draft).filter((warmup) => !isSameSlot(warmup, gone) || warmup.time !== gone.time)
  draft.warmed = { rows: [...draft.rows], warmups: [...others, ...added] }
  draft.hasOtherWarmups = true
}

const FIELDS = ['target', 'letter', 'date', 'time', 'len'] as const

/** What differs from what was read, with what stood there; nothing where all is the same. */
export function changesOf(draft: ScheduleDraft, read: MatchSchedule) {
  const { rows, hasOtherWarmups } = draft
  const changed = rows.flatMap((row): ScheduleChange[] => {
    const before = rowOf(read, row.matchNo)
    const names = FIELDS.filter((name) => row[name] !== before[name])
    const pick = (from: ScheduleRow) => Object.fromEntries(names.map((name) => [name, from[name]]))
    return names.length ? [{ matchNo: row.matchNo, ...pick(row), was: pick(before) }] : []
  })
  return changed.length || hasOtherWarmups
    ? { rows: changed, ...(hasOtherWarmups && { warmups: warmupsIn(draft) }) }
    : undefined
}

/** Begins anew with what somebody else has stored, and puts the own changes over it. */
export function keepOwn(draft: ScheduleDraft, changes: readonly ScheduleChange[], stored: MatchSchedule) {
  draft.rows = stored.rows
  if (!draft.hasOtherWarmups) draft.warmed = stored
  change(
    draft,
    changes.map(({ was, ...row }) => row),
  )
}
