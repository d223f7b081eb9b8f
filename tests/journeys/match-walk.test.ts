import { isDeepStrictEqual } from 'node:util'
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { createBracketStore } from '../../app/core/engine/finals/bracket.store'
import { printOf } from '../../app/core/ui/scores/face-keys'
import { createCompetition, insertCompetition } from '../support/competition'
import { useEdition } from './support/edition'
import { lendHand, type PaperHand } from './support/hand'
import { openScreen, read } from './support/screens'
import { type Hand, walkAtRandom } from './support/walk'

const PATIENCE = { timeout: 10_000 }
const EVENT = 'CLS1F'
const MATCHES = [16, 18]
const STEPS = ['save', 'save', 'close', 'drop', 'reload', 'cell 0', 'cell 3', 'cell 4', 'colleague 16', 'colleague 18']

/** Behind five ends. */
const SHOOT_OFF = 'match-5'

/** What stands on the card of a match, by the places of its cells. */
type Card = Record<string, string>

/** How a match is typed. */
interface Way {
  steps: readonly string[]
  type: (hand: PaperHand, key: string, page: Page) => Promise<unknown>
  /** What a cell may hold after a key that changes it. */
  after: (key: string, before: string) => string[]
  start: (page: Page) => Promise<unknown>
  open: (page: Page, matchNo: number) => Promise<unknown>
  mode: 'totals' | 'arrows'
  /** The column of the database with the card of a side, and what that says of each end. */
  column: string
  ends: (column: string) => string[][]
  colleague: object
}

const laptop: Way = {
  steps: [
    ...['2', '27', '29', '25', '30', '3', '27', '29', '25'],
    ...Array(9).fill('Enter'),
    ...['Tab', 'Shift+Tab', 'ArrowUp', 'ArrowDown', 'Escape', 'Escape'],
  ],
  type: (hand, key) => hand.keys(key),
  after: (key, before) => [key, (before + key).slice(0, 3)],
  async start(page) {
    await openScreen(page, '/finals?tournamentId=1', 'Elimination brackets')
    await page.locator(`[data-event="${EVENT}"]`).click()
  },
  async open(page, matchNo) {
    await page.locator(`[data-match="${matchNo}"]`).click()
    const totals = page.getByRole('button', { name: 'End totals', pressed: false })
    if (await totals.count()) await totals.click()
  },
  mode: 'totals',
  column: 'SetPoints',
  ends: (column) => column.split('|').map((end) => [end]),
  colleague: { ends: ['28', '28', '28'] },
}

const phone: Way = {
  steps: [
    ...['X', '10', '9', '9', '7', 'M', 'M', 'X', '10', '9', '9', '7', 'M', 'M'],
    ...['offline', 'offline', 'online', 'online', 'result', 'result'],
  ],
  type: (_hand, key, page) =>
    page.getByRole('group', { name: 'Keypad' }).getByRole('button', { name: key, exact: true }).tap(),
  after: (key) => [key],
  start: (page) => openScreen(page, '/zedazire?tournamentId=1', 'ZedazIre'),
  async open(page, matchNo) {
    await page.getByRole('navigation', { name: 'ZedazIre' }).getByRole('button', { name: 'Scan' }).tap()
    await page.getByLabel('Enter code manually').fill(`${matchNo}-0-${EVENT}`)
    await page.getByRole('button', { name: 'Open', exact: true }).tap()
    await page.locator('[data-role=score-match]').tap()
  },
  mode: 'arrows',
  column: 'Arrowstring',
  ends: (column) => (column.match(/.{1,3}/g) ?? []).map((end) => [...end].map(printOf)),
  colleague: { arrows: 'JJJJJJJJJ' },
}

/** The card with another text in one of its cells. */
const written = (card: Card, at: string, text: string): Card =>
  Object.fromEntries(Object.entries({ ...card, [at]: text }).filter(([, text]) => text))

interface Shown {
  card: Card
  /** Where its user is typing. */
  at?: string
  /** Whether nothing stands behind that place. */
  isLast: boolean
}

