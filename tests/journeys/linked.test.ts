/*
 * Plays one long journey between two editions of the program. The desktop edition signs in to the
 * web edition through a network that the test can cut, fetches a competition and takes a score
 * while cut off. Meanwhile the web's database gets another score for the same archer, and the
 * choice made on the desktop has to end up there. The stages build on each other, so their order
 * matters.
 */
import type { Page } from 'playwright-core'
import { beforeAll, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createCompetition, insertCompetition } from '../support/competition'
import { useNetwork } from '../support/network'
import { expectAccessible } from './support/accessibility'
import { useEdition } from './support/edition'
import { openScreen } from './support/screens'

const web = useEdition('web', { signIn: true })
const desktop = useEdition('desktop')
const network = useNetwork(() => web.address)

const owner = { user: 'ada', name: 'Ada Nord', password: 'correct horse' }

beforeAll(async () => {
  const body = JSON.stringify(owner)
  const headers = { 'Content-Type': 'application/json' }
  // Creates the account that link() signs in with later, which is why both read owner.
  await fetch(new URL('api/v1/auth/setup', web.address), { method: 'POST', headers, body })
  const competition = createCompetition({ archers: 6, arrows: 0 })
  Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
  await web.withDatabase((db) => insertCompetition(db, competition))
})

async function link(page: Page) {
  // The desktop gets the address of the switchable network, not that of the web itself; otherwise
  // turning the network off would cut nothing.
  await page.getByLabel('Address of the Marwen web').fill(network.address)
  await page.getByLabel('Login on the Marwen web').fill(owner.user)
  // The wrong password goes first, and its refusal is awaited before the right one is typed, so
  // the two attempts cannot overlap.
  for (const password of ['wrong', owner.password]) {
    await page.getByLabel('Password', { exact: true }).fill(password)
    await page.getByRole('button', { name: 'Link', exact: true }).click()
    if (password === 'wrong') await page.getByText('Wrong login or password.').waitFor()
  }
}

test('a competition is taken along, scored without a network, and brought back', async () => {
  const page = await desktop.openPage()
  await openScreen(page, '/settings?section=remote', 'Settings')
  await link(page)
  await page.getByRole('button', { name: 'Get it' }).click()
  await page.getByText('On this computer, got').waitFor()
  await expectAccessible(page)

  await openScreen(page, '/results', 'Results')
  await page.getByRole('button', { name: 'Connected to the web' }).waitFor()
  await page.locator('[data-role=badge]', { hasText: '1A' }).waitFor()
  await network.turn('gone')
  for (const [index, number] of ['287', '12', '4'].entries()) {
    // Index 0 is falsy, so the keys are 287, Tab, 12, Tab, 4.
    if (index) await page.keyboard.press('Tab')
    await page.keyboard.type(number)
  }
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Offline · 1 waiting' }).waitFor()

  // Somebody in the club has entered another score for the same archer.
  await web.withDatabase((db) =>
    db.execute("UPDATE Qualifications SET QuD1Score = 278 WHERE QuTarget = 1 AND QuLetter = 'A'"),
  )
  // The network returns only after the web holds 278, so the waiting 287 meets a different score.
  await network.turn('fine')
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await page.getByRole('button', { name: '1 to decide' }).click()
  const dialog = page.getByRole('dialog', { name: 'Marwen web TEST1' })
  const compared = dialog.getByRole('row', { name: 'Distance 1 278 287' })
  await compared.waitFor()
  await expectAccessible(page)
  await dialog.getByLabel('Keep this computer', { exact: true }).check()
  await dialog.getByRole('button', { name: 'Send with these choices' }).click()
  await dialog.getByText('Connected to the web').waitFor()
  await web.withDatabase(async (db) => {
    const [row] = await db.query<{ QuD1Score: number }>(
      "SELECT QuD1Score FROM Qualifications WHERE QuTarget = 1 AND QuLetter = 'A'",
    )
    // A missing row gives undefined and fails here too.
    if (row?.QuD1Score !== 287) throw new Error(`The web holds ${row?.QuD1Score}`)
  })
})
