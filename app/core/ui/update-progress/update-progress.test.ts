// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codedError } from '../../errors'
import type { Translator } from '../../i18n/i18n'
import type { InstallResult } from '../../updates/install.service'
import { IDLE } from '../../updates/progress'
import { openUpdateProgressModal } from './update-progress'

/**
 * Returns the default text, which comes second or, after parameters, third. Placeholders stay
 * unfilled, so the tests look for “Reload now” without its seconds.
 */
const i18n = {
  t: (...[, first, second]: unknown[]) => String(second ?? first),
} as unknown as Translator

// Polls and the countdown run on fake time, and the fetch that precedes a reload always gets an
// answer.
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => new Response(''))
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  document.body.replaceChildren()
})

/**
 * `ts` is what tells two records of the same step apart.
 */
const record = (step: string, ts: number) => ({
  step,
  ts,
  pct: step === 'error' ? -1 : 50,
  message: '',
  ok: step !== 'error',
})
const shown = () => document.querySelector('.update-dialog')!.textContent!.replace(/\s+/g, ' ')
/**
 * A timeout of the request, which leaves open whether the update goes on.
 */
const lostConnection = () => new DOMException('late', 'TimeoutError')

/** Opens the dialog while the server tells of one record after the other, each for one poll. */
async function open(records: object[], installation: Promise<InstallResult>) {
  // The last record is never used up: it answers all further polls.
  const pollProgress = vi.fn(async () => (records.length > 1 ? records.shift() : records[0]) as typeof IDLE)
  const outcome = vi.fn()
  openUpdateProgressModal({ i18n, perform: () => installation, pollProgress }).then(outcome)
  // Lets the first read finish, so records[0] becomes the former state before any poll.
  await vi.advanceTimersByTimeAsync(0)
  return { outcome, polls: (count: number) => vi.advanceTimersByTimeAsync(1500 * count) }
}
const never = new Promise<never>(() => {})

// The first record is the former state, and the first poll brings the same one, which is no news.
// Then come `extracting` and a `done` with a new time, which ends it although the request never
// answers.
test('the end of an earlier update says nothing of this one', async () => {
  const { outcome, polls } = await open(
    [record('done', 1), record('done', 1), record('extracting', 2), record('done', 3)],
    never,
  )
  await polls(1)
  expect(outcome).not.toHaveBeenCalled()
  await polls(1)
  expect(shown()).toContain('Unpacking 50 %')
  await polls(1)
  expect(outcome).toHaveBeenCalled()
  expect(shown()).toContain('Reload now')
})

// The error record comes while the request is still open, so three polls leave the dialog
// undecided until the answer arrives.
test('a refused first attempt does not end the second', async () => {
  let answer = (_result: InstallResult) => {}
  const installation = new Promise<InstallResult>((resolve) => {
    answer = resolve
  })
  const { outcome, polls } = await open([IDLE, record('error', 1)], installation)
  await polls(3)
  expect(outcome).not.toHaveBeenCalled()
  answer({ supported: true, ok: true })
  await polls(0)
  expect(shown()).toContain('Marwen is up to date')
})

// The first record is read before the polls; two polls then say `downloading`, and the third
// brings the step that decides.
test.each([
  ['done', 'Marwen is up to date'],
  ['error', 'The update has failed'],
])('after a lost connection, the record %s decides', async (step, text) => {
  const installation = Promise.reject(lostConnection())
  const { outcome, polls } = await open(
    [IDLE, record('downloading', 1), record('downloading', 1), record(step, 2)],
    installation,
  )
  await polls(2)
  expect(outcome).not.toHaveBeenCalled()
  await polls(1)
  expect(shown()).toContain(text)
})

// Five polls make 7.5 seconds, within the 15 that are allowed before anything is heard; fifteen
// make 22.5, which is too long.
test('an update that nobody has heard of is given up', async () => {
  const { outcome, polls } = await open([IDLE], Promise.reject(lostConnection()))
  await polls(5)
  expect(outcome).not.toHaveBeenCalled()
  await polls(10)
  expect(shown()).toContain('Check the network')
  document.querySelector<HTMLElement>('[data-mw-modal-close]')!.click()
  expect(document.querySelector('.update-dialog')).toBeNull()
})

// An error with a code is an answer, not a lost connection, and ends the dialog without a poll.
test('a failure is told in words that help', async () => {
  await open([IDLE], Promise.reject(codedError('UPD_HEALTH_CHECK_FAILED', 'x', { status: 502 })))
  expect(shown()).toContain('git pull')
})
