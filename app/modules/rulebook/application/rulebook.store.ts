import { createStore, type KeyValueStorage, keptValue } from '../../../core/modules/module-kit'

const FAVORITES_KEY = 'modules.rulebook.favorites.v1'

const readFavorites = (stored: unknown): string[] => (Array.isArray(stored) ? stored : [])

/** What is looked for. The favourites stay in this browser. */
export function createRulebookStore({ storage }: { storage?: KeyValueStorage } = {}) {
  const kept = keptValue(FAVORITES_KEY, readFavorites, storage)
  return createStore(
    {
      query: '',
      /** A chapter, or "all". */
      selectedDiscipline: 'all',
      selectedEntryId: null as string | null,
      showOnlyFavorites: false,
      /** The ids of rules, in the order in which they were added. */
      favorites: kept.get(),
    },
    { changed: ({ favorites }) => favorites && kept.set(favorites) },
  )
}
export type RulebookStore = ReturnType<typeof createRulebookStore>
