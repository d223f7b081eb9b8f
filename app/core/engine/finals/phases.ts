import type { EventsRow } from '../../db/schema'

/**
 * Rounds of an elimination bracket, numbered as Ianseo does: by their matches, 64 down to 2 (semi-finals), then 1 for
 * the bronze and 0 for the gold match. An event's start phase may also be one of the codes below.
 */

/** Start phases whose best seeds skip the first round, which is played on the slots of the next larger `level`. */
const PARTIAL: Record<number, { qualified: number; matches: number; level: number; saved: number; next: number }> = {
  48: { qualified: 104, matches: 48, level: 64, saved: 8, next: 24 },
  24: { qualified: 56, matches: 24, level: 32, saved: 8, next: 16 },
  14: { qualified: 28, matches: 12, level: 16, saved: 4, next: 8 },
  12: { qualified: 24, matches: 8, level: 16, saved: 8, next: 8 },
  7: { qualified: 14, matches: 6, level: 8, saved: 2, next: 4 },
}

/** Largest bracket first. */
export const selectableStartPhases = () => [64, 48, 32, 24, 16, 14, 12, 8, 7, 4, 2]

/** How many archers or teams a bracket that starts here takes. */
export const numQualifiedByPhase = (phase: number) => PARTIAL[phase]?.qualified ?? 2 * phase

export const numMatchesByPhase = (phase: number) => PARTIAL[phase]?.matches ?? phase

/** The `Grids` phase on whose slots the round is played. */
export const valueFirstPhase = (phase: number) => PARTIAL[phase]?.level ?? phase

/** How many of the best seeds go straight to a later round. */
export const savedInPhase = (phase: number) => PARTIAL[phase]?.saved ?? 0

/** The round after this one; the semi-finals lead to the gold match, and nothing follows a medal match (-1). */
export function nextPhase(phase: number): number {
  if (phase === 2) return 0
  if (phase < 2) return -1
  return PARTIAL[phase]?.next ?? Math.trunc(phase / 2)
}

function roundsFrom(startPhase: number): number[] {
  const rounds = [startPhase]
  for (let phase = nextPhase(startPhase); phase >= 0; phase = nextPhase(phase)) rounds.push(phase)
  return rounds
}

/** The `Grids` phases that a bracket plays, first round first, without the bronze match. */
export const phaseLadder = (startPhase: number) => roundsFrom(startPhase).map(valueFirstPhase)

/** The number by which people call the round played on `curPhase`: a bracket of 1/48 plays its 1/24 on phase 32. */
export function namePhase(startPhase: number, curPhase: number): number {
  const named = roundsFrom(startPhase).find((phase) => valueFirstPhase(phase) === curPhase)
  return named ?? (curPhase === 6 ? 8 : curPhase)
}

/** The round's bit in an event's masks `EvMatchArrowsNo`, `EvFinalAthTarget` and `EvMatchMultipleMatches`. */
export const roundBit = (phase: number) => Math.max(1, 2 * valueFirstPhase(phase))

/** Packs the archers on one target (1 or 2) of each phase into `EvFinalAthTarget`. */
export const encodeAthTarget = (perPhase: Record<number, number>) =>
  Object.entries(perPhase).reduce(
    (mask, [phase, archers]) => (archers === 2 ? mask | roundBit(Number(phase)) : mask),
    0,
  )

export const decodeAthTarget = (mask: number, phases: readonly number[]): Record<number, 1 | 2> =>
  Object.fromEntries(phases.map((phase) => [phase, mask & roundBit(phase) ? 2 : 1]))

/** The real rounds in playing order. */
export const STANDARD_PHASES = [64, 32, 16, 8, 4, 2, 1, 0]

/** Whether an elimination in pools comes before the event's bracket. */
export const hasPools = ({ EvElimType }: Pick<EventsRow, 'EvElimType'>) => EvElimType === 3 || EvElimType === 4
