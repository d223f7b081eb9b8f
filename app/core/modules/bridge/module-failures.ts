import { messageOf } from '../../errors'
import { failureText } from '../../i18n/failures'
import type { Translator } from '../../i18n/i18n'
import { recordOf } from '../../records'

const IN_MODULE = /\/modules\/([a-z0-9-]+)\//

export const moduleFailed = (name: string, reason: string, { t }: Translator) =>
  t('modules.failed', { name, reason }, 'The module “{name}” has failed: {reason}')

/** Says of a failure that nobody has caught which module it comes from: else Marwen itself would seem to have failed. */
export function nameModuleFailures({
  i18n,
  toastService,
}: {
  i18n: Translator
  toastService: { error(message: string): unknown }
}) {
  function tell(event: PromiseRejectionEvent) {
    const stack = String(recordOf(event.reason).stack)
    const [, id] = IN_MODULE.exec(stack) ?? []
    if (!id) return
    event.stopImmediatePropagation()
    const place = stack.split('\n').find((line) => line.includes('://')) ?? ''
    // What it has asked of others says nothing of Marwen.
    const reason = IN_MODULE.test(place) ? messageOf(event.reason) : failureText(event.reason, i18n)
    toastService.error(moduleFailed(i18n.t(`nav.module.${id}`, id), reason, i18n))
  }
  // Before whoever tells of all other failures.
  window.addEventListener('unhandledrejection', tell, { capture: true })
}
