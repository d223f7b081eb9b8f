/*
 * Checks that a name typed into a form gets stored, through changes of screen, closed windows, a
 * lost network, a colleague's edit and a killed browser. The tests type it on the design screen
 * and mostly look for it in the title of the dashboard, so it has to have gone through the
 * database. The first group runs in each edition; the second reaches the web edition by a host
 * name over plain http, with a browser of its own that can be killed and started again.
 */
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { describe, test } from 'vitest'
import type { Database } from '../../app/core/db/database'
import { findBrowser } from '../../app/desktop/shell/programs'
import { createCompetition, insertCompetition } from '../support/competition'
import { useFolder } from '../support/folder'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, PATIENCE_MILLISECONDS, useEdition } from './support/edition'

const fieldOf = (page: Page) => page.locator('[data-role=saved-fields] [name=ToName]')
const titleOf = (page: Page, name: string) => page.getByRole('heading', { level: 1 }).filter({ hasText: name })

async function open(page: Page, screen: string) {
  // Only the part after the # changes, so the document is not loaded again and what waits in its
  // memory stays.
  await page.goto(new URL(`#/${screen}`, page.url()).href)
}

/** Leaves the field, as the next one is taken up. */
async function rename(page: Page, name: string) {
  await fieldOf(page).fill(name)
  await page.keyboard.press('Tab')
}

/** The one that the home screen opens. */
async function insertNextCompetition(db: Database) {
  await insertCompetition(db, createCompetition({ tournamentId: 1, archers: 2 }))
  await db.execute("UPDATE Tournament SET ToWhenFrom = '2099-01-01', ToWhenTo = '2099-01-01'")
}

describe.each(EDITIONS)('in the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('what is typed is stored, whatever becomes of its screen and of the network', async () => {
    const page = await openPage()
    await page.getByRole('heading', { level: 1 }).waitFor()
    // Inserted behind the back of the open page, which shows it after the reload.
    await withDatabase(insertNextCompetition)
    await page.reload()
    await titleOf(page, 'Grand Prix').waitFor()
    await open(page, 'design?page=saves')
    await rename(page, 'Typed on the way out')
    await open(page, 'dashboard')
    await titleOf(page, 'Typed on the way out').waitFor()

    // Who closes a window without having left the field is asked to stay until it is stored.
    const closed = await page.context().newPage()
    await closed.goto(page.url())
    await open(closed, 'design?page=saves')
    await fieldOf(closed).fill('')
    // Pressed key by key without a Tab at the end, so the field is never left before the window
    // closes.
    await fieldOf(closed).pressSequentially('Typed at last')
    // The dialog is awaited together with the close that causes it; accepting it lets the window
    // go.
    const [asked] = await Promise.all([closed.waitForEvent('dialog'), closed.close({ runBeforeUnload: true })])
    await asked.accept()
    // The page already stands on the dashboard, so it goes by way of another screen to open it
    // anew.
    await open(page, 'results')
    await open(page, 'dashboard')
    await titleOf(page, 'Typed at last').waitFor()

    await open(page, 'design?page=saves')
    await fieldOf(page).waitFor()
    await page.context().setOffline(true)
    await rename(page, 'Typed without a network')
    await page.getByRole('button', { name: '1 not saved' }).waitFor()
    // Opened before the old window closes, so that the context keeps a window while the change is
    // still unsent.
    const next = await page.context().newPage()
    await page.close()
    await next.context().setOffline(false)
    await next.goto(page.url())
    // Looks at the value attribute, which typing does not change: the name has to come from what
    // the page rendered.
    await fieldOf(next).and(next.locator('[value="Typed without a network"]')).waitFor()

    // The open window does not know of this name yet, so the rename that follows meets a conflict
    // and waits for a decision.
    await withDatabase((db) => db.execute("UPDATE Tournament SET ToName = 'A colleague’s'"))
    await rename(next, 'Mine')
    await next.getByRole('button', { name: '1 not saved' }).click()
    const list = next.getByRole('dialog', { name: 'Unsaved changes' })
    await list.getByText('Now: A colleague’s · Yours: Mine').waitFor()
    await expectAccessible(next)
    await list.getByRole('button', { name: 'Save mine' }).click()
    await list.getByText('Nothing is left to save.').waitFor()
    await next.keyboard.press('Escape')
    await open(next, 'dashboard')
    await titleOf(next, 'Mine').waitFor()
    // The rest restores a backup through desktopAPI, which belongs to the desktop edition.
    if (edition === 'web') return

    // What waits in another window when a copy is restored does not get into that.
    await open(next, 'design?page=saves')
    await fieldOf(next).waitFor()
    await next.context().setOffline(true)
    await rename(next, 'Typed in vain')
    await next.getByRole('button', { name: '1 not saved' }).waitFor()
    // The field is not left this time, so there are two changes of different kinds: one already
    // waiting and one still being typed.
    await fieldOf(next).pressSequentially('Half typed')
    const other = await openPage()
    await other.evaluate(async () => {
      const { backup } = window.desktopAPI!
      await backup.create()
      await backup.restore({ backupId: (await backup.list())[0]!.id })
    })
    await next.context().setOffline(false)
    // Both are listed as unsaved instead of being sent, and the restored competition keeps the
    // name "Mine".
    await next.getByRole('button', { name: '2 not saved' }).click()
    await list.getByText('Typed in vain', { exact: true }).waitFor()
    await list.getByText('Half typed').waitFor()
    await open(other, 'dashboard')
    await titleOf(other, 'Mine').waitFor()
  })
})

