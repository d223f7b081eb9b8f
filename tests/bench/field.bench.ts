import type { CDPSession, Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { useEdition } from '../journeys/support/edition'
import { read } from '../journeys/support/screens'
import { createCompetition, insertCompetition } from '../support/competition'

const ROUNDS = 15
/** One for each session, four archers on each. */
const TARGETS = [5, 125]

const { openPage, withDatabase } = useEdition('web')
let page: Page
let browser: CDPSession

beforeAll(async () => {
  await withDatabase(async (db) => {
    const competition = createCompetition({ archers: 4 * (TARGETS[0]! + TARGETS[1]!), arrows: 0 })
    Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
    competition.Session = competition.Session.slice(0, TARGETS.length)
    for (const [index, session] of competition.Session.entries()) session.SesTar4Session = TARGETS[index]!
    for (const [index, archer] of competition.Qualifications.entries()) {
      const place = index < 4 * TARGETS[0]! ? index : index - 4 * TARGETS[0]!
      const QuSession = place === index ? 1 : 2
      // Two wait, and take turns.
      Object.assign(archer, {
        QuSession,
        QuTarget: place < 2 ? 0 : Math.floor(place / 4) + 1,
        QuLetter: place < 2 ? '' : 'ABCD'[place % 4],
      })
    }
    await createSettingsStore(db).setSetting('locale', 'en')
    await insertCompetition(db, competition)
  })
  page = await openPage()
  browser = await page.context().newCDPSession(page)
  // What else the machine does meanwhile does not count.
  await browser.send('Performance.enable', { timeDomain: 'threadTicks' })
}, 60_000)

async function openSession(session: number) {
  await page.getByRole('button', { name: /^Session \d/ }).click()
  await read(page)
  await page
    .getByRole('dialog', { name: 'Sessions' })
    .getByRole('button', { name: `Session ${session}` })
    .click()
  await page.locator(`[data-place="${TARGETS[session - 1]}D"]`).waitFor({ state: 'attached' })
}

/** How long the page has worked since it was opened, in milliseconds. */
async function worked() {
  const { metrics } = await browser.send('Performance.getMetrics')
  return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
}

/** How long it works to show the first who waits on target 1. Whoever stands there waits in his place. */
async function timeOfMove() {
  // At once, this would count as the second press on the one before.
  await read(page)
  await page.locator('.field-archer').first().click()
  const before = await worked()
  await page.evaluate(async () => {
    document.querySelector<HTMLElement>('[data-place="1A"]')!.click()
    // The second frame begins once the first is painted.
    await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))
  })
  return (await worked()) - before
}

test('One archer moved among 125 targets and 500 archers, against the same among 5 targets', async () => {
  await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
  await page.evaluate(() => {
    location.hash = '#/field'
  })
  await page.getByRole('heading', { level: 1, name: 'Field of play' }).waitFor()
  const medians: number[] = []
  for (const session of [1, 2]) {
    await openSession(session)
    const times: number[] = []
    for (let round = 0; round < ROUNDS; round++) times.push(await timeOfMove())
    medians.push(times.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)]!)
  }
  const [few = 0, many = 0] = medians
  console.log(
    `One archer moved: ${few.toFixed(1)} ms among 5 targets, ${many.toFixed(1)} ms among 125 (at most 4 times)`,
  )
  expect(many / few).toBeLessThanOrEqual(4)
}, 120_000)
