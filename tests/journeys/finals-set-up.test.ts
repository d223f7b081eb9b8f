/*
 * Sets up finals from the brackets screen, once for a group of two individual events and once for
 * a mixed team event. Both tests start from one competition inserted beforehand; the first works
 * on the individual events and the second on the teams, so they stay out of each other's way. Each
 * goes through its dialogs in the order an organiser needs: format, drawing, then targets and
 * times. Saved values are looked for again on the screen, and the last step lets a colleague
 * change a line-up while its dialog is open.
 */
import type { Page } from 'playwright-core'
import { beforeAll, describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen, whenFocused } from './support/screens'

/** Four events of archers and two of teams, the second one mixed. In the first two events, two archers share a rank. */
function competitionWithTie() {
  const competition = createCompetition({ archers: 48, individualEvents: 4, teamEvents: 2 })
  Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
  // Takes the archers of both S1 classes together, because the first test merges their two events
  // into one group. The tie is meant for that common ranking and need not lie within one event.
  const ids = competition.Entries.filter(({ EnClass }) => EnClass.startsWith('S1')).map(({ EnId }) => EnId)
  const ranked = competition.Qualifications.filter(({ QuId }) => ids.includes(QuId)).toSorted(
    (a, b) => Number(b.QuScore) - Number(a.QuScore),
  )
  const { QuScore, QuGold, QuXnine, QuHits } = ranked[2]!
  // Copies everything that ranks an archer from the third to the fourth, so both stand at rank 3
  // and only arbitration can separate them.
  Object.assign(ranked[3]!, { QuScore, QuGold, QuXnine, QuHits })
  return competition
}

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  // Runs once for both tests of an edition, so what the first one stores is still there for the
  // second.
  beforeAll(() =>
    withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      await insertCompetition(db, competitionWithTie())
    }),
  )

  async function openFinals(tab: string) {
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/finals', 'Elimination brackets')
    await page.getByRole('tab', { name: tab }).click()
    return page
  }
  const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
  const dialog = (page: Page) => page.getByRole('dialog')
  // Also succeeds at once if the dialog has gone already.
  const closed = (page: Page) => dialog(page).waitFor({ state: 'detached' })

  test('a group of two events is drawn in the arbitrated order, entered from paper and put on the field', async () => {
    const page = await openFinals('Advanced')
    await press(page, 'New finals group')
    await page.getByLabel('Label').fill('Open')
    await page.getByLabel('Event code').fill('OPEN')
    for (const event of ['Senior 1 Femme', 'Senior 1 Homme']) {
      await dialog(page).getByRole('checkbox', { name: event }).check()
    }
    // Four more places after the first eight, so the new round is for places 9 to 12. Together
    // with the main bracket, that makes the 2 sub-brackets reported after drawing.
    await page.getByLabel('Add a classification round').selectOption('4')
    await page.getByLabel('Places 9-12').waitFor()
    await expectAccessible(page)
    await press(page, 'Save')
    await closed(page)

    const group = page.getByRole('listitem').filter({ hasText: 'CLS1F + CLS1H' })
    await group.getByRole('button', { name: 'Arbitrate ties' }).click()
    await dialog(page).getByText('Rank 3').waitFor()
    const tied = dialog(page).getByRole('combobox')
    // Puts the two tied archers the other way round, so that the order saved is a decision and not
    // just the one the list proposed.
    await tied.nth(0).selectOption('2')
    await tied.nth(1).selectOption('1')
    await expectAccessible(page)
    await press(page, 'Save arbitration')
    await closed(page)
    await group.getByRole('button', { name: 'Generate bracket' }).click()
    await page.getByText('Bracket generated (2 sub-bracket(s)).').waitFor()
    await expectAccessible(page)

    await page.getByRole('tab', { name: 'Results' }).click()
    await page.getByRole('combobox', { name: 'Events' }).selectOption('OPEN')
    await page.getByRole('heading', { name: 'Places 9 to 12' }).waitFor()
    const scores = page.getByRole('tabpanel').getByRole('textbox')
    await scores.nth(0).focus()
    // Each Enter moves on to the other side's field. 5 against 5 is level, so the match has no
    // winner until the shoot-off is decided.
    for (const score of ['5', '5']) {
      await page.keyboard.type(score)
      await page.keyboard.press('Enter')
    }
    await page.getByText('The scores are level').waitFor()
    await expectAccessible(page)
    await page.getByRole('combobox', { name: 'Shoot-off' }).selectOption({ index: 1 })
    await press(page, 'Save')
    // It is enough that the text is in the page, whether or not it can be seen there.
    await page.getByText('Winner').first().waitFor({ state: 'attached' })

    await page.getByRole('tab', { name: 'Field occupancy' }).click()
    await page.getByRole('button', { name: 'Semifinals' }).click()
    await page
      .getByLabel(/^Target/)
      .first()
      .fill('12')
    await page.getByLabel(/^Time/).nth(1).fill('14:30')
    // Leaving the field hands the time over, and only then can the count of changed matches
    // include it.
    await page.getByLabel(/^Time/).nth(1).press('Tab')
    await page.getByText('Matches changed: 2').waitFor()
    await expectAccessible(page)
    await press(page, 'Save')
    await page.getByText('Schedule saved.').waitFor()
    // Only 12 was typed; the 13 beside it is worked out from that.
    await page.getByText('+ 13').waitFor()
  })

  test('a mixed team event gets its format, its targets and times, and a substitute', async () => {
    const page = await openFinals('Team brackets')
    await page.getByRole('button', { name: 'double mixte' }).click()
    await page.getByRole('heading', { name: 'double mixte' }).waitFor()
    await press(page, 'Format and layout')
    // Two opponents on one target, which the dialog for targets and times must then state.
    await page.getByLabel('Semi-finals: Opponents per target').selectOption('2')
    await expectAccessible(page)
    await press(page, 'Save')
    await closed(page)
    await press(page, 'Draw the bracket')

    await page.getByText('Organisation', { exact: true }).click()
    await press(page, 'Targets and times')
    await dialog(page).getByText('Both opponents on one target').waitFor()
    await page.getByLabel('Date', { exact: true }).fill('d1')
    await page.getByLabel('Time', { exact: true }).fill('14:30')
    await press(page, 'Apply to the round')
    const targets = dialog(page).getByLabel(/^Target:/)
    // The plus counts on from 5 through the round. Two semi-finals have four opponents, and at two
    // to a target the last of them stands at 6B.
    await targets.first().fill('5+')
    await targets.first().press('Enter')
    await expectAccessible(page)
    // Closing asks, since nothing is stored yet.
    await page.keyboard.press('Escape')
    await press(page, 'Go on typing')
    await press(page, 'Save')
    await closed(page)
    await press(page, 'Targets and times')
    await dialog(page).locator('input[value="6B"]').waitFor()
    // Escape reaches the dialog only once it has the focus. Nothing was typed this time, so it
    // closes without asking.
    await whenFocused(dialog(page))
    await page.keyboard.press('Escape')
    await closed(page)

    await press(page, 'Team line-ups')
    await dialog(page).getByLabel('Comes in').selectOption({ index: 1 })
    await press(page, 'Substitute')
    await dialog(page).getByText('→').waitFor()
    await expectAccessible(page)

    // Somebody else was quicker: then the dialog shows who shoots by now.
    const [leaves, comesIn] = [dialog(page).getByLabel('Leaves'), dialog(page).getByLabel('Comes in')]
    // `gone` is the archer the dialog would take out, and `next` is the first one in the list who
    // could come in.
    const [gone, next] = [await leaves.inputValue(), await comesIn.locator('option').nth(1).getAttribute('value')]
    // Makes the same substitution in the database first, so the dialog still offers an archer who
    // no longer shoots.
    await withDatabase((db) => db.execute(`UPDATE TeamFinComponent SET TfcId = ${next} WHERE TfcId = ${gone}`))
    await comesIn.selectOption(next)
    await press(page, 'Substitute')
    // The dialog must have read the line-up again: the one who came in through the database now
    // stands where `gone` stood.
    await expect.poll(() => leaves.inputValue()).toBe(next)
  })
})
