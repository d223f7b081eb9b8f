/*
 * Walks through rule sets in the desktop edition, from making a competition to handing its rules
 * on. The first test creates one from a built-in set, changes an event on its screen and checks
 * what that wrote to the database. The second creates another from a federation's set and
 * downloads its rules as a zip. It relies on the English locale that the first test stored, as it
 * finds its buttons by their English names.
 */
import { expect, test } from 'vitest'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { expectAccessible } from './support/accessibility'
import { useEdition } from './support/edition'

const { openPage, withDatabase } = useEdition('desktop')

test('a click makes a competition of a rule set, whose events then change on its own screen', async () => {
  await withDatabase((db) => createSettingsStore(db).setSetting('locale', 'en'))
  const page = await openPage()
  await page.getByRole('link', { name: 'Create my first tournament' }).click()
  await page.getByRole('button', { name: 'Outdoor Target Archery' }).click()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'TAE' }).first().click()
  await page.getByRole('button', { name: 'Rules', exact: false }).first().click()
  await page.getByRole('button', { name: 'CLS1H' }).click()
  await page.getByRole('combobox', { name: 'Places told apart' }).selectOption('Top 8')
  await page.getByRole('combobox', { name: 'First finals round' }).selectOption('1/4 (8)')
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('Rule item saved.').waitFor()
  await expectAccessible(page)

  await withDatabase(async (db) => {
    // Telling eight places apart from the quarter-finals on needs a second bracket under CLS1H:
    // the four who lose there play on from the semi-finals, phase 2, and whoever wins that bracket
    // is fifth.
    const sql = 'SELECT EvCode, EvFinalFirstPhase, EvWinnerFinalRank FROM Events WHERE EvCodeParent = ?'
    expect(await db.query(sql, ['CLS1H'])).toEqual([{ EvCode: 'CLS1HR05', EvFinalFirstPhase: 2, EvWinnerFinalRank: 5 }])
  })
})

test('a competition is made of a federation’s set, and its rules leave as a set for Ianseo', async () => {
  const page = await openPage()
  await page.getByRole('button', { name: 'Modules' }).click()
  await page.getByRole('link', { name: 'Ianseo rule sets' }).click()
  await page.getByRole('button', { name: 'Sélectif para salle 18 m' }).click()
  await page.getByRole('button', { name: 'Create a competition with this set' }).click()
  await page.getByRole('textbox', { name: 'Name' }).fill('Para Cup')
  await page.getByRole('textbox', { name: 'Competition code' }).fill('para')
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await page.getByRole('heading', { level: 1, name: 'Para Cup' }).waitFor()

  await page.getByRole('link', { name: 'Ianseo rule sets' }).click()
  await page.getByRole('tab', { name: 'Export the open competition' }).click()
  // The export is shown as script before it is downloaded; this line of it creates the division of
  // the competition that is open.
  await page.getByText("CreateDivision($TourId, 1, 'OPCL'").waitFor()
  await expectAccessible(page)
  // The wait starts before the click, without await, since a download that began earlier would be
  // missed.
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download the set' }).click()
  // The competition code was typed as "para", yet stands in capitals in the file's name.
  expect((await download).suggestedFilename()).toBe('ianseo-set-MWPARA.zip')
})
