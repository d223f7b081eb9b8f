import { sum } from '../../collections'
import { rowOf } from '../../db/rows'
import type { ClassesRow, EventClassRow } from '../../db/schema'
import { EventClass } from '../../db/schema/events'
import { listOf } from './codes'

// An event's links name the categories that enter it. Those of a team event stand in groups, numbered from 1: a team
// has as many archers of each group as its links say, so that a mixed pair has one woman and one man.

/** Whom an event takes; what is left out stays as it is. */
export interface EventMembers {
  divisions?: readonly string[]
  classes?: readonly string[]
  subClasses?: readonly string[]
  /** Archers of one team. */
  teamSize?: number
}

const numbersOf = (links: readonly EventClassRow[]) =>
  new Map(links.map(({ EcTeamEvent, EcNumber }) => [EcTeamEvent, EcNumber]))

/** How many archers make one side of the event. */
export const teamSizeOf = (links: readonly EventClassRow[]) => Math.max(1, sum(numbersOf(links).values()))

export const STANDARD_TEAM = 3

/** The codes that the links name, in their order. */
export const codesOf = (links: readonly EventClassRow[], column: 'EcDivision' | 'EcClass' | 'EcSubClass') =>
  listOf(links.map((link) => link[column]))
    .split(',')
    .filter(Boolean)

/** An empty list stands for the links' empty code. */
const orEmpty = (codes: readonly string[]) => (codes.length ? codes : [''])

interface LinkedEvent {
  EvCode: string
  EvTournament: number
  EvTeamEvent: number
  EvMixedTeam: number
}

/** The event's links once it takes these members. */
export function changeLinks(
  { EvCode, EvTournament, EvTeamEvent, EvMixedTeam }: LinkedEvent,
  stored: readonly EventClassRow[],
  members: EventMembers,
  archerClasses: readonly Pick<ClassesRow, 'ClId' | 'ClSex'>[],
): EventClassRow[] {
  const before = { divisions: codesOf(stored, 'EcDivision'), classes: codesOf(stored, 'EcClass') }
  const { divisions, classes, subClasses } = {
    ...before,
    subClasses: codesOf(stored, 'EcSubClass'),
    ...members,
  }
  if (!divisions.length && !classes.length) return [...stored]

  const sexOf = (code: string) => archerClasses.find(({ ClId }) => ClId === code)?.ClSex ?? -1
  /** A new class joins the group of its sex. */
  function groupFor(code: string): number {
    if (!EvTeamEvent) return 0
    const alike =
      stored.find(({ EcClass }) => EcClass === code) ?? stored.find(({ EcClass }) => sexOf(EcClass) === sexOf(code))
    return alike?.EcTeamEvent ?? (EvMixedTeam && sexOf(code) === 0 ? 2 : 1)
  }

  const links = orEmpty(divisions).flatMap((EcDivision) =>
    orEmpty(classes).flatMap((EcClass) => {
      const known = stored.filter((link) => link.EcDivision === EcDivision && link.EcClass === EcClass)
      // Not every division needs to enter with every class.
      if (!known.length && before.divisions.includes(EcDivision) && before.classes.includes(EcClass)) return []
      const groups = known.length ? [...numbersOf(known).keys()] : [groupFor(EcClass)]
      return groups.flatMap((EcTeamEvent) =>
        orEmpty(subClasses).map(
          (EcSubClass) =>
            known.find((link) => link.EcTeamEvent === EcTeamEvent && link.EcSubClass === EcSubClass) ??
            rowOf(EventClass, {
              EcCode: EvCode,
              EcTeamEvent,
              EcTournament: EvTournament,
              EcClass,
              EcDivision,
              EcSubClass,
              EcExtraAddons: stored[0]?.EcExtraAddons ?? 0,
            }),
        ),
      )
    }),
  )
  return EvTeamEvent ? withNumbers(links, numbersOf(stored), members.teamSize) : links
}

/** Gives each group its share of the team. */
function withNumbers(links: EventClassRow[], stored: ReadonlyMap<number, number>, teamSize?: number) {
  const groups = [...numbersOf(links).keys()].sort((a, b) => a - b)
  const kept = groups.map((group) => stored.get(group) ?? 0)
  const isKept = kept.every(Boolean) && (teamSize === undefined || teamSize === sum(kept))
  const standard = groups.length > 1 ? groups.length : STANDARD_TEAM
  const size = Math.max(groups.length, teamSize ?? (sum(stored.values()) || standard))
  const share = (index: number) => Math.floor((size + groups.length - 1 - index) / groups.length)
  return links.map((link) => {
    const index = groups.indexOf(link.EcTeamEvent)
    return { ...link, EcNumber: isKept ? kept[index]! : share(index) }
  })
}
