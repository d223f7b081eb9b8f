import type { Translate } from '../../i18n/i18n'
import type { EventBracket } from '../finals/bracket-detail'
import { finalRanking } from '../finals/bracket-rounds'
import { displayName, entrantClub } from '../finals/entrant-names'
import type { BracketEntrant } from '../finals/entrants'
import { compareText } from '../names'
import { isDrawn } from '../ranking/drawn-brackets'
import { byScore } from '../ranking/ranking'
import type { BracketEvent } from './bracket-matches'

type Entrants = Pick<EventBracket, 'entrants'>

/** The club or region that wins; of a team with a name of its own, the club of its archers where all have the same. */
function winningClub({ isComposed, members: [first, ...others] = [], ...entrant }: BracketEntrant) {
  const isSame = isComposed && first?.clubCode && others.every(({ clubCode }) => clubCode === first.clubCode)
  const { clubCode, clubName } = isSame ? first : entrant
  return { clubCode, clubName: clubName || entrant.club }
}

const standingOf = (entrant: BracketEntrant, rank: number) => ({
  rank,
  name: displayName(entrant),
  /** The club; of a team, who shoots for it. */
  club: entrantClub(entrant),
  ...winningClub(entrant),
  /** The place in the qualification. */
  place: entrant.place,
  openFrom: entrant.openFrom,
})
export type Standing = ReturnType<typeof standingOf>

/** Whoever has a final rank, the winner first. */
export const finalStandings = ({ entrants }: Entrants): Standing[] =>
  finalRanking(entrants).map((entrant) => standingOf(entrant, entrant.finalRank))

/** The final ranks 1 to 3 that bring a medal. */
export const medallistsOf = (detail: Entrants) => finalStandings(detail).filter(({ rank }) => rank <= 3)

/** Whether the whole scores rank an event, rather than averages or some of the distances. */
const ranksWholeScores = ({ EvRunning, EvLockResults, EvQualBestOfDistances }: EventBracket['event']) =>
  !EvRunning && !EvLockResults && !EvQualBestOfDistances

/** Who would shoot off for the bracket shares a rank with others; as long as nobody draws it, golds part them. */
function partedRank(entrant: BracketEntrant, { event, entrants }: Pick<EventBracket, 'event' | 'entrants'>): number {
  if (entrant.so <= 0 || !ranksWholeScores(event)) return entrant.place
  return entrant.place + entrants.filter((other) => other.place === entrant.place && byScore(other, entrant) < 0).length
}

type Tied = Pick<Standing, 'name'> & { openFrom?: number | undefined }

/** Who is level, and may still change places with each other, of those around whoever is `shown`. */
export function openTies(standings: readonly Tied[], shown = standings): string[] {
  const open = new Set(shown.flatMap(({ openFrom }) => openFrom ?? []))
  return [...open].map((place) => {
    const level = standings.filter(({ openFrom }) => openFrom === place)
    return level.map(({ name }) => name).join(', ')
  })
}

export const openTieNote = (names: string, t: Translate) =>
  t('prints.finals.openTie', { names }, 'Tie not settled yet: {names}')

type Played = Pick<BracketEvent, 'detail' | 'isInPools'>

/** Whether the qualification still says who is first, since the finals of an event are to be drawn. */
export const awaitsFinals = ({ detail: { event }, isInPools }: Played) =>
  !isInPools && event.EvFinalFirstPhase !== 0 && !isDrawn(event)

/**
 * The order in which a ceremony names the archers or teams of an event. Once the bracket is drawn, final ranks alone
 * count, and a place that is still open has no name; before, those of the qualification stand.
 */
export function podium(played: Played): Standing[] {
  const { event, entrants } = played.detail
  if (!awaitsFinals(played)) return finalStandings({ entrants })
  return entrants
    .filter(({ place }) => place)
    .map((entrant) => standingOf(entrant, partedRank(entrant, { event, entrants })))
    .sort((a, b) => a.rank - b.rank)
}

/** The archers of a team, those who count in its result first; none of an archer. */
export const teamArcherRows = ({ archers = [] }: Pick<BracketEntrant, 'archers'>) =>
  archers.map((archer) => ({
    name: displayName(archer),
    score: archer.score,
    gold: archer.gold,
    xnine: archer.xnine,
    counted: archer.counted,
  }))

/** Whoever has a final place without any rank comes from pools or races, which have no qualification. */
const hasQualification = ({ rank, finalRank }: BracketEntrant) => rank > 0 || !finalRank

/** Everybody of an event by the qualification, best first; behind them who has no rank. */
export const eventRanking = ({ entrants }: Entrants) =>
  entrants
    .filter(hasQualification)
    .map((entrant) => ({
      rank: entrant.place,
      name: displayName(entrant),
      club: entrantClub(entrant),
      clubCode: entrant.clubCode,
      honours: entrant.honours,
      score: entrant.score,
      gold: entrant.gold,
      xnine: entrant.xnine,
      so: entrant.so,
      irm: entrant.irm,
      tiebreak: entrant.tiebreak,
      archers: teamArcherRows(entrant),
    }))
    .sort(
      (a, b) =>
        (a.rank || Number.POSITIVE_INFINITY) - (b.rank || Number.POSITIVE_INFINITY) ||
        b.score - a.score ||
        compareText(a.name, b.name),
    )
