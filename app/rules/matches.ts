/** The first rounds of brackets, by how many take part. */
export const SCORE_DECIDES = 0
export const BEST_4 = 2
export const BEST_8 = 4
export const BEST_16 = 8
export const BEST_32 = 16
