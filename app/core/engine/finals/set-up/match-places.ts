import { groupBy } from '../../../collections'
import type { EventsRow } from '../../../db/schema'
import { isSameCode } from '../../rules/codes'
import { phaseOf, requireSlot } from '../bracket'
import type { PlannedSide, ScheduleChange } from './match-schedule'
import { settingsOfRound } from './match-settings'
import { fillTargets, type Placement, padTarget } from './target-filling'

/** Where and when one side of a match shoots. */
interface Placed {
  target: string
  letter: string
  date: string
  time: string
  /** What tells its event from those of others; empty where only one is looked at. */
  event?: string
}

/** Until they have a day and a time, only the matches of one event are compared. */
const momentOf = ({ date, time, event = '' }: Placed) => (date && time ? `${date} ${time}` : `${event} ${date} ${time}`)

/** Whoever has no letter has the target alone. */
const isSamePlace = (one: Placed, other: Placed) =>
  one.target === other.target &&
  momentOf(one) === momentOf(other) &&
  (one.letter === other.letter || !one.letter || !other.letter)

/** The sides that share their place with another one at the same time. */
export function clashing<Side extends Placed>(sides: readonly Side[]): ReadonlySet<Side> {
  const byTarget = groupBy(
    sides.filter(({ target }) => target),
    (side) => `${momentOf(side)} ${side.target}`,
  )
  return new Set(
    [...byTarget.values()].flatMap((together) =>
      together.filter((side) => together.some((other) => other !== side && isSamePlace(side, other))),
    ),
  )
}

/** When and where a match is shot, by its first side. */
export interface MatchTime {
  eventCode?: string
  teamEvent?: number
  matchNo?: number
  target?: string
  date?: string
  time?: string
  was?: Pick<MatchTime, 'target' | 'date' | 'time'>
}

/** As the schedule keeps targets; one that nobody names was not looked at. */
const seenMoment = ({ target, ...was }: NonNullable<MatchTime['was']>) =>
  target === undefined ? was : { ...was, target: padTarget(target) }

type Place = Pick<Placement, 'target' | 'letter'>

/** Where both sides of a match that begins on a target can stand, by the layout of their round. */
function placesFrom(target: string, matchNo: number, event: EventsRow): Placement[][] {
  const phase = phaseOf(matchNo)
  const layout = settingsOfRound(event, phase)
  const waves = layout.twoMatches ? (['AB', 'CD'] as const) : (['AB'] as const)
  return waves.map((waves) =>
    fillTargets({ phase, matchNo, input: `${Number(target)}+`, layout: { ...layout, waves } })!.slice(0, 2),
  )
}

/**
 * Both sides of the matches at the places and times that were given for them, by event. A match keeps its places while
 * its target stays; where two share a target, each takes what the others leave free.
 */
export function placeMatches(
  events: readonly EventsRow[],
  rows: readonly MatchTime[],
  stored: readonly PlannedSide[],
): Map<EventsRow, ScheduleChange[]> {
  const matches = rows.flatMap((row) => {
    const event = events.find(
      ({ EvCode, EvTeamEvent }) =>
        isSameCode(row.eventCode, EvCode) && EvTeamEvent > 0 === (Number(row.teamEvent) === 1),
    )
    if (!event) return []
    const first = 2 * Math.floor(requireSlot(row.matchNo) / 2)
    const before = stored.filter(
      ({ eventCode, teamEvent, matchNo }) =>
        eventCode === event.EvCode && teamEvent === event.EvTeamEvent && matchNo - (matchNo % 2) === first,
    )
    return [{ event, row, first, before }]
  })
  const nameOf = (code: string, teamEvent: number) => `${teamEvent}/${code}`
  const moved = new Set(matches.flatMap(({ before }) => before))
  const taken: Placed[] = stored
    .filter((side) => side.target && !moved.has(side))
    .map((side) => ({ ...side, event: nameOf(side.eventCode, side.teamEvent) }))

  const changes = new Map<EventsRow, ScheduleChange[]>()
  for (const { event, row, first, before } of matches) {
    const moment = { date: row.date ?? '', time: row.time ?? '' }
    const target = padTarget(row.target)
    const at = ({ target, letter }: Place): Placed => ({
      target,
      letter,
      ...moment,
      event: nameOf(event.EvCode, event.EvTeamEvent),
    })
    const isFree = (places: readonly Place[]) =>
      places.every((place) => !taken.some((other) => isSamePlace(at(place), other)))
    const stays = before.some((side) => side.matchNo === first && side.target === target)
    const choices = target ? [...(stays ? [before] : []), ...placesFrom(target, first, event)] : []
    const places = choices.find(isFree) ?? choices[0] ?? []
    taken.push(...places.map(at))
    const sides = [first, first + 1].map((matchNo): ScheduleChange => {
      const place = target ? places.find((place) => place.matchNo === matchNo) : { target: '', letter: '' }
      return {
        matchNo,
        ...moment,
        ...(place && { target: place.target, letter: place.letter }),
        ...(matchNo === first && row.was && { was: seenMoment(row.was) }),
      }
    })
    changes.set(event, [...(changes.get(event) ?? []), ...sides])
  }
  return changes
}
