import { messageOf } from '../../errors'
import { failureText } from '../../i18n/failures'
import type { Translator } from '../../i18n/i18n'
import { recordOf } from '../../records'

const IN_MODULE = /\/modules\/([a-z0-9-]+)\//

export const moduleFailed = (name: string, reason: string, { t }: Translator) =>
  t('modules.failed', { name, reason }, 'The module “{name}” has failed: {reason}')

/** Says which module a failure comes from that nobody has caught: else Marwen itself would seem to have failed. */
export function withModuleName<Failure>(failure: Failure, i18n: Translator): Failure | string {
  const stack = String(recordOf(failure).stack)
  const [, id] = IN_MODULE.exec(stack) ?? []
  if (!id) return failure
  const thrownAt = stack.split('\n').find((line) => line.includes('://')) ?? ''
  // What it has asked of others says nothing of Marwen.
  const reason = IN_MODULE.test(thrownAt) ? messageOf(failure) : failureText(failure, i18n)
  return moduleFailed(id, reason, i18n)
}
