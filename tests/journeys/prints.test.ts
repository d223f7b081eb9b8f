/*
 * Prints and downloads the papers of the printouts screen, once per edition, starting from the
 * bracket that leads there. Each paper has its own form, which the helpers find by name before
 * they press its button. The database is changed while the screen stays open, so the test also
 * shows that a paper follows the current state of the bracket.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createBracketStore } from '../../app/core/engine/finals/bracket.store'
import { publicationChoice } from '../../app/core/engine/registrations/entry-privacy.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { readPrinted } from './support/printed'
import { openScreen, pressAgain } from './support/screens'

/**
 * The exact name keeps a form apart from others whose names merely contain it.
 */
const cardOf = (page: Page, name: string) => page.getByRole('form', { name, exact: true })

const print = (page: Page, name: string) =>
  readPrinted(page, () => pressAgain(cardOf(page, name).getByRole('button', { name: 'Print' })))

async function download(page: Page, name: string) {
  // The listener is set up before the button is pressed, so that a fast download is not missed.
  // The path is given once the file is complete, and only then is it read.
  const downloaded = page.waitForEvent('download')
  await pressAgain(cardOf(page, name).getByRole('button', { name: 'Download' }))
  const file = await downloaded
  return { name: file.suggestedFilename(), bytes: await readFile(await file.path()) }
}

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('the next cards are printed from their bracket, and all other papers beside them', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 12, individualEvents: 1, teamEvents: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      // The surname is made easy to search for and the first name is emptied, so "Shy" is the one
      // word that can give this archer away. The choice stored below makes the same archer oppose
      // publication.
      Object.assign(competition.Entries[0]!, { EnFirstName: 'Shy', EnName: '' })
      await insertCompetition(db, competition)
      await createBracketStore(db).shootOff(1, 'CLS1F')
      await db.transaction([publicationChoice(db, 1, competition.Entries[0]!.EnId, true)])
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/finals', 'Elimination brackets')
    await page.getByRole('link', { name: 'Print the next score cards' }).click()
    await page.getByRole('heading', { level: 1, name: 'Printouts' }).waitFor()
    await expectAccessible(page)

    const cards = cardOf(page, 'Match score cards')
    // The event comes along from the bracket. It is polled because the heading can be there before
    // the field has its value.
    await expect.poll(() => cards.getByLabel('Event', { exact: true }).inputValue()).toBe('CLS1F')
    const pages = await print(page, 'Match score cards')
    expect(pages).toHaveLength(2)
    expect(pages[0]).toContain('Arc classique Senior 1 Femme · Quarter-finals')

    // Somebody enters a round meanwhile, and the next cards are those of the semi-finals.
    await withDatabase(async (db) => {
      // The four quarter-finals are the pairs 8 and 9, 10 and 11, 12 and 13, 14 and 15. The even
      // side wins each of them 6 to 0, which leaves the semi-finals as the next round.
      for (const matchNo of [8, 10, 12, 14]) {
        const sides = [
          { matchNo, score: 6 },
          { matchNo: matchNo + 1, score: 0 },
        ]
        await createBracketStore(db).enterMatch(1, 'CLS1F', matchNo, { sides, mode: 'result' })
      }
    })
    // The page was not reloaded, so the round has to be worked out anew when the cards are
    // printed.
    expect((await print(page, 'Match score cards'))[0]).toContain('Arc classique Senior 1 Femme · Semi-finals')

    await cardOf(page, 'Start list by target').getByLabel('Line under the title').fill('Draft')
    expect((await print(page, 'Start list by target'))[0]).toEqual(expect.arrayContaining(['Draft', 'Archer']))
    for (const name of ['Results by category', 'Ranking by event', 'Results book']) {
      const named = async () => {
        // Joined into one text, because a name can be spread over several pieces. The word
        // boundaries keep "shy" from matching inside a longer word, and case is ignored since
        // papers may print names in capitals.
        const text = (await print(page, name)).flat().join(' ')
        return [/\bshy\b/i, /archer #/i].map((pattern) => pattern.test(text))
      }
      expect(await named()).toEqual([true, false])
      // Ticking the box must swap the name for a number: the pair turns from [true, false] to
      // [false, true]. Testing both halves rules out a paper that simply drops the archer.
      await cardOf(page, name).getByLabel('Some archers oppose publication').check()
      expect(await named()).toEqual([false, true])
    }
    const calendar = await download(page, 'Programme for calendars')
    expect([calendar.name, calendar.bytes.toString().split('\r\n')[0]]).toEqual([
      'test1-programme.ics',
      'BEGIN:VCALENDAR',
    ])
    const workbook = await download(page, 'Results as a spreadsheet')
    // A spreadsheet of this kind is a ZIP archive and starts with the letters PK. Reading as
    // latin1 gives one character per byte.
    expect([workbook.name, workbook.bytes.toString('latin1', 0, 2)]).toEqual(['test1-results.xlsx', 'PK'])
  })
})
