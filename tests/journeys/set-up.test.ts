/*
 * Walks through the first start of the web edition, which finds no configuration and asks for a
 * database. A wrong database name is refused, the right one leads to the form for the first
 * account, and a table that goes missing later brings up a screen to retry from.
 */
import { expect, test } from 'vitest'
import { useEmptyMariaDb } from '../support/empty-mariadb'
import { expectAccessible } from './support/accessibility'
import { useEdition } from './support/edition'
import { read } from './support/screens'

const mariadb = useEmptyMariaDb()
const { openPage } = useEdition('web', { setUp: true, signIn: true })

test('the first visitor of a server chooses its database, and learns later when that is lost', async () => {
  const page = await openPage()
  const { host, port, dbName, user, pass } = mariadb.connection
  const next = page.locator('form button:not([type])')
  // Only the database name is wrong, so the refusal can come from nothing else and one field is
  // enough to put it right.
  const fields = { host, port: String(port), dbName: 'absent', user, pass }
  for (const [name, value] of Object.entries(fields)) await page.locator(`[name=${name}]`).fill(value)
  await next.click()
  await page.getByRole('alert').getByText('Unknown database').waitFor()
  await expectAccessible(page)

  await page.locator('[name=dbName]').fill(dbName)
  await next.press('Enter')
  await page.getByRole('status').getByText('empty').waitFor()
  // Without this pause the next Enter would count as the second half of the one that sent the
  // form.
  await read(page)
  await page.keyboard.press('Enter')
  const firstAccount = page.locator('[data-form=setUp]')
  await firstAccount.waitFor()

  // The database still answers but lacks a table. The name has to be back before the retry, or the
  // form for the first account would not return.
  await mariadb.db.execute('RENAME TABLE Tournament TO Gone')
  await page.reload()
  const retry = page.locator('[data-role=retry]')
  await retry.waitFor()
  await expectAccessible(page)
  expect(await page.getByRole('alert').textContent()).toContain('reported as offline')
  await mariadb.db.execute('RENAME TABLE Gone TO Tournament')
  await retry.click()
  await firstAccount.waitFor()
})
