import type { Distance } from '../../engine/ranking/distances'
import { keptDrafts } from '../../storage/kept-drafts'

/** The columns that hold what somebody types as a number. */
export type ScoreColumn = `Qu${'' | `D${Distance}`}${'Score' | 'Gold' | 'Xnine'}`

/** A number as it stands in its field, which nobody has saved yet. */
export interface TypedScore {
  text: string
  /** What its user saw there before. */
  was: number
  /** The number that could not be right, in whose place it was typed. */
  refused?: string
}
export type TypedOfArcher = Partial<Record<ScoreColumn, TypedScore>>

/** Scores by their columns. */
export type Numbers = { readonly [Column in ScoreColumn]?: number }

/** What somebody has typed in a competition but not saved. Each number belongs to its archer and distance. */
export function typedScoresOf(tournamentId: number, user: string) {
  const drafts = keptDrafts<TypedOfArcher>('typed-scores', tournamentId, user)
  return {
    of: (archer: number): TypedOfArcher => drafts.get(archer) ?? {},
    archers: () => drafts.keys().map(Number),
    set(archer: number, column: ScoreColumn, { text, was, refused }: TypedScore) {
      const typed = drafts.get(archer)
      const former = typed?.[column]
      const next = { text, was: former?.was ?? was, refused: refused ?? former?.refused }
      drafts.set(archer, { ...typed, [column]: next })
    },
    /** Lets numbers go on that are half typed while their user himself changes what stands there, by arrows. */
    follow(archer: number, before: Numbers = {}, after: Numbers = {}) {
      const columns = Object.entries(drafts.get(archer) ?? {}) as [ScoreColumn, TypedScore][]
      const followed = columns.map(([column, number]) => {
        const was = number.was === before[column] ? (after[column] ?? number.was) : number.was
        return [column, { ...number, was }]
      })
      if (columns.length) drafts.set(archer, Object.fromEntries(followed))
    },
    drop(archer: number, columns: readonly ScoreColumn[]) {
      const left = Object.entries(drafts.get(archer) ?? {}).filter(
        ([column]) => !columns.includes(column as ScoreColumn),
      )
      drafts.set(archer, left.length ? Object.fromEntries(left) : undefined)
    },
  }
}
export type TypedScores = ReturnType<typeof typedScoresOf>
