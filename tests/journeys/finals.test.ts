import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createBracketStore } from '../../app/core/engine/finals/bracket.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen, whenFocused } from './support/screens'

/** Seven archers for a bracket of four; the fourth and the fifth have the same score. */
function competitionWithTie() {
  const competition = createCompetition({ archers: 7, individualEvents: 1, teamEvents: 0 })
  Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
  const ranked = competition.Qualifications.toSorted((a, b) => Number(b.QuScore) - Number(a.QuScore))
  const { QuScore, QuGold, QuXnine, QuHits } = ranked[3]!
  Object.assign(ranked[4]!, { QuScore, QuGold, QuXnine, QuHits })
  return competition
}

const WON = 'X97X97X97'
const LOST = '777777771'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  const ready = (page: Page) => page.getByRole('button', { name: 'Enter score' })
  const dialog = (page: Page) => page.getByRole('dialog')

  /** Types a match end by end, and saves it by the Enter after its last arrow. */
  async function play(page: Page, first: string, second: string, afterFirstEnd = async () => {}) {
    await whenFocused(dialog(page))
    for (let end = 0; end < 9; end += 3) {
      // Faster, that would be a barcode.
      await page.keyboard.type(first.slice(end, end + 3) + second.slice(end, end + 3), { delay: 60 })
      if (!end) await afterFirstEnd()
    }
    await page.keyboard.press('Enter')
  }

  test('an event goes from its tie to the podium, with a colleague and a correction on the way', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      await insertCompetition(db, competitionWithTie())
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/finals', 'Elimination brackets')
    await page.getByRole('heading', { name: 'Needs you' }).waitFor()
    await expectAccessible(page)

    // Nobody is left out by the mere order of a list.
    const draw = page.getByRole('button', { name: 'Draw the bracket' })
    await draw.click()
    await dialog(page).getByText('these are out').waitFor()
    await page.keyboard.press('Escape')
    const arrows = page.getByLabel('Shoot-off arrow')
    await arrows.nth(0).fill('8')
    await arrows.nth(0).press('Enter')
    // It waits for the draw, whatever becomes of the page.
    await page.reload()
    await expect.poll(() => arrows.nth(0).inputValue()).toBe('8')
    await arrows.nth(1).fill('9')
    await arrows.nth(1).press('Enter')
    await expect
      .poll(() => arrows.evaluateAll((all) => all.map((field) => (field as HTMLInputElement).value)))
      .toEqual(['9', '8'])
    await draw.click()
    await expect.poll(() => ready(page).count()).toBe(2)
    await expectAccessible(page)

    await ready(page).first().click()
    await play(page, WON, LOST)
    await expect.poll(() => ready(page).count()).toBe(1)

    // A colleague enters the other semi-final while it is typed here.
    await ready(page).click()
    await dialog(page).getByRole('grid').waitFor()
    await expectAccessible(page)
    await play(page, LOST, WON, () =>
      withDatabase(async (db) => {
        const sides = [
          { matchNo: 6, arrows: 'LLL' },
          { matchNo: 7, arrows: 'JJJ' },
        ]
        await createBracketStore(db).enterMatch(1, 'CLS1F', 6, { sides })
      }),
    )
    await dialog(page).getByText('Somebody else has entered this match meanwhile: 2–0. Yours is 0–6.').waitFor()
    await expectAccessible(page)
    await dialog(page).getByRole('button', { name: 'Save mine' }).click()

    // The bronze match comes first, with a shoot-off that the arrows leave open, then the final by its end totals.
    await expect.poll(() => ready(page).count()).toBe(2)
    await ready(page).nth(1).click()
    await whenFocused(dialog(page))
    // The barcode of a match is none of its arrows.
    await page.keyboard.type('16-0-CLS1F')
    await page.keyboard.press('Enter')
    await dialog(page).getByText('That was a barcode').waitFor()
    await page.keyboard.type('9'.repeat(30 + 2), { delay: 60 })
    await page.keyboard.press('Enter')
    await page.keyboard.press('Space')
    await page.keyboard.press('Enter')
    await expect.poll(() => ready(page).count()).toBe(1)
    await ready(page).click()
    await dialog(page).getByRole('button', { name: 'End totals' }).click()
    // A stray key wins no end.
    await page.keyboard.type('272')
    await dialog(page).getByRole('button', { name: 'Save' }).press('Enter')
    await dialog(page).getByRole('gridcell', { name: 'End 1, 272' }).first().waitFor()
    await page.keyboard.press('Backspace')
    await page.keyboard.press('Enter')
    // One too many leaves no total out.
    await page.keyboard.press('Enter')
    for (const total of ['25', '28', '20', '30', '29']) {
      await page.keyboard.type(total)
      await page.keyboard.press('Enter')
    }
    const podium = page.getByRole('region', { name: 'Podium' })
    await podium.waitFor()
    await expectAccessible(page)
    const winner = await podium.getByRole('listitem').nth(1).getByRole('strong').textContent()

    // Typed again from the first total on, each stays with its side.
    await page.locator('[data-match="0"]').click()
    await whenFocused(dialog(page))
    for (const total of ['26', '24', '29', '21', '29', '28']) {
      await page.keyboard.type(total)
      await page.keyboard.press('Enter')
    }
    const totals = () =>
      withDatabase((db) =>
        db.query(
          "SELECT FinSetPoints AS ends FROM Finals WHERE FinEvent = 'CLS1F' AND FinMatchNo IN (0, 1) ORDER BY FinMatchNo",
        ),
      )
    await expect.poll(totals).toEqual([{ ends: '26|29|29' }, { ends: '24|21|28' }])

    // A wrong winner of a semi-final has taken somebody else's place in the final.
    await page
      .getByRole('button', { name: /^Score/ })
      .first()
      .click()
    await dialog(page).getByRole('combobox', { name: 'Status' }).first().selectOption('Did not start (DNS)')
    await dialog(page).getByRole('button', { name: 'Save' }).click()
    await dialog(page).getByText('Gold medal match').waitFor()
    await dialog(page).last().getByRole('button', { name: 'Save' }).click()
    await expect.poll(() => podium.getByRole('listitem').nth(1).getByRole('strong').textContent()).not.toBe(winner)
  })
})
