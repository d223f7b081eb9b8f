import { competitionRanks } from '../ranking/ranking'
import { arrowValue } from '../scoring/arrows'
import { type FinalsState, IRM, type Match, type MatchRow, matchesOf, type RankingRow, winnerOf } from './bracket'
import { arrowsParams, type MatchFormat } from './match'
import { hasPools, namePhase, numMatchesByPhase, STANDARD_PHASES, savedInPhase } from './phases'

const FIELD_CATEGORIES = [4, 8]

/** Whoever was disqualified in the finals keeps the rank that he has. */
function setFinalRank(rows: Map<number, RankingRow> | undefined, id: number, rank: number) {
  const row = rows?.get(id)
  if (row && row.IndIrmTypeFinal < IRM.disqualified) row.IndRankFinal = rank
}

/** Takes the final rank from an archer who is in the bracket, or in it again. */
export function clearFinalRank({ individuals, rootIndividuals }: FinalsState, id: number) {
  setFinalRank(individuals, id, 0)
  setFinalRank(rootIndividuals, id, 0)
}

/** Who leaves the bracket in a match: the loser, or whoever is out where nobody wins. */
function losersOf(match: Match): MatchRow[] {
  const winner = winnerOf(match)
  return match.filter((side) =>
    winner ? side !== winner : side.FinIrmType && side.FinIrmType < IRM.disqualifiedForBehaviour,
  )
}

const goldRank = ({ event }: FinalsState) => event.EvWinnerFinalRank || 1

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
  const ordered = losers
    .filter((side) => side.FinAthlete)
    .toSorted((a, b) => score(b) - score(a) || b.FinScore - a.FinScore)
  const ranks = competitionRanks(ordered, (a, b) => score(a) === score(b) && a.FinScore === b.FinScore)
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
  const shot = side.FinArrowstring.trim().length || (breaks ? (breaks + 1) * arrows : maxArrows) || 1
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

function rankPhase(state: FinalsState, phase: number, matches: readonly Match[], losers: readonly MatchRow[]) {
  const main = state.rootIndividuals ?? state.individuals
  if (phase < 2) {
    const rank = goldRank(state) + 2 * phase
    for (const side of matches.flat()) setFinalRank(main, side.FinAthlete, losers.includes(side) ? rank + 1 : rank)
    return
  }
  // These losers play on, for bronze or in a classification event.
  if (phase === 2 || state.childPhases.includes(phase / 2)) return

  const isFrench = state.locRule.toUpperCase() === 'FR'
  const ranks = (isFrench ? frenchRanks : commonRanks)(state, phase, losers)
  for (const [loser, rank] of ranks) setFinalRank(isFrench ? state.individuals : main, loser.FinAthlete, rank)
}

/**
 * Ranks whoever has left the bracket from a round on, after a match of that round changed. A preview, which has no
 * phases, ranks nobody.
 */
export function computeFinalRanks(state: FinalsState, fromPhase: number) {
  if (!state.phases.length) return
  const rounds = STANDARD_PHASES.filter((phase) => phase <= fromPhase).map((phase) => {
    const matches = matchesOf(state, phase)
    return { phase, matches, losers: matches.flatMap(losersOf) }
  })
  // The last match tells who is still in. Whoever lost his may have a rank from a classification event.
  const hasLost = new Map<number, boolean>()
  for (const { matches, losers } of rounds) {
    for (const match of matches) for (const side of match) hasLost.set(side.FinAthlete, false)
    for (const loser of losers) hasLost.set(loser.FinAthlete, true)
  }
  for (const [id, isOut] of hasLost) if (!isOut) clearFinalRank(state, id)
  for (const { phase, matches, losers } of rounds) if (losers.length) rankPhase(state, phase, matches, losers)
}

/** Ranks everyone beyond the places of the bracket as in the qualification; those inside have no final rank yet. */
export function rankOutOfBracket({ team, event, individuals }: FinalsState) {
  const places = (!team && (event.EvElim1 || event.EvElim2)) || event.EvNumQualified
  const last = (event.EvFirstQualified || 1) + places - 1
  for (const row of individuals.values()) row.IndRankFinal = row.IndRank > last ? row.IndRank : 0
}
