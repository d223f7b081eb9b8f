/*
 * Prints documents from five screens, once per edition, and looks for telling texts in the PDFs.
 * The helper chooses from a screen's menu, catches the window that opens and hands the document's
 * texts back as one flat list. Expectations therefore match whole pieces of text, not parts of
 * them.
 */
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { optOutParameter, PRIVACY_MODULE } from '../../app/core/engine/registrations/entry-privacy'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { textsOf } from '../support/pdf-text'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen } from './support/screens'

/** Chooses from the screen's menu, and reads the document in the window that opens. */
async function print(page: Page, ...choices: string[]) {
  await page.getByRole('button', { name: 'More actions' }).first().click()
  // Waiting has to begin before the clicks, or a window that opens quickly would be missed.
  const opened = page.waitForEvent('popup')
  // The choices lead through the menu one after another, submenus included. The name must match
  // exactly: "Results of session 1" is also the beginning of the entry for the anonymised list.
  for (const name of choices) await page.getByRole('menuitem', { name, exact: true }).click()
  const shown = await opened
  await shown.waitForURL('blob:**')
  // A blob address is known only to the browser that made it, so the page itself fetches the file.
  // The bytes travel back as plain numbers because evaluate serialises its result.
  const bytes = await page.evaluate(async (address) => {
    const file = await (await fetch(address)).arrayBuffer()
    return [...new Uint8Array(file)]
  }, shown.url())
  await shown.close()
  return (await textsOf(new Uint8Array(bytes))).flat()
}

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('prints the lists, the results, the programme and the field plan from their screens', async () => {
    await withDatabase(async (db) => {
      const competition = createCompetition({ archers: 8 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
      // Entry 10001 opts out of being named, and the list for publication further down has to show
      // "Archer #10001" for it.
      await createSettingsStore(db, PRIVACY_MODULE, 1).setSetting(optOutParameter(10001), '1')
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()

    await openScreen(page, '/registrations', 'Registrations')
    expect(await print(page, 'Check-in list')).toEqual(expect.arrayContaining(['Check-in desk list', 'BERTRAND Anaïs']))
    await openScreen(page, '/results', 'Results')
    expect(await print(page, 'Results of session 1', 'All clubs')).toEqual(
      expect.arrayContaining(['Qualification results', 'BERTRAND Anaïs', '664']),
    )
    expect(await print(page, 'Results of session 1 for publication (anonymised)')).toContain('Archer #10001')
    await openScreen(page, '/field', 'Field of play')
    expect(await print(page, 'Generate field plan PDF', 'Current session - auto layout')).toContain('70m')
    await openScreen(page, '/tournament', 'Grand Prix')
    expect(await print(page, 'Export tournament schedule PDF')).toContain('Grand Prix du Val de Loire')
  })
})
