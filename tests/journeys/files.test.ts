/*
 * Exports a competition through the menu and imports the same file again under another code, in
 * each edition. The downloaded bytes are offered twice, first under a name that must be refused,
 * then under their own. The import is done when the dialog reports it and the page shows the copy
 * with its new code.
 */
import { readFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('gives a competition out as a file, and takes it in again beside the first', async () => {
    const page = await openPage()
    await page.getByRole('heading', { level: 1 }).waitFor()
    await withDatabase(async (db) => {
      const competition = createCompetition()
      Object.assign(competition.Tournament[0]!, { ToName: 'Coupe', ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
      // Adds a row to a table whose name the dialog must mention once the import is through.
      await db.execute('INSERT INTO CasTeam (CaTournament) VALUES (1)')
    })
    // The competition was written behind the page's back, after it had opened, so it shows only
    // after a reload.
    await page.reload()
    await page.getByRole('heading', { level: 1, name: 'Coupe' }).waitFor()

    const download = page.waitForEvent('download')
    await page.getByRole('button', { name: 'Tournament actions' }).click()
    await page.getByRole('menuitem', { name: 'Export tournament' }).click()
    const file = await download
    expect(file.suggestedFilename()).toBe('TEST1.ianseo')

    await page.getByRole('button', { name: 'Import' }).click()
    const dialog = page.getByRole('dialog')
    const buffer = readFileSync(await file.path())
    // Bytes and MIME type are the same for both attempts, so the file name alone decides that
    // 'list.txt' is turned down.
    const choose = (name: string) =>
      dialog.locator('[name=tournament]').setInputFiles({ name, mimeType: 'application/octet-stream', buffer })
    await choose('list.txt')
    await dialog.getByText('Use an Ianseo tournament file or a recovery kit.').waitFor()
    await choose('TEST1.ianseo')
    const code = dialog.getByRole('textbox', { name: 'New tournament code' })
    await code.waitFor()
    await expectAccessible(page)
    // The code is tidied on the way in: 'ne-w 2' loses its hyphen and space and is put in
    // capitals, giving NEW2.
    await code.fill('ne-w 2')
    await code.press('Enter')
    await dialog.getByText('Tournament imported.').waitFor()
    await dialog.getByText('CasTeam').waitFor()
    await expectAccessible(page)
    await dialog.getByRole('button', { name: 'Close' }).last().click()
    await page.getByRole('heading', { level: 1, name: 'Coupe (NEW2)' }).waitFor()
  })
})
