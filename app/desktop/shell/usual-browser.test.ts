import { expect, test, vi } from 'vitest'
import { showInUsualBrowser } from './usual-browser'

const clock = vi.hoisted(() => ({ seconds: 0 }))
vi.mock('node:timers/promises', () => ({ setTimeout: async () => void clock.seconds++ }))

test('counts as closed once no page has been there for a minute, however often it was loaded anew', async () => {
  const isOpen = () => clock.seconds < 50 || (clock.seconds > 80 && clock.seconds < 200)
  await showInUsualBrowser('', isOpen).closed
  expect(clock.seconds).toBeGreaterThan(250)
  expect(clock.seconds).toBeLessThan(270)
})
