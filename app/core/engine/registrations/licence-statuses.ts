/** Ianseo's statuses of an archer, from who can shoot to who cannot. */
export const STATUSES = [0, 1, 5, 6, 7, 8, 9] as const

/** The status of who has given up before the competition. */
export const STATUS_WITHDRAWN = 6

/** The status of a licence that ends before the competition does. */
export const STATUS_UNKNOWN = 5
