/*
 * Does random things on the score pad and checks that no number has moved to another field. begin
 * resets the scores, opens the results and returns two functions: take carries out one step, and
 * end compares the cards with the database. Between the steps, the map meant holds the numbers
 * that a field may show, and before holds the text that Escape should bring back. The pad is held
 * against this model instead of fixed results, so a walk can be judged whatever the order of its
 * steps.
 */
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { insertRows } from '../../app/core/db/statements'
import { createCompetition, insertCompetition } from '../support/competition'
import { EDITIONS, useEdition } from './support/edition'
import { lendHand } from './support/hand'
import { openScreen } from './support/screens'
import { walkAtRandom } from './support/walk'

const ARCHERS = ['1A', '1B', '1C', '1D', '2A', '2B']
const COLUMNS = ['Score', 'Gold', 'Xnine']
const MOST_DIGITS = 5

/**
 * The first word names an action or a key, and the rest are its arguments. Enter fills twelve
 * entries of the list, more than any other step.
 */
const STEPS = [
  ...['2', '27', '285', '279', '263', '12', '12', '3', '3', '0'],
  ...Array<string>(12).fill('Enter'),
  ...['Tab', 'Tab', 'Shift+Tab', 'ArrowLeft', 'ArrowRight', 'ArrowDown', 'Backspace', 'Delete', 'Escape'],
  ...['Next', 'Previous', 'reload', 'wait', 'wait', 'aside', 'point 0', 'point 1', 'point 2'],
  ...ARCHERS.map((archer) => `open ${archer}`),
  ...['colleague 1C 301', 'colleague 1D 302', 'colleague 2A 303', 'colleague 2B 304'],
]

interface Field {
  /** The archer, and the column of the database. */
  place: string
  /**
   * Kept as text, since an empty field and a 0 differ for the user but are the same once made a
   * number.
   */
  text: string
  /**
   * Absent if the field has no mark; notStored expects such a field, like one that is 'saving', to
   * match the database.
   */
  state?: string
  isCurrent: boolean
}

