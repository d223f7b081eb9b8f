/*
 * Moves archers about the field of play by mouse, keyboard and touch, while the database is
 * changed behind the page's back. Three of ten archers start with a place and the rest wait, and
 * each step builds on the places the former ones filled. Twice a colleague's change is written
 * straight to the database between picking an archer and placing him, and the page has to give way
 * and say so. The end checks automatic placing, the warning before targets shift, and what a lock
 * still allows.
 */
import type { Locator, Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { phaseNamed } from '../../app/core/engine/locks/locks'
import { createLocksStore } from '../../app/core/engine/locks/locks.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { enterAgain, openScreen } from './support/screens'

/**
 * Drags with real mouse events. `meanwhile` runs while the button is still held over the
 * destination, so a test can change the field in the middle of a drag.
 */
async function drag(page: Page, from: Locator, to: Locator, meanwhile?: () => Promise<unknown>) {
  await from.hover({ position: { x: 20, y: 10 } })
  await page.mouse.down()
  // On a slow way there, the board scrolls.
  for (const steps of [4, 1]) {
    // The box is measured again in each pass: if the board has scrolled during the first four
    // steps, the second pass goes to where the destination is by then.
    const { x, y, width, height } = (await to.boundingBox())!
    await page.mouse.move(x + width / 2, y + height / 2, { steps })
  }
  // Releasing before the board has marked a destination could drop the archer nowhere.
  await page.locator('.is-over').waitFor()
  await meanwhile?.()
  await page.mouse.up()
}

/** Keeps a finger on something until a menu opens. */
async function hold(page: Page, element: Locator) {
  const { x, y, width, height } = (await element.boundingBox())!
  // A tap would lift the finger at once. Raw touch events over the DevTools protocol, which
  // Chromium offers, keep it down until the menu is there.
  const fingers = await page.context().newCDPSession(page)
  await fingers.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }]
  await fingers.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
  await page.getByRole('menu').waitFor()
  // The list names the fingers still touching, so lifting the only one leaves it empty.
  await fingers.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  test('archers are placed by mouse and keyboard, no colleague loses one unseen, and all are placed anew', async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition({ archers: 10, arrows: 0 })
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      for (const [index, archer] of competition.Qualifications.entries()) {
        // ARCHER0 to ARCHER2 keep their places, and the seven from ARCHER3 on wait.
        if (index >= 3) Object.assign(archer, { QuTarget: 0, QuLetter: '', QuTargetNo: '' })
      }
      // The number in a name is the row's index, so ARCHER6 is the entry with id 10007 in the
      // updates below.
      for (const [index, archer] of competition.Entries.entries()) archer.EnFirstName = `ARCHER${index}`
      await insertCompetition(db, competition)
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/field', 'Field of play')
    const board = page.getByRole('group', { name: 'Targets' })
    const waiting = page.getByRole('group', { name: 'Waiting archers' })
    const placed = (place: string, name: string) =>
      board.getByRole('button', { name: new RegExp(`^${place} .*${name}`) })

    await drag(page, waiting.getByRole('button', { name: 'ARCHER3' }), board.getByRole('button', { name: /^1D/ }))
    await placed('1D', 'ARCHER3').waitFor()
    await drag(page, placed('1A', 'ARCHER0'), board.getByRole('button', { name: /^2A/ }))
    await placed('2A', 'ARCHER0').waitFor()

    // From one archer to the next free place, and back to the next archer.
    await waiting.getByRole('button', { name: 'ARCHER4' }).focus()
    // The first Enter picks the archer up and focus goes to a free place; the second puts him
    // there and focus returns to the next one waiting. 1A was emptied and 2A filled by the drags,
    // so the places found are 1A and then 2B.
    for (const name of ['ARCHER4', 'ARCHER5']) {
      await waiting.locator('button:focus', { hasText: name }).waitFor()
      await enterAgain(page)
      await board.locator('button:focus').waitFor()
      await enterAgain(page)
    }
    await placed('1A', 'ARCHER4').waitFor()
    await placed('2B', 'ARCHER5').waitFor()

    // Some press everything twice.
    await placed('2B', 'ARCHER5').dblclick()
    await waiting.getByRole('button', { name: 'ARCHER5' }).waitFor()
    await page.getByRole('button', { name: 'Back to 2B' }).click()
    await placed('2B', 'ARCHER5').waitFor()

    // Somebody else gives the place away meanwhile.
    await board.getByRole('button', { name: /^2C/ }).click()
    const selector = page.getByRole('dialog', { name: 'Assign 2C' })
    await selector.getByRole('searchbox').fill('archer8')
    await expectAccessible(page)
    // ARCHER6 takes 2C while the dialog still offers it for ARCHER8. The Enter that follows must
    // lose, leaving ARCHER6 in place and ARCHER8 among the waiting.
    await withDatabase((db) =>
      db.execute("UPDATE Qualifications SET QuTarget = 2, QuLetter = 'C', QuTargetNo = '10002C' WHERE QuId = 10007"),
    )
    await page.keyboard.press('Enter')
    await page.getByText('Somebody else has changed the field').waitFor()
    await placed('2C', 'ARCHER6').waitFor()
    await waiting.getByRole('button', { name: 'ARCHER8' }).waitFor()
    await page.getByRole('button', { name: 'Dismiss notification' }).click()
    await drag(
      page,
      waiting.getByRole('button', { name: 'ARCHER8' }),
      board.getByRole('button', { name: /^2D/ }),
      async () => {
        await withDatabase((db) =>
          db.execute(
            "UPDATE Qualifications SET QuTarget = 2, QuLetter = 'D', QuTargetNo = '10002D' WHERE QuId = 10008",
          ),
        )
        // Brings the page to show the colleague's change before the mouse is released, so the drop
        // meets a place that was free when the drag began.
        await page.evaluate(() => window.dispatchEvent(new Event('focus')))
        await placed('2D', 'ARCHER7').waitFor()
      },
    )
    await page.getByText('Somebody else has changed the field').waitFor()
    await placed('2D', 'ARCHER7').waitFor()
    await waiting.getByRole('button', { name: 'ARCHER8' }).waitFor()

    await page.getByRole('button', { name: 'Place everyone automatically' }).click()
    const question = page.getByRole('dialog', { name: 'Place everyone anew?' })
    // ARCHER0 to ARCHER7 have a place by now, two of them through the database, which makes 8.
    // ARCHER8 and ARCHER9 still wait.
    await question.getByText('8 archers').waitFor()
    await question.getByRole('button', { name: 'Place everyone anew' }).click()
    await waiting.getByText('No unassigned archer').waitFor()
    expect(await page.getByTitle('Add target here').first().isVisible()).toBe(true)
    // The board shows them before they are stored; whoever leaves until then is asked.
    const waitingIds = () => withDatabase((db) => db.query('SELECT QuId FROM Qualifications WHERE QuTarget = 0'))
    // The placing has to be stored before the page is reloaded, or the reload would interrupt it.
    await expect.poll(waitingIds).toEqual([])
    // Nobody who has shot is sent to another target by one click.
    await withDatabase((db) => db.execute('UPDATE Qualifications SET QuScore = 9, QuHits = 1 WHERE QuId = 10001'))
    await page.reload()
    await page.getByTitle('Add target here').first().click()
    const warning = page.getByRole('dialog', { name: 'Add target here' })
    await warning.getByText('The archers behind it (10) move on').waitFor()
    await warning.getByRole('button', { name: 'Cancel' }).click()
    // Under this lock the button for adding a target must be gone, while all ten archers remain on
    // the board and one can still be taken off.
    await withDatabase((db) => createLocksStore(db).setLock(1, { phase: phaseNamed('tournamentData'), locked: true }))
    await page.reload()
    await waiting.getByText('No unassigned archer').waitFor()
    expect(await board.getByRole('button', { name: /ARCHER/ }).count()).toBe(10)
    expect(await page.getByTitle('Add target here').first().isVisible()).toBe(false)

    await hold(page, board.getByRole('button', { name: /^1A/ }))
    await page.getByRole('menuitem', { name: 'Remove from this target' }).click()
    // Nobody was waiting before, and the locator accepts a single match only, so exactly one
    // archer has come off.
    await waiting.getByRole('button', { name: 'ARCHER' }).waitFor()
  })
})
