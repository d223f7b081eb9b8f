/*
 * Plays a day at the registration desk on a real page and its database, once for each edition in
 * EDITIONS. The first test fills the database through insertDesk and the later ones insert
 * nothing, so they need this order and start from the payments left behind. scan and press act as
 * a barcode reader and a keyboard, while withDatabase plays the colleague who changes rows behind
 * the open page. There is a single tariff of €12.00, so the sums in the expectations can be added
 * up by hand.
 */
import type { Locator, Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import type { Database } from '../../app/core/db/database'
import { createGreffeStore } from '../../app/core/engine/greffe/greffe.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { readPrinted } from './support/printed'
import { openScreen, pressAgain, read, whenFocused } from './support/screens'

const competition = createCompetition({ archers: 12, arrows: 0 })
/**
 * These are the first five of the twelve entries. The cast to a tuple tells the compiler that all
 * five exist, which holds as long as createCompetition is asked for at least five archers.
 */
const [anne, bob, zoe, max, late] = competition.Entries.map(({ EnCode, EnFirstName, EnName }) => ({
  licence: EnCode,
  name: `${EnFirstName} ${EnName}`,
})) as [Archer, Archer, Archer, Archer, Archer]
interface Archer {
  licence: string
  name: string
}

async function insertDesk(db: Database) {
  await createSettingsStore(db).setSetting('locale', 'en')
  // Both dates have to become today before the insert: a later change to this object would not
  // reach the rows.
  Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
  await insertCompetition(db, competition)
  // The rank holds a price in cents: 1200 is what the page offers as 12,00.
  await createGreffeStore(db).saveConfig(1, { config: { tariffs: [{ id: 'all', label: 'Adult', ranks: [1200] }] } })
}

/** As a barcode reader does, wherever the focus is. */
async function scan(page: Page, { licence, name }: Archer) {
  // No field is clicked first, so the keys go to whatever has the focus. Waiting for the heading
  // at the end keeps the next step from acting on the archer shown before.
  await page.keyboard.type(licence)
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { level: 2, name }).waitFor()
}

/** Whether nothing lies above it, nor cuts it off. */
const isInView = (control: Locator) =>
  control.evaluate((element) => {
    // The rectangle and elementFromPoint both count from the corner of the viewport, so the
    // numbers pass on unchanged. Two points are probed at mid-width, two pixels inside the top and
    // the bottom edge. Outside the viewport elementFromPoint gives null, contains(null) is false,
    // and a control that is scrolled away counts as not in view.
    const { left, right, top, bottom } = element.getBoundingClientRect()
    const isSeen = (y: number) => element.contains(document.elementFromPoint((left + right) / 2, y))
    return isSeen(top + 2) && isSeen(bottom - 2)
  })

