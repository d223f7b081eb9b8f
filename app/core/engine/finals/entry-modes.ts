/** Arrow by arrow, by end totals, or the final result alone. */
export const ENTRY_MODES = ['arrows', 'totals', 'result'] as const
export type EntryMode = (typeof ENTRY_MODES)[number]

/** What is entered of each side, the more telling the later. */
export const ENTERED = ['score', 'ends', 'arrows'] as const
