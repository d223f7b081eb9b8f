/*
 * Joins a new game with the best score kept in storage. A change without `bestScore` writes
 * nothing there.
 */
import { createStore, type KeyValueStorage, keptValue } from '../../../core/modules/module-kit'
import { createInitialGameState } from '../domain/game'

const BEST_SCORE_KEY = 'modules.earchery.bestScore.v1'

/**
 * A missing value, or a text such as `abc`, counts as 0; `87` as text gives the number 87.
 */
const readScore = (stored: unknown) => Number(stored) || 0

/** The game, and the best score that this browser has seen. */
export function createEArcheryStore({ storage }: { storage?: KeyValueStorage } = {}) {
  const kept = keptValue(BEST_SCORE_KEY, readScore, storage)
  return createStore(
    { ...createInitialGameState(), bestScore: kept.get() },
    { changed: ({ bestScore }) => bestScore !== undefined && kept.set(bestScore) },
  )
}
export type EArcheryStore = ReturnType<typeof createEArcheryStore>
