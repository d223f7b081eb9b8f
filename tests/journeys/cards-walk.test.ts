import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createResultsStore } from '../../app/core/engine/results/results.store'
import { printOf } from '../../app/core/ui/scores/face-keys'
import { createCompetition, insertCompetition } from '../support/competition'
import { useEdition } from './support/edition'
import { openScreen, read } from './support/screens'
import { type Hand, walkAtRandom } from './support/walk'

const PATIENCE = { timeout: 15_000 }
const ARCHERS = ['1A', '1B', '1C']

const STEPS = [
  ...['X', '10', '9', '9', '7', 'M', 'X', '10', '9', '8'],
  ...['cell 0', 'cell 1', 'cell 8', 'back', 'reload'],
  ...['offline', 'offline', 'online', 'online', 'mine', 'mine', 'other', 'other'],
  ...ARCHERS.flatMap((archer) => [`open ${archer}`, `colleague ${archer} 1`, `colleague ${archer} 3`]),
  ...['sum 1A', 'sum 1B'],
]

interface Shown {
  archer: string
  /** The arrows of the distance. */
  arrows: string[]
  /** Where its user is typing. */
  at: number
  /** What its user has to decide first, and the places of the arrows that this names. */
  question: string
  asked: number[]
}

/** The open card; nothing where none is. */
const look = (page: Page): Promise<Shown | null> =>
  page.evaluate(() => {
    const cells = [...document.querySelectorAll('.zedazire-card__body .mw-score')]
    const archer = document.querySelector('.zedazire-archers [aria-pressed=true] strong')?.textContent
    const question = document.querySelector('.zedazire-card__keys .unsaved li')?.textContent ?? ''
    return archer
      ? {
          archer,
          arrows: cells.map(({ textContent }) => textContent!),
          at: cells.findIndex(({ ariaSelected }) => ariaSelected === 'true'),
          question,
          asked: [...question.matchAll(/Arrow (\d+) of/g)].map(([, place]) => Number(place)),
        }
      : null
  })

interface Left {
  state: string
  args: [{ qualificationId: number; arrows?: Record<number, string> }]
}

/** What the phone keeps until it is stored. */
const leftOn = (page: Page): Promise<Left[]> =>
  page.evaluate(async () => {
    const done = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve) => request.addEventListener('success', () => resolve(request.result)))
    const all = await indexedDB.databases()
    const { name } = all.find(({ name }) => /^marwen-saves \S*$/.test(name!))!
    const lists = await done(indexedDB.open(name!))
    const pages = await done(lists.transaction('lists').objectStore('lists').getAll())
    lists.close()
    return pages.flatMap(({ items }) => items)
  })

const { openPage, withDatabase } = useEdition('web')
const competition = createCompetition({ archers: ARCHERS.length, arrows: 0 })

const idOf = (archer: string) =>
  competition.Qualifications.find(({ QuTargetNo }) => QuTargetNo === `1000${archer}`)!.QuId!

async function stored(archer: string): Promise<string[]> {
  const find = 'SELECT QuD1Arrowstring AS arrows FROM Qualifications WHERE QuTargetNo = ?'
  const [row] = await withDatabase((db) => db.query<{ arrows: string }>(find, [`1000${archer}`]))
  return [...row!.arrows.padEnd(36)].map(printOf)
}

