/*
 * Gives the page its actions and views over one store. The actions hand the store a patch, from
 * which it works out items and summary anew; the views read the state at the moment they are
 * called. Ticks, events and scanned figures change independently of each other.
 */
import { failureText } from '../../../core/i18n/failures'
import type { ModuleBridgeContext } from '../../../core/modules/bridge/module-bridge'
import { work } from '../../../core/modules/module-kit'
import { ASSISTANT_PHASES, EVENT_TYPES } from '../domain/catalog'
import { applyDomainEvent, getItemsByPhase, STATUS, type Status } from '../domain/checklist'
import { scanAssistantMetrics } from '../domain/metrics'
import type { AssistantStore } from './assistant.store'

export function createAssistantViewModel({ app, store }: { app: ModuleBridgeContext; store: AssistantStore }) {
  function getVisibleItems() {
    const { items, selectedPhase } = store.getState()
    return selectedPhase === 'all' ? items : items.filter(({ phase }) => phase === selectedPhase)
  }

  return {
    store,
    // A getter, so that each access sees the present state and not the one at creation.
    get state() {
      return store.getState()
    },
    demoEvents: EVENT_TYPES,

    /** Reads the competition anew; when that fails, the last figures stay. */
    scanDatabase: () =>
      work(
        store,
        'isLoading',
        async () => ({ metrics: await scanAssistantMetrics(app) }),
        (error) => failureText(error, app.i18n),
      ),

    setStatus(itemId: string, status: Status) {
      const { [itemId]: _old, ...others } = store.getState().statuses
      const isChosen = status === STATUS.done || status === STATUS.na
      store.setState({ statuses: isChosen ? { ...others, [itemId]: status } : others, error: null })
    },
    addEvent: (type: string) =>
      store.setState({ events: applyDomainEvent(store.getState().events, { type }), error: null }),
    // The metrics stay, so items ticked by the figures are still ticked afterwards.
    resetChecklist: () => store.setState({ statuses: {}, events: [], error: null }),

    selectPhase: (phase?: string) => store.setState({ selectedPhase: phase || 'all' }),
    getPhaseTabs: () => ['all', ...ASSISTANT_PHASES.map(({ id }) => id)],
    getVisibleItems,
    // Phases outside the selection are still in the result, with no items.
    getTimeline: () => getItemsByPhase(getVisibleItems()),
  }
}
export type AssistantViewModel = ReturnType<typeof createAssistantViewModel>
