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

/** The first rounds of brackets, by how many take part. */
export const SCORE_DECIDES = 0
export const BEST_4 = 2
export const BEST_8 = 4
export const BEST_16 = 8
export const BEST_32 = 16
