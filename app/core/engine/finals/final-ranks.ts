import { losesRank } from '../ranking/irm'
import { competitionRanks } from '../ranking/ranking'
import { arrowValue } from '../scoring/arrows'
import { type FinalsState, IRM, type Match, type MatchRow, matchAt, matchesOf, treeOf, winnerOf } from './bracket'
import { arrowsParams, isAnnounced, type MatchFormat } from './match'
import { hasPools, namePhase, numMatchesByPhase, STANDARD_PHASES, savedInPhase, valueFirstPhase } from './phases'
import { isAwaited, playsOn } from './progression'

const FIELD_CATEGORIES = [4, 8]

/** Who leaves the bracket in a match: the loser, or whoever is out where nobody wins. */
function losersOf(match: Match): MatchRow[] {
  const winner = winnerOf(match)
  return match.filter((side) =>
    winner ? side !== winner : side.FinIrmType && side.FinIrmType < IRM.disqualifiedForBehaviour,
  )
}

/**
 * The place of whoever wins an event's gold match. A classification event begins behind those who have won the round
 * whose losers it takes: where byes have left matches without anybody, these are fewer than the event was made for.
 */
function goldRank({ event, above }: FinalsState): number {
  const first = event.EvWinnerFinalRank || 1
  if (!above) return first
  const isTaken = (match: Match) => match.some((side) => side.FinAthlete || isAwaited(above, side.FinMatchNo))
  const ahead = matchesOf(above, 2 * valueFirstPhase(event.EvFinalFirstPhase)).filter(isTaken).length
  return goldRank(above) + Math.min(ahead, first - (above.event.EvWinnerFinalRank || 1))
}

/** How many finish before the losers of a round. */
function aheadOf({ event }: FinalsState, phase: number): number {
  const named = namePhase(event.EvFinalFirstPhase, phase)
  return numMatchesByPhase(named) + savedInPhase(named)
}

/** The French rule: the losers of a round share one place; only those of the quarter-finals are ordered, by score. */
function frenchRanks(state: FinalsState, phase: number, losers: readonly MatchRow[]): Map<MatchRow, number> {
  const { event, team } = state
  if (phase > 4) return new Map(losers.map((loser) => [loser, goldRank(state) + aheadOf(state, phase)]))

  const score = (side: MatchRow) => (event.EvMatchMode ? side.FinSetScore : side.FinScore)
  const isOut = (side: MatchRow) => Number(losesRank(side.FinIrmType))
  const hasTotal = (side: MatchRow) => side.FinScore || side.FinSetPoints || side.FinArrowstring.trim()
  // Where of equals one was entered by set points alone, the totals of the others say nothing.
  const unknown = new Set(losers.filter((side) => !isOut(side) && !hasTotal(side)).map(score))
  const total = (side: MatchRow) => (unknown.has(score(side)) ? 0 : side.FinScore)
  const order = (a: MatchRow, b: MatchRow) => score(b) - score(a) || isOut(a) - isOut(b) || total(b) - total(a)
  const ordered = losers.filter((side) => side.FinAthlete).toSorted(order)
  const ranks = competitionRanks(ordered, (a, b) => order(a, b) === 0)
  const places = !team && hasPools(event) ? 4 : 8
  const ahead = Math.max(4, places - losers.length)
  return new Map(
    ordered.map((loser, index) => {
      const isLast = !team && loser.FinIrmType === IRM.disqualified
      return [loser, (isLast ? 8 : ahead + ranks[index]!) + goldRank(state) - 1]
    }),
  )
}

const thousandths = (points: number, arrows: number) => Math.round((1000 * points) / arrows)

/** The average arrow of a match, then that of its shoot-off, in one number. */
function averageArrow(side: MatchRow, { arrows, maxArrows }: MatchFormat): number {
  const breaks = side.FinSetPoints.replace(/\d/g, '').length
  const entered = side.FinArrowstring.trim().length || (breaks ? (breaks + 1) * arrows : 0)
  const shot = (!isAnnounced(side) && entered) || maxArrows || 1
  const tiebreak = side.FinTiebreak.trim()
  return thousandths(side.FinScore, shot) * 100_000 + thousandths(arrowValue(tiebreak), tiebreak.length || 1)
}

