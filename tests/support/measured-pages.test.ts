// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'

// jsdom has no `matchMedia`, so the stub has to stand before the page is imported and its code
// runs.
test('the screen of the finals opens where it is measured', async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {}, removeEventListener() {} }))
  await import('../bench/support/finals-page')
  const { timeArrows } = window as unknown as { timeArrows(archers: number): Promise<number[]> }
  expect(await timeArrows(8)).toHaveLength(12)
})
