/*
 * Opens the screens of the web edition one after the other and checks that they are accessible and
 * fit a laptop and a phone. The addresses come from the feature registry, the modules on offer and
 * a list of views within screens. All tests share one page and one competition, prepared in
 * beforeAll, so the window size and other settings of a test last until a later one changes them.
 * The last two tests look at forced colours and at memory.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { createFeatureRegistry } from '../../app/app/bootstrap/feature-registry'
import { isOffered } from '../../app/core/modules/bridge/discovery'
import { SETTINGS_PANES } from '../../app/features/settings/panes'
import { ownModules } from '../../app/modules'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible, shortenTables } from './support/accessibility'
import { useEdition } from './support/edition'
import { openScreen } from './support/screens'

const LAPTOP = { width: 1366, height: 768 }
const PHONE = { width: 390, height: 844 }

const { openPage, withDatabase } = useEdition('web')
let page: Page

beforeAll(async () => {
  // Requests that a service worker answers can pass by page.route, and the configuration below
  // would then not be replaced.
  page = await openPage({ serviceWorkers: 'block' })
  // Some screens are about services elsewhere.
  await page.route('**/page-config.js', (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `MARWEN_CONFIG = { resultsBaseUrl: 'https://online.example', liveBaseUrl: 'https://online.example' }`,
    }),
  )
  await page.getByRole('heading', { level: 1 }).waitFor()
  await withDatabase((db) =>
    insertCompetition(db, createCompetition({ archers: 40, individualEvents: 4, teamEvents: 2, arrows: 36 })),
  )
})

/** All but the one that nobody sees here, where nobody signs in. */
const screens = createFeatureRegistry().flatMap(({ id, path }) => (id === 'login' ? [] : path))
const modules = ownModules.filter((module) => isOffered(module)).map(({ id }) => `/modules/${id}`)

/** What a screen shows only at an address of its own. */
const parts = [
  ...['infos', 'planning', 'exports'].map((view) => `/tournament?view=${view}`),
  ...['forms', 'table', 'scores', 'field', 'saves'].map((page) => `/design?page=${page}`),
  ...SETTINGS_PANES.filter(({ runtime = 'web' }) => runtime === 'web').map(({ id }) => `/settings?section=${id}`),
]

test.each([...screens, ...modules, ...parts])('%s is there for everybody, on a laptop and on a phone', async (path) => {
  await page.goto(new URL(`#${path}`, page.url()).href)
  // A new part after the # loads nothing by itself. The reload opens the screen from scratch, as
  // from a bookmark, and with the replaced configuration.
  await page.reload()
  await page.getByRole('heading', { level: 1 }).waitFor()
  for (const size of [LAPTOP, PHONE]) {
    await page.setViewportSize(size)
    await shortenTables(page)
    await expectAccessible(page)
    // Content wider than the window would make the page scroll sideways.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(size.width)
  }
})

test('what is current stands out in colours that the system imposes', async () => {
  await page.setViewportSize(LAPTOP)
  // In this mode the system's colours replace the page's own backgrounds, so a current link marked
  // only by such a colour would look like its neighbours.
  await page.emulateMedia({ forcedColors: 'active' })
  const background = (selector: string) =>
    page
      .locator(selector)
      .first()
      .evaluate((element) => getComputedStyle(element).backgroundColor)
  expect(await background('nav [aria-current]')).not.toBe(await background('nav a:not([aria-current])'))
})

test('a page that is open all day lets go of the screens that were left', async () => {
  const session = await page.context().newCDPSession(page)
  async function changeScreens(rounds: number) {
    for (let round = 0; round < rounds; round++) {
      await openScreen(page, '/finals?tournamentId=1', 'Elimination brackets')
      await openScreen(page, '/results', 'Results')
    }
  }
  async function countNodes() {
    // Without collecting first, nodes that nobody holds any more would be counted too.
    await session.send('HeapProfiler.collectGarbage')
    return (await session.send('Memory.getDOMCounters')).nodes
  }
  // Two rounds come first, so that what is loaded once and then kept is already in the count.
  await changeScreens(2)
  const few = await countNodes()
  // If each round left its screens behind, twelve rounds would hold about six times the nodes of
  // two. The limit of three lies well below that.
  await changeScreens(10)
  // What is still being read for a screen keeps it a little longer.
  await expect.poll(countNodes).toBeLessThan(3 * few)
})
