/*
 * Measures the finals screen in a page, where `timeArrows` and `timeRedraw` are called by name and
 * answer with times. Both tests judge the median of ratios and not the times themselves, so the
 * speed of the machine largely cancels out.
 */
import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { usePage } from '../support/page'

const { openPage } = usePage(`import '${resolve('tests/bench/support/finals-page.ts')}'`)

/**
 * Of an even number of values, this is the upper of the middle two: 4 values give index 2.
 */
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

function expectRatio(name: string, ratio: number, atMost: number) {
  console.log(`${name}: ${ratio.toFixed(2)} (at most ${atMost})`)
  expect(ratio).toBeLessThanOrEqual(atMost)
}

test('an arrow typed in the dialog', async () => {
  const page = await openPage()
  const ratios: number[] = []
  for (let round = 0; round < 31; round++) {
    // Timed in the same round, so a machine that slows down meanwhile weighs on both.
    const [long, short] = [
      await page.evaluate<number[]>('timeArrows(128)'),
      await page.evaluate<number[]>('timeArrows(8)'),
    ]
    ratios.push(median(long) / median(short))
  }
  expectRatio('An arrow until its score is laid out, on a bracket of 128 against one of 8', median(ratios), 1.5)
})

test('a bracket redrawn after a match', async () => {
  const page = await openPage()
  const times = await page.evaluate<{ work: number; baseline: number }[]>('timeRedraw()')
  const ratio = median(times.map(({ work, baseline }) => work / baseline))
  expectRatio('A bracket of 128 with its places, redrawn after a match, against a bare list of its names', ratio, 3)
})
