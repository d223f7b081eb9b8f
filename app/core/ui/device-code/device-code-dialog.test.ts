// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codedError } from '../../errors'
import { type DeviceCodeLabels, openDeviceCodeModal } from './device-code-dialog'

/**
 * The cast lets the test leave out the labels it doesn't look at. `errors` holds one known code
 * and the generic text that other codes fall back to.
 */
const labels = {
  waiting: 'Waiting',
  cancelling: 'Cancelling',
  success: 'Linked',
  errors: { access_denied: 'Declined', generic: 'Not linked' },
} as Partial<DeviceCodeLabels> as DeviceCodeLabels

const code = { deviceCode: 'd', userCode: 'WDJB-MJHT', verificationUri: 'https://account.example/device', interval: 5 }

// The five seconds of the flow and the delay before a success closes pass only when a test
// advances them.
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  // A dialog that a failed test left open would otherwise be found by the next one.
  document.body.replaceChildren()
})

/**
 * Gives undefined once the dialog is gone, which is how the tests tell that it has closed.
 */
const shown = () => document.querySelector('.mw-modal__body')?.textContent
const click = (selector: string) => document.querySelector<HTMLElement>(selector)!.click()

/** Opens the dialog over a flow that ends after five seconds, as cancelled if it was. */
const open = (end: () => string) =>
  openDeviceCodeModal({
    labels,
    // The code is handed over before the first `await`, so it is on screen as soon as `open`
    // returns, with no timer advanced.
    async perform({ onDeviceCode, isCancelled }) {
      onDeviceCode!(code)
      await new Promise((resolve) => setTimeout(resolve, 5000))
      // The flag is read only after the wait, so a cancelled dialog stays in its cancelling state
      // until then.
      if (isCancelled!()) throw codedError('cancelled', 'cancelled')
      return end()
    },
  })

test('shows the code until it is approved, then the success for a moment', async () => {
  const result = open(() => 'anna')
  expect(shown()).toContain(code.userCode)
  expect(document.querySelector('a')!.href).toBe(code.verificationUri)
  await vi.advanceTimersByTimeAsync(5000)
  expect(await result).toBe('anna')
  expect(shown()).toContain('Linked')
  await vi.advanceTimersByTimeAsync(1200)
  expect(shown()).toBeUndefined()
})

test('a cancelled flow closes without a word once it has ended', async () => {
  const result = open(() => 'anna')
  click('[data-role=cancel]')
  expect(shown()).toContain('Cancelling')
  await vi.advanceTimersByTimeAsync(5000)
  expect(await result).toBeUndefined()
  expect(shown()).toBeUndefined()
})

test.each([
  ['access_denied', 'Declined'],
  ['SOMETHING_ELSE', 'Not linked'],
])('the failure %s stays until it is closed', async (failure, text) => {
  const result = open(() => {
    throw codedError(failure, 'raw message')
  })
  // Runs whatever timer is pending, so a dialog that still stands afterwards shows that a failure
  // closes by its button alone.
  await vi.runAllTimersAsync()
  expect(await result).toBeUndefined()
  expect(shown()).toContain(text)
  click('[data-mw-modal-close]')
  expect(shown()).toBeUndefined()
})
