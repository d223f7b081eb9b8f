import type { Distance } from '../../engine/ranking/distances'
import { isRecord } from '../../records'
import { keepPreference, readPreference } from '../../storage/shell-preferences'

/** The columns that hold what somebody types as a number. */
export type ScoreColumn = `Qu${'' | `D${Distance}`}${'Score' | 'Gold' | 'Xnine'}`

/** A number as it stands in its field, which nobody has saved yet. */
export interface TypedScore {
  text: string
  /** What its user saw there before. */
  was: number
}
export type TypedOfArcher = Partial<Record<ScoreColumn, TypedScore>>

type ByArcher = Record<number, TypedOfArcher>

function read(name: string): ByArcher {
  try {
    const kept: unknown = JSON.parse(readPreference(name) || '{}')
    return isRecord(kept) ? (kept as ByArcher) : {}
  } catch {
    return {}
  }
}

function createTypedScores(name: string) {
  const typed = read(name)

  /** Another window may have kept something of other archers. */
  function keep(archer: number) {
    const { [archer]: _former, ...others } = read(name)
    keepPreference(name, JSON.stringify(typed[archer] ? { ...others, [archer]: typed[archer] } : others))
  }

  return {
    of: (archer: number): TypedOfArcher => typed[archer] ?? {},
    archers: () => Object.keys(typed).map(Number),
    set(archer: number, column: ScoreColumn, text: string, was: number) {
      const before = typed[archer]?.[column]
      typed[archer] = { ...typed[archer], [column]: { text, was: before?.was ?? was } }
      keep(archer)
    },
    drop(archer: number, columns: readonly ScoreColumn[]) {
      const left = Object.entries(typed[archer] ?? {}).filter(([column]) => !columns.includes(column as ScoreColumn))
      if (left.length) typed[archer] = Object.fromEntries(left)
      else delete typed[archer]
      keep(archer)
    },
  }
}

export type TypedScores = ReturnType<typeof createTypedScores>

const opened = new Map<string, TypedScores>()

/**
 * What somebody has typed in a competition but not saved. Each number belongs to its archer and distance, wherever its
 * user goes meanwhile, and outlives the page.
 */
export function typedScoresOf(tournamentId: number, user: string) {
  const name = `typed-scores.${tournamentId}.${user}`
  const typed = opened.get(name) ?? createTypedScores(name)
  opened.set(name, typed)
  return typed
}
