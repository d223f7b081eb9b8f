import type { PrintoutCatalog } from '../../../core/modules/bridge/printouts'
import { createStore } from '../../../core/modules/module-kit'

/** What is printed of the score cards. Fields hold what was typed; without a session, all are printed. */
export interface ScorecardForm {
  session: string
  from: string
  to: string
  noEmpty: boolean
  distances: readonly string[]
}

export const createPrintsAdapterStore = () =>
  createStore({
    isLoading: false,
    error: '' as string | null,
    data: null as PrintoutCatalog | null,
    collapsedSections: new Set(['payments', 'equipment']) as ReadonlySet<string>,
    scorecardForm: { session: '', from: '', to: '', noEmpty: true, distances: [] } as ScorecardForm,
  })
export type PrintsAdapterStore = ReturnType<typeof createPrintsAdapterStore>
