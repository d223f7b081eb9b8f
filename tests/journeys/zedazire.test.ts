/*
 * Scores as an archer's phone does: by code, keypad, sums and match cards, also while the network,
 * the camera or a cached script fails. The tests share one web edition and its database, and each
 * brings in competitions under ids of its own, which the address then names. Input goes through
 * the page, and the rows behind it are polled, because a phone keeps what it is given and sends it
 * later. Single letters in those rows stand for arrows.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createBracketStore } from '../../app/core/engine/finals/bracket.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { useEdition } from './support/edition'
import { openScreen, read } from './support/screens'

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }

const { openPage, withDatabase } = useEdition('web')

/**
 * Several competitions lie in the database at once, so the id has to be in the address.
 */
const open = (page: Page, tournamentId = 1) => openScreen(page, `/zedazire?tournamentId=${tournamentId}`, 'ZedazIre')
const openTab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: 'ZedazIre' }).getByRole('button', { name }).tap()

/**
 * Can be called from an open card as well, since it first goes back to the tab. The exact name
 * keeps other buttons with 'Open' in theirs out of reach.
 */
async function enterCode(page: Page, code: string) {
  await openTab(page, 'Scan')
  await page.getByLabel('Enter code manually').fill(code)
  await page.getByRole('button', { name: 'Open', exact: true }).tap()
}

/**
 * Waits until the place is the chosen one; keys tapped earlier would land on the archer before.
 */
async function typeEnd(page: Page, place: string, ...keys: string[]) {
  await page.getByRole('button', { name: place, pressed: true }).waitFor()
  const keypad = page.getByRole('group', { name: 'Keypad' })
  for (const key of keys) await keypad.getByRole('button', { name: key, exact: true }).tap()
}

/**
 * Reads the arrows of a place as the server has them, without the blanks behind them. A place that
 * does not exist throws.
 */
async function stored(place: string) {
  let arrows = ''
  await withDatabase(async (db) => {
    const [row] = await db.query<{ QuD1Arrowstring: string }>(
      'SELECT QuD1Arrowstring FROM Qualifications WHERE QuTargetNo = ?',
      [place],
    )
    arrows = row!.QuD1Arrowstring.trimEnd()
  })
  return arrows
}

test('what is typed by hand stays under the finger while the camera fails', async () => {
  await withDatabase((db) => insertCompetition(db, createCompetition({ tournamentId: 9, archers: 4, arrows: 0 })))
  const page = await openPage(PHONE)
  await page.getByRole('heading', { level: 1 }).waitFor()
  await open(page, 9)
  await page.evaluate(() => {
    // Stays open until the test fires its event, so that the failure comes exactly when the field
    // is in use.
    const camera = new Promise<MediaStream>((_, fail) => window.addEventListener('test:no-camera', fail))
    // The screen may ask for it only after that, once it can read codes.
    camera.catch(() => {})
    // Replaced before the tab is opened, since that is when the camera is asked for.
    navigator.mediaDevices.getUserMedia = () => camera
  })
  await openTab(page, 'Scan')
  await page.getByText('Opening the camera scanner.').waitFor()
  const field = page.getByLabel('Enter code manually')
  await field.fill('@1001')
  const before = await field.boundingBox()
  // The pause gives the page time to draw after the failure; measured at once, the field could not
  // have moved yet.
  await page.evaluate(async () => {
    window.dispatchEvent(new Event('test:no-camera'))
    await new Promise((drawn) => setTimeout(drawn, 100))
  })
  expect(await field.boundingBox()).toEqual(before)
  // The message may push things about, so it waits until the field is left.
  await field.blur()
  await page.getByText('The camera is blocked.').waitFor()
})

