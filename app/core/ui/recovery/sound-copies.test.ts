// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest'
import type { I18n } from '../../i18n/i18n'
import { offerSoundCopies } from './sound-copies'

/**
 * Stands for both ways of calling t. With a key and a text, the text arrives as variables and the
 * default passes it on; with variables in between, the third argument is the text. Placeholders
 * such as {date} stay unfilled.
 */
const i18n = {
  t: (_key: string, variables: unknown, text = variables) => String(text),
  getLocale: () => 'en',
} as unknown as I18n

afterEach(() => vi.unstubAllGlobals())

test('offers the sound copies alone, and restores one once its user has confirmed it', async () => {
  // The unsound copy lies between two sound ones, so the list must leave it out and still go on to
  // the next.
  const copies = ['latest', 'damaged', 'older'].map((id) => ({
    id,
    tournamentCode: 'global',
    createdAt: '',
    reason: id,
  }))
  // A failing restore keeps the code from reloading the page, and lets the test see the message.
  const restore = vi.fn().mockRejectedValue(new Error('The disk is full'))
  vi.stubGlobal('desktopAPI', {
    backup: {
      list: async () => copies,
      validate: async ({ backupId }: { backupId: string }) => ({ ok: backupId !== 'damaged' }),
      restore,
    },
  })
  const place = document.createElement('div')
  await offerSoundCopies(place, i18n)
  // The button is looked up anew for each press, because every choice redraws the place.
  const press = (selector: string) => place.querySelector<HTMLElement>(selector)!.click()
  const offered = () => [...place.querySelectorAll<HTMLElement>('[data-copy]')].map(({ dataset }) => dataset.copy)
  expect(offered()).toEqual(['latest', 'older'])
  press('[data-copy=older]')
  press('[data-role=cancel]')
  expect(restore).not.toHaveBeenCalled()
  press('[data-copy=older]')
  press('[data-role=confirm]')
  // The failure is drawn only after the rejected promise has been handled, hence the waiting.
  await vi.waitFor(() => expect(place.textContent).toContain('The disk is full'))
  // One call in all: the first press on the older copy was cancelled and must not have reached the
  // host.
  expect(restore.mock.calls).toEqual([[{ backupId: 'older', tournamentCode: 'global' }]])
})