async function begin(page: Page): Promise<Hand> {
  const context = page.context()
  await withDatabase((db) => db.execute("UPDATE Qualifications SET QuD1Arrowstring = '', QuD1Score = 0, QuScore = 0"))
  await page.getByRole('heading', { level: 1 }).waitFor()
  await openScreen(page, '/zedazire?tournamentId=1', 'ZedazIre')
  await page.getByRole('navigation', { name: 'ZedazIre' }).getByRole('button', { name: 'Scoring' }).tap()

  /** What stands on each card as the hand has left it. */
  const cards = new Map(ARCHERS.map((archer) => [archer, Array<string>(36).fill('')]))
  let isOnline = true

  /** As if its window came in front again, the page reads what others have stored. */
  const readAgain = () => page.evaluate(() => dispatchEvent(new Event('focus')))

  /** Touches an archer's card, from wherever its list is. */
  async function openCard(archer = ARCHERS[0]!) {
    const target = page.locator('[data-target]')
    const card = page.locator('[data-card]', { hasText: archer })
    await target.or(card).first().waitFor()
    if (await target.count()) await target.first().tap()
    await card.tap()
    // A sum makes the first distance complete, and the next one opens.
    await page.locator('[data-distance="1"]').tap()
    await page.locator('[data-view=arrow]').tap()
    await expect.poll(async () => (await look(page))?.archer).toBe(archer)
  }

  /** What the phone shows is what was meant; so is what is stored, where nobody has to decide anything. */
  async function compare() {
    if (!isOnline) return
    await expect.poll(async () => (await leftOn(page)).filter(({ state }) => state !== 'refused'), PATIENCE).toEqual([])
    const left = await leftOn(page)
    for (const archer of ARCHERS) {
      const isAsked = left.some(({ args: [{ qualificationId }] }) => qualificationId === idOf(archer))
      if (!isAsked) expect(`${archer} ${await stored(archer)}`).toBe(`${archer} ${cards.get(archer)}`)
    }
    const { archer } = (await look(page)) ?? {}
    if (archer) await expect.poll(async () => (await look(page))?.arrows, PATIENCE).toEqual(cards.get(archer))
  }

  /** Answers what the open card asks. */
  async function answer(name: 'Save mine' | 'Keep the other') {
    const shown = await look(page)
    if (!isOnline || !shown?.question) return
    const { archer, asked } = shown
    const others = await stored(archer)
    const [first] = (await leftOn(page)).filter(({ args: [{ qualificationId }] }) => qualificationId === idOf(archer))
    // Beside a sum that was typed for the distance, there is room for none of them.
    const isSum = shown.question.includes('typed as a sum')
    const given = isSum ? Object.keys(first!.args[0].arrows!).map(Number) : asked
    await read(page)
    await page.locator('.zedazire-card__keys').getByRole('button', { name }).first().tap()
    const card = cards.get(archer)!
    if (name === 'Keep the other') for (const place of given) card[place - 1] = others[place - 1]!
    // A colleague may have typed once more since it was asked.
    await expect.poll(async () => (await look(page))!.question).not.toBe(shown.question)
  }

  const actions: Record<string, (word: string) => Promise<unknown>> = {
    // Below a sum that was typed, none can be chosen.
    cell: (index) => page.locator('.zedazire-card__body .mw-score').nth(Number(index)).tap({ force: true }),
    mine: () => answer('Save mine'),
    other: () => answer('Keep the other'),
    open: openCard,
    async offline() {
      await context.setOffline(true)
      isOnline = false
    },
    async online() {
      await context.setOffline(false)
      isOnline = true
      await readAgain()
    },
    async back() {
      await page.locator('[data-role=back]').tap()
      await page.locator('[data-role=back]').waitFor({ state: 'detached' })
    },
    async reload() {
      if (!isOnline) return
      await page.reload()
      await page.getByRole('heading', { level: 1, name: 'ZedazIre' }).waitFor()
    },
    async colleague(word) {
      const [archer = '', place] = word.split(' ')
      const [QuId, index] = [idOf(archer), Number(place) - 1]
      const isTyped = (await leftOn(page)).some(
        ({ args: [{ qualificationId, arrows = {} }] }) => qualificationId === QuId && place! in arrows,
      )
      const letter = (await stored(archer))[index] === '5' ? 'G' : 'F'
      await withDatabase((db) =>
        createResultsStore(db).setArrowString(1, { QuId, serie: 1, arrows: { [place!]: letter } }),
      )
      if (!isTyped) cards.get(archer)![index] = printOf(letter)
      await readAgain()
    },
    async sum(archer) {
      await withDatabase((db) => createResultsStore(db).set(1, { QuId: idOf(archer), QuD1Score: 245 }))
      await readAgain()
      // The hand looks up when the sum comes in: where it types by then is another place.
      if (!isOnline || (await look(page))?.archer !== archer) return
      const replace = page.locator('[data-role=replace-typed]')
      await replace.waitFor({ timeout: 2_000 }).catch(() => {})
    },
  }

  return {
    async take(step) {
      const [name = '', ...words] = step.split(' ')
      if (!['colleague', 'sum', 'open'].includes(name) && !(await look(page))) await openCard()
      if (name in actions) await actions[name]!(words.join(' '))
      else {
        const { archer, at, question } = (await look(page))!
        if (question || at < 0) return
        const key = page.getByRole('group', { name: 'Keypad' }).getByRole('button', { name, exact: true })
        // A sum that a colleague has typed keeps the keys back, be it as somebody reaches for one.
        const isTyped = await key.tap({ timeout: 3_000 }).then(
          () => true,
          () => false,
        )
        if (!isTyped) {
          await page.locator('[data-role=replace-typed]').tap()
          await key.tap()
        }
        cards.get(archer)![at] = name
      }
      await compare()
    },
    async end() {
      await actions.online!('')
      for (const archer of ARCHERS) {
        await openCard(archer)
        await compare()
        while ((await look(page))!.question) await answer('Keep the other')
        await expect.poll(() => stored(archer), PATIENCE).toEqual(cards.get(archer))
      }
    },
  }
}

test('whatever becomes of the network, and whoever types on the same card, each arrow is the one that was chosen', async () => {
  await withDatabase((db) => insertCompetition(db, competition))
  const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
  await walkAtRandom({ steps: STEPS, openPage: () => openPage(phone), begin })
})
