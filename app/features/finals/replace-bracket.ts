import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { recordOf } from '../../core/records'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import type { FinalsViewModel } from './finals.vm'

export interface Replacement {
  title: string
  /** What whoever goes on should know, besides the matches that are lost. */
  messages: readonly string[]
  /** How many matches the user knows to be shot. */
  shotMatches: number
  run: (shotMatches: number) => Promise<void>
}

/** Asks before results are deleted, and again where a colleague has entered more by then. */
export async function replaceBracket(vm: FinalsViewModel, { title, messages, shotMatches, run }: Replacement) {
  const { i18n, toastService } = vm
  let shot = shotMatches
  for (;;) {
    const loss = shot && i18n.t('finals.loss', { n: shot }, 'Matches whose results will be deleted: {n}.')
    const question = [...messages, loss].filter(Boolean).join('\n\n')
    if (question) {
      const isConfirmed = await openConfirmDialog({
        i18n,
        title,
        message: question,
        confirmLabel: title,
        danger: true,
      })
      if (!isConfirmed) return vm.draw()
    }
    try {
      return await run(shot)
    } catch (error) {
      const { shotMatches } = recordOf(isCoded(error) ? error.stored : undefined)
      if (typeof shotMatches === 'number') shot = shotMatches
      else {
        toastService.error(failureText(error, i18n))
        return vm.draw()
      }
    }
  }
}
