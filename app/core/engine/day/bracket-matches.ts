import { groupBy } from '../../collections'
import { hasBye, type Match, type MatchFormatColumns, type MatchRow, matchAt, phaseOf, wonBy } from '../finals/bracket'
import type { EventBracket } from '../finals/bracket-detail'
import type { BracketStatus } from '../finals/bracket-list'
import { type MatchStatus, matchStatus } from '../finals/bracket-rounds'
import { displayName, entrantClub, shortName } from '../finals/entrant-names'
import type { BracketEntrant } from '../finals/entrants'
import { arrowsParams } from '../finals/match'
import { type NamedRound, namedRound } from '../finals/round-names'
import { findEntrants } from './match-teams'
import { findTimes, type ScheduleRow } from './match-times'

/** An event with its bracket, as documents, the announcer and the hall read it. */
export interface BracketEvent {
  code: string
  name: string
  team: boolean
  /** The event above a classification event, else empty. */
  parent: string
  status: BracketStatus
  /** How many ties keep the bracket from being drawn. */
  pendingTies: number
  numQualified: number
  /** Whether anybody stands in its bracket, or may still come into it. */
  isPlayed: boolean
  /** Whether its places come from pools: once they are drawn, the qualification gives none. */
  isInPools?: boolean
  detail: EventBracket
}

export interface MatchSide {
  /** The archer's entry or the team's key; 0 while nobody stands there. */
  id: number
  name: string
  /** Of a team, the same with its club's short name, for the boxes of brackets. */
  shortName?: string
  /** The club; of a team, who shoots for it, or shot this match. */
  club: string
  clubCode: string
  /** The rank in the qualification. */
  seed: number
  /** Set points, or the total where it decides. */
  score: number
  total: number
  /** Those of each end: "2|0|1". */
  setPoints: string
  arrows: string
  tiebreak: string
  /** Whether the last arrow of the shoot-off was the closest to the centre. */
  closest: boolean
  /** Ianseo's code of an invalid result, for `irmMark`; 0 for a valid one. */
  irm: number
  /** Whether there is nobody to shoot against; a walkover is none. */
  bye: boolean
  win: boolean
}

/** `phaseName` tells what it is called. */
export interface BracketMatch extends NamedRound {
  /** That of the first side. */
  matchNo: number
  a: MatchSide
  b: MatchSide
  status: MatchStatus
  /** How it was won. */
  won: ReturnType<typeof wonBy>
  /** When it was stored last; empty before. */
  stored: string
  /** Those of both sides: "12 / 13". */
  target: string
  /** Empty where it has none. */
  date: string
  time: string
  /** How many minutes it lasts; 0 where nobody said. */
  len: number
}

/** How a round is shot, as cards print it: where the event does not say, in five ends of three arrows. */
export function matchFormat(event: MatchFormatColumns, phase: number) {
  const { ends, arrows, so } = arrowsParams(event, phase)
  return { ends: ends || 5, arrows: arrows || 3, so: so || 1, setMode: event.EvMatchMode !== 0 }
}

function sideOf(row: MatchRow, match: Match, entrant: BracketEntrant | undefined, setMode: boolean): MatchSide {
  return {
    id: row.FinAthlete,
    name: displayName(entrant),
    ...(entrant?.members && { shortName: shortName(entrant) }),
    club: entrantClub(entrant),
    clubCode: entrant?.clubCode ?? '',
    seed: entrant?.rank ?? 0,
    score: setMode ? row.FinSetScore : row.FinScore,
    total: row.FinScore,
    setPoints: row.FinSetPointsByEnd,
    arrows: row.FinArrowstring.trimEnd(),
    tiebreak: row.FinTiebreak.trimEnd(),
    closest: row.FinTbClosest === 1,
    irm: row.FinIrmType,
    bye: hasBye(match),
    win: row.FinWinLose === 1,
  }
}

/** The matches of an event from its first round on, with when and where they are shot. */
export function bracketMatches(bracket: EventBracket, schedule: readonly ScheduleRow[] = []): BracketMatch[] {
  const { event, finals } = bracket
  const slots = new Map(finals.map((row) => [row.FinMatchNo, row]))
  const entrantIn = findEntrants(bracket)
  const timesOf = findTimes(bracket, schedule)
  return finals
    .flatMap(({ FinMatchNo: matchNo }): BracketMatch[] => {
      const match = matchNo % 2 ? undefined : matchAt({ finals: slots }, matchNo)
      // Where only two begin, nobody has lost a match before, whom the bronze one would be for.
      if (!match || (event.EvFinalFirstPhase === 1 && phaseOf(matchNo) === 1)) return []
      const status = matchStatus(match)
      const [a, b] = match.map((row) => sideOf(row, match, entrantIn(row), event.EvMatchMode !== 0))
      return [
        {
          ...namedRound(event, phaseOf(matchNo)),
          matchNo,
          a: a!,
          b: b!,
          status,
          won: wonBy(match),
          stored: match.map(({ FinDateTime }) => FinDateTime ?? '').sort()[1]!,
          ...timesOf(matchNo),
          // Nobody is sent anywhere for a bye, whatever was planned before the draw.
          ...(status === 'bye' && { target: '', time: '' }),
        },
      ]
    })
    .sort((a, b) => b.phase - a.phase || a.matchNo - b.matchNo)
}

/** The rounds as they follow each other; the last two matches are one, the better places first. */
export function bracketRounds(matches: readonly BracketMatch[]) {
  const ordered = matches.toSorted((a, b) => a.matchNo - b.matchNo)
  return [...groupBy(ordered, ({ phase }) => (phase > 1 ? phase : 0))]
    .sort(([a], [b]) => b - a)
    .map(([phase, matches]) => {
      const { named, place } = matches[0]!
      return { phase, named, place, medals: !phase, matches }
    })
}
