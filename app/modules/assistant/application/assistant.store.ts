/*
 * Holds the state of one competition's checklist. The ticks and noted events are read from storage
 * at creation, while derive works out items and summary from them and the metrics, so a patch to
 * the store needs to touch only the sources. The changed hook then writes back whichever kept part
 * the patch holds.
 */
import { createStore, type KeyValueStorage, keptValue } from '../../../core/modules/module-kit'
import { recordOf } from '../../../core/records'
import { type AssistantEvent, buildSummary, evaluateChecklist, type ManualStatuses } from '../domain/checklist'
import type { AssistantMetrics } from '../domain/metrics'
import type { Competition } from './competition'

const STATUSES_KEY = 'modules.assistant.statuses.v1'
const EVENTS_KEY = 'modules.assistant.events.v1'

const readStatuses = (stored: unknown) => recordOf(stored) as ManualStatuses
const readEvents = (stored: unknown): readonly AssistantEvent[] => (Array.isArray(stored) ? stored : [])

/** What somebody has ticked and noted for a competition, which stays in this browser, and what follows from it. */
export function createAssistantStore({
  storage,
  competition = null,
}: {
  storage?: KeyValueStorage
  competition?: Competition | null
} = {}) {
  // The id is part of the key: competition 1 has 'modules.assistant.statuses.v1.1', apart from the
  // ticks of competition 2.
  const statuses = keptValue(`${STATUSES_KEY}.${competition?.id}`, readStatuses, storage)
  const events = keptValue(`${EVENTS_KEY}.${competition?.id}`, readEvents, storage)
  const first = {
    competition,
    isLoading: false,
    error: null as string | null,
    selectedPhase: 'all',
    statuses: statuses.get(),
    events: events.get(),
    /** Without a time until the competition has been read. */
    metrics: {} as Partial<AssistantMetrics>,
    items: evaluateChecklist(),
    summary: buildSummary(),
  }
  return createStore(first, {
    derive(state) {
      // With items undefined, evaluateChecklist takes its default, the catalogue, and not the
      // already evaluated items in the state.
      const items = evaluateChecklist({ ...state, items: undefined })
      return { ...state, items, summary: buildSummary(items) }
    },
    changed(patch) {
      // An empty record or list is truthy, so a reset is written as well; a patch without this
      // part leaves the stored one alone.
      if (patch.statuses) statuses.set(patch.statuses)
      if (patch.events) events.set(patch.events)
    },
  })
}
export type AssistantStore = ReturnType<typeof createAssistantStore>
