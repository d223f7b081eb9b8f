import { archerName, calledName, initialOf, listedName } from '../names'
import type { BracketEntrant } from './entrants'

type Named = Partial<
  Pick<BracketEntrant, 'code' | 'givenName' | 'familyName' | 'club' | 'clubCode' | 'subTeam' | 'members'>
>

const teamName = ({ club, clubCode, subTeam }: Named) => [club || clubCode, subTeam || ''].filter(Boolean).join(' ')

/** "Anne MARTIN", or a team's club with its number there: "Riom 2". */
export function displayName(entrant?: Named): string {
  if (!entrant) return ''
  const { givenName, familyName, code = '', members } = entrant
  return members ? teamName(entrant) : calledName(familyName, givenName) || code
}

/** "A. MARTIN", for places that are narrow. */
export function shortName(entrant?: Named): string {
  if (!entrant?.familyName?.trim() || entrant.members) return displayName(entrant)
  return calledName(entrant.familyName, initialOf(entrant.givenName))
}

/** Who shoots for a team. */
export const membersLine = ({ members = [] }: Pick<Named, 'members'> = {}) => members.map(shortName).join(', ')

/** What stands below a name: an archer's club, or who shoots for the team. */
export const originOf = (entrant: Named = {}) =>
  entrant.members ? membersLine(entrant) : entrant.club || entrant.clubCode || ''

/** As lists give it: "MARTIN Anne", or a team's club with its number there. */
export function entrantName(entrant?: Named & { id: number }): string {
  if (!entrant) return ''
  const { id, familyName = '', givenName = '', code = '', members } = entrant
  if (members) return teamName(entrant) || `#${id}`
  return archerName({ EnFirstName: familyName, EnName: givenName, EnCode: code, EnId: id })
}

/** The club of an archer in a list; of a team, who shoots for it. */
export const entrantClub = (entrant: Named = {}) =>
  entrant.members
    ? entrant.members.map(({ familyName, givenName }) => listedName(familyName, givenName)).join(', ')
    : entrant.club || entrant.clubCode || ''
