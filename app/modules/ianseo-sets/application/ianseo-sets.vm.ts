/*
 * Holds the state and actions behind the choice of a federation's rule set and the export of the
 * open competition. `init` reads the index and selects a first federation, whose sets fill
 * `groups`; an entry from there goes to `readFacts` or `create`. A failed read of the index or a
 * catalogue becomes a text in `state.error`, while a failed read of a single set rejects to the
 * caller.
 */
import type { ModuleBridgeContext } from '../../../core/modules/bridge/module-bridge'
import type { NewCompetition } from '../../../core/services/creation.service'
import { describeRawSet } from '../domain/rule-tables'
import {
  type CatalogSetEntry,
  type CatalogTypeGroup,
  createSetCatalogLoader,
  groupCatalogByType,
  type SetIndex,
} from '../domain/set-catalog'
import { createSetExport } from './set-export'

const DATA_URL = './modules/ianseo-sets/data'

export type Tab = 'federations' | 'export'

/** The sets of the federations, and the open competition's rules as a set of its own. */
export function createIanseoSetsViewModel(
  app: ModuleBridgeContext,
  loader = createSetCatalogLoader({ basePath: DATA_URL }),
) {
  const { i18n, notify, data } = app
  const { t } = i18n
  const state = {
    tab: 'federations' as Tab,
    index: null as SetIndex | null,
    federation: '',
    /** Null while the federation's sets are read. */
    groups: null as CatalogTypeGroup[] | null,
    error: '',
  }

  /** Shows the sets of a federation, unless another one is chosen meanwhile. */
  async function selectFederation(code: string) {
    // Set before the wait, because the check after it compares against this choice.
    Object.assign(state, { federation: code, groups: null, error: '' })
    const catalog = await loader.loadCatalog(code).catch(() => null)
    // With FR chosen and then IT, the late answer for FR finds IT in the state and is dropped.
    if (state.federation !== code) return
    const types = catalog?.types.map(({ labelKey, label, ...type }) => {
      // A translated name is already in the user's language, so it fills both languages of the
      // label; without one the catalogue's own label stays.
      const name = labelKey && t(labelKey)
      return { ...type, label: name ? { en: name, fr: name } : label }
    })
    // A failure gives an empty list, not null, since null would mean that the reading still goes
    // on.
    state.groups = catalog && types ? groupCatalogByType({ ...catalog, types }, i18n.getLocale()) : []
    if (!catalog) state.error = t('ianseoSets.errors.catalog', 'This federation could not be loaded.')
  }

  const exporter = createSetExport(app)

  // The rules are read again at each opening of the export tab, so changes made to the competition
  // meanwhile are picked up.
  async function setTab(tab: Tab) {
    state.tab = tab
    if (tab === 'export') await exporter.load()
  }

  return {
    i18n,
    state,
    exporter,
    setTab,
    selectFederation,

    async init() {
      state.index = await loader.loadIndex().catch(() => null)
      const { federations = [] } = state.index ?? {}
      const first = federations.find(({ code }) => code === 'FR') ?? federations[0]
      if (first) await selectFederation(first.code)
      else state.error = t('ianseoSets.errors.noData', 'No rule sets were found on this installation.')
    },

    /** What a set holds. */
    readFacts: async ({ federation, file }: CatalogSetEntry) => describeRawSet(await loader.loadSet(federation, file)),

    mayCreate: Boolean(data.tournament.createFromRawSet),

    // Call it only when `mayCreate` is true, which the `!` below relies on. The fields of
    // `competition` are spread last and win over the template and label of the set.
    async create({ id, label, federation, file }: CatalogSetEntry, competition: NewCompetition) {
      const raw = await loader.loadSet(federation, file)
      await data.tournament.createFromRawSet!(raw, { templateId: `ianseo-sets:${id}`, label, ...competition })
      notify.success(t('ianseoSets.create.done', 'Competition created and opened.'))
    },
  }
}
export type IanseoSetsViewModel = ReturnType<typeof createIanseoSetsViewModel>
