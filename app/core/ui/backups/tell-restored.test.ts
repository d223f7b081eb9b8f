// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { forgetRestored, rememberLocks } from '../lock/lock-state'
import type { Services } from '../services'
import { tellRestored } from './tell-restored'

test('whoever works on a competition that others take back is told once, and nobody else', () => {
  const warning = vi.fn()
  const services = {
    sessionService: { getState: () => ({ selectedTournamentId: 1 }) },
    toastService: { warning },
    i18n: { t: (_key: string, first: unknown) => first, getLocale: () => 'en' },
  }
  tellRestored(services as unknown as Services)
  const read = (tournamentId: number, at?: string) => {
    rememberLocks(tournamentId, { toBlock: 0, restored: at ? { at, to: '2027-05-01T08:00:00+00:00' } : undefined })
    return warning.mock.calls.length
  }
  // Before the page was opened, in another competition, and in this one; a padlock's answer says nothing about it.
  expect([read(1, 'first'), read(2), read(2, 'second'), read(1, 'second'), read(1), read(1, 'second')]).toEqual([
    0, 0, 0, 1, 1, 1,
  ])
  forgetRestored()
  expect(read(1, 'own')).toBe(1)
})
