/*
 * Plays a pool-play competition through the browser, once for each edition. The first test stores
 * a competition, has its matches drawn and dated, enters two scores and reads the standings. The
 * second inserts nothing: it takes up the competition the first one left behind, so the two must
 * run in this order. Between clicks, the database is written directly to stand for a colleague,
 * and a focus event makes the page read it again.
 */
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen, pressAgain } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('pools are drawn and planned, a match is entered, and what is typed for another stays', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 48, individualEvents: 4, teamEvents: 1 })
      // The competition lasts just today by the local calendar, so it is a current one on whatever
      // day the test runs.
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/round-robin', 'Pool play')
    await page.getByLabel('Home and away').check()
    await expectAccessible(page)
    await page.getByRole('button', { name: 'Save and generate the matches' }).click()
    await page.getByRole('heading', { name: 'Match days' }).waitFor()
    for (const [index, day] of ['2027-03-14', '2027-04-18'].entries()) {
      await page.getByLabel('Date').nth(index).fill(day)
    }
    await page.getByRole('button', { name: 'Save the match days' }).click()
    await page.getByText('Match days saved').waitFor()

    await page.getByRole('tab', { name: 'Scoring' }).click()
    const matches = page.getByRole('article')
    // Fills by position: the fields of a match hold all ends of one team first, then those of the
    // other, so eight values are four ends each.
    const type = async (match: number, ends: readonly string[]) => {
      for (const [index, end] of ends.entries()) await matches.nth(match).getByRole('textbox').nth(index).fill(end)
    }
    const save = matches.nth(0).getByRole('button', { name: 'Save score' })
    // A phone beside the targets: the score is corrected before its first entry has got through.
    await page.context().setOffline(edition === 'web')
    await type(0, ['45', '54', '53', '52', '50', '50', '50', '50'])
    await save.click()
    // Corrects only the first end, 45 to 55, while the first save is still held up. The later
    // value has to win.
    await type(0, ['55'])
    await save.click()
    await page.context().setOffline(false)
    await page.getByText('Score saved.').waitFor()

    // By keyboard alone, both teams' ends follow each other, until nobody can catch up any more.
    await matches.nth(1).getByRole('textbox').first().focus()
    // One Enter too many leaves no end out.
    await page.keyboard.press('Enter')
    // The values alternate between the teams: 54-48, 53-0, 52-0. Three ends won settle the match,
    // and the last Enter stores it without a click on the button.
    for (const end of ['54', '48', '53', '0', '52', '0']) {
      await page.keyboard.type(end)
      await page.keyboard.press('Enter')
    }
    await matches.nth(1).getByText('Score saved.').waitFor()
    // No field is clicked first: after the save the keyboard has moved on to the third match,
    // where these 9 points must still stand after the change of tabs below.
    await page.keyboard.type('9')
    await expectAccessible(page)
    await page.getByRole('tab', { name: 'Standings' }).click()
    // The +8 proves that the correction counted: 55-50, 54-50, 53-50 and 52-50 are four ends won
    // at two set points each. With the 45 first typed, one end would have been lost, and 6-2 makes
    // only +4.
    await page.getByRole('row', { name: /^1 .* 1 1 0 0 2 \+8/ }).waitFor()
    await expectAccessible(page)
    await page.getByRole('tab', { name: 'Scoring' }).click()
    await matches.nth(2).getByText('9 pts', { exact: true }).waitFor()
  })

  test('what is typed outlives a reload, and replaces no score of a colleague unseen', async () => {
    const page = await openPage()
    // As if the window came in front again, the page reads what others have stored.
    const readAgain = () => page.evaluate(() => dispatchEvent(new Event('focus')))
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/round-robin?tab=scoring', 'Pool play')
    await page.getByLabel('Rounds').selectOption({ index: 2 })
    // A locator looks its element up anew at each use, so this one still serves after the reload.
    const match = page.getByRole('article').first()
    await match.getByRole('textbox').first().fill('54')
    await page.reload()
    await page.getByText('not saved yet').waitFor()
    await expectAccessible(page)
    // The reload has dropped the chosen round; this button leads back to the match with the
    // unsaved end, and puts the keyboard there.
    await page.getByRole('button', { name: 'Go back to it' }).click()
    expect(await match.getByRole('textbox').first().inputValue()).toBe('54')

    // Without a WHERE, this gives every match the same confirmed score, including the one being
    // typed.
    await withDatabase((db) =>
      db.execute("UPDATE RoundRobinMatches SET RrMatchSetPoints = '50|50|50', RrMatchConfirmed = 1"),
    )
    await readAgain()
    await match.getByText('Now: 50 50 50 – 50 50 50 · Yours: 54').waitFor()
    await expectAccessible(page)
    // Typed where the keyboard already is. The finished entry must not be stored over the
    // colleague's score, but ask for a second save.
    for (const end of ['54', '48', '53', '47', '52', '46']) {
      await page.keyboard.type(end)
      await page.keyboard.press('Enter')
    }
    await match.getByText('Save again to replace it').waitFor()
    await match.getByRole('button', { name: 'Keep the other' }).click()
    // Keeping the other score drops what was typed: the field goes from 54 to the stored 50.
    expect(await match.getByRole('textbox').first().inputValue()).toBe('50')

    // Only half of the number may have been typed.
    await match.getByRole('textbox').first().fill('5')
    const save = match.getByRole('button', { name: 'Save score' })
    // The first press only raises the question; the score is stored by the second.
    await save.click()
    await match.getByText('Only 5 in an end?').waitFor()
    await pressAgain(save)
    await match.getByText('Score saved.').waitFor()

    // Nobody scores on in a competition that is deleted.
    await withDatabase((db) => db.execute('DELETE FROM Tournament'))
    await readAgain()
    await page.getByText('No tournament selected').waitFor()
  })
})
