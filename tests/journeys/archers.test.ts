/*
 * Imports a compressed list of 60 archers in each edition, then finds one of them, renames that
 * archer and deletes it. In the web edition a first import is cut off, and the same dialog must
 * then manage a second one. Each step relies on what the one before it left in the base.
 */
import { deflateSync } from 'node:zlib'
import { describe, expect, test } from 'vitest'
import { createLicenceList } from '../support/licence-list'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'

describe.each(EDITIONS)('the licence base of the %s edition', (edition) => {
  const { openPage } = useEdition(edition)

  test('takes a federation’s list, and finds, changes and deletes its archers', async () => {
    const page = await openPage()
    await page.getByRole('heading', { level: 1 }).waitFor()
    await page.goto(new URL('#/archers?action=import', page.url()).href)
    // Changing the hash does not load the page again, so the reload makes the app start at the
    // import address.
    await page.reload()
    const dialog = page.getByRole('dialog')
    const buffer = deflateSync(JSON.stringify(createLicenceList(60)))
    await dialog
      .locator('[name=list]')
      .setInputFiles({ name: 'list.ffta', mimeType: 'application/octet-stream', buffer })
    await expectAccessible(page)
    if (edition === 'web') {
      // A proxy that waits no longer does not know whether the list comes in.
      await page.route('**/lookup/archers/import', (route) => route.fulfill({ status: 504 }), { times: 1 })
      // The route answers a single request; the next click on the same button gets through to the
      // server.
      await dialog.getByRole('button', { name: 'Run import' }).click()
      await dialog.getByText('The connection to Marwen broke before it answered.').waitFor()
      // `count` does not wait, so it comes after the message that shows the dialog has its answer.
      expect(await dialog.getByText('Nothing was imported.').count()).toBe(0)
    }
    await dialog.getByRole('button', { name: 'Run import' }).click()
    await dialog.getByText('60 archers imported.').waitFor()
    await dialog.getByRole('button', { name: 'Close' }).last().click()

    await page.getByRole('button', { name: 'Last page' }).click()
    await page.getByText('51–60 of 60').waitFor()
    await page.getByRole('searchbox', { name: 'Search' }).fill('100005d')
    await page.getByText('1–1 of 1').waitFor()
    await page.getByRole('rowheader').getByRole('button').click()
    await dialog.getByRole('textbox', { name: 'Last name' }).fill('Lecœur')
    await dialog.getByRole('button', { name: 'Save changes' }).click()
    // The deletion below looks for the same dialog role, so this one has to be gone first.
    await dialog.waitFor({ state: 'detached' })

    // The search must find the ligature and the mixed case of Lecœur from plain capitals.
    await page.getByRole('searchbox', { name: 'Search' }).fill('LECOEUR')
    const archer = page.getByRole('row', { name: 'Lecœur' })
    await archer.getByRole('button', { name: 'More actions' }).click()
    await page.getByRole('menuitem', { name: 'Delete' }).click()
    await dialog.getByRole('button', { name: 'Delete' }).click()
    await page.getByText('No archer found for the current filter.').waitFor()
  })
})
