import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { insertRows } from '../../app/core/db/statements'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { enterAgain, openScreen, read } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  /** The scores of the first distance, in the order of the places. */
  async function stored() {
    let rows: unknown[] = []
    await withDatabase(async (db) => {
      rows = await db.query('SELECT QuD1Score, QuD1Gold, QuD1Xnine, QuIrmType FROM Qualifications ORDER BY QuTargetNo')
    })
    return rows.map((row) => Object.values(row as object).join('/'))
  }
  const onPad = (page: Page, archer: string) => page.locator('[data-role=badge]', { hasText: archer }).waitFor()

  test('a session is typed by keyboard alone; what a colleague has entered meanwhile is not undone', async () => {
    const competition = createCompetition({ archers: 6, arrows: 0 })
    Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
    const { Entries, Qualifications } = competition
    await withDatabase((db) => insertCompetition(db, { ...competition, Entries: [], Qualifications: [] }))
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/results', 'Results')
    await page.getByTitle('Grand Prix du Val de Loire / Results').waitFor()
    // Whoever has looked there before the archers came finds them as soon as he is back.
    await page.getByRole('button', { name: 'By distance' }).click()
    await withDatabase((db) =>
      db.transaction([...insertRows('Entries', Entries), ...insertRows('Qualifications', Qualifications)]),
    )
    await page.reload()
    await onPad(page, '1A')
    await expectAccessible(page)

    for (const [index, number] of ['287', '12', '4'].entries()) {
      if (index) await page.keyboard.press('Tab')
      await page.keyboard.type(number)
    }
    await page.keyboard.press('Enter')
    await onPad(page, '1B')
    // Whoever types a card that is entered already ends on the next one, too, and not in the middle of it.
    await page.getByRole('button', { name: 'Previous' }).click()
    await onPad(page, '1A')
    for (const number of ['287', '3', '2']) {
      await page.keyboard.type(number)
      await page.keyboard.press('Enter')
    }
    await onPad(page, '1B')
    await page.keyboard.type('2999')
    await page.keyboard.press('Enter')
    await page.getByText('At most 360 here.').waitFor()
    await page.keyboard.press('Backspace')
    // The golds are empty, and come before the next archer.
    await page.keyboard.press('Enter')
    await enterAgain(page)

    // What is half typed waits for its user, wherever he goes.
    await onPad(page, '1C')
    await page.keyboard.type('27')
    await page.getByRole('button', { name: 'Previous' }).click()
    await page.getByText('Typed, but not confirmed with Enter').waitFor()
    await expectAccessible(page)
    await page.getByRole('button', { name: 'Go back to it' }).click()
    await onPad(page, '1C')
    await page.reload()
    await page.getByRole('gridcell', { name: 'Score, 27' }).waitFor()
    await page.keyboard.type('1')
    await page.keyboard.press('Enter')
    await enterAgain(page)

    await onPad(page, '1D')
    await page.keyboard.type('25')
    await withDatabase((db) =>
      db.execute(
        "UPDATE Qualifications SET QuD1Score = 250, QuD1Gold = 9, QuD1Xnine = 1, QuD1Status = 1 WHERE QuTargetNo = '10001D'",
      ),
    )
    // As if the window came in front again, the page reads what others have stored.
    await page.evaluate(() => dispatchEvent(new Event('focus')))
    await page.getByRole('gridcell', { name: '10+X, 9' }).waitFor()
    for (const number of ['5', '8', '2']) {
      await page.keyboard.type(number)
      await page.keyboard.press('Enter')
    }
    await page.getByText(/Now: 250.* · Yours: 255/).waitFor()
    // Nobody's score stands beside the golds of somebody else.
    expect((await stored())[3]).toBe('250/9/1/0')
    await expectAccessible(page)
    await page.getByRole('button', { name: 'Save mine' }).click()

    await onPad(page, '2A')
    await page.getByRole('button', { name: 'IRM' }).click()
    await page.getByRole('button', { name: 'DNS' }).click()
    await onPad(page, '2B')
    await expect.poll(stored).toEqual(['287/3/2/0', '299/0/0/0', '271/0/0/0', '255/8/2/0', '0/0/0/10', '0/0/0/0'])
    // Whoever is not there holds up nobody.
    await page.keyboard.press('Enter')
    await page.locator('[data-distance="2"][aria-pressed=true]').first().waitFor()
    await onPad(page, '1A')
  })

  test('a card is typed with a thumb, and its sum stays in sight', async () => {
    const page = await openPage({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/results', 'Results')
    await page.getByTitle('Score this archer').tap()
    const pad = page.getByRole('dialog', { name: 'Score entry' })
    await pad.getByRole('button', { name: 'By arrow' }).tap()
    // His target opens the list of all archers, which a phone shows on its own wheel.
    const archers = pad.getByLabel('Change the current target')
    async function callArcher(place: string) {
      await archers.selectOption((await archers.locator('option', { hasText: place }).getAttribute('value'))!)
      await onPad(page, place)
    }
    const tapKeys = async (keys: string[]) => {
      for (const key of keys) await pad.getByRole('button', { name: key, exact: true }).tap()
    }
    await callArcher('2B')
    await tapKeys(['X', '10', '9', 'M', '9', '7'])
    expect(await pad.getByRole('row').first().textContent()).toContain('45')
    await expectAccessible(page)
    await pad.getByRole('button', { name: 'Next' }).tap()
    await expect.poll(async () => (await stored())[5]).toBe('45/2/1/0')

    await pad.getByRole('button', { name: 'By distance' }).tap()
    await callArcher('1C')
    await pad.locator('[data-distance="1"]').tap()
    // It leads from number to number before it calls the next archer.
    await tapKeys(['2', '7', '2', 'Next', '3', 'Next', '1', 'Next'])
    await expect.poll(async () => (await stored())[2]).toBe('272/3/1/0')
  })

  test('a number that looks like a slip keeps the pad until it is confirmed once more', async () => {
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/results', 'Results')
    await page.locator('[data-distance="2"]').first().click()
    const archers = page.getByLabel('Change the current target')
    await archers.selectOption(await archers.locator('option', { hasText: '1A' }).getAttribute('value'))
    const type = async (...numbers: string[]) => {
      for (const number of numbers) {
        // Faster, that would be a barcode.
        await page.keyboard.type(number, { delay: 60 })
        await enterAgain(page)
      }
    }
    await type('28', '18', '4')
    await page.getByText('worth at least 180').waitFor()
    await onPad(page, '1A')
    await read(page)
    await type('')
    await onPad(page, '1B')

    await type('2633')
    await page.getByText('At most 360 here.').waitFor()
    // Whoever has not seen that goes on with the next archers: none of their numbers is stored for this one.
    await type('264', '', '271', '', '')
    await onPad(page, '1B')
    await page.getByRole('gridcell', { name: 'Score' }).click()
    await type('263', '12', '4')
    await page.getByText('263 in place of 2633?').waitFor()
    await read(page)
    await type('')
    await onPad(page, '1C')
    // Whoever goes on with the arrow keys has answered no question.
    await page.keyboard.press('ArrowLeft')
    await page.keyboard.type('2')
    await page.keyboard.press('ArrowRight')
    await page.getByText('2 in place of 263?').waitFor()
    await page.keyboard.press('ArrowRight')
    await onPad(page, '1C')
    await page.getByText('Typed, but not confirmed with Enter').waitFor()
    await page.keyboard.type('27')
    await page.getByRole('heading', { name: 'Live ranking' }).click()
    await page.keyboard.type('1')
    await page.getByRole('gridcell', { name: 'Score, 271' }).waitFor()
    const scores = () =>
      withDatabase((db) => db.query('SELECT QuD2Score AS score FROM Qualifications ORDER BY QuTargetNo LIMIT 3'))
    await expect.poll(scores).toEqual([{ score: 28 }, { score: 263 }, { score: 0 }])

    // An Enter behind each arrow stays on the card, as does whoever types where nothing is taken.
    await page.getByRole('button', { name: 'By arrow' }).click()
    await archers.selectOption(await archers.locator('option', { hasText: '2A' }).getAttribute('value'))
    await onPad(page, '2A')
    await type('9', '1', '8')
    await expect.poll(async () => (await page.locator('.mw-score').allTextContents()).join('')).toBe('918')
    // The last arrow of a full card is corrected.
    await type('9'.repeat(33))
    await onPad(page, '2B')
    await page.getByRole('button', { name: 'Previous' }).click()
    await onPad(page, '2A')
    await page.locator('.mw-score').last().click()
    await type('7')
    await onPad(page, '2B')
    await page.getByRole('button', { name: 'Previous' }).click()
    await page.getByRole('button', { name: 'Total', exact: true }).click()
    await type('555')
    await page.getByText('Nothing was entered here.').waitFor()
    await onPad(page, '2A')
  })

  test('a Beursault is typed by zone, and ranked by its honours', async () => {
    await withDatabase(async (db) => {
      await db.execute("UPDATE Tournament SET ToType = 50, ToGolds = '4', ToXNine = '3', ToNumDist = 1")
      await db.execute(
        'UPDATE Qualifications SET QuScore = 0, QuIrmType = 0, QuD1Score = 0, QuD1Gold = 0, QuD1Xnine = 0',
      )
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/results', 'Results')
    await page.getByRole('link', { name: 'Beursault entry' }).click()
    await page.getByRole('heading', { level: 1, name: 'Beursault entry' }).waitFor()
    // Enter calls the next archer behind the last zone alone.
    for (const count of ['2', '3', '5', '4', '41']) {
      await page.keyboard.type(count)
      // A hand that trembles presses it twice at once.
      await page.evaluate(
        (presses) => {
          const enter = { key: 'Enter', bubbles: true, cancelable: true }
          for (let press = 0; press < presses; press++) {
            document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', enter))
          }
        },
        count === '3' ? 2 : 1,
      )
    }
    const lines = page.getByRole('row')
    await lines.nth(1).getByText('Saved').waitFor()
    const sums = (row: number) => lines.nth(row).locator('.beursault-sum').allTextContents()
    expect(await sums(1)).toEqual(['14', '5', '31'])

    // More honours than arrows wait for their user to say that they are right.
    await page.reload()
    await lines.nth(2).getByRole('button', { name: 'Save anyway' }).click()
    await lines.nth(2).getByText('Saved').waitFor()
    // The keyboard goes on with the next archer.
    await page.keyboard.type('7')
    await page.keyboard.press('Escape')
    await expectAccessible(page)
    await expect.poll(async () => (await stored()).slice(0, 3)).toEqual(['31/2/3/0', '164/41/0/0', '0/0/0/0'])
    // A second Enter on purpose leaves out a zone without arrows.
    for (const count of ['2', '', '3']) {
      await page.keyboard.type(count)
      await page.keyboard.press('Enter')
      await page.waitForTimeout(150)
    }

    // A card that is typed again stays in its line, and Escape leaves what stood there.
    await lines.nth(1).getByRole('gridcell').first().click()
    for (const count of ['3', '3', '5', '4']) {
      await page.keyboard.type(count)
      await page.keyboard.press('Enter')
    }
    await expect.poll(() => sums(1)).toEqual(['15', '6', '35'])
    await lines.nth(1).getByRole('gridcell').first().click()
    await page.keyboard.type('9')
    await page.keyboard.press('Escape')
    await page.keyboard.press('ArrowDown')
    await expect.poll(async () => (await stored()).slice(0, 3)).toEqual(['35/3/3/0', '164/41/0/0', '14/2/0/0'])
  })
})
