import type { LookUpEntriesRow } from '../../core/db/schema'
import { archerOf, DEFAULT_COUNTRY } from '../../core/engine/archers/archer'
import { listedName } from '../../core/engine/names'
import type { Operation } from '../../core/engine/operations/declare'
import type { ServiceLocator } from '../../core/ui/services'

const DEFAULT_PAGE_SIZE = 25

/** An archer as the screen shows one. */
const shownOf = (row: LookUpEntriesRow) => ({ ...archerOf(row), status: row.LueStatus })
export type ShownArcher = ReturnType<typeof shownOf>

export const nameOf = ({ familyName, name }: Pick<ShownArcher, 'familyName' | 'name'>) => listedName(familyName, name)

export async function createArchersViewModel(locator: ServiceLocator) {
  const archersService = locator.get('archersService')
  const state = {
    archers: [] as ShownArcher[],
    /** How many are found on all pages. */
    total: 0,
    filters: { q: '', iocCode: DEFAULT_COUNTRY, page: 1, limit: DEFAULT_PAGE_SIZE },
    /** Why the list could not be read; it shows what it did before. */
    failure: undefined as unknown,
  }
  let latest = 0

  /** Reads the page that the filters say. Answers may come in another order: that to the last question counts. */
  async function list() {
    const asked = ++latest
    try {
      const { items, total } = await archersService.listArchers(state.filters)
      if (asked !== latest) return
      Object.assign(state, { archers: items.map(shownOf), total, failure: undefined })
    } catch (failure) {
      if (asked === latest) Object.assign(state, { failure })
    }
  }

  async function setPage(page: number) {
    state.filters.page = Math.max(1, page)
    await list()
  }

  await list()
  if (state.failure) throw state.failure
  return {
    i18n: locator.get('i18n'),
    toastService: locator.get('toastService'),
    saveService: locator.get('saveService'),
    archersService,
    state,

    /** Whether the user may ask for this; without it, its control is not drawn. */
    may: (operation: Operation) => locator.get('featureAccessService').canAsk(operation),

    list,
    setPage,

    async setSearch(query: string) {
      state.filters.q = query.trim()
      await setPage(1)
    },

    /** Whoever deletes the last archer of the last page sees the page before it. */
    async deleteArcher({ code, iocCode }: ShownArcher) {
      await archersService.deleteArcher({ code, iocCode })
      const { page, limit } = state.filters
      await setPage(Math.min(page, Math.ceil((state.total - 1) / limit)))
    },
  }
}
export type ArchersViewModel = Awaited<ReturnType<typeof createArchersViewModel>>
