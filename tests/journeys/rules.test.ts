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
    const sql = 'SELECT EvCode, EvFinalFirstPhase, EvWinnerFinalRank FROM Events WHERE EvCodeParent = ?'
    expect(await db.query(sql, ['CLS1H'])).toEqual([{ EvCode: 'CLS1HR05', EvFinalFirstPhase: 2, EvWinnerFinalRank: 5 }])
  })
})
