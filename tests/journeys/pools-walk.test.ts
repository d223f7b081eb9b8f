/*
 * Plays a user who types pool scores while colleagues store others for the same matches, with
 * steps taken from a weighted list. The test generates the matches once; begin then empties their
 * scores and returns the two functions that the walk drives, one for a step and one for the end.
 * Two records are kept beside the page: what may appear in a place at all, and what the user typed
 * last in a match. After a step the visible cards are held against both, and at the end also
 * against the database.
 */
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createCompetition, insertCompetition } from '../support/competition'
import { EDITIONS, useEdition } from './support/edition'
import { lendHand } from './support/hand'
import { openScreen, read } from './support/screens'
import { walkAtRandom } from './support/walk'

const CARDS = 3

/**
 * Repeating an entry gives it more weight: 14 of the 49 are "type" and 10 are "Enter". The first
 * word names an action and the rest are its arguments, so "point 2 3" clicks the fourth field of
 * the third card. An entry without an action of that name, such as "Shift+Tab", is pressed as a
 * key.
 */
const STEPS = [
  ...Array<string>(14).fill('type'),
  ...Array<string>(10).fill('Enter'),
  ...['Tab', 'Tab', 'Shift+Tab', 'Backspace', 'Delete', 'ArrowLeft', 'reload', 'wait', 'wait', 'round'],
  ...Array.from({ length: CARDS }, (_, card) => [`point ${card} 0`, `point ${card} 3`, `save ${card}`]).flat(),
  ...['colleague 0', 'colleague 1', 'colleague 0', 'colleague 1', 'yield 0', 'yield 1'],
]

interface Card {
  /** Who meets whom. */
  name: string
  /**
   * Eight texts, four for the first side and then four for the second; an empty field is an empty
   * string.
   */
  ends: string[]
  /**
   * Read from the card's primary button: while there is one, the card counts as holding input that
   * is not stored yet.
   */
  isTyped: boolean
  /** The end with the focus. */
  current: number
}

