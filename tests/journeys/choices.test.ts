/*
 * Two browser journeys over one seeded competition check that a choice made on an open page
 * outlives a colleague's change. Each makes its choice, writes the colleague's change to the
 * database through a store, and waits until the page shows that change. Only then does it use or
 * read the first choice, so the order of these steps is the test itself.
 */
import { beforeAll, expect, test } from 'vitest'
import { createAwardsStore } from '../../app/core/engine/awards/awards.store'
import { createRecordsStore } from '../../app/core/engine/records/records.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { useEdition } from './support/edition'
import { openScreen } from './support/screens'

const { openPage, withDatabase } = useEdition('web')

beforeAll(() => withDatabase((db) => insertCompetition(db, createCompetition({ archers: 40, individualEvents: 2 }))))

test('a ceremony that somebody chooses is added, whatever colleagues add meanwhile', async () => {
  const page = await openPage()
  await page.getByRole('heading', { level: 1 }).waitFor()
  await openScreen(page, '/awards?tournamentId=1', 'Victory ceremonies')
  const offered = page.getByRole('combobox', { name: 'Add a ceremony' })
  const chosen = await offered.getByRole('option').last().innerText()
  await offered.selectOption({ label: chosen })

  // This comes after the choice and before the click on Add. The wait for a row header proves that
  // the page has drawn the colleague's ceremony; without it the click could come first and nothing
  // would be tested.
  await withDatabase((db) => createAwardsStore(db).addCeremony(1, { event: 'CLS1F', finEvent: 1 }))
  const ceremonies = page.getByRole('table').getByRole('rowheader')
  await ceremonies.first().waitFor()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await ceremonies.filter({ hasText: chosen.split(' — ')[0]! }).waitFor()

  // On iPhones a row holds nothing that is placed within it: that would cover what stands below the table.
  await page.addStyleTag({ content: 'tr { position: static !important }' })
  // The topmost element at the button's centre has to be the button itself, so whatever is laid
  // over that point makes this false.
  const isOnTop = (button: Element) => {
    const { x, y, width, height } = button.getBoundingClientRect()
    return document.elementFromPoint(x + width / 2, y + height / 2) === button
  }
  expect(await page.getByRole('button', { name: 'Add', exact: true }).evaluate(isOnTop)).toBe(true)
})

test('lists of records stay ticked while a colleague imports another one', async () => {
  const importList = (recordCode: string) =>
    withDatabase((db) =>
      createRecordsStore(db).importRecords(1, {
        rows: [{ recordCode, recordLabel: '70 m', category: 'CLS1F', total: 650 }],
      }),
    )
  await importList('CLUB')
  const page = await openPage()
  await page.getByRole('heading', { level: 1 }).waitFor()
  await openScreen(page, '/records?tournamentId=1', 'Records')
  const list = page.getByRole('checkbox', { name: 'CLUB' })
  await list.check()

  await importList('REGION')
  await page.getByRole('checkbox', { name: 'REGION' }).waitFor()
  // The wait for REGION matters here: read any sooner, the tick would be that of the list before
  // the import.
  expect(await list.isChecked()).toBe(true)
  await page.getByRole('button', { name: 'Use the ticked lists' }).click()
  await page.getByRole('row', { name: 'CLS1F 70 m' }).waitFor()
})
