import type { BracketEntrant } from '../finals/entrants'
import { anonymousName } from '../registrations/entry-privacy'
import type { BracketEvent } from './bracket-matches'

type Named = Pick<BracketEntrant, 'id' | 'familyName' | 'givenName'> & { code?: string }

/** The events, without name and licence of who opposes the publication of results, in teams, too. */
export function anonymousEvents(events: readonly BracketEvent[], optedOut: ReadonlySet<number>): BracketEvent[] {
  const hide = <Person extends Named>(person: Person): Person => {
    if (!optedOut.has(person.id)) return person
    return { ...person, familyName: anonymousName(person.id), givenName: '', ...('code' in person && { code: '' }) }
  }
  // A team's key may be the id of somebody's entry.
  function hideIn(entrant: BracketEntrant): BracketEntrant {
    const { members, replaced, archers } = entrant
    if (!members) return hide(entrant)
    return { ...entrant, members: members.map(hide), replaced: replaced?.map(hide), archers: archers?.map(hide) }
  }
  return events.map((event) => ({
    ...event,
    detail: { ...event.detail, entrants: event.detail.entrants.map(hideIn) },
  }))
}
