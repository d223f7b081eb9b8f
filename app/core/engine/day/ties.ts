import type { EventBracket } from '../finals/bracket-detail'
import type { BracketSummary } from '../finals/bracket-list'
import { displayName, entrantClub } from '../finals/entrant-names'

/** The ties that keep an event's bracket from being drawn, with whoever stands in them. */
export const tieGroups = ({ entrants, pendingTies }: Pick<EventBracket, 'entrants' | 'pendingTies'>) =>
  pendingTies.map(({ rank, places, shootOff, ids }) => ({
    rank,
    places,
    shootOff,
    archers: ids.flatMap((id) => {
      const entrant = entrants.find((one) => one.id === id)
      if (!entrant) return []
      const { score, gold, xnine } = entrant
      return [{ name: displayName(entrant), club: entrantClub(entrant), score, gold, xnine }]
    }),
  }))

/** The events that wait for a shoot-off. */
export const shootOffStatus = (
  events: readonly Pick<BracketSummary, 'code' | 'name' | 'team' | 'pendingTies' | 'numQualified' | 'status'>[],
) =>
  events
    .filter(({ pendingTies, status }) => pendingTies > 0 || status === 'shootoff')
    .map(({ code, name, team, pendingTies, numQualified }) => ({
      code,
      name,
      team,
      ties: pendingTies,
      qualified: numQualified,
    }))
