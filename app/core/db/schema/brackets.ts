import type { GridsRow } from './reference'

const FIRST_PHASES = [
  { phase: 0, ranks: [1, 2] },
  { phase: 1, ranks: [4, 3] },
]
const PHASES = [2, 4, 8, 16, 32, 64]

/** The ranks in the slots of a bracket, where the best meet as late as possible. */
function seeding(slots: number): number[] {
  if (slots === 2) return [1, 2]
  return seeding(slots / 2).flatMap((rank, slot) => {
    const opponent = slots + 1 - rank
    return slot % 2 ? [opponent, rank] : [rank, opponent]
  })
}

/** The rank that takes the slot where the phase starts with fewer archers than slots; 0 is a bye. */
function rankWithByes(phase: number, rank: number): number {
  if (phase === 16) return rank > 24 ? 0 : rank
  if (phase === 32) return rank > 56 ? 0 : rank
  if (phase !== 64 || rank <= 56) return rank
  return rank <= 72 || rank > 120 ? 0 : rank - 16
}

const blocks = [...FIRST_PHASES, ...PHASES.map((phase) => ({ phase, ranks: seeding(phase * 2) }))]

/** Which qualification rank starts in which match slot, phase after phase from the final down. */
export const grids: GridsRow[] = blocks
  .flatMap(({ phase, ranks }, block) => ranks.map((rank) => ({ phase, rank, bit: 2 ** block })))
  .map(({ phase, rank, bit }, matchNo) => ({
    GrMatchNo: matchNo,
    GrPosition: rank,
    GrPosition2: rankWithByes(phase, rank),
    GrPhase: phase,
    GrBitPhase: bit,
  }))
