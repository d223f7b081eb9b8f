/** As Ianseo numbers them. */
export const PHASE = { qualification: 0, semi: 2, final: 1 } as const

/** The phases of an event as they follow each other. */
export function phasesOf({ phases }: { phases: number }): number[] {
  if (phases === PHASE.semi) return [PHASE.qualification, PHASE.semi, PHASE.final]
  return phases === PHASE.final ? [PHASE.qualification, PHASE.final] : [PHASE.qualification]
}

export const FINAL_A = 1
const FINAL_B = 2
const POOL_SIZE = 10

const ADVISED = [
  { upTo: 10, firstPhase: 0, semi: 0, final: 0, semiPools: 0, finals: 0, case: 'none' },
  { upTo: 15, firstPhase: 1, semi: 0, final: 10, semiPools: 0, finals: 1, case: 'finalA' },
  { upTo: 20, firstPhase: 1, semi: 0, final: 20, semiPools: 0, finals: 2, case: 'finalsAB' },
  { upTo: 30, firstPhase: 2, semi: 20, final: 20, semiPools: 2, finals: 2, case: 'semi2' },
  { upTo: Number.POSITIVE_INFINITY, firstPhase: 2, semi: 30, final: 20, semiPools: 3, finals: 2, case: 'semi3' },
] as const

/** The phases that suit so many starters. */
export function advisedPhases(starters: number) {
  const { upTo: _, ...phases } = ADVISED.find(({ upTo }) => starters <= upTo)!
  return phases
}

export const semiPoolCount = (semi: number) => Math.ceil(semi / POOL_SIZE)

/** The semi-final of each place in the qualification: 1, 2, 3, 3, 2, 1, 1, 2 and so on. */
export function semiPools(semi: number): Map<number, number> {
  const pools = semiPoolCount(semi)
  const places = Array.from({ length: pools * POOL_SIZE }, (_, index) => index)
  return new Map(
    places.map((index) => {
      const at = index % pools
      return [index + 1, Math.floor(index / pools) % 2 ? pools - at : at + 1]
    }),
  )
}

/** A place in a later phase, by where its athlete comes from. */
export interface Slot {
  pool: number
  /** The semi-final, or 0 for a place by time or by the qualification. */
  fromType: number
  /** The rank there. */
  fromRank: number
}

const BEST_OF_POOL: Readonly<Record<number, number>> = { 2: 3, 3: 2 }

/** The best of each semi-final run final A; the others come in by their times, the quickest into final A, too. */
export function finalSlots(final: number, pools = 0): Slot[] {
  const best = BEST_OF_POOL[pools] ?? 0
  const slots = Array.from({ length: best * pools }, (_, index) => ({
    pool: FINAL_A,
    fromType: Math.floor(index / best) + 1,
    fromRank: (index % best) + 1,
  }))
  for (let fromRank = 1; slots.length < final; fromRank++) {
    slots.push({ pool: slots.length < POOL_SIZE ? FINAL_A : FINAL_B, fromType: 0, fromRank })
  }
  return slots
}

const semiSlots = (semi: number): Slot[] =>
  [...semiPools(semi)].map(([fromRank, pool]) => ({ pool, fromType: 0, fromRank }))

/** All places of an event's phase. */
export function slotsOf(phase: number, { semi, final }: { semi: number; final: number }): Slot[] {
  if (phase === PHASE.semi) return semiSlots(semi)
  return phase === PHASE.final ? finalSlots(final, semiPoolCount(semi)) : []
}

/** The phases that an event can have, with as many places as there are races for. */
export function cleanPhases({ firstPhase = 0, semi = 0, final = 0 }) {
  const first = [PHASE.semi, PHASE.final].find((phase) => phase === firstPhase) ?? PHASE.qualification
  return {
    firstPhase: first,
    semi: first === PHASE.semi ? (semi > 20 ? 30 : 20) : 0,
    final: first === PHASE.qualification ? 0 : final > 10 ? 20 : 10,
  }
}
