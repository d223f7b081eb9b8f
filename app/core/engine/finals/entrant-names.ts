import { archerName, listedName, shortName as shortNameOf } from '../names'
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

/** How many letters have room in a match of a bracket, on a laptop. */
const ROOM = 12

/** Whether it is their ends that tell names apart where they are cut, as for most French clubs. */
export function differAtEnd(names: readonly string[]): boolean {
  const distinct = (cut: (name: string) => string) => new Set(names.map(cut)).size
  return distinct((name) => name.slice(-ROOM)) > distinct((name) => name.slice(0, ROOM))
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
