/*
 * Compares the categories that archers are entered in with those linked to individual events, and
 * plans which events to add and which to remove. Categories are matched by a normalised pair of
 * division and class, so case and outer spaces do not count. The plan changes nothing itself: a
 * second step turns it into create and delete requests, and needs the current events again to
 * number the new ones. Team events are left out throughout.
 */
import { compareCodes, groupBy } from '../../collections'
import type { EventsRow } from '../../db/schema'
import { categoryName } from '../names'
import { isOccupied } from '../ranking/occupied-events'
import type { TournamentBundle } from '../tournaments/tournament.store'
import { descendantsOf } from './classification-events'
import { isSameCode } from './codes'
import { linksOf } from './event-format'
import type { RuleRequest } from './rule-edit'

interface AddedEvent {
  code: string
  division: string
  class: string
  name: string
  isPara: number
  /** How many registered archers it is for. */
  archers: number
}

interface ParticipantEvents {
  add: AddedEvent[]
  remove: { code: string; name: string }[]
}

type Rules = Pick<TournamentBundle, 'entries' | 'events' | 'event_class' | 'divisions' | 'classes' | 'occupied_events'>

const CODE_WIDTH = 10

/** The code of a category's event, with a number where other events have it already. */
function freeCode(category: string, taken: ReadonlySet<string>): string {
  // The category is cut rather than the number, so the code never exceeds the width: a full
  // ABCDEFGHIJ becomes ABCDEFGHI2, and from 10 on it loses two characters.
  const codeWith = (ending: string) => category.slice(0, CODE_WIDTH - ending.length) + ending
  let code = codeWith('')
  for (let number = 2; taken.has(code); number++) code = codeWith(String(number))
  return code
}

/**
 * The bar keeps pairs apart that would read the same when joined, such as AB with C and A with BC.
 */
const pairOf = (division: string, archerClass: string) => `${division.trim()}|${archerClass.trim()}`.toUpperCase()

/** The individual events that archers with the finals flag lack, and those that nobody shoots or has shot. */
export function participantEvents({
  entries,
  events,
  event_class,
  divisions,
  classes,
  occupied_events,
}: Rules): ParticipantEvents {
  const individual = events.filter(({ EvTeamEvent }) => !EvTeamEvent)
  const links = event_class.filter(({ EcTeamEvent }) => !EcTeamEvent)
  const linked = new Set(links.map((link) => pairOf(link.EcDivision, link.EcClass)))
  // Classification events are in here too, as a new event may not take their codes either. Codes
  // of team events do not matter, since an individual event can share one.
  const taken = new Set(individual.map(({ EvCode }) => EvCode.toUpperCase()))
  const archers = groupBy(
    entries.filter((entry) => entry.EnDivision.trim() && entry.EnClass.trim()),
    (entry) => pairOf(entry.EnDivision, entry.EnClass),
  )
  // One archer with the finals flag is enough for the whole category, and the count of archers
  // then includes those without it.
  const shooting = new Map([...archers].filter(([, group]) => group.some(({ EnIndFEvent }) => EnIndFEvent === 1)))

  const add = [...shooting]
    .filter(([pair]) => !linked.has(pair))
    .map(([, group]) => {
      // The first entry stands for the group. Its own spelling is used only where the competition
      // has no such division or class.
      const { EnDivision, EnClass } = group[0]!
      const division = divisions.find(({ DivId }) => isSameCode(DivId, EnDivision))
      const archerClass = classes.find(({ ClId }) => isSameCode(ClId, EnClass))
      const code = freeCode((EnDivision.trim() + EnClass.trim()).toUpperCase(), taken)
      // Must happen before the next category is handled: AB with C and A with BC both ask for ABC,
      // and the second then gets ABC2.
      taken.add(code)
      return {
        code,
        division: division?.DivId ?? EnDivision.trim(),
        class: archerClass?.ClId ?? EnClass.trim(),
        name: categoryName({ DivId: EnDivision, ...division }, { ClId: EnClass, ...archerClass }),
        isPara: Number(Boolean(division?.DivIsPara && archerClass?.ClIsPara)),
        archers: group.length,
        order: [division?.DivViewOrder ?? 0, archerClass?.ClViewOrder ?? 0] as const,
      }
    })
    .sort((a, b) => a.order[0] - b.order[0] || a.order[1] - b.order[1] || compareCodes(a.code, b.code))

  // An event counts as shot if one of its categories has archers for the finals, or if it or a
  // classification event below it is occupied. The second keeps results whose archers have since
  // changed category.
  const isShot = (event: EventsRow) =>
    linksOf(event, links).some((link) => shooting.has(pairOf(link.EcDivision, link.EcClass))) ||
    [event, ...descendantsOf(event, individual)].some((each) => isOccupied(occupied_events, each))
  // Classification events are not judged on their own here, and an event without linked categories
  // stays, since nothing tells whom it is for.
  const remove = individual
    .filter((event) => !event.EvCodeParent && linksOf(event, links).length > 0 && !isShot(event))
    .map(({ EvCode, EvEventName }) => ({ code: EvCode, name: EvEventName || EvCode }))
    .sort((a, b) => compareCodes(a.code, b.code))
  // The order served only for sorting and is not part of the plan.
  return { add: add.map(({ order, ...event }) => event), remove }
}

/** What makes the events follow the archers, one request an event; new ones stand behind those that are there. */
export function participantRequests({ add, remove }: ParticipantEvents, events: Rules['events']): RuleRequest[] {
  // The 0 covers a competition without individual events, where the maximum of nothing would be
  // minus infinity; the first new event then gets 1.
  const last = Math.max(0, ...events.filter(({ EvTeamEvent }) => !EvTeamEvent).map(({ EvProgr }) => EvProgr))
  return [
    ...add.map((event, index) => ({
      action: 'create',
      kind: 'individual-event',
      id: event.code,
      fields: newEventFields(event, last + index + 1),
    })),
    ...remove.map(({ code }) => ({
      action: 'delete',
      kind: 'individual-event',
      id: code,
      was: { shotMatches: 0 },
    })),
  ]
}

/** The store gives a new event the format of one that stands. */
const newEventFields = ({ name, isPara, division, class: archerClass }: AddedEvent, order: number) => ({
  EvEventName: name,
  EvProgr: order,
  EvIsPara: isPara,
  EvMedals: 1,
  MarwenDivisions: division,
  MarwenClasses: archerClass,
})
