/*
 * Checks that the ceremony somebody picked is the one added, although a colleague's arrives
 * between the choice and the click on Add.
 */
import { test } from 'vitest'
import { createAwardsStore } from '../../app/core/engine/awards/awards.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { useEdition } from './support/edition'
import { openScreen } from './support/screens'

const { openPage, withDatabase } = useEdition('web')

test('a ceremony that somebody chooses is added, whatever colleagues add meanwhile', async () => {
  await withDatabase((db) => insertCompetition(db, createCompetition({ archers: 40, individualEvents: 2 })))
  const page = await openPage()
  await page.getByRole('heading', { level: 1 }).waitFor()
  await openScreen(page, '/awards?tournamentId=1', 'Victory ceremonies')
  const offered = page.getByRole('combobox', { name: 'Add a ceremony' })
  const chosen = await offered.getByRole('option').last().innerText()
  await offered.selectOption({ label: chosen })

  await withDatabase((db) => createAwardsStore(db).addCeremony(1, { event: 'CLS1F', finEvent: 1 }))
  const ceremonies = page.getByRole('table').getByRole('rowheader')
  // Waits until the page shows the colleague's ceremony; clicking Add earlier would not test a
  // choice made before the list changed.
  await ceremonies.first().waitFor()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  // The option's text goes on after a dash, and the row is looked up by the part before it.
  await ceremonies.filter({ hasText: chosen.split(' — ')[0]! }).waitFor()
})