/** What the pad shows. */
const look = (page: Page): Promise<Field[]> =>
  page.evaluate((columns) => {
    const archer = document.querySelector('[data-role=badge]')!.textContent
    const { distance } = document.querySelector<HTMLElement>('[data-distance][aria-pressed=true]')!.dataset
    return [...document.querySelectorAll<HTMLElement>('.mw-score')].map((cell, index) => ({
      place: `${archer} QuD${distance}${columns[index]}`,
      text: cell.textContent!,
      state: cell.dataset.state,
      isCurrent: cell.ariaSelected === 'true',
    }))
  }, COLUMNS)

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)
  const competition = createCompetition({ archers: ARCHERS.length, arrows: 0 })
  Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })

  async function stored(place: string) {
    // '1C QuD1Score' becomes the column QuD1Score of the row with QuTargetNo 10001C. A column name
    // cannot be a bound parameter, so it goes into the SQL itself.
    const [archer, column] = place.split(' ')
    const [row] = await withDatabase((db) =>
      db.query<{ score: number }>(`SELECT ${column} AS score FROM Qualifications WHERE QuTargetNo = ?`, [
        `1000${archer}`,
      ]),
    )
    return row!.score
  }

  async function begin(page: Page) {
    // Starts from the same rows each time, or scores left from before would contradict the 0 that
    // mayBe begins with.
    await withDatabase((db) =>
      db.transaction([
        { sql: 'DELETE FROM Qualifications' },
        ...insertRows('Qualifications', competition.Qualifications),
      ]),
    )
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await openScreen(page, '/results', 'Results')
    const hand = await lendHand(page)

    /** What may stand in a place: what was typed there last, then what colleagues have stored. */
    const meant = new Map<string, number[]>()
    const mayBe = (place: string) => meant.get(place) ?? [0]
    const allow = (place: string, number: number) => meant.set(place, [...mayBe(place), number])

    async function compare() {
      const fields = await look(page)
      // An empty field passes as 0, since Number('') is 0.
      for (const { place, text } of fields) expect(mayBe(place), place).toContain(Number(text))
      return fields
    }

    /** What the card shows as stored although something else is. */
    async function notStored() {
      const fields = (await compare()).filter(({ state }) => !state || state === 'saving')
      const numbers = await Promise.all(fields.map(({ place }) => stored(place)))
      return fields.filter(({ text }, index) => Number(text) !== numbers[index])
    }

    /** What stood there before the number that is being typed, unless that was waiting, too. */
    let before: { text?: string } | undefined

    /** Changes the field that its user sees as the current one. */
    async function type(press: () => Promise<void>, change: (text: string) => string[]) {
      const field = (await look(page)).find(({ isCurrent }) => isCurrent)
      await press()
      if (!field) return
      // The first key of a number sets this, and later ones leave it alone. If the field had a
      // state already, the object stays without text, and take then skips Escape.
      before ??= field.state ? {} : { text: field.text }
      // Looked up by place: if the key had moved the pad to another archer, nothing would be found
      // and the step would fail.
      const { text } = (await look(page)).find(({ place }) => place === field.place)!
      // The first number is the user's own and gives way to the new one; those of colleagues stay.
      // With '28' in the field and 301 from a colleague, the keys 27 may leave 27, 2827 or 30127.
      const [, ...others] = mayBe(field.place)
      // A colleague's may have come just before the key.
      expect([field.text, ...others.map(String)].flatMap(change), field.place).toContain(text)
      meant.set(field.place, [Number(text), ...others])
      // Without a score there are no golds either.
      if (!text) for (const column of ['Gold', 'Xnine']) allow(field.place.replace('Score', column), 0)
    }
    const edits: Record<string, (text: string) => string[]> = {
      Backspace: (text) => [text.slice(0, -1)],
      Delete: () => [''],
      Escape: (text) => [before?.text ?? text],
    }

    const currentPlace = async () => (await look(page)).find(({ isCurrent }) => isCurrent)?.place
    const archers = page.getByLabel('Change the current target')
    const actions: Record<string, (...words: string[]) => Promise<unknown>> = {
      Next: () => page.getByRole('button', { name: 'Next' }).click(),
      Previous: () => page.getByRole('button', { name: 'Previous' }).click(),
      point: (field) => page.locator('.mw-score').nth(Number(field)).click(),
      aside: () => page.getByRole('heading', { name: 'Live ranking' }).click(),
      wait: () => page.waitForTimeout(300),
      // dispatchEvent gives false if a listener has cancelled the event, and then the page is not
      // reloaded.
      async reload() {
        // Whoever is asked to stay, since not all is stored yet, does so.
        if (!(await page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true }))))) return
        const place = await currentPlace()
        await page.reload()
        await page.locator('[data-scores]').waitFor()
        expect(await currentPlace()).toBe(place)
      },
      open: async (archer) =>
        archers.selectOption(await archers.locator('option', { hasText: archer }).getAttribute('value')),
      async colleague(archer, score) {
        // Allowed before it is stored, as the page may show it from that moment on.
        allow(`${archer} QuD1Score`, Number(score))
        await withDatabase((db) =>
          db.execute(
            `UPDATE Qualifications SET QuD1Score = ${score}, QuD1Status = 1 WHERE QuTargetNo = '1000${archer}'`,
          ),
        )
      },
    }

    return {
      async take(step: string) {
        const [name = '', ...words] = step.split(' ')
        if (name in actions) await actions[name]!(...words)
        else if (Number(step) >= 0) {
          // Digits either replace the text or follow it, cut at five: 279 behind 285 gives 28527.
          await type(
            () => hand.keys(step),
            (text) => [step, (text + step).slice(0, MOST_DIGITS)],
          )
        }
        // Beside the fields, other keys do something else.
        else if (!(await page.locator('[data-scores]:focus').count())) return
        else if (step === 'Escape' && before?.text === undefined) return
        else if (step in edits) await type(() => page.keyboard.press(step), edits[step]!)
        else if (step === 'Enter') await hand.enter()
        else await page.keyboard.press(step)
        // Steps that leave a number half typed keep before; the others end the typing, so that
        // Escape has nothing to bring back.
        if (!/^(\d+|Backspace|wait|colleague.*)$/.test(step)) before = undefined
        await compare()
      },
      async end() {
        // As if the window came in front again, the page reads what others have stored.
        await page.evaluate(() => dispatchEvent(new Event('focus')))
        for (const archer of ARCHERS) {
          for (const distance of [1, 2]) {
            await actions.open!(archer)
            await page.locator(`[data-distance="${distance}"]`).first().click()
            // Saving may still be under way, so the comparison is repeated until nothing differs.
            await expect.poll(notStored, { timeout: 15_000 }).toEqual([])
          }
        }
      },
    }
  }

  test('each number stays where its user saw it when he typed it, whatever else he does', async () => {
    await withDatabase((db) => insertCompetition(db, competition))
    await walkAtRandom({ steps: STEPS, openPage, begin })
  })
})
