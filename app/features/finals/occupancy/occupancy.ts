import { groupBy } from '../../../core/collections'
import { clashing, type MatchTime } from '../../../core/engine/finals/set-up/match-places'
import type { FinalsViewModel } from '../finals.vm'

type Occupancy = NonNullable<FinalsViewModel['state']['occupancy']>
type Side = Occupancy['matches'][number]

/** Where and when a match begins: its target as a number, and the browser's own forms of a day and a time. */
export interface Moment {
  target: string
  date: string
  time: string
}

/** A match of any event, with what is planned of it. */
export interface PlannedMatch extends Moment {
  key: string
  eventCode: string
  teamEvent: number
  /** Of its first side. */
  matchNo: number
  phase: number
  label: string
  sides: [Side?, Side?]
  /** Where the second side shoots, if that is another target. */
  otherTarget: string
  /** How many targets it takes. */
  targets: number
}

/** What is typed for a match and not stored yet, with what stood there. */
export type TypedMoment = Partial<Moment> & { was: Moment }

const keyOf = (eventCode: string, teamEvent: number, matchNo: number) => [teamEvent, eventCode, matchNo].join('/')
const writeTarget = (target = '') => (Number(target) ? String(Number(target)) : target)

/**
 * The matches of a competition, each once, in the order of their events. Those for which nobody is registered are left
 * out unless they are planned already, or nobody is registered at all.
 */
export function plannedMatches({ groups, matches, schedule }: Occupancy): PlannedMatch[] {
  const nobodyIn = new Set(
    groups.some(({ entryCount }) => entryCount)
      ? groups
          .filter(({ entryCount }) => !entryCount)
          .map(({ code, type }) => `${type === 'individual' ? 0 : 1}/${code}`)
      : [],
  )
  const planned = new Map(schedule.map((row) => [keyOf(row.eventCode, row.teamEvent, row.matchNo), row]))
  const byMatch = groupBy(matches, ({ eventCode, teamEvent, matchNo }) =>
    keyOf(eventCode, teamEvent, matchNo - (matchNo % 2)),
  )
  return [...byMatch].flatMap(([key, sides]) => {
    const { eventCode, teamEvent, matchNo, phase, groupCode, groupLabel, targets } = sides[0]!
    if (nobodyIn.has(`${teamEvent ? 1 : 0}/${groupCode}`) && !planned.has(key)) return []
    const first = matchNo - (matchNo % 2)
    const { target, date = '', time = '' } = planned.get(key) ?? {}
    const other = planned.get(keyOf(eventCode, teamEvent, first + 1))?.target
    return {
      key,
      eventCode,
      teamEvent,
      matchNo: first,
      phase,
      label: groupLabel,
      date,
      time,
      targets,
      target: writeTarget(target),
      otherTarget: other && other !== target ? writeTarget(other) : '',
      sides: [sides.find((side) => side.matchNo === first), sides.find((side) => side.matchNo !== first)],
    }
  })
}

export const momentOf = ({ target, date, time }: Moment): Moment => ({ target, date, time })

/** Whether nobody has to shoot it: its only archer goes on without a match. */
export const isBye = ({ sides }: PlannedMatch) =>
  sides.some((side) => side?.staysEmpty) ||
  (sides.some((side) => side?.winLose === 1) && sides.some((side) => !side?.participantId))

/** The matches still to be shot that share a place with another one at the same time, whatever its event. */
export function doubledMatches(matches: readonly PlannedMatch[], { schedule }: Occupancy): ReadonlySet<string> {
  const open = new Set(
    matches.filter((match) => !isBye(match) && match.sides.every((side) => side?.winLose !== 1)).map(({ key }) => key),
  )
  const sides = schedule.map(({ eventCode, teamEvent, matchNo, ...place }) => ({
    ...place,
    event: `${teamEvent}/${eventCode}`,
    key: keyOf(eventCode, teamEvent, matchNo - (matchNo % 2)),
  }))
  // Earlier versions have kept no letters for opponents who share a target.
  const places = new Map(
    sides.filter(({ key }) => open.has(key)).map((side) => [`${side.key} ${side.target}${side.letter}`, side]),
  )
  return new Set([...clashing([...places.values()])].map(({ key }) => key))
}

export const isPlanned = ({ target, date, time }: Moment) => Boolean(target && date && time)

/** Takes up what is typed for a match; what is back as it was is no change. */
export function typeMoment(typed: Map<string, TypedMoment>, match: PlannedMatch, change: Partial<Moment>) {
  const { was, ...before } = typed.get(match.key) ?? { was: momentOf(match) }
  const next = Object.entries({ ...before, ...change }).filter(([name, value]) => value !== was[name as keyof Moment])
  if (next.length) typed.set(match.key, { ...Object.fromEntries(next), was })
  else typed.delete(match.key)
}

/** What is sent: the changed matches alone, each with what stood there. */
export const changedRows = (matches: readonly PlannedMatch[], typed: ReadonlyMap<string, TypedMoment>): MatchTime[] =>
  matches.flatMap((match) => {
    const own = typed.get(match.key)
    const { eventCode, teamEvent, matchNo } = match
    return own ? [{ eventCode, teamEvent, matchNo, ...momentOf(match), ...own }] : []
  })