const look = (page: Page): Promise<Card[]> =>
  page.locator('.pools-match').evaluateAll((cards) =>
    cards.map((card) => {
      // When the focus is outside this card, indexOf gives -1, and press relies on that to find
      // the card being typed in.
      const fields = [...card.querySelectorAll<HTMLInputElement>('[name=end]')]
      return {
        name: card.ariaLabel!,
        ends: fields.map(({ value }) => value),
        isTyped: card.querySelector('.mw-btn--primary') !== null,
        current: fields.indexOf(document.activeElement as HTMLInputElement),
      }
    }),
  )

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)
  const query = <Row>(sql: string) => withDatabase((db) => db.query<Row>(sql))

  /** The ends that are stored for the matches of the first round, by who meets whom. */
  async function stored() {
    const rows = await query<{ name: string; ends: string }>(
      `SELECT CoName AS name, RrMatchSetPoints AS ends FROM RoundRobinMatches JOIN Countries ON CoId = RrMatchAthlete
       WHERE RrMatchRound = 1 ORDER BY RrMatchGroup, RrMatchMatchNo`,
    )
    // A row holds its ends in one string, and missing ones are filled up to four: "10|11|12"
    // becomes 10, 11, 12 and an empty text. Without that the lists could not be compared with the
    // fields of a card.
    const sides = rows.map(({ ends }) => Array.from({ length: 4 }, (_, end) => ends.split('|')[end] ?? ''))
    return new Map(
      sides.flatMap((ends, index) =>
        index % 2 ? [] : [[`${rows[index]!.name} vs ${rows[index + 1]!.name}`, [...ends, ...sides[index + 1]!]]],
      ),
    )
  }

  async function begin(page: Page) {
    // The scores are emptied before the screen is opened, so that a walk does not start with the
    // ends of an earlier one.
    await withDatabase((db) =>
      db.execute(
        "UPDATE RoundRobinMatches SET RrMatchSetPoints = '', RrMatchScore = 0, RrMatchSetScore = 0, RrMatchConfirmed = 0",
      ),
    )
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/round-robin?tab=scoring', 'Pool play')
    await page.locator('.pools-match').first().waitFor()
    // The fields themselves take digits with Shift alone.
    const hand = await lendHand(page, { isFrench: false })

    /** What was ever typed or stored in a place. No number is typed in two of them for a long while. */
    const meant = new Map<string, Set<string>>()
    const allow = (name: string, end: number, text: string) =>
      meant.set(`${name} ${end}`, (meant.get(`${name} ${end}`) ?? new Set()).add(text))
    /** What was typed last in a match, until its user or a colleague has put something else there. */
    const typed = new Map<string, string[]>()
    let last = 0
    // Runs from 10 to 59 and then starts again, so the 51st number is 10 once more. Users and
    // colleagues draw from the same counter, which makes a number that turns up in the wrong place
    // recognisable.
    const number = () => String(10 + (last++ % 50))

    function expectMeant(name: string, ends: readonly string[]) {
      for (const [end, text] of ends.entries()) {
        // An empty field is let through, because a place may be blank without anybody having typed
        // that.
        if (text) expect([...(meant.get(`${name} ${end}`) ?? [])], `${name} ${end}`).toContain(text)
      }
    }
    async function compare() {
      for (const { name, ends } of await look(page)) {
        expectMeant(name, ends)
        // This is stricter than the check above: as long as the user's entry stands, the card has
        // to show exactly his ends, not just permitted ones.
        if (typed.has(name)) expect(ends, name).toEqual(typed.get(name))
      }
    }

    async function press(keys: () => Promise<unknown>) {
      // The match is remembered before the keys go out, since they may move the focus. Afterwards
      // it is found again by name, and the new text is credited to the field that had the focus at
      // first. Without a focused field there is nothing to record.
      const before = (await look(page)).find(({ current }) => current >= 0)
      await keys()
      const after = (await look(page)).find(({ name }) => name === before?.name)
      if (!after) return
      allow(after.name, before!.current, after.ends[before!.current]!)
      typed.set(after.name, after.ends)
    }

    const card = (index: string) => page.locator('.pools-match').nth(Number(index))
    const actions: Record<string, (...words: string[]) => Promise<unknown>> = {
      type: () => press(() => hand.keys(number())),
      async Enter() {
        // Tab leads to buttons, too, which do something else.
        if (!(await page.locator('a:focus, button:focus').count())) await hand.enter()
      },
      Backspace: () => press(() => page.keyboard.press('Backspace')),
      Delete: () => press(() => page.keyboard.press('Delete')),
      wait: () => page.waitForTimeout(300),
      point: (index, end) => card(index!).locator('[name=end]').nth(Number(end)).click(),
      async save(index) {
        const button = card(index!).getByRole('button', { name: 'Save score' })
        if (await button.isEnabled()) await button.click()
      },
      async yield(index) {
        const button = card(index!).getByRole('button', { name: 'Keep the other' })
        if (!(await button.count())) return
        // The user gives up his ends here, so the claim on them has to go before the click; the
        // comparison after this step would otherwise still demand them.
        typed.delete((await look(page))[Number(index)]!.name)
        await button.click()
      },
      async round() {
        await page.getByLabel('Rounds').selectOption({ index: 2 })
        await page.getByLabel('Rounds').selectOption({ index: 1 })
      },
      async reload() {
        // dispatchEvent returns false when a listener has cancelled the event. The page would then
        // hold the user back, so the step is skipped and nothing typed is thrown away.
        if (!(await page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true }))))) return
        await page.reload()
        await page.locator('.pools-match').first().waitFor()
        await actions.round!()
      },
      async colleague(index) {
        const { name, isTyped } = (await look(page))[Number(index)]!
        // A card without unsaved input may take over the colleague's ends. One that has some must
        // go on showing what its user typed, so its claim stays.
        if (!isTyped) typed.delete(name)
        const ends = Array.from({ length: 3 }, number)
        const [one, other] = name.split(' vs ')
        for (const [side, team] of [one, other].entries()) {
          // Allowed before it is written, as the page may show it at once. Both sides get the same
          // three numbers: the first side in places 0 to 2, the second in 4 to 6, while places 3
          // and 7 get none.
          for (const [end, text] of ends.entries()) allow(name, 4 * side + end, text)
          await withDatabase((db) =>
            db.execute(
              `UPDATE RoundRobinMatches SET RrMatchSetPoints = ?, RrMatchConfirmed = 1
               WHERE RrMatchRound = 1 AND RrMatchAthlete = (SELECT CoId FROM Countries WHERE CoName = ?)`,
              [ends.join('|'), team!],
            ),
          )
        }
      },
    }

    return {
      async take(step: string) {
        const [name = '', ...words] = step.split(' ')
        await (actions[name]?.(...words) ?? page.keyboard.press(step))
        await compare()
      },
      async end() {
        await read(page)
        // As if the window came in front again, the page reads what others have stored.
        await page.evaluate(() => dispatchEvent(new Event('focus')))
        const notStored = async () => {
          const now = await stored()
          for (const [name, ends] of now) expectMeant(name, ends)
          await compare()
          // Cards with unsaved input are left out, because they rightly differ from the database.
          // A match that the database does not know would be reported too, as its ends compare
          // with "undefined".
          return (await look(page)).filter(({ name, ends, isTyped }) => !isTyped && `${ends}` !== `${now.get(name)}`)
        }
        await expect.poll(notStored, { timeout: 15_000 }).toEqual([])
      },
    }
  }

  test('each end stays with its match as its user saw it when he typed it, whatever else he does', async () => {
    const competition = createCompetition({ archers: 48, individualEvents: 4, teamEvents: 1 })
    Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
    await withDatabase((db) => insertCompetition(db, competition))
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/round-robin', 'Pool play')
    await page.getByRole('button', { name: 'Save and generate the matches' }).click()
    await page.getByRole('heading', { name: 'Match days' }).waitFor()
    // The page that generated the matches is closed first; the walk opens its own through
    // openPage.
    await page.context().close()
    await walkAtRandom({ steps: STEPS, openPage, begin })
  })
})
