/*
 * Compares how long a typed letter takes to be painted in the desktop edition while score cards
 * are made and while nothing else runs. The setup fills the database, opens the results and
 * installs a key listener. Each of seven rounds then types against a timer and against a download,
 * and the median ratio must not exceed 2. All rounds share one page and its `painted` array, so
 * typing runs must not overlap.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { useEdition } from '../journeys/support/edition'
import { createCompetition, insertCompetition } from '../support/competition'

const { openPage, withDatabase } = useEdition('desktop')
let page: Page

beforeAll(async () => {
  await withDatabase(async (db) => {
    const competition = createCompetition({ archers: 500, arrows: 0 })
    Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay(), ToNumDist: 1 })
    // All of them shoot one distance, in one session.
    for (const [index, row] of competition.Qualifications.entries()) {
      // Four archers share a target: rows 0 to 3 get target 1, row 499 gets 125.
      Object.assign(row, { QuSession: 1, QuTarget: Math.floor(index / 4) + 1 })
    }
    competition.DistanceInformation = competition.DistanceInformation.filter(({ DiDistance }) => DiDistance === 1)
    await insertCompetition(db, competition)
  })
  page = await openPage()
  await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
  await page.evaluate(() => {
    location.hash = '#/results'
    // The page stays in front, and types on.
    window.open = () => null
  })
  await page.getByRole('heading', { level: 1, name: 'Results' }).waitFor()
  await page.evaluate(watchKeys)
}, 120_000)

/** Notes how long each letter takes from its key until it is painted. */
function watchKeys() {
  const painted: number[] = []
  // An event's time stamp counts from the same origin as `performance.now()`, so time the key
  // spent waiting for a busy page is included.
  addEventListener('keydown', ({ timeStamp }) =>
    // The second frame begins once the first is painted.
    requestAnimationFrame(() => requestAnimationFrame(() => painted.push(performance.now() - timeStamp))),
  )
  // Hands out the array itself: `typeDuring` empties it in place, and a new one would leave the
  // listener filling the old.
  Object.assign(window, { painted })
}

/** Types for as long as the work lasts, and answers how long a letter took. */
async function typeDuring(work: Promise<unknown>): Promise<number> {
  let isOver = false
  const ended = work.finally(() => {
    isOver = true
  })
  await page.evaluate('painted.length = 0')
  for (let letter = 0; !isOver; letter++) {
    await page.keyboard.press(letter % 2 ? 'Backspace' : '1')
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  // `finally` passes a rejection on, so failed work fails the test here.
  await ended
  return middle(await page.evaluate<number[]>('painted'))
}

/**
 * Sorts the given array in place; of seven ratios it takes the fourth.
 */
const middle = (numbers: number[]) => numbers.sort((a, b) => a - b)[Math.floor(numbers.length / 2)]!

test('A letter typed while 500 score cards are made, against the same at rest', async () => {
  const ratios: number[] = []
  for (let round = 0; round < 7; round++) {
    const atRest = await typeDuring(new Promise((resolve) => setTimeout(resolve, 1500)))
    // Waits from before the clicks, so that a quick download is not missed.
    const downloaded = page.waitForEvent('download', { timeout: 60_000 })
    await page.getByRole('button', { name: 'Actions' }).click()
    await page.getByRole('menuitem', { name: 'Score cards' }).click()
    await page.getByRole('menuitem', { name: 'Complete' }).click()
    const meanwhile = await typeDuring(downloaded)
    ratios.push(meanwhile / atRest)
    console.log(`At rest ${atRest.toFixed(0)} ms, meanwhile ${meanwhile.toFixed(0)} ms`)
  }
  const ratio = middle(ratios)
  console.log(
    `A letter typed while 500 score cards are made, against the same at rest: ${ratio.toFixed(2)} (at most 2)`,
  )
  expect(ratio).toBeLessThanOrEqual(2)
})