/** As phones reach a club's server: without https, browsers have no locks. */
describe('over plain http', () => {
  const edition = useEdition('web')
  // Both browsers of the test use this folder as their profile, so what the first one stored on
  // disk is there for the second.
  const profile = useFolder()

  async function startBrowser() {
    const browser = await chromium.launchPersistentContext(profile, {
      executablePath: findBrowser(),
      locale: 'en-GB',
      args: ['--host-resolver-rules=MAP club.example 127.0.0.1'],
    })
    browser.setDefaultTimeout(PATIENCE_MILLISECONDS)
    return browser
  }
  async function openPage(browser: BrowserContext, screen: string) {
    const page = await browser.newPage()
    await page.goto(`${edition.address.replace('127.0.0.1', 'club.example')}#/${screen}`)
    return page
  }
  async function kill(browser: BrowserContext) {
    const session = await browser.browser()!.newBrowserCDPSession()
    // Listens before the crash is sent, or the close could be missed. The command itself may fail
    // as its browser dies, hence the empty catch.
    const closed = new Promise((resolve) => browser.once('close', resolve))
    session.send('Browser.crash').catch(() => {})
    await closed
  }

  test('what waits is left to its page while that lives, and outlives a browser that is killed', async () => {
    await edition.withDatabase(insertNextCompetition)
    const browser = await startBrowser()
    const page = await openPage(browser, 'dashboard')
    await titleOf(page, 'Grand Prix').waitFor()
    await open(page, 'design?page=saves')
    // Fails only the saves, and only those of this page; it can still read, and other pages can
    // save.
    await page.route('**', (route) => (route.request().method() === 'PUT' ? route.abort() : route.continue()))
    await rename(page, 'Typed without an answer')
    await page.getByRole('button', { name: '1 not saved' }).waitFor()
    const second = await openPage(browser, 'design?page=saves')
    // The second window still shows the old name: it does not send the change while the first one
    // is alive and holds it.
    await fieldOf(second).and(second.locator('[value^="Grand Prix"]')).waitFor()
    await kill(browser)

    const next = await startBrowser()
    const reopened = await openPage(next, 'dashboard')
    // The new browser sends what was left in the profile, without the form being opened again.
    await titleOf(reopened, 'Typed without an answer').waitFor()
    await next.close()
  })
})
