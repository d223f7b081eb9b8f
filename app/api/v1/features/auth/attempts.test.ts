/*
 * Checks how long createAttempts holds back sign-in attempts and how many it lets wait. Fake
 * timers carry the clock, so delays of minutes pass at once and can be compared exactly. Each test
 * makes its own limiter, because failures and queues live inside it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAttempts } from './attempts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/** How long an attempt takes, in seconds. */
async function seconds(attempt: Promise<unknown>) {
  // The end is noted when the attempt settles, since runAllTimersAsync may carry the clock further
  // for other timers.
  const start = Date.now()
  const end = attempt.then(() => Date.now())
  await vi.runAllTimersAsync()
  return ((await end) - start) / 1000
}
const wrong = async () => undefined
const right = async () => true

test('wrong passwords slow an account down wherever they come from, until the right one', async () => {
  const attempt = createAttempts()
  const delays = []
  for (let index = 1; index <= 11; index++) delays.push(await seconds(attempt('anna', `10.0.0.${index}`, wrong)))
  // Five failures are free. The sixth attempt waits 1000 * 2 ** 0 ms, the ninth 8 seconds, and the
  // tenth would wait 16 but is cut to 10.
  expect(delays).toEqual([0, 0, 0, 0, 0, 1, 2, 4, 8, 10, 10])
  expect(await seconds(attempt('berta', '10.0.0.1', right))).toBe(0)
  expect(await seconds(attempt('anna', '10.0.0.1', right))).toBe(10)
  expect(await seconds(attempt('anna', '10.0.0.1', right))).toBe(0)
})

test('an address that fails on many accounts waits a few seconds at most', async () => {
  const attempt = createAttempts()
  for (let index = 0; index < 30; index++) await seconds(attempt(`user${index}`, '10.0.0.1', wrong))
  expect(await seconds(attempt('anna', '10.0.0.1', right))).toBe(3)
  expect(await seconds(attempt('anna', '10.0.0.2', right))).toBe(0)
  // Sixteen minutes outlast the memory of fifteen. The success before it cleared anna's failures,
  // not those of the address.
  await vi.advanceTimersByTimeAsync(16 * 60_000)
  expect(await seconds(attempt('anna', '10.0.0.1', right))).toBe(0)
})

test('guesses sent together take their turns, and keep nobody at another address waiting', async () => {
  const attempt = createAttempts()
  const guesses = Array.from({ length: 21 }, (_, index) => attempt('anna', `2001:db8:1:2::${index}`, wrong))
  // The expectation is attached at once, so the rejection of the 21st guess is handled before the
  // timers run.
  const refused = expect(guesses.pop()).rejects.toMatchObject({ status: 429 })
  const [guessing, signingIn] = [seconds(Promise.all(guesses)), seconds(attempt('anna', '10.0.0.1', right))]
  expect(await signingIn).toBe(0)
  expect(await guessing).toBeGreaterThan(100)
  await refused
})

test('one address keeps no more than one processor busy', async () => {
  const attempt = createAttempts()
  let [running, most] = [0, 0]
  const slow = async () => {
    most = Math.max(most, ++running)
    await new Promise((resolve) => setTimeout(resolve, 60))
    running--
  }
  const guesses = Array.from({ length: 110 }, (_, index) => attempt(`user${index}`, '10.0.0.1', slow))
  const outcomes = Promise.allSettled(guesses)
  await vi.runAllTimersAsync()
  expect((await outcomes).filter(({ status }) => status === 'rejected')).toHaveLength(10)
  expect(most).toBe(1)
})
