import type { GridsRow } from '../../db/schema'
import { badRequest } from '../../errors'
import { decodeShootOff } from '../scoring/arrows'
import {
  emptyFinalsRow,
  type FinalsEvent,
  type FinalsState,
  matchesOf,
  type RankingRow,
  treeOf,
  windowOf,
} from './bracket'
import { computeFinalRanks, rankOutOfBracket } from './final-ranks'
import { arrowsParams } from './match'
import { numQualifiedByPhase, valueFirstPhase } from './phases'
import { changeMatch, move2NextPhase } from './progression'

/** Archers or teams who share a qualification rank that the bracket needs to tell apart. */
export interface PendingTie {
  rank: number
  ids: number[]
  /** Whether a place in the bracket, or one that skips a round, hangs on it; else it only orders the seeds. */
  shootOff: boolean
  places: number[]
}

/** The letters of a qualification's shoot-off, and 1 where the arrow was the closest to the centre. */
export interface Tiebreak {
  arrows: string
  closest: number
}

/** The row of `Phases` at which a bracket starts; none where its kind of event has no such bracket. */
const startOf = (
  { EvFinalFirstPhase, EvTeamEvent }: Pick<FinalsEvent, 'EvFinalFirstPhase' | 'EvTeamEvent'>,
  phases: FinalsState['phases'],
) => phases.find(({ PhId, PhIndTeam }) => PhId === EvFinalFirstPhase && PhIndTeam & (2 ** EvTeamEvent))

/** Refuses a size for which no match could be drawn. */
export function requireSize(...[event, phases]: Parameters<typeof startOf>) {
  if (!startOf(event, phases)) throw badRequest('This kind of event has no bracket of that size')
}

/** The slots of an event's bracket. */
export function bracketMatchNumbers(
  event: Parameters<typeof startOf>[0],
  grids: FinalsState['grids'],
  phases: FinalsState['phases'],
): number[] {
  const start = startOf(event, phases)
  if (!start) return []
  const firstRound = Math.max(start.PhId, start.PhLevel)
  return grids.filter(({ GrPhase }) => GrPhase <= firstRound).map(({ GrMatchNo }) => GrMatchNo)
}

/** From 1/48 the eight best skip two rounds, which takes an order of its own. */
const positionFrom = (firstPhase: number) => (firstPhase === 48 ? 'GrPosition2' : 'GrPosition')

type Places = Parameters<typeof windowOf>[0]

interface Entering {
  /** How many are ranked in the event; without their number, as many as it takes. */
  entrants?: number
  /** For an event that takes losers, the slots that stay empty in the one above it. */
  above?: ReadonlySet<number>
}

/**
 * The slots that stay empty: those against whom the best seeds of some sizes skip the first round, the bronze match where
 * only two begin, and what those leave who never come.
 */
export function emptySlots(
  { EvFinalFirstPhase, EvNumQualified, EvFirstQualified }: Pick<FinalsEvent, 'EvFinalFirstPhase' | keyof Places>,
  grids: FinalsState['grids'],
  { entrants = Number.POSITIVE_INFINITY, above }: Entering = {},
): ReadonlySet<number> {
  const firstRound = valueFirstPhase(EvFinalFirstPhase)
  const position = positionFrom(EvFinalFirstPhase)
  const behindCut = entrants - ((EvFirstQualified || 1) - 1)
  const places = Math.min(EvNumQualified || numQualifiedByPhase(EvFinalFirstPhase), behindCut)
  const empty = new Set<number>()
  const areEmpty = (match: number, isEnough: 'some' | 'every') =>
    [match, match + 1][isEnough]((slot) => empty.has(slot))
  const isEmpty = (slot: GridsRow) => {
    const { GrMatchNo, GrPhase } = slot
    if (GrPhase === firstRound) {
      const hasNoLoser = above?.has(2 * GrMatchNo) || above?.has(2 * GrMatchNo + 1)
      return firstRound === 1 || !slot[position] || slot[position] > places || hasNoLoser
    }
    if (GrMatchNo < 4) return areEmpty(4 + 2 * (GrMatchNo % 2), GrPhase === 1 ? 'some' : 'every')
    return areEmpty(2 * GrMatchNo, 'every')
  }
  // Each slot behind those from which somebody comes into it.
  const slots = grids.filter(({ GrPhase }) => GrPhase <= firstRound).toSorted((a, b) => b.GrMatchNo - a.GrMatchNo)
  for (const slot of slots) if (isEmpty(slot)) empty.add(slot.GrMatchNo)
  return empty
}

