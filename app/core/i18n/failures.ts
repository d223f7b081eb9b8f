import { messageOf } from '../errors'
import { isUnanswered } from '../http/http-client'
import type { I18n } from './i18n'

type Translator = Pick<I18n, 't'>

const KEY = /^[a-z][a-zA-Z0-9]*(\.[a-zA-Z0-9_-]+)+$/

/** A message that is the key of a text gives that text; any other stays as it is. */
export const translated = (message: string, { t }: Translator) => (KEY.test(message) ? t(message) : message)

/** What to tell the user of a failure. */
export const failureText = (error: unknown, i18n: Translator): string =>
  isUnanswered(error)
    ? i18n.t('errors.unanswered', 'Marwen does not answer. Check the network, then try again.')
    : translated(messageOf(error), i18n)
