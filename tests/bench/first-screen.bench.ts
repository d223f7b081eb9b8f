/*
 * Checks how soon, and with how little, the app shows its first screen. On the desktop, its first
 * paint is set against that of an empty page from a local server. On the web, one test counts the
 * bytes loaded until the first screen, and a benchmark compares openings with and without large
 * logos over a slow network. There, `markFirstScreen` has to come before the page is opened, since
 * the entry `shown` is read from that page afterwards.
 */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { CDPSession, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { LOGO_SETTINGS } from '../../app/core/engine/settings/settings'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { useEdition } from '../journeys/support/edition'
import { createCompetition, insertCompetition } from '../support/competition'
import { benchRatio } from './support/ratio'
import { markFirstScreen } from './support/shown'

/** To 2 Mbit/s. */
function slowDown(session: CDPSession) {
  // The browser expects bytes a second: 2,000,000 bits make 250,000 bytes, so 300 KB take about
  // 1.2 seconds.
  const speed = (2 * 1000 * 1000) / 8
  return session.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 10,
    downloadThroughput: speed,
    uploadThroughput: speed,
  })
}

describe('on the desktop', () => {
  const { openPage } = useEdition('desktop')
  const emptySite = createServer((_request, response) =>
    response.setHeader('Content-Type', 'text/html').end('<h1>Empty</h1>'),
  )
  let page: Page
  let address: string
  let emptyAddress: string

  beforeAll(async () => {
    // Port 0 lets the system choose a free one, which can be read once the server listens.
    await once(emptySite.listen(0, '127.0.0.1'), 'listening')
    emptyAddress = `http://127.0.0.1:${(emptySite.address() as AddressInfo).port}/`
    page = await openPage()
    address = new URL('/', page.url()).href
  })
  afterAll(() => {
    emptySite.close()
  })

  /** Answers when the browser painted the first content. Until then, nobody looks for elements: that takes its time. */
  async function open(url: string) {
    // Goes on as soon as the navigation is committed, so the observer is there early. `buffered`
    // hands it the paints that came before it all the same.
    await page.goto(url, { waitUntil: 'commit' })
    const painted = await page.evaluate(
      () =>
        new Promise<number>((answer) =>
          new PerformanceObserver((paints) => {
            // A paint without content may be reported first. It is passed over, and the promise
            // waits for the next.
            const [first] = paints.getEntriesByName('first-contentful-paint')
            if (first) answer(first.startTime)
          }).observe({ type: 'paint', buffered: true }),
        ),
    )
    // Lets the heading appear before the next round leaves the page. The time answered was fixed
    // earlier and does not grow by this.
    await page.getByRole('heading', { level: 1 }).waitFor()
    return painted
  }

  benchRatio('Opening the page until its first paint with content, against an empty page', {
    atMost: 2.8,
    rounds: 41,
    work: () => open(address),
    baseline: () => open(emptyAddress),
  })
})

describe('on the web', () => {
  const { openPage, withDatabase } = useEdition('web', { onboarding: true })
  const MOST_KILOBYTES = 260

  test('A first visit on a slow phone loads little until the first screen shows', async () => {
    // A new installation, which also asks its first questions.
    const page = await openPage({ serviceWorkers: 'block' })
    const address = page.url()
    // Leaves the app, so that it loads nothing while the cache is emptied and the limits are set.
    await page.goto('about:blank')
    const session = await page.context().newCDPSession(page)
    await session.send('Network.clearBrowserCache')
    await session.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    await slowDown(session)
    await markFirstScreen(page)
    await page.goto(new URL('/', address).href)
    await page.getByRole('heading', { level: 1 }).waitFor()
    // Typefaces may still be on their way when the heading stands, and their bytes are counted
    // below.
    await page.evaluate(() => document.fonts.ready)
    const bytes = await page.evaluate(() => {
      const [shown] = performance.getEntriesByName('shown')
      // The entry of the page itself is a kind of resource timing too, so its HTML counts along
      // with scripts and styles.
      const files = performance.getEntries().filter((entry) => entry instanceof PerformanceResourceTiming)
      // The typeface of the first screen counts, although that shows before in another.
      return files
        .filter(({ startTime, name }) => startTime <= shown!.startTime || name.endsWith('.woff2'))
        .reduce((sum, { transferSize }) => sum + transferSize, 0)
    })
    const kilobytes = bytes / 1000
    console.log(`Until the first screen shows: ${kilobytes.toFixed(0)} KB (at most ${MOST_KILOBYTES})`)
    expect(kilobytes).toBeLessThanOrEqual(MOST_KILOBYTES)
  })
  describe('over a network of 2 Mbit/s', () => {
    let page: Page
    let address: string
    /** As little to be compressed as an image. */
    const logo = (bytes: number) => `data:image/png;base64,${randomBytes(bytes).toString('base64')}`

    beforeAll(async () => {
      page = await openPage({ serviceWorkers: 'block' })
      address = new URL('/', page.url()).href
      await withDatabase(async (db) => {
        await insertCompetition(db, createCompetition({ archers: 40 }))
        // Whoever has answered the first questions is not asked again.
        await createSettingsStore(db).setSetting('onboardingState', '{"completed":true}')
      })
      await markFirstScreen(page)
      await slowDown(await page.context().newCDPSession(page))
      // One opening in advance fills the browser's cache, so that the timed ones meet a page that
      // it knows.
      await openWith(0)
    }, 60_000)

    /** Answers when the first screen stood, with logos of that size. */
    async function openWith(bytes: number) {
      // The app is left before its settings change, so that it cannot take up the new logos ahead
      // of the opening.
      await page.goto('about:blank')
      await withDatabase((db) =>
        createSettingsStore(db).setMany(LOGO_SETTINGS.map((name) => [name, bytes ? logo(bytes) : ''] as const)),
      )
      await page.goto(address)
      await page.getByRole('heading', { level: 1 }).waitFor()
      // Counted from the start of this navigation, so writing the logos to the database is not
      // part of it.
      return page.evaluate(() => performance.getEntriesByName('shown')[0]!.startTime)
    }

    benchRatio('Opening a page that the browser knows, with three logos of 300 KB against none', {
      atMost: 1.1,
      work: () => openWith(300_000),
      baseline: () => openWith(0),
    })
  })
})
