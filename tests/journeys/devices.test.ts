/*
 * A simulated tablet and a real page share one competition, from the assignment of the device to
 * the arrows on the card. The tablet's first end is imported, then corrected while the card has
 * been changed elsewhere, and the page has to ask which one counts. Its second end arrives as a
 * typed code, with the tablet offline. The last query reads both ends from the same card, so each
 * step relies on those before it.
 */
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createResultsStore } from '../../app/core/engine/results/results.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { qrCodesIn } from '../support/pdf-codes'
import { createScorekeeper } from '../support/scorekeeper'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen, whenFocused } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('a device is put on a target, its ends are taken in, and a card comes in as a code', async () => {
    // The whole journey runs inside this callback, because the tablet and the stores need the open
    // database between the steps on the page.
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 122, arrows: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
      const tablet = await createScorekeeper(db, 1).register('AB12')
      const end = { session: 1, target: 3, letter: 'A', distance: 1 }

      const page = await openPage()
      await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
      await openScreen(page, '/devices', 'Scoring devices')
      await page.locator('[data-key="1-3"] [data-slot]').first().click()
      const assignment = page.getByRole('dialog', { name: 'Assign a device' })
      // The target is filled in: the code is typed at once.
      await assignment.getByRole('textbox', { name: 'Device code' }).and(page.locator(':focus')).waitFor()
      // Keys go to whatever has the focus, hence the wait for the focused field before this. The
      // code is typed in small letters and has to find the device registered as AB12.
      await page.keyboard.type('ab12')
      await page.keyboard.press('Enter')
      // What it still lacks stands in front.
      const drawer = page.getByRole('dialog', { name: 'Device AB12' })
      await drawer.getByRole('button', { name: 'Groups & sequences…' }).click()
      const groups = page.getByRole('dialog', { name: 'Groups & sequences' })
      await groups.getByRole('combobox', { name: 'Session' }).selectOption('1')
      await groups.getByRole('button', { name: 'Save sequence' }).click()
      await page.getByText('Sequence updated for this group.').waitFor()
      // Closes the groups alone: the drawer beneath is still needed to enable the device.
      await page.keyboard.press('Escape')
      await drawer.getByRole('button', { name: 'Enable device' }).click()
      await drawer.getByRole('button', { name: 'Disable device' }).waitFor()
      await expectAccessible(page)
      await page.keyboard.press('Escape')
      await page.locator('[data-key="1-3"] [data-device]').waitFor()

      await tablet.poll()
      await page.locator('[data-key="1-3"] [data-device]').waitFor()
      // Entered on the tablet first; the poll that follows comes before the page is asked to
      // import, which then has to count one end.
      tablet.enter({ ...end, end: 1, arrows: 'LKJIIA' })
      await tablet.poll()
      await page.getByRole('button', { name: 'Import & ranking…' }).first().click()
      const panel = page.getByRole('dialog', { name: 'Import & ranking' })
      await panel.getByRole('button', { name: 'Import pending scores' }).click()
      await page.getByText('Ends imported: 1.').waitFor()

      // The judge has called a miss, and the tablet corrects another arrow: the open panel shows both.
      const [{ QuId }] = (await db.query<{ QuId: number }>(
        "SELECT QuId FROM Qualifications WHERE QuSession = 1 AND QuTarget = 3 AND QuLetter = 'A'",
      )) as [{ QuId: number }]
      // Key 1 is the first arrow, so the card now holds AKJIIA while the tablet is about to send
      // LKJIIB. They differ in the first arrow and the last.
      await createResultsStore(db).setArrowString(1, { QuId, serie: 1, arrows: { 1: 'A' } })
      tablet.enter({ ...end, end: 1, arrows: 'LKJIIB' })
      await tablet.poll()
      // Stands for the window coming in front again, upon which the page reads what has changed.
      await page.evaluate(() => window.dispatchEvent(new Event('focus')))
      const waiting = panel.getByRole('listitem').filter({ hasText: '3A: somebody has typed other arrows here' })
      // This is the card, AKJIIA, with its miss in front. The last arrow is a miss here as well,
      // since the tablet's correction to B has not been written yet.
      await waiting.getByText('M X 9 8 8 M').waitFor()
      await expectAccessible(page)
      // Takes the tablet's end over the card's, the judge's miss included: the final check finds L
      // in the first place again.
      await waiting.getByRole('button', { name: 'Write here' }).click()
      await page.getByText('Written on the card.').waitFor()
      await waiting.waitFor({ state: 'detached' })

      // Group A scores the first session, so that the second one needs another.
      await page.keyboard.press('Escape')
      // The key is made of session and target, so this is target 1 of session 2.
      await page.locator('[data-key="2-1"]', { hasText: 'Session 2' }).locator('[data-slot]').first().click()
      await assignment.getByText('Nothing is chosen yet for group B: have it score session 2 afterwards.').waitFor()
      await assignment.getByRole('button', { name: 'Cancel' }).click()
      await page.getByRole('button', { name: 'Provisioning…' }).click()
      const provisioning = page.getByRole('dialog', { name: 'Provisioning' })
      await provisioning.getByRole('textbox', { name: 'Server URL' }).fill('http://field.example/')
      await provisioning.getByRole('textbox', { name: 'Access PIN' }).fill('1234')
      await provisioning.getByRole('button', { name: 'Save' }).click()
      // Waits for the second code, as the screenshot below must show both.
      await page.locator('.devices-code svg').nth(1).waitFor()
      // The codes are read from the picture, as a camera would do, and come in the order set-up,
      // then connection.
      const [setUp, connection] = await qrCodesIn(await page.locator('.devices-codes').screenshot())
      // The connection holds the address as it was typed, and the PIN behind the competition's
      // code and a bar. Nothing else may stand in it, whereas the set-up is checked for one value
      // only.
      expect(JSON.parse(connection!)).toEqual({ u: 'http://field.example/', c: 'TEST1|1234' })
      expect(JSON.parse(setUp!)).toMatchObject({ askTotals: 0 })
      await page.keyboard.press('Escape')

      await page.getByRole('button', { name: 'Import & ranking…' }).first().click()
      // From here the tablet counts as offline, so the second end reaches the page through the
      // text of its code.
      tablet.isOnline = false
      tablet.enter({ ...end, end: 2, arrows: 'KKKJJJ' })
      await whenFocused(panel)
      await panel.getByRole('textbox', { name: 'Recover a device offline' }).fill(tablet.codeText(1))
      await page.keyboard.press('Enter')
      await panel.getByRole('status').getByRole('listitem').waitFor()
      await expectAccessible(page)
      const [card] = await db.query<{ QuD1Arrowstring: string }>(
        "SELECT QuD1Arrowstring FROM Qualifications WHERE QuSession = 1 AND QuTarget = 3 AND QuLetter = 'A'",
      )
      // Six arrows an end: LKJIIB fills places 1 to 6 and KKKJJJ places 7 to 12. Blanks at the end
      // of the column are cut off first.
      expect(card!.QuD1Arrowstring.trimEnd()).toBe('LKJIIBKKKJJJ')
    })
  })
})
