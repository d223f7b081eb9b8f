import { type Browser, type BrowserContextOptions, chromium } from 'playwright-core'
import { createServer, type ViteDevServer } from 'vite'
import { afterAll, beforeAll } from 'vitest'
import { findBrowser } from '../../app/desktop/shell/programs'

/** An address of the page's server that belongs to the tests. */
const PATH = '/test-page'

/**
 * Pages of a real browser, for what no other environment shows. They have the system's styles and run the given module,
 * which imports the system's own by their paths below `app`.
 */
export function usePage(module: string) {
  const body = `<!doctype html><meta name="viewport" content="width=device-width">
    <script type="module">import '/styles/index.css'\n${module}\ndocument.title = 'ready'</script>`
  let server: ViteDevServer
  let browser: Browser

  beforeAll(async () => {
    server = await createServer({ logLevel: 'error', server: { host: '127.0.0.1', port: 0, hmr: false } })
    await server.listen()
    browser = await chromium.launch({ executablePath: findBrowser() })
  })
  afterAll(() => Promise.all([browser.close(), server.close()]))

  return {
    async openPage(options: BrowserContextOptions = {}) {
      const context = await browser.newContext({ locale: 'en-GB', ...options })
      context.setDefaultTimeout(10_000)
      const page = await context.newPage()
      await page.route(`**${PATH}`, (route) => route.fulfill({ contentType: 'text/html', body }))
      await page.goto(new URL(PATH, server.resolvedUrls!.local[0]).href)
      await page.waitForFunction(() => document.title === 'ready')
      return page
    },
  }
}
