import { hashOf } from '../../hash'

/** Where results stand online: on the live page, in the catalogue, and in the results book beside it. */
export const ONLINE_PLACES = ['live', 'results', 'book'] as const
export type OnlinePlace = (typeof ONLINE_PLACES)[number]

/** What went to one of them, or may have. */
export interface Published {
  place: OnlinePlace
  /** Whom it names. */
  entries: readonly number[]
  /** Of the results as they were then; 0 for none. */
  version: number
  /** Without an answer, what stood there before may still do so. */
  isSure: boolean
}

/** Tells results from those after a correction. */
export const versionOf = (results: object) => hashOf(JSON.stringify(results))

/** How a place stands by now. */
export interface OnlineState {
  /** Who opposes publication, and is named there. */
  named: string[]
  /** Whether the results have changed since. */
  isOutdated: boolean
}
