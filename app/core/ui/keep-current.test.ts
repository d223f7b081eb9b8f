// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { codedError } from '../errors'
import type { Save } from '../services/save.service'
import { keepCurrent } from './keep-current'

const read = vi.fn(async (): Promise<string> => 'scores')
const show = vi.fn()
let waiting: Save[] = []
let tell = () => {}
const saveService = {
  latest: <Data>(read: () => Promise<Data>) => read(),
  list: () => waiting,
  onChange(_element: Element, listener: () => void) {
    tell = listener
  },
}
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

test('reads once more for each change that an earlier screen has left waiting, as soon as it is stored', async () => {
  const [first, second] = [{ id: 'first' }, { id: 'second' }] as [Save, Save]
  waiting = [first, second]
  keepCurrent(screen, { saveService, read, show })
  const change = async (...left: Save[]) => {
    waiting = left
    tell()
    await vi.advanceTimersByTimeAsync(0)
  }
  await change(first, second, { id: 'own' } as Save)
  expect(read).not.toHaveBeenCalled()
  await change(second)
  await change(second)
  expect(read).toHaveBeenCalledTimes(1)
  await change()
  expect(read).toHaveBeenCalledTimes(2)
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