test('a target is scored without a network, and no arrow is lost with the closed browser', async () => {
  await withDatabase(async (db) => {
    await insertCompetition(db, createCompetition({ archers: 8, arrows: 0 }))
    // The address says which of them is meant.
    await insertCompetition(db, createCompetition({ tournamentId: 2, archers: 8, arrows: 0 }))
  })
  const page = await openPage(PHONE)
  await page.getByRole('heading', { level: 1 }).waitFor()
  await open(page)
  await page.getByText('Needs scoring before next phase').waitFor()
  await expectAccessible(page)

  await enterCode(page, '@1001')
  await page.getByRole('button', { name: '1A', pressed: true }).waitFor()
  await expectAccessible(page)
  // A barcode reader types into the open card, too: that leads to another one, and enters no arrow.
  for (const [code, place] of [
    ['@1002', '2A'],
    ['@1001', '1A'],
  ] as const) {
    // The card must hold the focus, because the keys are sent to whatever element has it.
    await page.locator('[data-scores]:focus').waitFor()
    // No key waits for the test, as little as for a reader.
    await page.evaluate(
      (keys) => {
        for (const key of keys) {
          document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
        }
      },
      [...code, 'Enter'],
    )
    await page.getByRole('button', { name: place, pressed: true }).waitFor()
  }
  const context = page.context()
  await context.setOffline(true)
  await typeEnd(page, '1A', 'X', '10', '9', '9', '8', 'M')
  await page.getByRole('button', { name: 'Next archer' }).tap()
  // Two arrows of an unfinished end, which must survive just like a full one.
  await typeEnd(page, '1B', '9', '9')
  await page.getByText('Waits to be sent').first().waitFor()

  // This target was open a moment ago, yet offline its card is not shown; the code is kept and
  // waits.
  await enterCode(page, '@1002')
  await page.getByRole('heading', { name: 'No network' }).waitFor()
  await expectAccessible(page)
  await openTab(page, 'Scan')
  await page.getByText('Waits for the network').waitFor()
  // Closed with arrows unsent. They can come back only from what the browser has stored.
  await page.close()

  await context.setOffline(false)
  // A new page in the same context finds the storage of the closed one.
  const again = await context.newPage()
  await again.goto(page.url())
  await again.getByRole('heading', { level: 1, name: 'ZedazIre' }).waitFor()
  // X, 10, 9, 9, 8, M are stored as K, L, J, J, I, A. Exactly six letters also means that the
  // barcode reader has left none behind.
  await expect.poll(() => stored('10001A')).toBe('KLJJIA')
  await expect.poll(() => stored('10001B')).toBe('JJ')

  // The code that had waited opens its target, even where the network is away once more.
  await openTab(again, 'Scan')
  await context.setOffline(true)
  await again.getByRole('button', { name: 'Session 1, target 2' }).tap()
  await again.getByRole('heading', { name: 'No network' }).waitFor()
  // Nobody taps again: the card has to open by itself once the network is back.
  await context.setOffline(false)
  await again.getByRole('button', { name: '2A', pressed: true }).waitFor()
  // A phone that has dropped the page in the meantime opens it where its user was.
  await again.reload()
  await again.getByRole('button', { name: '2A', pressed: true }).waitFor()

  // Of a sum with its tens, typed by Enter alone, nothing lands on the next archer's card.
  await again.getByRole('button', { name: 'Total', exact: true }).tap()
  // Enter moves from the score to the tens and on to the third number. The last one saves and
  // leads to 2B, where a digit too many would land.
  for (const number of ['310', '12', '4']) {
    await again.keyboard.type(number)
    await again.keyboard.press('Enter')
  }
  await again.getByRole('button', { name: '2B', pressed: true }).waitFor()
  const scoresOf = async (place: string) => {
    let scores: unknown
    await withDatabase(async (db) => {
      ;[scores] = await db.query('SELECT QuD1Score, QuD1Gold, QuD1Xnine FROM Qualifications WHERE QuTargetNo = ?', [
        place,
      ])
    })
    return scores
  }
  await expect.poll(() => scoresOf('10002A')).toEqual({ QuD1Score: 310, QuD1Gold: 12, QuD1Xnine: 4 })
  expect(await scoresOf('10002B')).toMatchObject({ QuD1Score: 0 })

  // Whoever touches the next archer has typed a sum all the same, but for one that cannot be.
  await again.keyboard.type('305')
  await again.getByRole('button', { name: /^2C/ }).tap()
  await expect.poll(() => scoresOf('10002B')).toMatchObject({ QuD1Score: 305 })
  // Typed on 2C. Leaving it does not save 3050, and the button says so, while the row stays at 0.
  await again.keyboard.type('3050')
  await again.getByRole('button', { name: /^2D/ }).tap()
  await again.getByRole('button', { name: /^2C .*not saved yet/ }).waitFor()
  expect(await scoresOf('10002C')).toMatchObject({ QuD1Score: 0 })

  // One stray touch replaces no sum that is stored.
  await again.getByRole('button', { name: /^2B/ }).tap()
  // A lone 5 on a card that holds 305 would be a new sum. It remains unsaved when 2B is left, and
  // the stored one stands.
  await again.getByRole('group', { name: 'Keypad' }).getByRole('button', { name: '5', exact: true }).tap()
  await again.getByRole('button', { name: /^2D/ }).tap()
  await again.getByRole('button', { name: /^2B .*not saved yet/ }).waitFor()
  expect(await scoresOf('10002B')).toMatchObject({ QuD1Score: 305 })

  // A sum that looks like a slip is saved once its user has read that.
  for (const number of ['28', '18', '4']) {
    // Eighteen tens alone make 18 × 10 = 180, so a score of 28 cannot fit them.
    await again.keyboard.type(number)
    await again.keyboard.press('Enter')
  }
  await again.getByText('worth at least 180').waitFor()
  // Until the user confirms, nothing is written.
  expect(await scoresOf('10002D')).toMatchObject({ QuD1Score: 0 })
  await read(again)
  await again.getByRole('button', { name: 'Save and confirm' }).tap()
  // After that the odd sum is stored as typed; the warning does not forbid it.
  await expect.poll(() => scoresOf('10002D')).toEqual({ QuD1Score: 28, QuD1Gold: 18, QuD1Xnine: 4 })
})

