import { groupBy } from '../../collections'
import { archerName, initialOf, listedName, shortName as shortNameOf } from '../names'
import type { BracketEntrant } from './entrants'

type Named = Partial<
  Pick<
    BracketEntrant,
    'id' | 'code' | 'givenName' | 'familyName' | 'club' | 'clubName' | 'clubCode' | 'subTeam' | 'members'
  >
>

const clubName = ({ club, clubName, clubCode }: Named) => clubName || club || clubCode || ''
const teamName = (club: string, { subTeam }: Named) => [club, subTeam || ''].filter(Boolean).join(' ')

/** "MARTIN Anne", or a team's club with its number there: "Riom 2". */
export function displayName(entrant?: Named): string {
  if (!entrant) return ''
  const { id, familyName = '', givenName = '', code = '', members } = entrant
  if (members) return teamName(clubName(entrant), entrant) || (id ? `#${id}` : '')
  return archerName({ EnFirstName: familyName, EnName: givenName, EnCode: code, EnId: id })
}

/** "MARTIN A.", or the short name of a team's club, for places that are narrow. */
export function shortName(entrant: Named = {}): string {
  const { members, club = '', familyName, givenName } = entrant
  return (members ? club && teamName(club, entrant) : shortNameOf(familyName, givenName)) || displayName(entrant)
}

/** The short name in two parts: the first gives way where there is no room, the initial or the team's number stays. */
export function shortParts(entrant: Named): [name: string, end: string] {
  const name = shortName(entrant)
  const end = entrant.members
    ? String(entrant.subTeam || '')
    : (entrant.familyName?.trim() && initialOf(entrant.givenName)) || ''
  return end && name.endsWith(` ${end}`) ? [name.slice(0, -end.length - 1), end] : [name, '']
}

/** How many letters have room in a match of a bracket, on a laptop. */
const ROOM = 12

/** The short names that would read alike once their first part is cut: these keep its end, as most French clubs. */
export function alikeWhenCut(entrants: readonly Named[]): ReadonlySet<string> {
  const cuts = new Map(
    entrants.map((entrant) => {
      const [name, end] = shortParts(entrant)
      return [shortName(entrant), name.slice(0, ROOM - end.length) + end]
    }),
  )
  const alike = [...groupBy(cuts, ([, cut]) => cut).values()].filter(({ length }) => length > 1)
  return new Set(alike.flat().map(([name]) => name))
}

/** Who shoots for a team. */
export const membersLine = ({ members = [] }: Pick<Named, 'members'> = {}) => members.map(shortName).join(', ')

/** What stands below a name: an archer's club, or who shoots for the team. */
export const originOf = (entrant: Named = {}) => (entrant.members ? membersLine(entrant) : clubName(entrant))

/** The club of an archer in a list; of a team, who shoots for it. */
export const entrantClub = (entrant: Named = {}) =>
  entrant.members
    ? entrant.members.map(({ familyName, givenName }) => listedName(familyName, givenName)).join(', ')
    : clubName(entrant)
