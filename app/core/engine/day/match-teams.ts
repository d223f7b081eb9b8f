import { isEntered, isIn, type MatchRow, matchAt, phaseOf } from '../finals/bracket'
import type { EventBracket } from '../finals/bracket-detail'
import type { BracketEntrant } from '../finals/entrants'

/** Finds who stands in a slot. A team has those who shot the match: whoever came in after its end makes room again. */
export function findEntrants({ finals, entrants }: EventBracket) {
  const slots = new Map(finals.map((row) => [row.FinMatchNo, row]))
  const people = new Map(entrants.map((entrant) => [entrant.id, entrant]))

  /**
   * A correction is stored anew for the side that it changes, but no later than the team's next match was this one over.
   * Whoever got nothing has the time of the draw.
   */
  function endOf({ FinAthlete, FinMatchNo }: MatchRow): string | undefined {
    const ends = finals.flatMap((row) => {
      const match = matchAt({ finals: slots }, row.FinMatchNo)
      const isSameOrNext = match && isIn(match, FinAthlete) && phaseOf(row.FinMatchNo) <= phaseOf(FinMatchNo)
      return isSameOrNext && isEntered(row) ? (row.FinDateTime ?? []) : []
    })
    return ends.sort()[0]
  }

  return (slot: MatchRow): BracketEntrant | undefined => {
    const entrant = people.get(slot.FinAthlete)
    const { members, replaced } = entrant ?? {}
    const end = replaced?.length && endOf(slot)
    if (!end) return entrant
    const later = replaced!.filter(({ at }) => at > end)
    return {
      ...entrant!,
      members: later.reduce((team, left) => team.map((one) => (one.id === left.comes ? left : one)), members!),
    }
  }
}