test('it opens after a network has ended its script early, as if that were all', async () => {
  await withDatabase((db) => insertCompetition(db, createCompetition({ tournamentId: 5, archers: 4 })))
  const page = await openPage(PHONE)
  // The build puts a changing part into the file name, which the pattern leaves open.
  const script = /\/zedazire\.view-.*\.js$/
  let halves = 0
  await page.context().route(script, async (route) => {
    // Fetches the real script and passes on its first half as a complete answer, so nothing but
    // the content tells that it is broken.
    const whole = await (await route.fetch()).body()
    halves++
    await route.fulfill({ contentType: 'text/javascript', body: whole.subarray(0, whole.length / 2) })
  })
  // Makes sure that a half was really delivered; otherwise the rest would prove nothing.
  await expect.poll(() => halves).toBeGreaterThan(0)
  // Settled in either of two ways: no worker is registered, or one is active. Lifting the route
  // earlier could let a worker still installing fetch the whole file.
  const hasTakenIn = async () => {
    const worker = await navigator.serviceWorker.getRegistration()
    return !worker || worker.active?.state === 'activated'
  }
  await expect.poll(() => page.evaluate(hasTakenIn)).toBe(true)
  await page.context().unroute(script)
  await page.reload()
  await open(page, 5)

  // While a release comes in, the worker of the one before still answers, and may keep a half.
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await page.evaluate(async () => {
    const files = await caches.open('marwen-page')
    const kept = await files.keys()
    // Puts a script that cannot be parsed in place of the kept one, under the same request. The
    // screen has to open all the same after the reload.
    await files.put(kept.find(({ url }) => url.includes('/zedazire.view-'))!, new Response('export {'))
  })
  await page.reload()
  await open(page, 5)
})

test('matches go from the phone to the next round, one of them by a shoot-off', async () => {
  await withDatabase(async (db) => {
    await insertCompetition(db, createCompetition({ tournamentId: 3, archers: 40 }))
    // Individual and team matches have separate stores, so each bracket is set up through its own.
    await createBracketStore(db).shootOff(3, 'CLS1F')
    await createBracketStore(db, { team: true }).shootOff(3, 'CLS1T')
  })
  const page = await openPage(PHONE)
  await page.getByRole('heading', { level: 1 }).waitFor()
  await open(page, 3)

  /** Opens a match by its code, and enters its result. */
  async function score(code: string, event: string, first: string, second: string) {
    await enterCode(page, code)
    await page.getByRole('button', { name: event, expanded: true }).waitFor()
    await page.getByRole('textbox', { name: 'Set points' }).first().fill(first)
    await read(page)
    await page.getByRole('group', { name: 'Set points' }).last().getByRole('button', { name: second }).tap()
  }
  const save = () => page.getByRole('button', { name: 'Save match scores' }).tap()

  // At 5 to 5 the points name no winner, so the shoot-off has to. The last button gives it to the
  // second side.
  await score('16-0-CLS1F', 'Femme', '5', '5')
  await expectAccessible(page)
  await page.getByRole('group', { name: 'Winner of the shoot-off' }).getByRole('button').last().tap()
  await save()
  await page.getByRole('button', { name: /Confirmed/ }).waitFor()

  // The wrong one has won, and has shot his next match since: that is nobody else's without a question.
  const finalist = () =>
    withDatabase(async (db) => {
      const [row] = await db.query<{ FinAthlete: number }>(
        'SELECT FinAthlete FROM Finals WHERE FinTournament = 3 AND FinMatchNo = 8',
      )
      return row!.FinAthlete
    })
  const wrong = await finalist()
  await withDatabase(async (db) => {
    // Side 8 gets three tens and side 9 three nines, so the wrong finalist has even won the match
    // that was not his.
    const sides = [8, 9].map((matchNo) => ({ matchNo, arrows: matchNo % 2 ? 'JJJ' : 'LLL' }))
    await createBracketStore(db).enterMatch(3, 'CLS1F', 8, { sides })
  })
  // The correction makes the first side win 6 to 2, which would hand a match already shot to
  // somebody else.
  await score('16-0-CLS1F', 'Femme', '6', '2')
  await save()
  const question = page.getByRole('dialog', { name: 'Hand over later matches?' })
  // The focus must rest on 'Cancel', so that a hasty Enter changes nothing.
  await question.getByRole('button', { name: 'Cancel' }).and(page.locator(':focus')).tap()
  expect(await finalist()).toBe(wrong)
  // After the cancel the correction is still on the screen and can be saved again without being
  // retyped.
  await save()
  await question.getByRole('button', { name: 'Save' }).tap()
  await expect.poll(finalist).not.toBe(wrong)

  await score('4-1-CLS1T', 'par équipe', '6', '2')
  await save()
  await page.getByRole('button', { name: /Confirmed/ }).waitFor()
  // For the team match the winner is moved on by this button, whereas the individual one above
  // went on with the save.
  await page.getByRole('button', { name: 'Advance winner to next round' }).tap()
  await page.getByText('Winner advanced to next round', { exact: true }).last().waitFor()

  await withDatabase(async (db) => {
    const [next] = await db.query(
      'SELECT COUNT(*) AS n FROM Finals WHERE FinTournament = 3 AND FinMatchNo = 8 AND FinAthlete > 0',
    )
    const [final] = await db.query(
      'SELECT COUNT(*) AS n FROM TeamFinals WHERE TfTournament = 3 AND TfMatchNo = 0 AND TfTeam > 0',
    )
    // One filled place in each bracket: the individual winner in match 8, the team in match 0.
    expect([next, final]).toEqual([{ n: 1 }, { n: 1 }])
  })
})

