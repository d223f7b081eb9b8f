import { isCoded, messageOf } from '../errors'
import { isUnanswered } from '../http/http-client'
import { recordOf } from '../records'
import type { Translator } from './i18n'

const KEY = /^[a-z][a-zA-Z0-9]*(\.[a-zA-Z0-9_-]+)+$/

/** A message that is the key of a text gives that text; any other stays as it is. */
export const translated = (message: string, { t }: Translator) => (KEY.test(message) ? t(message) : message)

/** What a text can say of what stands there: `{takenBack}` gives these names. */
const toldOf = (stored: object | undefined) =>
  Object.fromEntries(
    Object.entries(recordOf(stored)).map(([name, value]) => [name, Array.isArray(value) ? value.join(', ') : value]),
  )

/** What stands in front of a server says no more than HTTP's status. */
const BY_STATUS: Record<number, string> = {
  413: 'errors.TOO_LARGE',
  429: 'errors.TOO_MANY_ATTEMPTS',
  502: 'errors.unanswered',
  503: 'errors.unanswered',
  504: 'errors.answerLost',
}

/** What to tell the user of a failure: the text for its reason, of its message or for its code, else its own message. */
export function failureText(error: unknown, i18n: Translator): string {
  if (isUnanswered(error))
    return i18n.t('errors.unanswered', 'Marwen does not answer. Check the network, then try again.')
  const message = messageOf(error)
  if (!isCoded(error)) return translated(BY_STATUS[Number(recordOf(error).status)] ?? message, i18n)
  const told = toldOf(error.stored)
  // Many failures share a code: where the message itself names a text, that says more.
  const byCode = i18n.t(`errors.${error.code}`, told, message)
  return i18n.t(`errors.${error.reason}`, told, KEY.test(message) ? i18n.t(message, told, byCode) : byCode)
}

/** Says below a field what somebody else has stored there since it was opened. */
export const changedMeanwhile = (value: string | undefined, { t }: Translator) =>
  t(
    'tournament.infos.changedMeanwhile',
    { value: value?.trim() || '—' },
    'Somebody else has changed this to “{value}”. Save again to replace it.',
  )
