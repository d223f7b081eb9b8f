import { compareCodes, groupBy } from '../../collections'
import { categoryName } from '../names'
import { buildTeamsView } from '../teams/team-formation'
import type { TournamentBundle } from '../tournaments/tournament.store'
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
  remove: RemovedEvent[]
  removeTeams: RemovedEvent[]
}

interface RemovedEvent {
  code: string
  name: string
}

type Rules = Pick<TournamentBundle, 'entries' | 'events' | 'event_class' | 'divisions' | 'classes'>

const CODE_WIDTH = 10

/** The code of a category's event, with a number where other events have it already. */
function freeCode(category: string, taken: ReadonlySet<string>): string {
  const codeWith = (ending: string) => category.slice(0, CODE_WIDTH - ending.length) + ending
  let code = codeWith('')
  for (let number = 2; taken.has(code); number++) code = codeWith(String(number))
  return code
}

const pairOf = (division: string, archerClass: string) => `${division.trim()}|${archerClass.trim()}`.toUpperCase()

/** The team events for which no club has a team; named teams may still come, where an event takes only those. */
function emptyTeamEvents({ entries, events, event_class }: Rules): RemovedEvent[] {
  const rows = {
    tournamentId: 0,
    events: events.filter(({ EvTeamEvent, EvCodeParent }) => EvTeamEvent && !EvCodeParent),
    eventClasses: event_class,
    entries: entries.map((entry) => ({ ...entry, QuScore: 0, QuGold: 0, QuXnine: 0, QuIrmType: 0 })),
    countries: [],
    namedTeams: [],
  }
  return buildTeamsView(rows)
    .filter(({ isShot, groups, loose }) => !isShot && groups.length && !loose.some(({ reason }) => reason === 'noTeam'))
    .map(({ code, name }) => ({ code, name }))
}

/**
 * The individual events that archers with the finals flag lack, those that none of them shoots, and the team events
 * without a team.
 */
export function participantEvents(rules: Rules): ParticipantEvents {
  const { entries, events, event_class, divisions, classes } = rules
  const individual = events.filter(({ EvTeamEvent }) => !EvTeamEvent)
  const links = event_class.filter(({ EcTeamEvent }) => !EcTeamEvent)
  const linked = new Set(links.map((link) => pairOf(link.EcDivision, link.EcClass)))
  const taken = new Set(individual.map(({ EvCode }) => EvCode.toUpperCase()))
  const archers = groupBy(
    entries.filter((entry) => entry.EnDivision.trim() && entry.EnClass.trim()),
    (entry) => pairOf(entry.EnDivision, entry.EnClass),
  )
  const shooting = new Map([...archers].filter(([, group]) => group.some(({ EnIndFEvent }) => EnIndFEvent === 1)))

  const add = [...shooting]
    .filter(([pair]) => !linked.has(pair))
    .map(([, group]) => {
      const { EnDivision, EnClass } = group[0]!
      const division = divisions.find(({ DivId }) => isSameCode(DivId, EnDivision))
      const archerClass = classes.find(({ ClId }) => isSameCode(ClId, EnClass))
      const code = freeCode((EnDivision.trim() + EnClass.trim()).toUpperCase(), taken)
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

  const remove = individual
    .filter((event) => {
      const own = linksOf(event, links)
      return (
        !event.EvCodeParent && own.length && !own.some((link) => shooting.has(pairOf(link.EcDivision, link.EcClass)))
      )
    })
    .map(({ EvCode, EvEventName }) => ({ code: EvCode, name: EvEventName || EvCode }))
    .sort((a, b) => compareCodes(a.code, b.code))
  return { add: add.map(({ order, ...event }) => event), remove, removeTeams: emptyTeamEvents(rules) }
}

/** What makes the events follow the archers, one request an event; new ones stand behind those that are there. */
export function participantRequests(
  { add, remove, removeTeams }: ParticipantEvents,
  events: Rules['events'],
): RuleRequest[] {
  const last = Math.max(0, ...events.filter(({ EvTeamEvent }) => !EvTeamEvent).map(({ EvProgr }) => EvProgr))
  const removing = (kind: string) => (event: RemovedEvent) => ({ action: 'delete', kind, id: event.code })
  return [
    ...add.map((event, index) => ({
      action: 'create',
      kind: 'individual-event',
      id: event.code,
      fields: newEventFields(event, last + index + 1),
    })),
    ...remove.map(removing('individual-event')),
    ...removeTeams.map(removing('team-event')),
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