async function press(page: Page, ...keys: string[]) {
  for (const key of keys) {
    // Runs before each key and not once for the series, so that two presses in a row are separated
    // by it, too.
    await read(page)
    await page.keyboard.press(key)
  }
}

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('archers are received by keyboard and barcode reader alone, and whatever a tired hand does, paid once', async () => {
    await withDatabase(insertDesk)
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/greffe', 'Registration desk')
    const [amount, figures] = [page.getByLabel('Amount'), page.locator('.greffe-figures')]

    await scan(page, anne)
    await press(page, 'Enter', 'Space', 'Enter')
    // The full price is offered without a digit having been typed.
    expect(await amount.inputValue()).toBe('12,00')
    // Nobody books as cash what he has not seen.
    const form = [page.getByRole('heading', { level: 2 }), amount, page.getByRole('button', { name: 'Cash' })]
    expect(await Promise.all([...form, page.getByRole('button', { name: 'Collect' })].map(isInView))).not.toContain(
      false,
    )
    await press(page, 'Enter')
    await page.getByText('Payment recorded.').waitFor()
    // Whatever these two extra presses do, the check-in stands afterwards, and the figures count
    // one archer out of twelve.
    await press(page, 'Enter', 'Enter')
    await page.getByRole('button', { name: 'Cancel the check-in' }).waitFor()
    await figures.getByText('1/12').waitFor()

    // A colleague has registered him just now.
    await withDatabase((db) => db.execute("UPDATE Entries SET EnCode = 'LATE1' WHERE EnCode = ?", [late.licence]))
    // The row holds LATE1 and the reader types late1, so the lookup has to ignore case, and to
    // find a licence that changed after the page was opened.
    await scan(page, { ...late, licence: 'late1' })

    // The reader types into whatever has the focus.
    await page.getByRole('link', { name: 'Registrations' }).first().focus()
    // An Enter on a focused link would normally follow it; here it has to end the licence and show
    // the archer instead.
    await scan(page, zoe)
    await page.locator('main').focus()
    await scan(page, bob)
    // A click into the search adds nothing to the last one.
    await page.locator('[data-role=search]').click()
    await scan(page, zoe)
    // The search holds this licence alone, not the one read before with this one behind it.
    expect(await page.locator('[data-role=search]').inputValue()).toBe(zoe.licence)
    await scan(page, bob)
    await amount.click()
    // A single digit typed by hand has to stay in the field, although a licence typed there is
    // taken out of it. It also replaces the offered 12,00 instead of being added to it.
    await page.keyboard.type('7')
    expect(await amount.inputValue()).toBe('7')
    await amount.fill('5')
    // The 5 typed for Bob is not collected yet. It has to outlive the visit to another archer, and
    // neither licence may leave digits in it.
    await scan(page, zoe)
    await scan(page, bob)
    expect(await amount.inputValue()).toBe('5')
    // Nobody pays for a stranger.
    await page.keyboard.type('9999999Z')
    // The article goes while the licence is still being typed, before any Enter, so the two that
    // follow find nobody to charge.
    await page.getByRole('article').waitFor({ state: 'hidden' })
    await press(page, 'Enter', 'Enter')
    await page.getByText('Nobody matches.').waitFor()
    await scan(page, bob)
    // Could be read as 1.25 or as 1250, so it is refused with a hint instead of being booked.
    await amount.fill('1.250')
    await press(page, 'Enter')
    await page.getByText('Write an amount such as 12,50.').waitFor()
    await expectAccessible(page)

    await amount.fill('5')
    // The second click must not pay again: 12 - 5 leaves 7, while two payments would leave 2.
    await page.getByRole('button', { name: 'Collect' }).dblclick()
    await page.getByRole('article').getByText('Partly paid · €7.00 left').waitFor()
    // Typed before the colleague's €6.00 arrives, to see that the refresh changes the balance and
    // leaves the amount alone.
    await amount.fill('3')
    await withDatabase((db) =>
      createGreffeStore(db).savePayment(1, 'other1', {
        payment: { amountCents: 600, payer: { kind: 'person', key: bob.licence } },
      }),
    )
    // Stands for somebody who comes back to the window. The page then shows the colleague's
    // payment: 12 - 5 - 6 leaves 1.
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
    await page.getByRole('article').getByText('Partly paid · €1.00 left').waitFor()
    expect(await amount.inputValue()).toBe('3')
    // Paying 3 where 1 is owed is accepted and reported as 2 too much. The takings are then 12
    // from Anne and 5 + 6 + 3 from Bob, which makes 26.
    await press(page, 'Enter')
    await page.getByText(/has paid €2.00 too much/).waitFor()
    await figures.getByText('€26.00').waitFor()
    await expectAccessible(page)

    // What moves under the second tap is not pressed.
    await scan(page, zoe)
    await page.getByRole('button', { name: 'Collect' }).dblclick()
    // One payment of 12 on top of 26; a second one would show 50.
    await figures.getByText('€38.00').waitFor()
    expect(await page.getByRole('dialog').count()).toBe(0)

    // Nor does the next archer's licence answer a question.
    await page.getByRole('button', { name: 'Cancel', exact: true }).click()
    await page.locator('button:focus', { hasText: 'Keep it' }).waitFor()
    await page.keyboard.type(anne.licence)
    await press(page, 'Enter')
    expect(await page.getByRole('dialog').count()).toBe(1)
    // With no licence typed just before it, the same key does count as an answer, and it falls on
    // the focused button that keeps the payment. A cancelled one would be struck through in an s
    // element.
    await press(page, 'Enter')
    await page.getByRole('dialog').waitFor({ state: 'hidden' })
    expect(await page.getByRole('article').locator('s').count()).toBe(0)

    // A reader that ends with two Enters takes no money, however often a licence is read.
    for (const archer of [max, max, max, zoe, max, max]) {
      await scan(page, archer)
      // Pressed directly and not through press, because the second Enter of a reader follows the
      // first at once.
      await page.keyboard.press('Enter')
    }
    // Nor is a stranger's licence an amount.
    await amount.focus()
    // Selecting the text first lets the licence replace the whole amount, so that the refusal
    // concerns the licence alone.
    await amount.selectText()
    await page.keyboard.type('GBR12345')
    await press(page, 'Enter')
    await page.getByText('Write an amount such as 12,50.').waitFor()
    await page.getByRole('article').getByText('To pay · €12.00').waitFor()
    expect(await figures.textContent()).toContain('€38.00')

    await page.getByRole('button', { name: 'Settings' }).last().click()
    const organizer = page.getByLabel('Organiser (club, association)')
    await whenFocused(page.getByRole('dialog'))
    await organizer.fill('Archers du Lac')
    // The organiser field has the focus, so the licence is typed into it and has to be taken out
    // again without harm to the name.
    await page.keyboard.type(max.licence)
    await press(page, 'Enter')
    expect(await organizer.inputValue()).toBe('Archers du Lac')
  })

  test('a club pays for its archers, and its papers can be printed again', async () => {
    const page = await openPage({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/greffe', 'Registration desk')
    // As wide as the viewport, so nothing makes the page scroll sideways on a phone.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390)
    // One tap opens whoever stands far down the list, also out of the search, and shows him from the top.
    await page.getByRole('searchbox').tap()
    await page.locator('[data-role=list] button').last().tap()
    const back = page.getByRole('button', { name: 'Back' })
    await back.waitFor()
    expect(await page.evaluate(() => scrollY)).toBe(0)
    await back.click()
    // Going back returns to the place in the list, not to its top.
    expect(await page.evaluate(() => scrollY)).toBeGreaterThan(0)

    await page.getByRole('button', { name: 'Clubs' }).click()
    await page.locator('[data-role=list] button').filter({ hasText: 'To pay' }).last().click()
    const club = await page.getByRole('heading', { level: 2 }).textContent()
    await page.getByRole('button', { name: 'Collect for the club' }).click()
    await page.getByText('Payment recorded.').waitFor()
    const receipt = await readPrinted(page, () => page.getByRole('button', { name: 'Receipt' }).click())
    expect(receipt.flat().join(' ')).toContain(club)

    // Who stays at home owes what he owed, and whoever takes the money knows.
    const archers = page.locator('[data-key^="club:"] [data-person]')
    // Remembered as a licence because the update below goes to the database, where the row is
    // found by it.
    const licence = await archers.last().getAttribute('data-person')
    // Status 6 is what the page shows as Withdrawn after the refresh.
    await withDatabase((db) => db.execute('UPDATE Entries SET EnStatus = 6 WHERE EnCode = ?', [licence]))
    await page.evaluate(() => window.dispatchEvent(new Event('focus')))
    await archers.last().getByText('Withdrawn').waitFor()

    await page.getByRole('button', { name: 'Club invoice' }).click()
    const dialog = page.getByRole('dialog', { name: 'Issue an invoice' })
    await dialog.getByText(/^Withdrawn, and still on this invoice: /).waitFor()
    // The next archer's licence, read too early, neither issues it nor stays in it.
    const payer = dialog.getByLabel('Invoice to')
    await payer.focus()
    await page.keyboard.type(anne.licence)
    await press(page, 'Enter')
    expect(await payer.inputValue()).toBe(club)
    await dialog.getByLabel('Address').fill('1 rue du Stade')
    const first = await readPrinted(page, () => dialog.getByRole('button', { name: 'Issue the invoice' }).click())
    const again = await readPrinted(page, () => page.getByRole('button', { name: /TEST1-0001/ }).click())
    // The second print comes from the list of papers, not from the dialog, and has to match the
    // first in full, address included.
    expect(again).toEqual(first)
    expect(first.flat().join(' ')).toContain('1 rue du Stade')

    await page.getByRole('button', { name: 'Cancel', exact: true }).click()
    const question = page.getByRole('dialog', { name: 'Cancel this payment?' })
    await question.getByText(club!).waitFor()
    await question.getByRole('button', { name: 'Cancel the payment' }).click()
    await page.getByText('cancelled', { exact: false }).first().waitFor()
    const collect = page.getByRole('button', { name: 'Collect for the club' })
    await collect.waitFor()

    // One of them pays for himself.
    await page.getByText('For whom').click()
    // Who has withdrawn is left out unless somebody ticks him.
    expect(await page.getByRole('checkbox', { name: 'Withdrawn' }).isChecked()).toBe(false)
    await page.getByRole('checkbox').first().uncheck()
    await expectAccessible(page)
    await collect.click()
    // Two still owe 12 each: the one just unticked and the one who has withdrawn.
    await expect.poll(() => archers.filter({ hasText: 'To pay · €12.00' }).count()).toBe(2)
    const amount = page.getByLabel('Amount')
    // The next offer covers the unticked archer alone. Of 20 typed for him, 12 are owed and 8
    // would remain as credit; with 12 the warning goes.
    expect(await amount.inputValue()).toBe('12,00')
    // Whoever takes too much knows before.
    const credit = page.getByText('Club credit not assigned to an archer: €8.00')
    await amount.fill('20')
    await credit.waitFor()
    await amount.fill('12')
    await credit.waitFor({ state: 'detached' })
    // One press too many takes nothing for who has withdrawn; what is typed pays for him, too.
    await pressAgain(collect)
    await expect.poll(() => amount.inputValue()).toBe('0,00')
    // Nothing is left to offer, so a press on 0,00 asks for an amount instead of booking an empty
    // payment.
    await pressAgain(collect)
    await page.getByText('Write an amount such as 12,50.').waitFor()
    await amount.fill('12')
    await pressAgain(collect)
    await expect.poll(() => archers.filter({ hasText: 'To pay' }).count()).toBe(0)
  })

  test.runIf(edition === 'web')(
    'of two desks that take the same money, the one without a network is told',
    async () => {
      const page = await openPage()
      await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
      await openScreen(page, '/greffe', 'Registration desk')
      await scan(page, max)
      // From here the payment can't reach the server, yet the article already lists it as cash.
      await page.context().setOffline(true)
      await page.getByRole('button', { name: 'Collect' }).click()
      await page.getByRole('article').getByText('Cash').waitFor()
      const payment = { amountCents: 1200, payer: { kind: 'person', key: max.licence } } as const
      // Stored under another id than the page's own payment, so both count once the network is
      // back: 12 + 12 for a price of 12 is 12 too much.
      await withDatabase((db) => createGreffeStore(db).savePayment(1, 'other2', { payment }))
      await page.context().setOffline(false)
      await page.getByText(/has paid €12.00 too much/).waitFor()
      await page.locator('[data-role=list]').getByText('€12.00 too much').waitFor()
    },
  )
})
