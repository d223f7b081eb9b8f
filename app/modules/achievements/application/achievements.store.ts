import { createStore, type KeyValueStorage, keptValue } from '../../../core/modules/module-kit'
import { type AchievementEvent, buildSummary, evaluateAchievements } from '../domain/achievements'
import type { Metrics } from '../domain/metrics'

const EVENTS_KEY = 'modules.achievements.events.v1'

const readEvents = (stored: unknown): AchievementEvent[] => (Array.isArray(stored) ? stored : [])

/** What was counted and noted, and what follows from it. The events stay in this browser. */
export function createAchievementsStore({ storage }: { storage?: KeyValueStorage } = {}) {
  const kept = keptValue(EVENTS_KEY, readEvents, storage)
  const first = {
    isLoading: false,
    error: null as string | null,
    /** Without a time until they have been counted. */
    metrics: {} as Partial<Metrics>,
    /** The oldest first. */
    events: kept.get(),
    selectedCategory: 'all',
    achievements: evaluateAchievements({}),
    summary: buildSummary(),
  }
  return createStore(first, {
    derive(state) {
      const achievements = evaluateAchievements(state)
      return { ...state, achievements, summary: buildSummary(achievements) }
    },
    changed: ({ events }) => events && kept.set(readEvents(events)),
  })
}
export type AchievementsStore = ReturnType<typeof createAchievementsStore>
