import { type FinalsState, hasBye, hasResult, type Match, matchesOf, winnerOf } from './bracket'
import type { BracketEntrant } from './entrants'
import { namePhase, STANDARD_PHASES } from './phases'

/** What can be done with a match. */
export type MatchStatus = 'empty' | 'waiting' | 'bye' | 'ready' | 'live' | 'done'

export function matchStatus(match: Match): MatchStatus {
  if (hasBye(match)) return 'bye'
  const present = match.filter(({ FinAthlete }) => FinAthlete).length
  if (present < 2) return present ? 'waiting' : 'empty'
  if (winnerOf(match)) return 'done'
  return hasResult(match) ? 'live' : 'ready'
}

/** A round as it stands in the drawing of a bracket; the matches for gold and bronze, or for two places, are one. */
export interface BracketRound {
  /** Of `Grids`; 0 for the last two matches. */
  phase: number
  /** The number by which people call it. */
  named: number
  /** From top to bottom: each stands between the two that feed it. */
  matches: Match[]
}

/** A bracket from its first round to its last matches. */
export function buildBracket(state: FinalsState): BracketRound[] {
  const start = state.event.EvFinalFirstPhase
  // Where only two begin, nobody has lost a match before.
  const last = start > 1 ? [...matchesOf(state, 0), ...matchesOf(state, 1)] : matchesOf(state, 0)
  const rounds = STANDARD_PHASES.filter((phase) => phase !== 1).map((phase) => ({
    phase,
    named: namePhase(start, phase),
    matches: phase ? matchesOf(state, phase) : last,
  }))
  return rounds.filter(({ matches }) => matches.length)
}

/** Whether a match waits to be scored. */
export const isOpen = (match: Match) => ['ready', 'live'].includes(matchStatus(match))

/** How many matches of a round are still to be won. */
export const countLeft = ({ matches }: BracketRound) =>
  matches.filter((match) => !['bye', 'done'].includes(matchStatus(match))).length

/** The round being shot: the first that has a match to score, else the first with any left, else the last. */
export const currentRound = (rounds: readonly BracketRound[]) =>
  rounds.find(({ matches }) => matches.some(isOpen)) ?? rounds.find(countLeft) ?? rounds.at(-1)

/** Whoever has a final rank, the winner first. */
export const finalRanking = <Entrant extends Pick<BracketEntrant, 'rank' | 'finalRank'>>(
  entrants: readonly Entrant[],
) => entrants.filter(({ finalRank }) => finalRank).toSorted((a, b) => a.finalRank - b.finalRank || a.rank - b.rank)

/** The places that nobody has yet, while others have theirs: "3–4, 13–16". */
export function openPlaces(
  entrants: readonly Pick<BracketEntrant, 'rank' | 'place' | 'finalRank' | 'irmFinal'>[],
): string {
  const ranking = finalRanking(entrants)
  const left = entrants.filter(({ place, finalRank, irmFinal }) => place && !finalRank && !irmFinal).length
  if (!left) return ''
  // Who shares a place takes those behind it.
  const taken = new Set(
    ranking.map(({ finalRank }, index) => finalRank + index - ranking.findIndex((one) => one.finalRank === finalRank)),
  )
  const spans: [from: number, to: number][] = []
  for (let place = 1; place <= ranking.length + left; place++) {
    if (taken.has(place)) continue
    const last = spans.at(-1)
    if (last?.[1] === place - 1) last[1] = place
    else spans.push([place, place])
  }
  return spans.map((span) => [...new Set(span)].join('–')).join(', ')
}
