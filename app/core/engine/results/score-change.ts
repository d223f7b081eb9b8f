import type { QualificationsRow } from '../../db/schema'
import type { Distance } from '../ranking/distances'
import type { PlacedArrows } from '../scoring/placed-arrows'

type Writable =
  | 'QuSession'
  | 'QuTarget'
  | 'QuLetter'
  | 'QuScore'
  | 'QuHits'
  | 'QuGold'
  | 'QuXnine'
  | 'QuSubClassRank'
  | 'QuTie'
  | 'QuTieBreak'
  | 'QuIrmType'
  | 'QuNotes'
  | `QuD${Distance}${'Score' | 'Hits' | 'Gold' | 'Xnine' | 'Rank' | 'Status' | 'Arrowstring'}`

/** Columns of a qualification; null takes a value back. */
export type ScoreValues = { [Column in Writable]?: QualificationsRow[Column] | null }

/** Numbers that were typed as a whole, which others now replace. */
export interface TypedSums {
  /** The score of a distance, without its arrows. */
  typedScore?: number
  /** The total, without its distances. */
  typedTotal?: number
}

/** What was typed of an archer's card, or his mark of an invalid result. */
export type ScoreChange = { QuId: number } & ScoreValues & { was?: ScoreValues & Pick<TypedSums, 'typedTotal'> }

/** The arrows of one distance: some of them by their places, or the whole string. */
export interface ArrowsChange {
  QuId?: number
  EnId?: number
  serie?: number
  distance?: number
  arrows?: PlacedArrows
  arrowString?: string
  arrowstring?: string
  was?: { arrows?: PlacedArrows } & TypedSums
}

/** The tie-break values of one archer; arrows as the keypad prints them. */
export interface TieBreakItem {
  QuId?: number
  EnId?: number
  tieBreak1?: number | null
  tieBreak2?: number | null
  shootOffValue?: number | null
  soArrow1?: string
  soArrow2?: string
  soArrow3?: string
  closest?: boolean
}

/** The values of an archer as they are told back. */
export interface TieBreakRecord {
  tieBreak1: number
  tieBreak2: number
  shootOffValue: number
  soArrows: string[]
  closest: boolean
}

export interface TieBreakChange {
  items: readonly TieBreakItem[]
  /** What stood there, by the archer's id. */
  was?: { items?: Record<number, TieBreakRecord> }
}
