import { sum } from '../../collections'
import { roundBit, STANDARD_PHASES } from '../finals/phases'

interface MatchFormat {
  ends: number
  arrows: number
  shootOff: number
  /** From the semi-finals on, where that is another number. */
  finalEnds?: number
}

export interface MatchRules {
  /** Whether archers win sets, save those whose bow adds up. */
  sets: boolean
  /** By the number of archers on one side. */
  formats: Record<1 | 2 | 3, MatchFormat>
}

export const TARGET_MATCHES: MatchRules = {
  sets: true,
  formats: {
    1: { ends: 5, arrows: 3, shootOff: 1 },
    2: { ends: 4, arrows: 4, shootOff: 2 },
    3: { ends: 4, arrows: 6, shootOff: 3 },
  },
}

/** On a course an end is one target. */
export const FIELD_MATCHES: MatchRules = {
  sets: false,
  formats: {
    1: { ends: 6, arrows: 3, shootOff: 1, finalEnds: 4 },
    2: { ends: 4, arrows: 4, shootOff: 2 },
    3: { ends: 4, arrows: 3, shootOff: 3 },
  },
}

export const THREE_D_MATCHES: MatchRules = {
  sets: false,
  formats: {
    1: { ends: 6, arrows: 1, shootOff: 1, finalEnds: 4 },
    2: { ends: 4, arrows: 2, shootOff: 2 },
    3: { ends: 4, arrows: 3, shootOff: 3 },
  },
}

/** The rules by a competition's `ToCategory`. */
export const matchRulesOf = (category: number) => ({ 4: FIELD_MATCHES, 8: THREE_D_MATCHES })[category] ?? TARGET_MATCHES

/** The rounds before the semi-finals, whichever of them an event begins with. */
const EARLY_ROUNDS = sum(STANDARD_PHASES.filter((phase) => phase > 2).map(roundBit))

/** How an event shoots its matches, with so many archers on a side. */
export function matchFormatColumns({ formats }: MatchRules, archers: number) {
  const format = formats[Math.min(archers, 3) as keyof typeof formats]
  return {
    EvMatchArrowsNo: format.finalEnds ? EARLY_ROUNDS : 0,
    EvElimEnds: format.ends,
    EvElimArrows: format.arrows,
    EvElimSO: format.shootOff,
    EvFinEnds: format.finalEnds ?? format.ends,
    EvFinArrows: format.arrows,
    EvFinSO: format.shootOff,
  }
}
