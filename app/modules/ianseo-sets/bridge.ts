import type { RawSet } from '../../core/engine/rules/rule-set'
import type { I18n } from '../../core/i18n/i18n'
import type { NewCompetition } from '../../core/services/creation.service'
import type { RuleTables } from './domain/rule-tables'

/** What the system hands to the module. */
export interface ModuleBridgeContext {
  i18n: I18n
  notify: { success: (message: string) => void }
  data: {
    tournament: {
      /** Creates a competition and selects it. Users who may not create any have no such function. */
      createFromRawSet?: (set: RawSet, competition: NewCompetition) => Promise<unknown>
      /** The rules of the selected competition; null without one. */
      getRuleTables: () => Promise<RuleTables | null>
    }
  }
}
