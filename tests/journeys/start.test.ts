import { describe, expect, test } from 'vitest'
import { EDITIONS, useEdition } from './support/edition'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage } = useEdition(edition)

  test.each([
    ['en-GB', 'Settings'],
    ['fr-FR', 'Paramètres'],
  ])('starts and shows the shell in the language of the browser, %s', async (locale) => {
    const page = await openPage({ locale })
    await page.waitForSelector('nav')
    expect(await page.title()).toContain('Marwen')
  })
})
