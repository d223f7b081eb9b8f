/*
 * Checks in each edition that a competition comes back from a copy, first after a change and then
 * after its deletion. The first copy is made by hand, and the second restore uses the one kept
 * before the deletion. `title` and `dialog` are locators, looked up anew at each use, so they
 * serve for both restores.
 */
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createCompetition, insertCompetition } from '../support/competition'
import { EDITIONS, useEdition } from './support/edition'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('goes back to a copy that was made on the home screen', async () => {
    const competition = createCompetition()
    Object.assign(competition.Tournament[0]!, { ToName: 'Before', ToWhenFrom: localDay(), ToWhenTo: localDay() })
    await withDatabase((db) => insertCompetition(db, competition))
    const page = await openPage()
    const title = page.getByRole('heading', { level: 1 })
    await title.filter({ hasText: 'Before' }).waitFor()

    await page.locator('[data-role=shell-feature-actions] button').first().click()
    // No locale is set here, so texts are matched in English and in French.
    await page.getByText(/^(Backups|Sauvegardes)$/).click()
    await page.locator('[data-role=backup-now]').click()
    const dialog = page.getByRole('dialog')
    // The copy must be listed before the name changes, or it could hold the new name.
    await dialog.getByText(/^(Made by hand|À la main)/).waitFor()

    await withDatabase((db) => db.execute("UPDATE Tournament SET ToName = 'After'"))
    // A click needs exactly one match, so there may be just one copy made by hand.
    await dialog.locator('[data-restore$=manual]').click()
    await page.locator('[data-role=confirm]').click()
    // Restoring keeps a copy of the state it replaces.
    await dialog.getByText(/^(Before a copy was restored|Avant une restauration)/).waitFor()
    await page.keyboard.press('Escape')
    await title.filter({ hasText: 'Before' }).waitFor()
    await withDatabase(async (db) =>
      expect(await db.query('SELECT ToName FROM Tournament')).toEqual([{ ToName: 'Before' }]),
    )

    // Deleted by mistake, it comes back from the empty home screen.
    await page.locator('[data-role=shell-feature-actions] button').first().click()
    await page.getByText(/^(Delete tournament|Supprimer le concours)$/).click()
    // The deletion is confirmed by typing the competition's code.
    await page.locator('[data-role=retyped]').fill(String(competition.Tournament[0]!.ToCode))
    await page.locator('[data-role=confirm]').click()
    await title.filter({ hasText: /Welcome|Bienvenue/ }).waitFor()
    await page.getByRole('button', { name: /^(Backups|Sauvegardes)$/ }).click()
    await dialog.locator('[data-restore$=before_delete]').click()
    await page.locator('[data-role=confirm]').click()
    await title.filter({ hasText: 'Before' }).waitFor()
  })
})
