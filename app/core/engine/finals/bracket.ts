import type { EventsRow, FinalsRow, GridsRow, IndividualsRow, PhasesRow } from '../../db/schema'
import { badRequest } from '../../errors'

const EMPTY_SLOT = {
  FinAthlete: 0,
  FinScore: 0,
  FinSetScore: 0,
  FinSetPoints: '',
  FinSetPointsByEnd: '',
  FinWinnerSet: 0,
  FinTie: 0,
  FinArrowstring: '',
  FinTiebreak: '',
  FinTbClosest: 0,
  FinTbDecoded: '',
  FinWinLose: 0,
  FinIrmType: 0,
  FinGolds: 0,
  FinXNines: 0,
  FinCoach: 0,
  FinStatus: 0,
  FinConfirmed: 0,
} satisfies Partial<FinalsRow>

/**
 * One slot of a bracket, a side of a match. Team brackets carry the columns of `TeamFinals` under these names and the
 * team's key as `FinAthlete`.
 */
export type MatchRow = Pick<FinalsRow, 'FinMatchNo' | keyof typeof EMPTY_SLOT> & {
  /** When it was stored last; none before. */
  FinDateTime?: string
}

export const emptyFinalsRow = (matchNo: number): MatchRow => ({ FinMatchNo: matchNo, ...EMPTY_SLOT })

/** What `FinTie` says of the winner. */
export const WON_SHOOT_OFF = 1
export const BYE = 2

/** Ianseo's codes of an archer whose result is invalid; 5 and 7 retired, 10 did not start. */
export const IRM = { retired: 5, disqualified: 15, disqualifiedForBehaviour: 20 }

/** The row of an archer or a team in the event, teams under the same names. */
export type RankingRow = Pick<
  IndividualsRow,
  'IndRank' | 'IndSO' | 'IndRankFinal' | 'IndIrmTypeFinal' | 'IndTieBreak' | 'IndTbClosest' | 'IndTbDecoded'
>

export type MatchFormatColumns = Pick<
  EventsRow,
  'EvMatchMode' | 'EvMatchArrowsNo' | `Ev${'Elim' | 'Fin'}${'Ends' | 'Arrows' | 'SO'}`
>

export type FinalsEvent = MatchFormatColumns &
  Pick<
    EventsRow,
    | 'EvCode'
    | 'EvEventName'
    | 'EvProgr'
    | 'EvFinalTargetType'
    | 'EvRunning'
    | 'EvLockResults'
    | 'EvQualBestOfDistances'
    | 'EvTeamEvent'
    | 'EvMixedTeam'
    | 'EvCheckGolds'
    | 'EvCheckXNines'
    | 'EvGoldsChars'
    | 'EvXNineChars'
    | 'EvFinalFirstPhase'
    | 'EvNumQualified'
    | 'EvFirstQualified'
    | 'EvWinnerFinalRank'
    | 'EvElimType'
    | 'EvElim1'
    | 'EvElim2'
    | 'EvCodeParent'
    | 'EvShootOff'
  > & {
    /** The competition's kind, which tells some stages that only Ianseo runs. */
    ToType: number
    /** The letters that count as golds and X/9: the event's, else the competition's. */
    GoldChars: string
    XNineChars: string
    /** The letters that mark a doubtful arrow on the event's target face, as ranges ("a-jl"). */
    TarStars: string
  }

/** The qualification ranks that enter an event's bracket. */
export function windowOf({ EvFirstQualified, EvNumQualified }: Pick<EventsRow, 'EvFirstQualified' | 'EvNumQualified'>) {
  const first = EvFirstQualified || 1
  return { first, last: first + EvNumQualified - 1 }
}

/** Whether an event takes archers who did not qualify for the one above it, rather than those who lose there. */
export const isLevel = (event: Parameters<typeof windowOf>[0], above: Parameters<typeof windowOf>[0]) =>
  windowOf(event).first > windowOf(above).last

