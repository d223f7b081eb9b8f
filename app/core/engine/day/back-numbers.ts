import type { Translate } from '../../i18n/i18n'
import { windowOf } from '../finals/bracket'
import { displayName, entrantClub } from '../finals/entrant-names'
import type { BracketEvent } from './bracket-matches'
import type { startListBySession } from './start-list'

/** What an archer wears on the back. */
export interface BackNumber {
  /** A target such as 12A, or a place in the qualification; empty for whoever has none. */
  number: string
  name: string
  club: string
  /** The category and the session, or the event. */
  line: string
}

/** The archers of each session in the order of the field, with their targets. */
export const targetBackNumbers = (startList: ReturnType<typeof startListBySession>, t: Translate): BackNumber[] =>
  startList.flatMap(({ session, targets, unplaced }) =>
    [...targets.flatMap(({ archers }) => archers), ...unplaced].map(({ target, name, club, category }) => ({
      number: target,
      name,
      club,
      line: [category, session && t('prints.common.session', { n: session }, 'Session {n}')]
        .filter(Boolean)
        .join(' · '),
    })),
  )

/** Who shoots in the brackets of the main events, with the places that seed them. */
export const finalistBackNumbers = (events: readonly Pick<BracketEvent, 'name' | 'team' | 'parent' | 'detail'>[]) =>
  events
    .filter(({ parent, detail }) => !parent && detail.event.EvFinalFirstPhase)
    .flatMap(({ name: line, team, detail }) => {
      const { first, last } = windowOf(detail.event)
      return detail.entrants
        .filter(({ rank, place }) => place && first <= rank && rank <= last)
        .map(
          (entrant): BackNumber => ({
            number: String(entrant.rank),
            name: displayName(entrant),
            club: team ? '' : entrantClub(entrant),
            line,
          }),
        )
    })
