// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codedError } from '../errors'
import { keepCurrent } from './keep-current'

const read = vi.fn(async (): Promise<string> => 'scores')
const show = vi.fn()
const saveService = { latest: <Data>(read: () => Promise<Data>) => read() }
let hidden = false
vi.spyOn(document, 'hidden', 'get').mockImplementation(() => hidden)

let screen: HTMLElement
beforeEach(() => {
  vi.useFakeTimers()
  screen = document.body.appendChild(document.createElement('main'))
  keepCurrent(screen, { saveService, read, show })
})
afterEach(() => {
  screen.remove()
  window.dispatchEvent(new Event('focus'))
  vi.clearAllMocks()
})

const turnTo = (isVisible: boolean) => {
  hidden = !isVisible
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
}

test('reads every ten seconds while it is seen, at once when its window comes back, and never after it has left', async () => {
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

test('goes on after a loss of the network, but not where it may no longer read', async () => {
  read.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await vi.advanceTimersByTimeAsync(20_000)
  expect(show).toHaveBeenCalledOnce()

  const told = new Promise((tell) => process.once('unhandledRejection', tell))
  const forbidden = codedError('APP_FORBIDDEN', '', { status: 403 })
  read.mockRejectedValueOnce(forbidden)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read).toHaveBeenCalledTimes(3)
  expect(await told).toBe(forbidden)
})
