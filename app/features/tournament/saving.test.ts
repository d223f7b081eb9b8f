// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codedError } from '../../core/errors'
import { createSaveService } from '../../core/services/save.service'
import { createToastService } from '../../core/ui/toast/toast.service'
import { createSaving } from './saving'

/**
 * The fallback text comes second, or third when there are variables; the default parameter covers
 * both. Placeholders are not filled in.
 */
const i18n = { t: (_key: string, variables: unknown, text = variables) => String(text) }
/**
 * Takes the place of the repository call beneath the real save service. Each test sets how the
 * first attempt ends; later ones succeed.
 */
const send = vi.fn<() => Promise<unknown>>()
let checks: string[]

/**
 * Wires the real save and toast services together afresh, so that neither queue nor toasts pass
 * from one test to the next. `createSaving` reads `checks` once right here, as what is already
 * known.
 */
function open() {
  const saveService = createSaveService({
    repositories: { create: () => ({ updateTournament: send }) } as never,
    authService: { getState: () => ({ user: null }) } as never,
  })
  const toastService = createToastService({ i18n })
  const saving = createSaving(
    { i18n: i18n as never, toastService, saveService },
    { name: () => 'Cup', checks: () => checks },
  )
  // Resolves to true once stored, to false while the change waits, and rejects when it is refused.
  const rename = () =>
    saving.storedOrWaiting(document.body, async (options) => {
      await saveService.save('tournament', 'updateTournament', [7, { ToName: 'New' }], options)
    })
  return { ...saving, rename, toasts: () => toastService.getState().active.map(({ message }) => message), toastService }
}

// The clock is faked before `open` builds the services, so that their timers can be moved on by
// hand.
beforeEach(() => {
  vi.useFakeTimers()
  checks = []
  send.mockReset().mockResolvedValue({})
})
afterEach(() => vi.useRealTimers())

test('a save that nobody answers lets its user go on, and is sent later', async () => {
  send.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const { rename } = open()
  // Answered before any second attempt: the clock has not moved yet.
  expect(await rename()).toBe(false)
  expect(send).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(5_000)
  expect(send).toHaveBeenCalledTimes(2)
})

test('one that waits says for what', async () => {
  send.mockRejectedValueOnce(codedError('AUTH_REQUIRED', 'Sign in', { status: 401 }))
  const { announce, rename, toasts } = open()
  await announce(rename)
  expect(toasts()).toEqual([expect.stringContaining('signed in again')])
})

test('one that is refused says why, and can be tried again', async () => {
  send.mockRejectedValueOnce(codedError('LOCKED', 'It is locked'))
  const { announce, rename, toasts, toastService } = open()
  // Not awaited yet, in order to see the message that stands while the save runs.
  const announced = announce(rename)
  expect(toasts()).toEqual(['Saving tournament changes...'])
  await announced
  expect(toasts()).toEqual(['It is locked'])
  // Runs the toast's retry, which goes through `announce` again; the second send succeeds by
  // default.
  await toastService.getState().active[0]!.action!.run()
  expect(toasts().at(-1)).toBe('Tournament changes saved.')
})

test('tells what a save has made odd about the schedule, and only once', async () => {
  const { announce, rename, toasts, toastService } = open()
  // Set after `open`, or it would count as known already and give no warning.
  checks = ['A overlaps with B.']
  await announce(rename)
  expect(toasts()).toEqual(['Tournament changes saved.', 'A overlaps with B.'])
  toastService.clear()
  await vi.advanceTimersByTimeAsync(5_000)
  // The same finding a second time gives just the success message.
  await announce(rename)
  expect(toasts()).toEqual(['Tournament changes saved.'])
})
