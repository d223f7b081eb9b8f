import { createStore, type KeyValueStorage, keptValue } from '../../../core/modules/module-kit'
import type { RevealedToss, Toss, TossMode, TossProof } from '../domain/toss'

const HISTORY_KEY = 'modules.toss.history.v1'

const readHistory = (stored: unknown): TossProof[] => (Array.isArray(stored) ? stored : [])

/** What is typed and tossed, and in this browser the tosses of before. */
export function createTossStore({ storage }: { storage?: KeyValueStorage } = {}) {
  const kept = keptValue(HISTORY_KEY, readHistory, storage)
  return createStore(
    {
      mode: 'coin' as TossMode,
      label: '',
      /** What is drawn among, one a line or between commas. */
      optionsText: 'Heads\nTails',
      current: null as Toss | RevealedToss | null,
      /** The newest first. */
      history: kept.get(),
      isBusy: false,
      error: null as string | null,
      /** What may be copied, and what is checked. */
      proofText: '',
    },
    { changed: ({ history }) => history && kept.set(readHistory(history)) },
  )
}
export type TossStore = ReturnType<typeof createTossStore>
