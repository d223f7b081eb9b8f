/*
 * Prints score cards for six archers in each edition and follows the PDF down both ways it can
 * reach the user. The first print must open a popup on a blob URL, whose bytes are read back and
 * searched for target places. Then `window.open` is made to return null, so the same cards, now
 * asked for through the command search, have to arrive as a download. The popup part has to come
 * first, because the override stays until the page is loaded anew.
 */
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { textsOf } from '../support/pdf-text'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('score cards come in a window of their own, or as a download, and name who has none', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 6, arrows: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      // Takes the place from the sixth archer, which is the 1 that the message about missing cards
      // must count.
      Object.assign(competition.Qualifications[5]!, { QuTarget: 0, QuLetter: '', QuTargetNo: '' })
      await insertCompetition(db, competition)
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/results', 'Results')
    // Listening starts before the clicks, since a popup that opened before the wait began would be
    // missed.
    const opened = page.waitForEvent('popup')
    await page.getByRole('button', { name: 'Actions' }).click()
    await page.getByRole('menuitem', { name: 'Score cards' }).click()
    await page.getByRole('menuitem', { name: 'Complete' }).click()
    const shown = await opened
    await shown.waitForURL(/^blob:/)
    // A blob URL can be read only from the origin that made it, so the page fetches it, not the
    // test.
    const bytes = await page.evaluate(async (url) => [...(await (await fetch(url)).bytes())], shown.url())
    await shown.close()
    const pages = await textsOf(Uint8Array.from(bytes))
    expect(pages.map((texts) => texts.filter((text) => /^\d[A-D]$/.test(text)).join(' '))).toContain('1A 1B 1C 1D')
    await page.getByText('Archers without a card: 1').waitFor()

    const downloads: string[] = []
    page.on('download', (download) => downloads.push(download.suggestedFilename()))
    const runCommand = async (name: string) => {
      await page.keyboard.press('Control+k')
      await page.getByRole('combobox', { name: 'Search' }).fill(name)
      await page.getByRole('option', { name }).click()
    }
    await page.evaluate(() => {
      window.open = () => null
    })
    const downloaded = page.waitForEvent('download')
    await runCommand('Print score sheets')
    await downloaded
    await runCommand('Print the lists of participants')
    await page.getByRole('menuitem', { name: 'Check-in list' }).waitFor()
    // Comparing the whole list also proves that the participants command opened a menu and
    // downloaded nothing.
    expect(downloads).toEqual(['grand-prix-du-val-de-loire-score-cards.pdf'])
  })
})
