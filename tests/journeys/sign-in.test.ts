/*
 * Follows the first visitor of a web server on a phone-sized page: creating the account, signing
 * out, and signing in again after a wrong password. The address asked for while signed out has to
 * outlast the refusal.
 */
import { expect, test } from 'vitest'
import { expectAccessible } from './support/accessibility'
import { useEdition } from './support/edition'

const { openPage } = useEdition('web', { signIn: true })

test('on a phone, the first visitor becomes the owner, signs out and comes back to the screen asked for', async () => {
  const page = await openPage({ viewport: { width: 390, height: 844 } })
  const menu = page.locator('.app-shell__menu')
  const login = page.locator('[name=user]')
  const password = page.locator('[name=password]')

  await login.waitFor()
  await expectAccessible(page)
  await login.fill('anna')
  await password.fill('gold in the centre')
  await password.press('Enter')
  await menu.click()
  await expectAccessible(page)
  // Nobody had the right to it when the page was opened.
  const copies = async () => (await (await page.request.get(new URL('api/v1/backups', page.url()).href)).json()).data
  // The backup may take a moment, hence the poll. The array has to match in length, too: exactly
  // one copy.
  await expect.poll(copies).toMatchObject([{ tournamentCode: 'global', reason: 'auto_startup' }])
  await page.locator('[data-role=shell-logout]').click()
  await login.waitFor()
  await expectAccessible(page)
  expect(await menu.isVisible()).toBe(false)

  await page.goto(new URL('#/design', page.url()).href)
  await page.reload()
  await login.fill('anna')
  await password.fill('gold in the blue')
  await password.press('Enter')
  // An alert without text does not count.
  await page.getByRole('alert').filter({ hasText: /\w/ }).waitFor()
  // The refused password is selected: typing replaces it.
  await page.keyboard.type('gold in the centre')
  await page.keyboard.press('Enter')
  await menu.waitFor()
  await page.waitForURL(({ hash }) => hash === '#/design')
})