/** One event's bracket in memory; the engine changes it in place. */
export interface FinalsState {
  team: boolean
  event: FinalsEvent
  grids: readonly GridsRow[]
  /** Those of the competition's local rules. */
  phases: readonly PhasesRow[]
  /** The competition's local rules; "FR" ranks the losers of a round its own way. */
  locRule: string
  toCategory: number
  finals: Map<number, MatchRow>
  /** By archer's id or team's key. A classification event shares those of its main event. */
  individuals: Map<number, RankingRow>
  /** The classification events that take the losers of its rounds. */
  below: FinalsState[]
  /** Of a classification event: the one whose losers it takes. */
  above?: FinalsState
}

export type Match = readonly [MatchRow, MatchRow]

export const bothSides = <T>([first, second]: Match, read: (side: MatchRow) => T): [T, T] => [read(first), read(second)]

/** The side that is ahead where the first one leads by so much; nobody where both are level. */
export const ahead = ([first, second]: Match, lead = 0) => (lead > 0 ? first : lead < 0 ? second : undefined)

/** Slots 0 and 1 are the gold match, 2 and 3 the bronze match; phase p from 2 up has the slots 2p to 4p - 1. */
export const phaseOf = (matchNo: number) =>
  matchNo < 4 ? Math.floor(matchNo / 2) : 2 ** (Math.floor(Math.log2(matchNo)) - 1)

/** The number of a match in its round, as people count them from the top of the bracket. */
export const numberInRound = (matchNo: number) => Math.floor(matchNo / 2) + 1 - phaseOf(matchNo)

/** The largest brackets begin with 64 matches. */
const SLOTS = 4 * 64

/** Refuses a number that no bracket has. */
export function requireSlot(matchNo: unknown): number {
  const slot = Number(matchNo)
  if (!Number.isInteger(slot) || slot < 0 || slot >= SLOTS) throw badRequest(`No bracket has a match ${matchNo}`)
  return slot
}

export const slotsOf = (phase: number) =>
  Array.from({ length: Math.max(2, 2 * phase) }, (_, index) => 2 * phase + index)

/** The other slot of the match. */
export const opposite = (matchNo: number) => matchNo + 1 - 2 * (matchNo % 2)

/** The match that a slot belongs to. */
export function matchAt({ finals }: Pick<FinalsState, 'finals'>, matchNo: number): Match | undefined {
  const first = finals.get(matchNo - (matchNo % 2))
  const second = first && finals.get(first.FinMatchNo + 1)
  return second && [first, second]
}

/** Screens ask for all rounds of dozens of brackets at once, most of which have no such round. */
export function matchesOf(state: FinalsState, phase: number): Match[] {
  const matches: Match[] = []
  for (let slot = 2 * phase; slot < 2 * (phase + Math.max(1, phase)); slot += 2) {
    const match = matchAt(state, slot)
    if (match) matches.push(match)
  }
  return matches
}

export const winnerOf = (match: Match) => match.find((side) => side.FinWinLose === 1)

export const isIn = (match: Match, athlete: number) =>
  athlete !== 0 && match.some(({ FinAthlete }) => FinAthlete === athlete)

/**
 * How a match was won: for want of an opponent, against one who is out, or on the field. Ianseo marks the first two
 * alike, so this alone tells them apart.
 */
export function wonBy(match: Match): 'bye' | 'walkover' | 'shooting' | undefined {
  const winner = winnerOf(match)
  if (!winner) return undefined
  if (match.some(({ FinAthlete }) => !FinAthlete)) return 'bye'
  return winner.FinTie === BYE ? 'walkover' : 'shooting'
}

/** Whether anything was entered for one side of a match. */
export const isEntered = (side: MatchRow) =>
  side.FinScore > 0 ||
  side.FinSetScore > 0 ||
  side.FinIrmType > 0 ||
  side.FinArrowstring.trim() !== '' ||
  side.FinTiebreak.trim() !== ''

export const hasResult = (match: Match) => match.some(isEntered)

export const hasBye = (match: Match) => wonBy(match) === 'bye'

/** An event and the classification events below it, and theirs, each behind the one whose losers it takes. */
export const treeOf = (state: FinalsState): FinalsState[] => [state, ...state.below.flatMap(treeOf)]
