import { expect, test } from 'vitest'

interface Comparison {
  work(): Promise<unknown>
  baseline(): Promise<unknown>
  /** How many times as long as the baseline the work may take. */
  atMost: number
  rounds?: number
}

/** Times both in turns, so that whatever else the machine does meets them alike, and compares their medians. */
export function benchRatio(name: string, { work, baseline, atMost, rounds = 11 }: Comparison) {
  test(name, async () => {
    const times = { work: [] as number[], baseline: [] as number[] }
    for (let round = 0; round < rounds; round++) {
      times.baseline.push(await timeOf(baseline))
      times.work.push(await timeOf(work))
    }
    const ratio = median(times.work) / median(times.baseline)
    console.log(`${name}: ${ratio.toFixed(2)} (at most ${atMost})`)
    expect(ratio).toBeLessThanOrEqual(atMost)
  })
}

async function timeOf(work: () => Promise<unknown>) {
  const start = performance.now()
  await work()
  return performance.now() - start
}

const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)]!
