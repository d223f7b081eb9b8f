import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Browser, type BrowserContextOptions, chromium } from 'playwright-core'
import { afterAll, beforeAll, expect } from 'vitest'
import type { Database } from '../../../app/core/db/database'
import { openMariaDb } from '../../../app/core/db/drivers/mariadb'
import { createSqliteDatabase } from '../../../app/core/db/drivers/sqlite'
import { openSqliteFile } from '../../../app/core/db/drivers/sqlite-file'
import { createSettingsStore } from '../../../app/core/engine/settings/settings.store'
import { findBrowser } from '../../../app/desktop/shell/programs'
import { newMariaDb } from '../../support/databases'
import { useFolder } from '../../support/folder'

export const EDITIONS = ['desktop', 'web'] as const

/** How long a browser waits for what it shows: all cores are busy. */
export const PATIENCE_MILLISECONDS = 90_000

type MariaDb = Awaited<ReturnType<typeof newMariaDb>>

const dsnOf = (folder: string, mariaDb?: MariaDb) =>
  mariaDb
    ? `mysql:unix_socket=${mariaDb.socketPath};dbname=${mariaDb.database}`
    : `sqlite:${join(folder, 'marwen.sqlite')}`

/** Each edition as its users start it, with everything that it keeps in the given folder. */
const programs = {
  desktop: (folder: string) => ({
    file: 'dist/desktop/main.js',
    env: { MARWEN_DATA_FOLDER: folder, DISPLAY: '', WAYLAND_DISPLAY: '' },
  }),
  web(folder: string, isSetUp: boolean, mariaDb?: MariaDb) {
    const configFile = join(folder, 'config.json')
    const tenant = { dsn: dsnOf(folder, mariaDb), user: mariaDb?.user ?? '', pass: '' }
    if (isSetUp) writeFileSync(configFile, JSON.stringify({ dbTenants: { default: tenant } }))
    return {
      file: 'dist/web/server.js',
      env: { MARWEN_CONFIG_FILE: configFile, MARWEN_DATA_FOLDER: folder, PORT: '0' },
    }
  },
}

/**
 * Starts an edition on an empty database for the tests of a file or of the `describe` around the call. Nobody chooses a
 * database, signs in or answers the first questions, unless the tests are about that.
 */
export function useEdition(
  edition: (typeof EDITIONS)[number],
  { setUp = false, signIn = false, onboarding = false, onMariaDb = false, browserArguments = [] as string[] } = {},
) {
  const folder = useFolder()
  let mariaDb: MariaDb | undefined
  const problems: string[] = []
  let program: ChildProcess
  let browser: Browser
  let address: string

  /** Works on the database behind the program's back. */
  async function withDatabase<Answer>(work: (db: Database) => Promise<Answer>): Promise<Answer> {
    if (mariaDb) {
      const db = openMariaDb(mariaDb)
      return work(db).finally(() => db.close())
    }
    const handle = openSqliteFile(join(folder, 'marwen.sqlite'))
    return work(createSqliteDatabase(() => handle)).finally(() => handle.close())
  }

  beforeAll(async () => {
    mariaDb = onMariaDb ? await newMariaDb() : undefined
    const { file, env } = programs[edition](folder, !setUp, mariaDb)
    program = spawn(process.execPath, [file], { env: { ...process.env, ...env }, stdio: ['ignore', 'pipe', 'inherit'] })
    browser = await chromium.launch({ executablePath: findBrowser(), args: browserArguments })
    address = await printedAddress(program)
    if (edition === 'web' && !signIn) await fetch(new URL('api/v1/auth/disable', address), { method: 'POST' })
    if (setUp || onboarding) return
    const answers = { locale: 'en', onboardingState: '{"completed":true}' }
    await withDatabase((db) => createSettingsStore(db).setMany(Object.entries(answers)))
  })
  afterAll(async () => {
    await browser.close()
    program.kill()
    await once(program, 'exit')
    expect(problems).toEqual([])
  })

  return {
    folder,
    get address() {
      return address
    },

    /** Opens the system in a browser of its own; an error that the page does not handle fails the tests. */
    async openPage(options: BrowserContextOptions = {}) {
      const context = await browser.newContext({ locale: 'en-GB', ...options })
      context.setDefaultTimeout(PATIENCE_MILLISECONDS)
      const page = await context.newPage()
      page.on('pageerror', (error) => problems.push(String(error)))
      // A new installation asks its first questions at each start until they are answered.
      const skip = page.locator('.onboarding [data-mw-modal-close=skip]')
      if (setUp) await page.addLocatorHandler(skip, () => skip.click())
      await page.goto(address)
      return page
    },

    withDatabase,
  }
}

export async function printedAddress(program: ChildProcess): Promise<string> {
  let output = ''
  for await (const text of program.stdout!) {
    output += text
    const address = output.match(/http:\S+/)?.[0]
    if (address) return address
  }
  throw new Error(`The program ended without an address: ${output}`)
}