/** The open match; nothing where none is. */
const look = (page: Page): Promise<Shown | null> =>
  page.evaluate(() => {
    const dialog = document.querySelector('.match-dialog')
    const cells = [...(dialog?.querySelectorAll('.mw-score') ?? [])].map(({ id, textContent }) => [id, textContent!])
    const at = dialog?.querySelector('.mw-score[aria-selected]')?.id
    const behind = cells.slice(cells.findIndex(([id]) => id === at) + 1)
    return (
      dialog && {
        card: Object.fromEntries(cells.filter(([, text]) => text)),
        at,
        isLast: behind.every(([, text]) => !text),
      }
    )
  })

describe.each([
  ['laptop', 'desktop', laptop, {}],
  ['phone', 'web', phone, { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }],
] as const)('on a %s', (_name, edition, way, options) => {
  const { openPage, withDatabase } = useEdition(edition)
  const brackets = <Answer>(work: (store: ReturnType<typeof createBracketStore>) => Promise<Answer>) =>
    withDatabase((db) => work(createBracketStore(db)))

  const stored = async (matchNo: number): Promise<Card> => {
    const find = `SELECT Fin${way.column} AS own, FinTiebreak AS shootOff FROM Finals WHERE FinMatchNo IN (?, ?) ORDER BY FinMatchNo`
    const sides = await withDatabase((db) => db.query<{ own: string; shootOff: string }>(find, [matchNo, matchNo + 1]))
    const cells = sides.flatMap(({ own, shootOff }, side) => [
      ...way.ends(own).flatMap((end, row) => end.map((text, index) => [`match-${row}-${100 * side + index}`, text])),
      [`${SHOOT_OFF}-${100 * side}`, printOf(shootOff)],
    ])
    return Object.fromEntries(cells.filter(([, text]) => text))
  }

  const pointsOf = async (matchNo: number) => {
    const find = 'SELECT FinSetScore AS points FROM Finals WHERE FinMatchNo IN (?, ?) ORDER BY FinMatchNo'
    const sides = await withDatabase((db) => db.query<{ points: number }>(find, [matchNo, matchNo + 1]))
    return sides.map(({ points }) => points)
  }

  async function begin(page: Page): Promise<Hand> {
    await brackets((store) => store.shootOff(1, EVENT))
    await page.getByRole('heading', { level: 1 }).waitFor()
    await way.start(page)
    const hand = await lendHand(page)

    /** What stands in the database, and on each card as the hand has left it. */
    const saved = new Map(MATCHES.map((matchNo): [number, Card] => [matchNo, {}]))
    const cards = new Map(saved)
    let [open, next, last] = [0, 16, 0]
    let isOnline = true
    /** Matches of which a result was typed after their arrows, and those with arrows that are not saved. */
    const results = new Set<number>()
    const typed = new Set<number>()
    /** What stood in a cell before the number that is being typed there. */
    let former: { at: string; text: string } | undefined

    const dialog = page.locator('.match-dialog')
    const question = page.locator('.mw-confirm')
    const press = (name: string, within = dialog) => within.getByRole('button', { name, exact: true }).click()

    /** What a colleague has entered while the network was away is asked about on the list. */
    const keepMine = () =>
      page.evaluate(() => document.querySelector<HTMLElement>('[data-duel] ~ * [data-retry]')?.click())

    async function compare() {
      await expect.poll(async () => (await look(page))?.card, PATIENCE).toEqual(open ? cards.get(open) : undefined)
      if (!isOnline) return
      for (const [matchNo, card] of saved) {
        await expect.poll(() => keepMine().then(() => stored(matchNo)), PATIENCE).toEqual(card)
      }
      for (const matchNo of results)
        await expect.poll(() => keepMine().then(() => pointsOf(matchNo)), PATIENCE).toEqual([6, 2])
    }
    async function openNext() {
      if (isOnline) {
        open = next
        next = MATCHES.find((matchNo) => matchNo !== open)!
        await way.open(page, open)
      } else {
        // Without a network, only the match that was open last is there.
        open = last
        await read(page)
        await page.locator('[data-role=score-match]').tap()
      }
      last = open
      await dialog.locator('[data-scores]:focus').waitFor()
      await compare()
    }

    /** Sees the save through that a step may have begun. */
    async function save() {
      const isBusy = () => dialog.locator('[aria-busy=true]').count()
      await expect.poll(isBusy).toBe(0)
      // Ends behind the decision are not deleted by chance.
      if (await question.count()) {
        await read(page)
        return press('Back to the score card', question)
      }
      if (await dialog.locator('[data-role=mine]').count()) await press('Save mine')
      await expect.poll(isBusy).toBe(0)
      if (await dialog.count()) return
      saved.set(open, cards.get(open)!)
      if (typed.delete(open)) results.delete(open)
      open = 0
    }
    async function leave(answer = 'Go on typing') {
      if (await question.count()) {
        await read(page)
        await press(answer, question)
      } else expect(cards.get(open)).toEqual(saved.get(open))
      if (await dialog.count()) return
      cards.set(open, saved.get(open)!)
      typed.delete(open)
      open = 0
    }

    const elsewhere: Record<string, (word: string) => Promise<unknown>> = {
      async offline() {
        // Whoever has opened no match yet waits for the network, as does what is read after a save.
        if (!last) return
        await page.waitForLoadState('networkidle')
        await page.context().setOffline(true)
        isOnline = false
      },
      async online() {
        await page.context().setOffline(false)
        isOnline = true
      },
      /** Types the result of the match that was open last, from its signed card. */
      async result() {
        if (open || !last) return
        for (const [side, points] of ['6', '2'].entries()) await page.locator(`[name=score${side}]`).fill(points)
        await page.getByRole('button', { name: 'Save match scores' }).tap()
        results.add(last)
      },
      async reload() {
        if (!isOnline) return
        // Whoever comes back opens the same match again.
        if (open) next = open
        open = 0
        await page.reload()
        await page.getByRole('heading', { level: 1 }).waitFor()
        await way.start(page)
      },
      async colleague(word) {
        if (!isOnline) return
        const matchNo = Number(word)
        results.delete(matchNo)
        const sides = [0, 1].map((side) => ({ matchNo: matchNo + side, ...way.colleague }))
        await brackets((store) => store.enterMatch(1, EVENT, matchNo, { mode: way.mode, sides }))
        const card = await stored(matchNo)
        if (isDeepStrictEqual(cards.get(matchNo), saved.get(matchNo))) cards.set(matchNo, card)
        saved.set(matchNo, card)
        // As if its window came in front again, the page reads what others have stored.
        await page.evaluate(() => dispatchEvent(new Event('focus')))
      },
    }
    const actions: Record<string, (shown: Shown, word: string) => Promise<unknown>> = {
      save: () => press('Save').then(save),
      close: () => press('Close').then(() => leave()),
      drop: () => press('Close').then(() => leave('Close without saving')),
      cell: (_, index) => dialog.locator('.mw-score').nth(Number(index)).click(),
      async Enter({ isLast }) {
        await hand.enter()
        await save()
        if (!open) expect(isLast).toBe(true)
      },
      async Escape({ card }) {
        await page.keyboard.press('Escape')
        if ((await question.count()) || !(await dialog.count())) await leave()
        else cards.set(open, written(card, former!.at, former!.text))
      },
    }

    return {
      async take(step) {
        const [name = '', word = ''] = step.split(' ')
        if (name in elsewhere) await elsewhere[name]!(word)
        else {
          if (!open) await openNext()
          // Tab leads out of the card at last.
          if (!(await dialog.locator('[data-scores]:focus').count())) await dialog.locator('.mw-score').first().click()
          const shown = (await look(page))!
          const { card, at } = shown
          if (/^(\d+|X|M)$/.test(step)) {
            // On a laptop, a shoot-off is typed arrow by arrow.
            const key = way === laptop && at?.startsWith(SHOOT_OFF) ? step[0]! : step
            await way.type(hand, key, page)
            if (at) {
              const text = card[at] ?? ''
              const now = (await look(page))!.card[at]
              expect(way.after(key, text)).toContain(now)
              typed.add(open)
              if (former?.at !== at) former = { at, text }
              cards.set(open, written(card, at, now!))
            }
          } else {
            if (name in actions) await actions[name]!(shown, word)
            else await page.keyboard.press(step)
            former = undefined
          }
        }
        await compare()
      },
      end: compare,
    }
  }

  test('whatever a hand does, each match holds what was typed in it', async () => {
    await withDatabase((db) => insertCompetition(db, createCompetition({ archers: 40 })))
    await walkAtRandom({ steps: [...STEPS, ...way.steps], openPage: () => openPage(options), begin })
  })
})
