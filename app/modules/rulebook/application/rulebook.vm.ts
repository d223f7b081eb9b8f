/*
 * Keeps the search and the choice in the store and works out the results from it at each call, so
 * they fit the current state. The setters only write; what they change shows in the next
 * getResults or getSelectedEntry.
 */
import { RULEBOOK_META, SECTIONS, searchRules } from '../domain/rulebook'
import type { RulebookStore } from './rulebook.store'

export function createRulebookViewModel({ store, pdfUrl }: { store: RulebookStore; pdfUrl?: string }) {
  function getResults() {
    const { query, selectedDiscipline: discipline, favorites, showOnlyFavorites: onlyFavorites } = store.getState()
    return searchRules({ query, discipline, favorites, onlyFavorites })
  }

  return {
    store,
    get state() {
      return store.getState()
    },
    meta: RULEBOOK_META,
    sections: SECTIONS,
    /** Where the regulations stand, if somebody has told. */
    pdfUrl,

    setQuery: (query?: string) => store.setState({ query: query || '' }),
    selectDiscipline: (discipline?: string) => store.setState({ selectedDiscipline: discipline || 'all' }),
    selectEntry: (id: string) => store.setState({ selectedEntryId: id }),
    toggleFavoritesFilter: () => store.setState({ showOnlyFavorites: !store.getState().showOnlyFavorites }),
    toggleFavorite(id: string) {
      const { favorites } = store.getState()
      // Filtering also tells whether the id was there: from a and b, toggling b leaves a, which is
      // shorter, while toggling c removes nothing and so appends c.
      const others = favorites.filter((favorite) => favorite !== id)
      store.setState({ favorites: others.length < favorites.length ? others : [...favorites, id] })
    },

    getResults,
    /** The chosen one, else the first that was found. */
    getSelectedEntry() {
      // A chosen rule that the search leaves out gives way to the first result. Without results
      // this is undefined.
      const results = getResults()
      return results.find(({ id }) => id === store.getState().selectedEntryId) ?? results[0]
    },
  }
}
export type RulebookViewModel = ReturnType<typeof createRulebookViewModel>