/** The common rule orders the losers of a round by their average arrow, in the field by their qualification. */
function commonRanks(state: FinalsState, phase: number, losers: readonly MatchRow[]): Map<MatchRow, number> {
  const format = arrowsParams(state.event, phase)
  const merit = (side: MatchRow) =>
    FIELD_CATEGORIES.includes(state.toCategory)
      ? -Math.abs(state.individuals.get(side.FinAthlete)?.IndSO ?? 0)
      : averageArrow(side, format)
  const ordered = losers
    .filter((side) => side.FinAthlete)
    .map((side) => ({ side, merit: merit(side) }))
    .toSorted((a, b) => b.merit - a.merit)
  const ranks = competitionRanks(ordered, (a, b) => a.merit === b.merit)
  const first = goldRank(state) + aheadOf(state, phase)
  return new Map(ordered.map(({ side }, index) => [side, first + ranks[index]! - 1]))
}

/** Where the losers of a round play on, whoever is out does not, and is the last of them; he never wins bronze so. */
function ranksOfOut(state: FinalsState, phase: number, losers: readonly MatchRow[]): Map<MatchRow, number> {
  const mayStand = (side: MatchRow) => side.FinAthlete !== 0 || isAwaited(state, side.FinMatchNo)
  const places = matchesOf(state, phase).filter((match) => match.every(mayStand)).length
  const last = Math.max(4, goldRank(state) + aheadOf(state, phase) + places - 1)
  const isOut = (loser: MatchRow) => !playsOn(loser) || !winnerOf(matchAt(state, loser.FinMatchNo)!)
  return new Map(losers.filter(isOut).map((loser) => [loser, last]))
}

/** The places of those who leave the bracket in a round; who plays on, for bronze or further down, has none yet. */
function rankPhase(state: FinalsState, phase: number, losers: readonly MatchRow[]): Map<MatchRow, number> {
  if (phase < 2) return new Map(losers.map((loser) => [loser, goldRank(state) + 2 * phase + 1]))
  const playOn = state.below.some(({ event }) => 2 * valueFirstPhase(event.EvFinalFirstPhase) === phase)
  if (phase === 2 || playOn) return ranksOfOut(state, phase, losers)
  const isFrench = state.locRule.toUpperCase() === 'FR'
  return (isFrench ? frenchRanks : commonRanks)(state, phase, losers)
}

const mainOf = (state: FinalsState): FinalsState => (state.above ? mainOf(state.above) : state)

/**
 * Ranks whoever has left the brackets of an event and of its classification events; whoever is still in one has no
 * final rank yet. A preview, which has no phases, ranks nobody.
 */
export function computeFinalRanks(state: FinalsState) {
  if (!state.phases.length) return
  const main = mainOf(state)
  const ranks = new Map<number, number>()
  const stillIn = new Set<number>()
  for (const event of treeOf(main)) {
    for (const phase of STANDARD_PHASES) {
      const matches = matchesOf(event, phase)
      const losers = matches.flatMap(losersOf)
      for (const [loser, rank] of losers.length ? rankPhase(event, phase, losers) : [])
        ranks.set(loser.FinAthlete, rank)
      for (const match of matches) {
        const winner = winnerOf(match)
        if (winner && phase < 2) ranks.set(winner.FinAthlete, goldRank(event) + 2 * phase)
        for (const side of match) {
          if (!winner && !losers.includes(side)) stillIn.add(side.FinAthlete)
          if (!ranks.has(side.FinAthlete)) ranks.set(side.FinAthlete, 0)
        }
      }
    }
  }
  for (const [id, rank] of ranks) {
    const row = main.individuals.get(id)
    // Whoever was disqualified in the finals keeps the rank that he has.
    if (row && row.IndIrmTypeFinal < IRM.disqualified) row.IndRankFinal = stillIn.has(id) ? 0 : rank
  }
}

/** Ranks everyone beyond the places of the bracket as in the qualification; those inside have no final rank yet. */
export function rankOutOfBracket({ team, event, individuals }: FinalsState) {
  const places = (!team && (event.EvElim1 || event.EvElim2)) || event.EvNumQualified
  const last = (event.EvFirstQualified || 1) + places - 1
  for (const row of individuals.values()) row.IndRankFinal = row.IndRank > last ? row.IndRank : 0
}
