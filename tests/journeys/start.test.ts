/*
 * Starts each edition on an empty database and checks that a chosen theme outlasts a reload. For
 * the web edition it then takes the server away twice, first by cutting the network and then by
 * answering 502 in its place. The page has to say so in the stored language and recover, once by a
 * button and once by itself.
 */
import { describe, expect, test } from 'vitest'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { EDITIONS, useEdition } from './support/edition'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('starts on an empty database, and keeps the look that the user chooses', async () => {
    const page = await openPage()
    await page.getByRole('navigation').getByRole('link').first().waitFor()
    await page.goto(new URL('#/design', page.url()).href)
    await page.locator('[data-role=theme]').selectOption('theme-light')
    await page.waitForSelector('body[data-theme=theme-light]')
    await page.getByText('Theme updated.').waitFor()

    await page.reload()
    await page.getByRole('heading', { level: 1 }).waitFor()
    expect(await page.getAttribute('body', 'data-theme')).toBe('theme-light')
  })

  test.runIf(edition === 'web')('opens any screen while its server is away, and says so after a start', async () => {
    // French is stored while the browser asks for en-GB, so the headings below show which of the
    // two wins.
    await withDatabase((db) =>
      createSettingsStore(db).setMany([
        ['locale', 'fr'],
        ['onboardingState', '{"completed":true}'],
      ]),
    )
    const page = await openPage()
    // It takes in one file after the other.
    await page.waitForFunction(() => navigator.serviceWorker.controller, undefined, { timeout: 150_000 })
    await page.context().setOffline(true)
    // Only the hash changes, so nothing is loaded from the server. The reload further down is the
    // real start without it.
    await page.goto(new URL('#/design', page.url()).href)
    await page.locator('[data-role=theme]').waitFor()
    await page.reload()
    // In the language of the installation, whatever the browser prefers.
    await page.getByRole('heading', { name: 'Marwen ne répond pas' }).waitFor()
    await page.context().setOffline(false)
    await page.getByRole('button', { name: 'Réessayer' }).click()
    await page.getByRole('navigation').getByRole('link').first().waitFor()

    // While the server starts anew, a proxy answers in its place. The page goes on by itself.
    await page.context().route('**', (route) => route.fulfill({ status: 502 }))
    await page.reload()
    await page.getByRole('heading', { name: 'Marwen ne répond pas' }).waitFor()
    // No button is pressed after this: the navigation has to come back through the page's own
    // attempts.
    await page.context().unroute('**')
    await page.getByRole('navigation').getByRole('link').first().waitFor()
  })
})
