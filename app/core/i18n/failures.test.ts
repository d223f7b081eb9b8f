// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { codedError, notFound } from '../errors'
import { failureText } from './failures'
import { createI18n } from './i18n'

// The text for a reason comes first, then the one that the message names as a key, then the one
// for the code, and last the message itself. So UNHEARD_OF ends at "In use", and "common.cancel"
// wins over the text that the other `notFound` gets by its code. A 502 and a 504 carry no code and
// go by their status.
test.each([
  [codedError('APP_FORBIDDEN', 'Ton rôle ne permet pas cette action dans Marwen.'), 'Your role does not allow this.'],
  [codedError('SETUP_FAILED', 'In use', { reason: 'LOGIN_TAKEN' }), 'This login is already used. Choose another one.'],
  [codedError('SETUP_FAILED', 'In use', { reason: 'UNHEARD_OF' }), 'In use'],
  [codedError('LOCKED', 'common.cancel'), 'Cancel'],
  [notFound('Tournament 1 was not found.'), 'This no longer exists. Somebody else may have deleted it.'],
  [notFound('common.cancel'), 'Cancel'],
  [
    codedError('ALREADY_SHOT', 'errors.ALREADY_SHOT', { stored: { shot: ['A', 'B'] } }),
    'Archers have already shot there: A, B.',
  ],
  [new TypeError('Failed to fetch'), 'Marwen does not answer. Check the network, then try again.'],
  [new Error('Unable to preload CSS for /a.css'), 'Marwen does not answer. Check the network, then try again.'],
  [
    Object.assign(new Error('HTTP 502: ./api/v1/teams'), { status: 502 }),
    'Marwen does not answer. Check the network, then try again.',
  ],
  [
    Object.assign(new Error('HTTP 504: ./api/v1/archers'), { status: 504 }),
    'The connection to Marwen broke before it answered. Check whether the last change was saved.',
  ],
])('of the failure %s the user reads %j', async (failure, text) => {
  const i18n = await createI18n()
  // This loads only the first texts of English, so the texts expected above must be among those,
  // not in the ones that `loadAll` adds.
  await i18n.setLocale('en')
  expect(failureText(failure, i18n)).toBe(text)
})