test('a match is scored by its arrows, corrected, cleared, and lost by whoever did not start', async () => {
  await withDatabase(async (db) => {
    await insertCompetition(db, createCompetition({ tournamentId: 4, archers: 40 }))
    await createBracketStore(db).shootOff(4, 'CLS1F')
  })
  const page = await openPage(PHONE)
  await page.getByRole('heading', { level: 1 }).waitFor()
  await open(page, 4)
  await enterCode(page, '16-0-CLS1F')

  const dialog = page.getByRole('dialog')
  // Exact names, or '1' would also find '10'. Keys are looked for within the dialog, as the page
  // behind has buttons of its own.
  const touch = async (...keys: string[]) => {
    for (const key of keys) await dialog.getByRole('button', { name: key, exact: true }).tap()
  }
  const openMatch = async (name: string) => {
    await page.getByRole('button', { name }).tap()
    await dialog.getByRole('grid').waitFor()
  }
  // Waits for the dialog to go, so that the next step does not meet the old one.
  const save = async () => {
    await touch('Save')
    await dialog.waitFor({ state: 'detached' })
  }
  // The two sides of one match are two rows, 16 and 17, and the order by number keeps the first
  // side first.
  const sides = () =>
    withDatabase((db) =>
      db.query(
        `SELECT FinArrowstring AS arrows, FinSetScore AS points, FinWinLose AS won, FinIrmType AS irm FROM Finals
         WHERE FinTournament = 4 AND FinMatchNo IN (16, 17) ORDER BY FinMatchNo`,
      ),
    )

  await openMatch('Enter it end by end')
  // Six keys make one end for both sides: X, 10, 9 for the first and 8, 7, M for the second. That
  // is 29 against 15, so each end brings the first side 2 points, and three ends bring 6.
  for (let end = 0; end < 3; end++) await touch('X', '10', '9', '8', '7', 'M')
  await save()
  const shot = { arrows: 'KLJKLJKLJ', points: 6, won: 1, irm: 0 }
  await expect.poll(sides).toEqual([shot, { arrows: 'IHAIHAIHA', points: 0, won: 0, irm: 0 }])

  await openMatch('See or correct its ends')
  // Only the touched arrow changes: the last A becomes G. The end now stands at 29 to 21, so the
  // points remain.
  await dialog.getByRole('gridcell', { name: 'End 3, arrow 3, M' }).tap()
  await touch('6')
  await save()
  await expect.poll(sides).toEqual([shot, { arrows: 'IHAIHAIHG', points: 0, won: 0, irm: 0 }])

  await openMatch('See or correct its ends')
  await touch('Clear match')
  // The question opens as a second dialog above the match, which has a button of the same name;
  // last() picks the upper one.
  await dialog.last().getByRole('button', { name: 'Clear match' }).tap()
  const nothing = { arrows: '', points: 0, won: 0, irm: 0 }
  // Clearing empties both rows without a further save.
  await expect.poll(sides).toEqual([nothing, nothing])

  await openMatch('Enter it end by end')
  // The first box belongs to the first side. Its absence is stored as 10, and the other side wins
  // without an arrow or a point.
  await dialog.getByRole('combobox', { name: 'Status' }).first().selectOption('Did not start (DNS)')
  await save()
  await expect.poll(sides).toEqual([
    { ...nothing, irm: 10 },
    { ...nothing, won: 1 },
  ])
})
