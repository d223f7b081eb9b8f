/** Where results stand online: on the live page, in the catalogue, and in the results book beside it. */
export const ONLINE_PLACES = ['live', 'results', 'book'] as const
export type OnlinePlace = (typeof ONLINE_PLACES)[number]

/** What went to one of them, or may have. */
export interface Published {
  place: OnlinePlace
  /** Whom it names. */
  entries: readonly number[]
  /** Without an answer, what stood there before may still do so. */
  isSure: boolean
}
