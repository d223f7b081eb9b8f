/*
 * Imports a list of archers through the dialog, once for each edition. A file with other columns
 * is tried first, then one with a wrong class, which is corrected in the dialog before the import.
 * The counts that the dialog shows tell the test when a step has been taken in.
 */
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'

const archer = (index: number, archerClass: string) =>
  `G${index};1;CL;${archerClass};;1;1;1;1;1;GUEST${index};Guy;M;ABC;Arc du Lac;1990-05-14`

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('a list of archers is dropped, corrected where it is wrong, and imported', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 6, arrows: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await page.evaluate(() => {
      location.hash = '#/registrations?action=import'
    })
    const dialog = page.getByRole('dialog', { name: 'Import participants file' })
    await dialog.waitFor()
    await expectAccessible(page)

    const choose = (lines: string[]) =>
      dialog
        .locator('input[type=file]')
        .setInputFiles({ name: 'archers.csv', mimeType: 'text/csv', buffer: Buffer.from(lines.join('\r\n')) })
    // Where a club has columns of its own, the way to the right ones stays in sight.
    await choose(['Name;Licence;Club', 'Anne ROUX;012345A;Arc du Lac'])
    await dialog.getByText('0 ready').waitFor()
    await dialog.getByRole('button', { name: 'Download the template' }).waitFor()

    const archers = Array.from({ length: 30 }, (_, index) => archer(index, index === 20 ? 'S9H' : 'S1H'))
    // Of these 32 lines, 29 archers and the e-mail line make 30 ready, the class S9H makes the
    // error, and the line of bare semicolons counts as neither.
    const lines = [...archers, ';;;;;;;;;;;;;;;;', '##EMAIL##;G7;guy@example.org']
    await choose(lines)
    await dialog.getByText('30 ready • 30 warnings • 1 error').waitFor()
    await expectAccessible(page)
    const commit = dialog.getByRole('button', { name: 'Import registrations' })
    expect(await commit.isDisabled()).toBe(true)
    // What is wrong stands first.
    const wrong = dialog.getByRole('row', { name: '21 Error' })
    // Index 20 is row 21, since the rows count from one. The exact label keeps out longer ones
    // that contain the word.
    await wrong.getByLabel('Class', { exact: true }).fill('S1H')
    await dialog.getByRole('button', { name: 'Recheck edited rows' }).click()
    // The corrected archer joins the 30, but the e-mail line creates nobody, so 31 ready lines
    // give 30 archers.
    await dialog.getByText('31 ready').waitFor()
    await commit.click()
    await dialog.getByText('30 archer(s) created').waitFor()
    await expectAccessible(page)
    await dialog.getByRole('button', { name: 'Close' }).last().click()
    await page.getByPlaceholder('Filter registered archers').fill('guest20')
    // GUEST20 is the archer whose class was corrected, so finding him shows that he was imported
    // with the rest.
    await page.getByRole('rowheader', { name: 'GUEST20 Guy' }).waitFor()
  })
})
