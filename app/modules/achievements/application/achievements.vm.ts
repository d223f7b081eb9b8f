/*
 * Joins the achievements store to the rules of the domain for the page. Actions write metrics,
 * events, the chosen category or an error into the store, and the page reads the result back
 * through state. Achievements are not set here, because the store derives them from metrics and
 * events.
 */
import { messageOf } from '../../../core/errors'
import { failureText } from '../../../core/i18n/failures'
import type { ModuleBridgeContext } from '../../../core/modules/bridge/module-bridge'
import { work } from '../../../core/modules/module-kit'
import { applyDomainEvent, getCategories } from '../domain/achievements'
import { EVENT_TYPES } from '../domain/catalog'
import { scanAchievementMetrics } from '../domain/metrics'
import type { AchievementsStore } from './achievements.store'

export function createAchievementsViewModel({ app, store }: { app: ModuleBridgeContext; store: AchievementsStore }) {
  return {
    store,
    // A getter, so that each read gives the present state and not the one at creation.
    get state() {
      return store.getState()
    },
    demoEvents: EVENT_TYPES,
    t: (key: string) => app.t(`achievements.${key}`),

    /** Counts anew; when that fails, the last figures stay. */
    scanDatabase: () =>
      work(
        store,
        'isLoading',
        async () => ({ metrics: await scanAchievementMetrics(app) }),
        (error) => failureText(error, app.i18n),
      ),

    // An empty type makes applyDomainEvent throw; the events then stay as they were and only the
    // error is set. A success clears an earlier error.
    addEvent(type: string) {
      try {
        store.setState({ events: applyDomainEvent(store.getState().events, { type }), error: null })
      } catch (error) {
        store.setState({ error: messageOf(error) })
      }
    },
    resetEvents: () => store.setState({ events: [], error: null }),

    // A missing or empty category falls back to all.
    selectCategory: (category?: string) => store.setState({ selectedCategory: category || 'all' }),
    getCategoriesList: () => ['all', ...getCategories()],
    getVisibleAchievements() {
      const { achievements, selectedCategory } = store.getState()
      return selectedCategory === 'all'
        ? achievements
        : achievements.filter(({ category }) => category === selectedCategory)
    },
  }
}
export type AchievementsViewModel = ReturnType<typeof createAchievementsViewModel>