/** The ties to settle before the bracket can be drawn, and its levels, best rank first. */
export function pendingTies(
  event: Places,
  individuals: ReadonlyMap<number, Pick<RankingRow, 'IndRank' | 'IndSO'>>,
  levels: readonly Places[] = [],
): PendingTie[] {
  const { first } = windowOf(event)
  const last = Math.max(...[event, ...levels].map((each) => windowOf(each).last))
  const groups = new Map<number, PendingTie>()
  for (const [id, { IndRank, IndSO }] of individuals) {
    if (!IndRank || (!IndSO && IndRank > last)) continue
    const group = groups.get(IndRank) ?? { rank: IndRank, ids: [], shootOff: false, places: [] }
    group.places.push(IndRank + group.ids.length)
    group.ids.push(id)
    group.shootOff ||= IndSO > 0
    groups.set(IndRank, group)
  }
  return [...groups.values()]
    .filter(({ ids, shootOff, places }) => ids.length > 1 && (shootOff || places.at(-1)! >= first))
    .toSorted((a, b) => a.rank - b.rank)
}

/** Takes everybody out of an event's bracket, and whoever went on to its classification events. */
export function emptyBracket(state: FinalsState) {
  for (const { event, grids, phases, finals } of treeOf(state)) {
    finals.clear()
    for (const matchNo of bracketMatchNumbers(event, grids, phases)) finals.set(matchNo, emptyFinalsRow(matchNo))
    event.EvShootOff = 0
  }
}

/** Puts each qualified archer into the slot of his place, and gives the byes of the first round. */
function seedBracket(state: FinalsState) {
  const { event, grids, phases, finals, individuals } = state
  emptyBracket(state)
  event.EvShootOff = 1
  const start = startOf(event, phases)
  if (!start) return
  // Two archers alone meet in the gold match: `PhLevel` is 0 there.
  const firstRound = start.PhLevel < 0 ? start.PhId : start.PhLevel
  const position = positionFrom(start.PhId)
  const slots = new Map(grids.filter(({ GrPhase }) => GrPhase === firstRound).map((slot) => [slot[position], slot]))
  const { first, last } = windowOf(event)
  for (const [id, { IndRank }] of individuals) {
    if (IndRank < first || IndRank > last) continue
    const slot = finals.get(slots.get(IndRank - first + 1)?.GrMatchNo ?? -1)
    if (slot) slot.FinAthlete = id
  }
  move2NextPhase(state, firstRound)
}

/** Starts a bracket over whose archers come from the event above: who lost there, or who stood behind its cut. */
export function refillBracket(state: FinalsState) {
  const { above, event } = state
  emptyBracket(state)
  if (!above) seedBracket(state)
  else
    for (const match of matchesOf(above, 2 * valueFirstPhase(event.EvFinalFirstPhase)))
      changeMatch(above, match, () => {})
  computeFinalRanks(state)
}

/**
 * Draws the bracket afresh from the decided ranks, and with it the `levels` for the places after the cut. False, with
 * nothing changed, where the ranks do not give every place to exactly one archer.
 */
export function resolveShootOff(
  state: FinalsState,
  ranks: ReadonlyMap<number, number>,
  tiebreaks: ReadonlyMap<number, Tiebreak>,
  levels: readonly FinalsState[] = [],
): boolean {
  const { event, individuals } = state
  const decided = [...individuals].map(([id, row]) => ranks.get(id) ?? row.IndRank)
  const isDecided = ({ event }: FinalsState) => {
    const { first, last } = windowOf(event)
    const entering = decided.filter((rank) => rank >= first)
    const inside = entering.filter((rank) => rank <= last)
    const places = Math.min(entering.length, event.EvNumQualified)
    return inside.length === places && new Set(inside).size === places
  }
  const brackets = [state, ...levels]
  if (!brackets.every(isDecided)) return false

  const { so } = arrowsParams(event, 64)
  for (const [id, row] of individuals) {
    row.IndRank = ranks.get(id) ?? row.IndRank
    const tiebreak = tiebreaks.get(id)
    if (!tiebreak) continue
    row.IndTieBreak = tiebreak.arrows.trim()
    row.IndTbClosest = tiebreak.closest
    row.IndTbDecoded = decodeShootOff(row.IndTieBreak, so || 1, tiebreak.closest === 1)
  }
  rankOutOfBracket(state)
  for (const bracket of brackets) {
    seedBracket(bracket)
    computeFinalRanks(bracket)
  }
  return true
}
