/*
 * Two journeys look at what a hall screen shows. In the first, the organiser's page builds a
 * channel, and a second tab plays it while its clock is pushed forward, through a change of
 * message, a loss of network and the deletion of the channel. The second prepares a finished match
 * through the stores alone and measures the names on the player. Neither ever clicks on the screen
 * itself, which has to follow by its own timers.
 */
import { describe, expect, test } from 'vitest'
import { createTvStore } from '../../app/core/engine/display/tv.store'
import { createBracketStore } from '../../app/core/engine/finals/bracket.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { playerAddress } from '../../app/core/ui/player-address'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen } from './support/screens'

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('a TV in the hall shows what the organiser prepares, and nobody touches it', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      await insertCompetition(db, createCompetition({ archers: 80, individualEvents: 2 }))
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1 }).waitFor()
    await openScreen(page, '/display?tournamentId=1', 'Hall display')
    await page.getByPlaceholder('e.g. Hall screen').fill('Hall')
    await page.keyboard.press('Enter')
    await page.getByRole('button', { name: 'Add a page' }).click()
    const dialog = page.getByRole('dialog')
    await dialog.getByLabel('Categories (empty = all)').fill('CLS1F')
    await dialog.getByLabel('Rows per screen').fill('40')
    await expectAccessible(page)
    await dialog.getByRole('button', { name: 'Add the page' }).click()
    await page.getByText('CLS1F · 40 rows').waitFor()
    await expectAccessible(page)

    await page.getByRole('tab', { name: 'Channels' }).click()
    await page.getByRole('button', { name: 'New channel' }).click()
    await page.getByRole('button', { name: 'Split: add an area' }).click()
    const message = page.getByRole('textbox', { name: 'A message' })
    await message.fill('Lunch until 13:30')
    await page.getByRole('button', { name: 'Save the channel' }).click()
    await expectAccessible(page)

    // The wait starts before the click, and is awaited after it; started later, it could miss the
    // new tab.
    const opened = page.context().waitForEvent('page')
    await page.getByRole('link', { name: 'Show this channel' }).click()
    const tv = await opened
    await tv.getByText('Lunch until 13:30').waitFor()
    // The page's own timers have to start on the installed clock, which is why it is loaded again
    // afterwards. From then on runFor can push them forward without real waiting.
    await tv.clock.install()
    await tv.reload()
    // All rows of a slide stand within their half of the window.
    const last = tv.getByRole('row').nth(40)
    // Counted from 0, this is the forty-first row, one more than the 40 rows asked for on the
    // page.
    await last.waitFor()
    const { y = 0, height = 0 } = (await last.boundingBox()) ?? {}
    // The channel is split into two areas. In a window 720 high the row has to end at 361 or
    // above, with one pixel left for rounding.
    expect(y + height).toBeLessThanOrEqual(tv.viewportSize()!.height / 2 + 1)

    await message.fill('Finals at 14:00')
    await page.getByRole('button', { name: 'Save the channel' }).click()
    // Each try moves the screen's clock on by five seconds and then counts, so the new message has
    // to come without any reload.
    await expect.poll(() => tv.clock.runFor(5000).then(() => tv.getByText('Finals at 14:00').count())).toBe(1)

    await tv.context().setOffline(true)
    // A minute of the screen's time passes without a network, and the last message must still be
    // there.
    await tv.clock.runFor(60_000)
    expect(await tv.getByText('Finals at 14:00').count()).toBe(1)
    // The organiser's tab lives in the same context and was offline as well, so the deletion below
    // needs this first.
    await tv.context().setOffline(false)

    await page.getByRole('button', { name: 'Delete' }).click()
    await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
    await expect.poll(() => tv.clock.runFor(5000).then(() => tv.getByText('Unknown channel').count())).toBe(1)
  })
  test('matches are as large as it is asked, with the names of winners alone in bold', async () => {
    // The callback returns the id of the screen, which the player's address needs further down.
    const screen = await withDatabase(async (db) => {
      await insertCompetition(
        db,
        createCompetition({ tournamentId: 2, archers: 8, individualEvents: 1, teamEvents: 0 }),
      )
      const brackets = createBracketStore(db)
      await brackets.shootOff(2, 'CLS1F')
      // Gives match number 8 a score of 6 and number 9 a score of 2, the two sides of one match.
      const sides = [6, 2].map((score, side) => ({ matchNo: 8 + side, score }))
      await brackets.enterMatch(2, 'CLS1F', 8, { sides, mode: 'result' })
      const tv = createTvStore(db)
      const { id } = (await tv.addRule(2, { name: 'Finals' })).rules[0]!
      await tv.updateRule(2, id, { font: 45 })
      await tv.addPage(2, id, { kind: 'page', type: 'FIN' })
      return id
    })
    const tv = await openPage({ viewport: { width: 1920, height: 1080 } })
    await tv.goto(new URL(playerAddress({ play: screen, competition: 2 }), tv.url()).href)
    await tv.reload()
    const names = tv.getByRole('listitem').filter({ hasText: '6 – 2' }).locator('> :is(span, strong)')
    // Reading the styles below does not wait for elements, so both names have to be there by now.
    await expect.poll(() => names.count()).toBe(2)
    const look = names.evaluateAll((elements) =>
      elements.map((name) => [getComputedStyle(name).fontSize, getComputedStyle(name).fontWeight]),
    )
    // Both names have the same size, and only the winner, who stands first with 6, is bold.
    expect(await look).toEqual([
      ['68px', '700'],
      ['68px', '400'],
    ])
  })
})
