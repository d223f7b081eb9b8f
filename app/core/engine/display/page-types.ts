/** The kinds of competition pages: rankings, matches, start list, medals and final rankings, some of them of teams. */
export const PAGE_TYPES = ['QUAL', 'ABS', 'FIN', 'FINT', 'LIST', 'MEDL', 'RANK', 'RANKT'] as const
export type PageType = (typeof PAGE_TYPES)[number]

export const isOfMatches = (type: string) => type === 'FIN' || type === 'FINT'

export const isPageType = (type: string): type is PageType => PAGE_TYPES.some((known) => known === type)

/** How large the text of a screen is where nobody says. */
export const DEFAULT_FONT = 20
/** How many seconds a page stays. */
export const DEFAULT_TIME = 15
export const LEAST_TIME = 3

/** What an area of a channel shows: nothing, a message, a web page or a screen. */
export const CHANNEL_TYPES = { off: 0, text: 1, url: 2, rule: 5 } as const
export const MOST_AREAS = 4

export const IMAGE_MIMES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif']
export const MAX_IMAGE_BYTES = 2 * 1024 * 1024
