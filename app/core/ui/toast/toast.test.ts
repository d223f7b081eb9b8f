// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { createToastService } from './toast.service'

/**
 * Just these keys have a translation, so 'Fait' in place of the default 'Success' proves that a
 * title went through the translator.
 */
const texts: Record<string, string> = {
  'toast.title.success': 'Fait',
  'locks.errors.closed': 'Verrouillé',
  'errors.unanswered': 'Pas de réponse',
}
const i18n = { t: (key: string, fallback?: unknown) => texts[key] ?? (typeof fallback === 'string' ? fallback : key) }

let toasts: ReturnType<typeof createToastService>
let region: HTMLElement

beforeEach(() => {
  vi.useFakeTimers()
  toasts = createToastService({ i18n })
  region = document.createElement('div')
})

/**
 * Line breaks and indentation of the template part title, message and button label, so a run of
 * two or more blanks divides them, while a single blank within a message stays.
 */
const shown = () =>
  [...region.querySelectorAll('.mw-toast__text')].map((toast) => toast.textContent!.trim().split(/\s{2,}/))
const active = () => toasts.getState().active

// A blank second text does not count, so in the third row 'Archer added' moves from the title to
// the message.
test.each([
  [['Saved.'], 'Fait', 'Saved.'],
  [['Archer added', 'Léa Marchand'], 'Archer added', 'Léa Marchand'],
  [['Archer added', ' '], 'Fait', 'Archer added'],
  [['Saved.', { title: 'Draft' }], 'Draft', 'Saved.'],
  [[new Error('locks.errors.closed')], 'Fait', 'Verrouillé'],
  [[new TypeError('Failed to fetch')], 'Fait', 'Pas de réponse'],
  [['results.csv'], 'Fait', 'results.csv'],
  [[{ message: 'Saved.', options: { title: 'Draft', sticky: true } }], 'Draft', 'Saved.'],
] as [Parameters<typeof toasts.success>, string, string][])('%j says %s: %s', (call, title, message) => {
  toasts.success(...call)
  expect(active()).toMatchObject([{ title, message }])
})

test('says nothing without a text', () => {
  expect(toasts.error('')).toBeNull()
  // The default title counts as none when it is given as a title; here it is the message, and is
  // shown.
  expect(toasts.error('Error')).not.toBeNull()
  expect(active()).toHaveLength(1)
})

test('shows four at a time, and each for its full time from when it appears', () => {
  for (const name of ['1', '2', '3', '4', '5', '6']) toasts.success(name)
  // Nothing is drawn before mount, so no timer has started and this minute costs the toasts none
  // of their time.
  vi.advanceTimersByTime(60_000)
  toasts.mount(region)
  expect(shown().map(([, message]) => message)).toEqual(['1', '2', '3', '4'])

  vi.advanceTimersByTime(3_000)
  region.querySelector<HTMLElement>('[data-toast-dismiss="2"]')!.click()
  vi.advanceTimersByTime(3_000)
  // Toast 5 took the place of 2 at 3000 ms and 6 that of 1 at 3200 ms, so at 6000 ms both are
  // still there: they end at 6200 and 6400.
  expect(shown().map(([, message]) => message)).toEqual(['5', '6'])
  vi.advanceTimersByTime(3_200)
  expect(region.hidden).toBe(true)
})

test('keeps a sticky toast, and one without a time, until it is dismissed', () => {
  toasts.mount(region)
  const id = toasts.warning('Offline', { sticky: true })
  // Zero does not fall back to the 6500 ms of a warning, and a timer needs a duration above zero.
  toasts.warning('Still offline', { duration: 0 })
  vi.advanceTimersByTime(600_000)
  expect(active()).toHaveLength(2)
  toasts.dismiss(String(id))
  expect(active()).toMatchObject([{ message: 'Still offline' }])
})

test('shows what comes though four notices stay, which return behind it', () => {
  toasts.mount(region)
  for (const name of ['1', '2', '3', '4']) toasts.warning(name, { sticky: true })
  vi.advanceTimersByTime(60_000)
  // The window of 2500 ms is over, so this repeat is recognised by the sticky toast that still
  // stands.
  toasts.warning('4', { sticky: true })
  toasts.error('Not saved')
  // The error sent 1, the oldest sticky toast, to the front of the queue; it returns at the end
  // when the error's 9000 ms are over.
  expect(active().map(({ message }) => message)).toEqual(['2', '3', '4', 'Not saved'])
  vi.advanceTimersByTime(9_000)
  expect(active().map(({ message }) => message)).toEqual(['2', '3', '4', '1'])
})

test('takes what was said of a competition away once another one is open', () => {
  toasts.openCompetition(1)
  toasts.warning('Archers without a card', { sticky: true, isOfCompetition: true })
  toasts.warning('Not updated', { sticky: true })
  toasts.openCompetition(1)
  expect(active()).toHaveLength(2)
  toasts.openCompetition(2)
  expect(active()).toMatchObject([{ message: 'Not updated' }])
})

test('shows a repeated notice once in its window, also after everything was cleared', () => {
  const first = toasts.warning('Offline')
  vi.advanceTimersByTime(2_000)
  // Clearing keeps the recent signatures, so the repeat answers the first id though nothing is
  // shown.
  toasts.clear()
  expect(toasts.warning('Offline')).toBe(first)
  expect(active()).toEqual([])
  vi.advanceTimersByTime(1_000)
  // By now 3000 ms have passed since the first notice. With the clock set back, a window measured
  // by the date would seem to be open still.
  vi.setSystemTime(0)
  expect(toasts.warning('Offline')).not.toBe(first)
})

test('keeps a toast with an action until that is taken, once', () => {
  const run = vi.fn()
  toasts.mount(region)
  toasts.error('Not printed', { action: { label: 'Retry', run } })
  vi.advanceTimersByTime(60_000)
  const button = region.querySelector<HTMLElement>('[data-toast-action]')!
  button.click()
  // The first click dismissed the toast before running its action, so this one finds no toast to
  // act on.
  button.click()
  expect(run).toHaveBeenCalledTimes(1)
  expect(active()).toEqual([])
})
