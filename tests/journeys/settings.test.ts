/*
 * Changes settings on the screen and checks them on the page, in the exported file or in the
 * database. It covers backups in both editions, the transfer of preferences from desktop to web,
 * saving while offline, logos, and a language that loads late. Most tests enter through
 * `openSettings`, which prepares the database and then opens one section.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'

/**
 * Each edition starts once for the whole file, so the tests share its database and find what
 * earlier ones have left there.
 */
const editions = { desktop: useEdition('desktop'), web: useEdition('web') }

/**
 * Reads the name from the database and not from the screen, so the answer shows what was really
 * stored. It takes the first row, and gives undefined when there is none.
 */
const nameOf = async (edition: (typeof EDITIONS)[number]) => {
  let name: unknown
  await editions[edition].withDatabase(async (db) => {
    const [row] = await db.query<{ ToName: string }>('SELECT ToName FROM Tournament')
    name = row?.ToName
  })
  return name
}

/**
 * The settings are written before the page opens, because the page reads them as it starts.
 * English is needed: the tests find buttons and messages by their English texts.
 */
async function openSettings(edition: (typeof EDITIONS)[number], section: string) {
  const { openPage, withDatabase } = editions[edition]
  await withDatabase((db) =>
    createSettingsStore(db).setMany([
      ['onboardingState', '{"completed":true}'],
      ['locale', 'en'],
    ]),
  )
  const page = await openPage()
  await open(page, section)
  return page
}

/**
 * A `goto` that changes only the hash loads nothing anew. The reload does, so the section shows
 * what is stored and not what the page still remembers.
 */
async function open(page: Page, section: string) {
  await page.goto(new URL(`#/settings?section=${section}`, page.url()).href)
  await page.reload()
  await page.getByRole('heading', { level: 2 }).first().waitFor()
}

describe.each(EDITIONS)('the settings of the %s edition', (edition) => {
  test('take a competition back to a copy, and delete one', async () => {
    const { openPage, withDatabase } = editions[edition]
    // The first page brings the tables.
    await (await openPage()).getByRole('heading', { level: 1 }).waitFor()
    await withDatabase((db) => insertCompetition(db, createCompetition({ archers: 2 })))
    await withDatabase((db) => db.execute("UPDATE Tournament SET ToName = 'Before'"))
    const page = await openSettings(edition, 'backup')
    await page.getByRole('button', { name: 'Create backup now' }).click()
    // The locator is looked up anew at each use. Its text keeps it on this copy when the restore
    // adds another one to the list.
    const copy = page.getByRole('listitem').filter({ hasText: 'Made by hand' })
    await copy.waitFor()
    // Changed only after the copy was made: the restore has to turn 'After' into 'Before' again.
    await withDatabase((db) => db.execute("UPDATE Tournament SET ToName = 'After'"))

    await copy.getByRole('button', { name: 'Restore' }).click()
    await page.getByText(/All tournaments go back to their state of/).waitFor()
    await page.locator('[data-role=confirm]').click()
    await page.getByText('Before a copy was restored').waitFor()
    expect(await nameOf(edition)).toBe('Before')

    await copy.getByRole('button', { name: 'Delete' }).click()
    await page.locator('[data-role=confirm]').click()
    await copy.waitFor({ state: 'detached' })
    await expectAccessible(page)
  })
})

test('preferences go by file from one edition to the other', async () => {
  const from = await openSettings('desktop', 'preferences')
  await from.getByLabel('Organiser name').fill('Les Archers')
  // `fill` fires only an input event. Leaving the field fires its change event, too.
  await from.keyboard.press('Tab')
  await from.getByLabel('Distance order').selectOption('descending')
  await from.getByText('Saved', { exact: true }).waitFor()
  await from.getByRole('button', { name: 'Save', exact: true }).click()
  await from.getByText('Preferences saved.').waitFor()
  await open(from, 'data')
  // Listening starts before the click, or a quick download could be over before anyone waits for
  // it.
  const downloading = from.waitForEvent('download')
  await from.getByRole('button', { name: 'Export preferences' }).click()
  const path = await (await downloading).path()
  const exported = JSON.parse(await readFile(path, 'utf8'))
  // A preference that joins or leaves the export changes this number.
  expect(Object.keys(exported)).toHaveLength(35)

  const to = await openSettings('web', 'data')
  // The theme differs from the exported one to show that the import takes effect, and the unknown
  // key must not make it fail.
  const file = { ...exported, theme: 'theme-ocean', unknown: 1 }
  const choose = (content: string) =>
    to
      .locator('[data-role=import-preferences-input]')
      .setInputFiles({ name: 'marwen-preferences.json', mimeType: 'application/json', buffer: Buffer.from(content) })
  // Valid JSON, but without a single preference: being readable is not enough for an import.
  await choose('[]')
  await to.getByText('This file holds no preference of Marwen.').waitFor()
  await choose(JSON.stringify(file))
  await to.getByText('Preferences imported.').waitFor()
  // Looked up before any reload, so the theme has to reach the page that is already open.
  expect(await to.evaluate(() => document.body.dataset.theme)).toBe('theme-ocean')
  await open(to, 'preferences')
  expect(await to.getByLabel('Organiser name').inputValue()).toBe('Les Archers')
  expect(await to.getByLabel('Distance order').inputValue()).toBe('descending')
})

