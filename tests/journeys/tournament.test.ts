/*
 * Edits the settings of one competition from two pages at once, then gives it a logo and exports
 * it, for each edition. Both tests of an edition share its database: the first stores the
 * competition under the code GP-26, and the second expects that code in the name of the exported
 * file, so they must run in this order. The pages do the work; the database prepares it and
 * confirms the result.
 */
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'

/** Red, one by one pixel. */
const LOGO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC',
  'base64',
)

/**
 * Waits for the start screen first, since a hash set before the app is up could be lost. An empty
 * view stays an empty string and leads to the hub; 'infos' gives '#/tournament?view=infos'.
 */
async function openTournament(page: Page, view = '') {
  await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
  await page.evaluate((query) => {
    location.hash = `#/tournament${query}`
  }, view && `?view=${view}`)
}

const save = (page: Page) => page.getByRole('dialog').getByRole('button', { name: 'Save' }).click()
/**
 * A closed dialog means that the save was accepted; a refused one stays open with its message.
 */
const dialogGone = (page: Page) => page.getByRole('dialog').waitFor({ state: 'detached' })

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('two people change the settings of one competition, and overwrite nothing unseen', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 4 })
      // Running today, it opens without being chosen. The code is fixed because the export below
      // is named after it.
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay(), ToCode: 'GP-26' })
      await insertCompetition(db, competition)
    })
    const [mine, other] = [await openPage(), await openPage()]
    await Promise.all([openTournament(mine, 'infos'), openTournament(other)])
    // Opened before the other page saves, so this dialog holds the old name and has a conflict to
    // discover.
    await mine.getByRole('button', { name: 'Edit: Venue' }).click()

    // By keyboard alone, from the hub on.
    await other.getByRole('button', { name: 'General information', exact: false }).first().focus()
    await other.keyboard.press('Enter')
    await other.getByRole('heading', { level: 1, name: 'General information' }).waitFor()
    // Past the way back.
    await other.keyboard.press('Tab')
    await other.keyboard.press('Tab')
    await other.keyboard.press('Enter')
    await other.getByRole('textbox', { name: 'Name', exact: true }).waitFor()
    await expectAccessible(other)
    // Selects the old name, so that typing replaces it and does not add to it.
    await other.keyboard.press('Control+a')
    await other.keyboard.type('Spring Cup')
    await other.keyboard.press('Enter')
    await dialogGone(other)

    await mine.getByRole('textbox', { name: 'Name', exact: true }).fill('Val de Loire')
    await mine.getByRole('textbox', { name: 'Town' }).fill('Hall 2')
    await save(mine)
    // The first save stores nothing and shows what the other has written. Saving again, now with
    // that in view, is the consent to overwrite it.
    await mine.getByText('changed this to “Spring Cup”').waitFor()
    await save(mine)
    await dialogGone(mine)
    await expectAccessible(mine)

    await withDatabase(async (db) => {
      // The name of the second save has won. What was typed under 'Town' is found in ToVenue,
      // while ToWhere keeps the value it came with.
      expect(await db.query('SELECT ToCode, ToName, ToVenue, ToWhere FROM Tournament')).toEqual([
        { ToCode: 'GP-26', ToName: 'Val de Loire', ToVenue: 'Hall 2', ToWhere: 'Orléans' },
      ])
    })
  })

  test('a new logo shows in the hub at once, and the competition leaves as a file', async () => {
    const page = await openPage()
    await page.getByRole('heading', { level: 1 }).waitFor()
    await page.evaluate(() => {
      location.hash = '#/tournament'
    })
    await page.getByRole('button', { name: 'Add a logo' }).first().click()
    // Handed over from memory, so no image file has to lie on the disk.
    await page.locator('[data-logo=L]').setInputFiles({ name: 'logo.png', mimeType: 'image/png', buffer: LOGO })
    await page.getByText('Logo updated.').waitFor()
    await page.keyboard.press('Escape')
    // The button was called 'Add a logo' before; its new name shows that the hub has noticed
    // without a reload.
    await page.getByRole('button', { name: 'Change the logos' }).waitFor()
    await expectAccessible(page)

    await page.getByRole('button', { name: 'Exports', exact: false }).first().click()
    // Listens before the click, because a quick download could otherwise start unheard.
    const download = page.waitForEvent('download')
    await page.getByRole('button', { name: 'Export: Ianseo export' }).click()
    expect((await download).suggestedFilename()).toBe('GP-26.ianseo')
  })
})
