import { type BracketEvent, type BracketMatch, bracketMatches, bracketRounds, matchFormat } from './bracket-matches'
import type { ScheduleRow } from './match-times'

/** The round that is shot next in each event, all matches, or those of one phase of `Grids`. */
export type CardChoice = 'next' | 'all' | number

/** Whether both sides are there to shoot it. */
const isToShoot = ({ status }: BracketMatch) => status === 'ready' || status === 'live'

function chosenMatches(matches: readonly BracketMatch[], choice: CardChoice) {
  // The last two matches are shot together.
  if (choice === 'next') {
    return (
      bracketRounds(matches)
        .find(({ matches }) => matches.some(isToShoot))
        ?.matches.filter(isToShoot) ?? []
    )
  }
  return matches.filter(({ status, phase }) => status !== 'bye' && (choice === 'all' || phase === choice))
}

/** The matches for which there is a score card, each with how it is shot. */
export const matchCards = (
  events: readonly Pick<BracketEvent, 'name' | 'detail'>[],
  schedule: readonly ScheduleRow[],
  choice: CardChoice = 'next',
) =>
  events.flatMap(({ name, detail }) =>
    chosenMatches(bracketMatches(detail, schedule), choice).map((match) => ({
      eventName: name,
      match,
      keypad: detail.keypad,
      format: matchFormat(detail.event, match.phase),
    })),
  )
export type MatchCard = ReturnType<typeof matchCards>[number]
