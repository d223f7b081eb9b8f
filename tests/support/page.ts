import { type Browser, type BrowserContextOptions, chromium } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { afterAll, beforeAll } from 'vitest'
import { findBrowser } from '../../app/desktop/shell/programs'

/** Some of what browsers offer needs https. */
const ADDRESS = 'https://page.test/'
const ENTRY = 'virtual:page'

/** The module as a page loads it, built in memory: its files by name. */
async function buildPage(module: string) {
  const built = await build({
    configFile: false,
    root: 'app',
    logLevel: 'error',
    plugins: [
      {
        name: 'page',
        resolveId: (id) => (id === ENTRY ? id : null),
        load: (id) => (id === ENTRY ? `import '/styles/index.css'\n${module}\ndocument.title = 'ready'` : null),
      },
    ],
    build: {
      write: false,
      minify: false,
      sourcemap: false,
      rolldownOptions: { input: ENTRY, output: { entryFileNames: 'page.js', assetFileNames: '[name][extname]' } },
    },
  })
  const { output } = built as Rolldown.RolldownOutput
  const style = output.find(({ fileName }) => fileName.endsWith('.css'))!.fileName
  const document = `<!doctype html><meta name="viewport" content="width=device-width">
    <link rel="stylesheet" href="${style}"><script type="module" src="page.js"></script>`
  return new Map<string, string | Uint8Array>([
    ['', document],
    ...output.map((file) => [file.fileName, file.type === 'chunk' ? file.code : file.source] as const),
  ])
}

const TYPES: Record<string, string> = { '': 'text/html', js: 'text/javascript', css: 'text/css' }

/**
 * Pages of a real browser, for what no other environment shows. They have the system's styles and run the given module,
 * which imports the system's own by their paths below `app`.
 */
export function usePage(module: string, browserArguments: string[] = []) {
  let files: Awaited<ReturnType<typeof buildPage>>
  let browser: Browser

  beforeAll(async () => {
    files = await buildPage(module)
    browser = await chromium.launch({ executablePath: findBrowser(), args: browserArguments })
  })
  afterAll(() => browser.close())

  return {
    async openPage(options: BrowserContextOptions = {}) {
      const context = await browser.newContext({ locale: 'en-GB', ...options })
      context.setDefaultTimeout(45_000)
      await context.route(`${ADDRESS}**`, (route) => {
        const name = new URL(route.request().url()).pathname.slice(1)
        const file = files.get(name)
        if (file === undefined) return route.abort()
        const contentType = TYPES[name.split('.')[1] ?? '']
        return route.fulfill({ contentType, body: typeof file === 'string' ? file : Buffer.from(file) })
      })
      const page = await context.newPage()
      await page.goto(ADDRESS)
      await page.waitForFunction(() => document.title === 'ready')
      return page
    },
  }
}
