/*
 * Follows one run-archery race on screen, in each edition, from the setup of phases to the list of
 * finalists. It is a single long test in which every stage lives on the one before: the bibs typed
 * on the start list are called at the race entry, and the times and penalties entered there decide
 * who goes on. Between these stages it provokes mistakes, such as an unlikely time, an unreadable
 * one, a reload and a stray key, and checks that the data survives them.
 */
import { describe, expect, test } from 'vitest'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { insertRaces } from '../support/races'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen, read, whenFocused } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('runners start, come in bib by bib, pay for what they missed, and go on to the final', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      await insertRaces(db, { archers: 12, individualEvents: 1, teamEvents: 0 })
    })
    // So wide that the list stands beside the athlete.
    const page = await openPage({ viewport: { width: 1600, height: 900 } })
    await page.getByRole('heading', { level: 1 }).waitFor()
    await openScreen(page, '/run-archery?tournamentId=1', 'Run Archery')
    await expectAccessible(page)
    await page.getByRole('button', { name: 'Apply the advised phases' }).click()
    await page.getByText('Set up: 10 in the finals.').waitFor()

    await page.getByRole('tab', { name: 'Starts' }).click()
    await page.getByRole('button', { name: 'Enter everybody' }).click()
    await page.getByText('12 of 12 racing').waitFor()
    await page.getByRole('button', { name: 'Draw the start list' }).click()
    await page.getByRole('button', { name: 'Draw the order and set the times' }).click()
    await page.getByText('Start list ready.').waitFor()
    const starts = page.getByRole('textbox', { name: /^Start, / })
    // Reads the labels of the start fields, not their values: the labels tell the order, while the
    // times are meant to change.
    const order = () => starts.evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel))
    const drawn = await order()
    const openDraw = async () => {
      await page.getByRole('button', { name: 'Draw the start list' }).click()
      await whenFocused(page.getByRole('dialog'))
    }
    await openDraw()
    await page.getByLabel('First start').fill('10:30')
    await page.getByRole('button', { name: 'Recompute the times, same order' }).click()
    await expect.poll(() => starts.first().inputValue()).toBe('10:30')
    expect(await order()).toEqual(drawn)
    await openDraw()
    await page.getByLabel('First start').fill('10:45')
    // Enter in the field has to act like the button for the same order. Had it drawn again, the
    // comparison below would fail.
    await page.getByLabel('First start').press('Enter')
    await expect.poll(() => starts.first().inputValue()).toBe('10:45')
    expect(await order()).toEqual(drawn)

    // Bibs are typed down their column.
    const bibs = page.getByRole('textbox', { name: /^Bib, / })
    await bibs.first().focus()
    // Each Enter has to lead to the next field, so that the twelve bibs from 101 to 112 fill the
    // column without a click.
    for (let bib = 101; bib <= 112; bib++) await page.keyboard.type(`${bib}\n`)
    await expect.poll(() => bibs.last().inputValue()).toBe('112')
    await expectAccessible(page)

    await page.getByRole('tab', { name: 'Race entry' }).click()
    const search = page.getByRole('searchbox', { name: 'Bib or name' })
    await search.focus()
    // With a point in place of the colon, 6.22 is read as about six seconds, and the screen asks
    // before it believes that.
    await page.keyboard.type('101\n6.22\n')
    await page.getByText('0:06.2 for 1200 m? Check the time').waitFor()
    await page.getByRole('button', { name: 'Save anyway' }).click()
    // Calls 101 again and replaces the unlikely time that was just saved.
    await page.keyboard.type('101\n6:22.1\n')
    // Bib 102 gets 7:12 and so on up to 7:21 for 111. Bibs and times alternate, so each Enter has
    // to put the keyboard where the next one belongs. Bib 112 gets no time and is the one still
    // out.
    for (let bib = 102; bib <= 111; bib++) await page.keyboard.type(`${bib}\n7:${bib - 90}\n`)
    await page.getByText('1 still out').waitFor()

    // A press that leaves a field meets what it was meant for, whatever the field then says.
    const press = (name: RegExp) => page.getByRole('button', { name }).click({ delay: 100 })
    const runningTime = page.getByLabel('Running time')
    await press(/^101 /)
    // This is no time, yet the press on DNF that leaves the field must still take effect.
    await runningTime.fill('soon')
    await press(/^DNF/)
    await page.getByRole('button', { name: /^DNF/, pressed: true }).waitFor()
    // Takes the DNF back, as 101 is expected with a rank in the results further down.
    await press(/^Ranked/)
    await runningTime.fill('6:22.1')
    await press(/^102 /)
    await page.locator('.race-athlete .race-bib').getByText('102').waitFor()

    // Nor does a reload lose what stands in a field.
    const note = page.getByLabel('Referees’ note')
    await note.fill('Targets reset')
    await page.reload()
    await page.getByRole('tab', { name: 'Race entry' }).click()
    await press(/^102 /)
    await expect.poll(() => note.inputValue()).toBe('Targets reset')

    // A stray key takes no time away.
    await page.keyboard.type('102\n')
    // Empties the time of 102, which Enter would then remove. Escape at the question keeps the
    // 7:12.0 that puts this runner first in the finals.
    await page.keyboard.press('Delete')
    await page.keyboard.press('Enter')
    await page.getByText('Remove the time 7:12.0?').waitFor()
    await read(page)
    await page.keyboard.press('Escape')
    await search.focus()

    await page.keyboard.type('101\n')
    const hits = page.getByRole('group', { name: 'Spots hit' }).first()
    // No spot hit leaves four penalty loops, and none of them has been run yet.
    await hits.getByRole('button', { name: '0' }).click()
    await page.getByText('4 loop(s) not run').waitFor()
    await expectAccessible(page)

    await page.getByRole('tab', { name: 'Results' }).click()
    // The loops not run cost three minutes: 6:22.1 becomes 9:22.1. The best time thus falls behind
    // the ten runners from 7:12 to 7:21, to rank 11.
    await page.getByRole('row', { name: /^11 .*101 .*9:22\.1/ }).waitFor()
    await expectAccessible(page)
    await page.getByRole('button', { name: 'Send the qualified athletes to the finals' }).click()
    await page.getByText(/^Without a time or a status, and so left out: 112/).waitFor()
    // Leaves out 112 and sends the ten best, 102 to 111; 101 has just missed it in eleventh place.
    await page.getByRole('button', { name: 'Send the others' }).click()
    await page.getByText('10 sent to the finals.').waitFor()
    await page.getByRole('button', { name: 'Finals', pressed: true }).waitFor()
    // The fastest of those sent, 102 with 7:12, stands first on the start list of the finals.
    expect(
      await page
        .getByRole('textbox', { name: /^Bib, / })
        .first()
        .inputValue(),
    ).toBe('102')
  })
})
