// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codedError } from '../errors'
import type { Translate } from '../i18n/i18n'
import { recordOf } from '../records'
import type { Save } from '../services/save'
import { keepCurrent } from './keep-current'
import { mountOutdatedMark } from './outdated/outdated-mark'

/**
 * Answers at once unless a test queues other answers, which are used up one per read.
 */
const read = vi.fn(async (): Promise<string> => 'scores')
const show = vi.fn()
/**
 * What `list` reports as not yet stored; tests replace the array and then call `tell`, as the
 * service would after a change.
 */
let waiting: Save[] = []
let tell = () => {}
const saveService = {
  latest: <Data>(read: () => Promise<Data>) => read(),
  list: () => waiting,
  // Keeps just the latest listener, which is enough as one screen at a time subscribes.
  onChange(_element: Element, listener: () => void) {
    tell = listener
  },
}
let hidden = false
// Reads the variable at each access, so `turnTo` can switch it during a test.
vi.spyOn(document, 'hidden', 'get').mockImplementation(() => hidden)

let screen: HTMLElement
beforeEach(() => {
  // Has to come before `keepCurrent`, whose first timer starts at once and would otherwise run on
  // the real clock.
  vi.useFakeTimers()
  screen = document.body.appendChild(document.createElement('main'))
  keepCurrent(screen, { saveService, read, show })
})
afterEach(() => {
  screen.remove()
  // Should a `refresh` still listen, it clears its timer before it notices that the element has
  // gone, so nothing runs on into the next test.
  window.dispatchEvent(new Event('focus'))
  vi.clearAllMocks()
})

const turnTo = (isVisible: boolean) => {
  hidden = !isVisible
  // The code listens on the window, which an event sent to the document reaches only if it
  // bubbles.
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
}

test('reads every ten seconds while it is seen, at once when its window comes back, and never after it has left', async () => {
  // Reads fall at 10 and 20 seconds. Hiding the page stops the timer; its return brings the third
  // read at once, and the fourth follows 10 seconds later.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(read).toHaveBeenCalledTimes(2)
  turnTo(false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read).toHaveBeenCalledTimes(2)
  turnTo(true)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(read).toHaveBeenCalledTimes(4)
  screen.remove()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read).toHaveBeenCalledTimes(4)
  expect(show).toHaveBeenCalledTimes(4)
})

test('reads once more for each change that an earlier screen has left waiting, as soon as it is stored', async () => {
  const [first, second] = [{ id: 'first' }, { id: 'second' }] as [Save, Save]
  waiting = [first, second]
  // A second call, because the waiting changes are taken down when `keepCurrent` starts; the one
  // from `beforeEach` found none and did not subscribe.
  keepCurrent(screen, { saveService, read, show })
  const change = async (...left: Save[]) => {
    waiting = left
    tell()
    // Lets pending promises finish without moving the clock, so a read counted here cannot come
    // from the ten-second timer.
    await vi.advanceTimersByTimeAsync(0)
  }
  // Both earlier changes still wait, and the screen's own one was not there at the start, so it
  // does not count.
  await change(first, second, { id: 'own' } as Save)
  expect(read).not.toHaveBeenCalled()
  await change(second)
  // The same list again brings no read, since the change that left was already struck off.
  await change(second)
  expect(read).toHaveBeenCalledTimes(1)
  await change()
  expect(read).toHaveBeenCalledTimes(2)
})

test('goes on whatever the answer, and gives up waiting for one after half a minute', async () => {
  read.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  read.mockRejectedValueOnce(codedError('INTERNAL_ERROR', '', { status: 500 }))
  read.mockRejectedValueOnce(codedError('APP_FORBIDDEN', '', { status: 403 }))
  read.mockReturnValueOnce(new Promise(() => {}))
  // Failures at 10, 20 and 30 seconds; the read at 40 hangs until it is given up at 70. After the
  // usual pause, the one at 80 succeeds.
  await vi.advanceTimersByTimeAsync(70_000)
  expect(show).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(show).toHaveBeenCalledOnce()
})

test('after a minute without an answer, the header says from when the screen is, and why', async () => {
  vi.setSystemTime(new Date(2027, 4, 1, 14, 32))
  const place = document.body.appendChild(document.createElement('div'))
  // Where a text comes without variables, it stands in the second place, hence the last resort to
  // `variables`.
  const t: Translate = (_key, variables, fallback) =>
    fallback?.replace('{time}', String(recordOf(variables).time)) ?? String(variables)
  mountOutdatedMark(place, { i18n: { t, getLocale: () => 'en' } })
  const said = () => place.textContent!.replace(/\s+/g, ' ').trim()

  // One good read at 14:32:10 sets the time that the header will name.
  await vi.advanceTimersByTimeAsync(10_000)
  const frozen = new Promise<string>(() => {})
  // Two hanging reads, begun at 20 and 60 seconds, cover the whole wait.
  read.mockReturnValueOnce(frozen).mockReturnValueOnce(frozen)
  // Stops 59 seconds after the last good answer; the next step passes the full minute.
  await vi.advanceTimersByTimeAsync(59_000)
  expect(said()).toBe('')
  await vi.advanceTimersByTimeAsync(2_000)
  expect(said()).toBe('As of 14:32 Marwen does not answer')

  read.mockRejectedValueOnce(codedError('INTERNAL_ERROR', '', { status: 500 }))
  // The second hanging read is given up at 90 seconds, and the one at 100 gets the error. The read
  // at 110 succeeds and clears the header.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(said()).toBe('As of 14:32 Marwen reports an error')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(said()).toBe('')
})
