/*
 * Runs the watch on a mocked clock, where each pause only adds a second.
 */
import { expect, test, vi } from 'vitest'
import { showInUsualBrowser } from './usual-browser'

const clock = vi.hoisted(() => ({ seconds: 0 }))
vi.mock('node:timers/promises', () => ({ setTimeout: async () => void clock.seconds++ }))

test('counts as closed a while after the last page has gone, and not while one is loaded anew', async () => {
  // The gap from 120 to 130 is shorter than the wait. The last page is seen at 199, and 19 more
  // pauses end at 218.
  const isOpen = () => (clock.seconds > 90 && clock.seconds < 120) || (clock.seconds > 130 && clock.seconds < 200)
  await showInUsualBrowser('', isOpen).closed
  expect(clock.seconds).toBeGreaterThan(210)
  expect(clock.seconds).toBeLessThan(230)
})
