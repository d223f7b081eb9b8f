import { isCoded } from '../../../core/errors'
import type { Translator } from '../../../core/i18n/i18n'
import type { FinalsViewModel } from '../finals.vm'
import { inOwnWords } from './refusals'

export const changedText = ({ t }: Translator) =>
  t('finals.setup.changed', 'Somebody else has changed this meanwhile. Save again to replace it.')

/**
 * Waits for what a dialog has changed, then reads again what follows from it. While nobody answers, the change waits in
 * the page's list and is sent later; a refusal fails in the words of the screen. `takeUp` reads what somebody else has
 * stored meanwhile, so that a second try goes over it.
 */
export async function storeChange(vm: FinalsViewModel, saving: Promise<unknown>, takeUp?: () => Promise<unknown>) {
  try {
    if (await vm.saveService.isStored(saving)) await vm.refresh()
  } catch (error) {
    if (!takeUp || !isCoded(error, 'CHANGED_MEANWHILE')) throw inOwnWords(error, vm.i18n)
    await takeUp()
    throw new Error(changedText(vm.i18n))
  }
}