/** A grey PNG of eight pixels. */
const SQUARE = 'iVBORw0KGgoAAAANSUhEUgAAAAgAAAAICAAAAADhZOFXAAAADklEQVR42mNwgAIGyhgAQGYQAQewk6IAAAAASUVORK5CYII='

test('preferences are called saved once they are, and no file but an image takes the place of a logo', async () => {
  const page = await openSettings('web', 'preferences')
  const save = page.getByRole('button', { name: 'Save', exact: true })
  const confirmation = page.getByText('Preferences saved.')
  await page.context().setOffline(true)
  await page.getByLabel('Organiser code').fill('2345')
  await save.click()
  await page.locator('.unsaved-mark').waitFor()
  // `count` does not wait. It means something only because the mark has already shown that the
  // save did not get through.
  expect(await confirmation.count()).toBe(0)
  await page.context().setOffline(false)
  // Nothing is pressed between going online and this wait: the page has to send the change by
  // itself.
  await page.locator('.unsaved-mark').waitFor({ state: 'detached' })
  await save.click()
  await confirmation.waitFor()

  const logo = page.locator('[data-key=brandingLogoLeft]')
  const choose = (buffer: Buffer) =>
    logo.locator('[type=file]').setInputFiles({ name: 'club.png', mimeType: 'image/png', buffer })
  await choose(Buffer.from(SQUARE, 'base64'))
  await logo.locator('img').waitFor()
  // Name and type still claim a PNG, so only the content can give the file away. The logo chosen
  // before has to stay.
  await choose(Buffer.from('<html>Not found</html>'))
  await page.getByText('Only PNG or JPEG images are supported.').waitFor()
  expect(await logo.locator('img').count()).toBe(1)

  // Enter in a field saves, too.
  await page.getByLabel('4 archers print orientation').selectOption('landscape')
  // The confirmation of the earlier save has to be gone first, or the wait after Enter would be
  // met by the old one.
  await confirmation.waitFor({ state: 'detached' })
  await page.getByLabel('Organiser name').press('Enter')
  await confirmation.waitFor()
  await editions.web.withDatabase(async (db) => {
    const { brandingLogoLeft, scoreCardLayout } = await createSettingsStore(db).getAllSettings()
    // The logo may be stored with something in front of its base64 text, hence the partial match.
    // Landscape for 4 archers is stored as the layout '4x1-6-IStyle'.
    expect([brandingLogoLeft, scoreCardLayout]).toEqual([expect.stringContaining(SQUARE), '4x1-6-IStyle'])
  })
})

test('a language whose texts come late tells of no failure, and takes nothing away that is being typed', async () => {
  // Requests that a service worker makes would slip past `page.route`, and the texts would arrive
  // in spite of it.
  const page = await editions.web.openPage({ serviceWorkers: 'block' })
  await open(page, 'appearance')
  const texts = /\/assets\/first-/
  await page.route(texts, (route) => route.abort())
  await page.getByRole('radio', { name: 'Deutsch' }).check()
  await page.getByText('Language updated.').waitFor()

  await page.getByRole('link', { name: /^Preferences/ }).click()
  const name = page.locator('[name=organizerName]')
  // An earlier test may have left a name here, so the field is emptied before the typing starts.
  await name.fill('')
  await name.pressSequentially('Les Arch')
  // From here on the texts can load. The page turns German by itself while the field keeps its
  // focus, its caret and 'Les Arch', so that 'ers' completes the name.
  await page.unroute(texts)
  await page.getByRole('heading', { name: 'Einstellungen', level: 1 }).waitFor()
  await page.keyboard.type('ers')
  expect(await name.inputValue()).toBe('Les Archers')
})
