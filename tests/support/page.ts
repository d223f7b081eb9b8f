import { type BrowserContextOptions, chromium } from 'playwright-core'
import { createServer } from 'vite'
import { afterAll, beforeAll } from 'vitest'
import { findBrowser } from '../../app/desktop/shell/programs'

/** An address of the page's server that belongs to the tests. */
const PATH = '/test-page'

/**
 * A page of a real browser, for what no other environment shows. It has the system's styles and runs the given module,
 * which imports the system's own by their paths below `app`.
 */
export function usePage(module: string, options: BrowserContextOptions = {}) {
  let close: () => Promise<unknown>
  let open: () => Promise<import('playwright-core').Page>

  beforeAll(async () => {
    const server = await createServer({ logLevel: 'error', server: { host: '127.0.0.1', port: 0, hmr: false } })
    await server.listen()
    const browser = await chromium.launch({ executablePath: findBrowser() })
    close = () => Promise.all([browser.close(), server.close()])
    open = async () => {
      const context = await browser.newContext({ locale: 'en-GB', ...options })
      context.setDefaultTimeout(5_000)
      const page = await context.newPage()
      const body = `<!doctype html><script type="module">import '/styles/index.css'\n${module}\ndocument.title = 'ready'</script>`
      await page.route(`**${PATH}`, (route) => route.fulfill({ contentType: 'text/html', body }))
      await page.goto(new URL(PATH, server.resolvedUrls!.local[0]).href)
      await page.waitForFunction(() => document.title === 'ready')
      return page
    }
  })
  afterAll(() => close())

  return { openPage: () => open() }
}
