import { expect, test } from 'vitest'

interface Comparison {
  /** Answers nothing, or how long it took, where only a part of it counts. */
  work(): Promise<unknown>
  baseline(): Promise<unknown>
  /** How many times as long as the baseline the work may take. */
  atMost: number
  rounds?: number
  /** Makes room for the next baseline. */
  before?(): Promise<unknown>
}

/** Times both in turns, so that whatever else the machine does meets them alike, and takes the median of the ratios. */
export function benchRatio(name: string, { work, baseline, atMost, rounds = 15, before }: Comparison) {
  test(name, async () => {
    const ratios: number[] = []
    for (let round = 0; round < rounds; round++) {
      await before?.()
      const usual = await timeOf(baseline)
      ratios.push((await timeOf(work)) / usual)
    }
    const ratio = ratios.sort((a, b) => a - b)[Math.floor(rounds / 2)]!
    console.log(`${name}: ${ratio.toFixed(2)} (at most ${atMost})`)
    expect(ratio).toBeLessThanOrEqual(atMost)
  })
}

async function timeOf(work: () => Promise<unknown>) {
  const start = performance.now()
  const own = await work()
  return typeof own === 'number' ? own : performance.now() - start
}
