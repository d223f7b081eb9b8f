/*
 * Connects the rule set module to the services of the app. createViewModel builds a bridge from
 * the locator, mounts the module with it and hands out its view model, while render and bind come
 * from the module's own page.
 */
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { selectedTournamentOf } from '../../core/services/session.service'
import type { ServiceLocator } from '../../core/ui/services'
import type { ModuleBridgeContext } from '../../modules/ianseo-sets/bridge'
import { mountModule } from '../../modules/ianseo-sets/module.mount'

export { buildHtml as render, mountIanseoSetsPage as bind } from '../../modules/ianseo-sets/ui/pages/IanseoSetsPage'

function createBridge(locator: ServiceLocator): ModuleBridgeContext {
  const { createFromRawSet } = locator.get('creationService')
  // Without this right the bridge carries undefined in place of the function.
  const mayCreate = locator.get('featureAccessService').canAsk(tournamentOperations.createFromRulePack)
  return {
    i18n: locator.get('i18n'),
    notify: locator.get('toastService'),
    data: {
      tournament: {
        createFromRawSet: mayCreate ? createFromRawSet : undefined,
        async getRuleTables() {
          // The session is loaded at each call, so the tables follow the current selection; with
          // none selected the answer is null.
          const id = selectedTournamentOf(await locator.get('sessionService').load())
          return id ? locator.get('tournamentService').getRuleTables(id) : null
        },
      },
    },
  }
}

export const createViewModel = async (locator: ServiceLocator) => (await mountModule(createBridge(locator))).vm
