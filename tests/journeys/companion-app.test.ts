/*
 * Three paired phones and two browser users work on one competition at the same time, and the
 * stored result is then checked for lost or undone work. The phones score and compare cards in a
 * loop for as long as the payments and the browser scoring last; a shared flag then stops them.
 * Only when every loop has ended are the cards held against what the phones had seen, and the
 * ledger against the sum that all payments should make.
 */
import { setTimeout } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createGreffeStore, readDesk } from '../../app/core/engine/greffe/greffe.store'
import { writeAmount } from '../../app/core/engine/greffe/money'
import { type CompanionApp, pairCompanionApp } from '../support/companion-app'
import { createCompetition, insertCompetition } from '../support/competition'
import { createRandom } from '../support/shooting'
import { useEdition } from './support/edition'
import { openScreen } from './support/screens'

const { openPage, withDatabase } = useEdition('web', { signIn: true, onMariaDb: true })

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
const ARCHERS = Array.from({ length: 8 }, (_, index) => 10_001 + index)
const KEYS = ['X', '10', '9', '8', '7', 'M']

/**
 * The request shares the cookies of the page's context, so it acts as whoever is signed in there.
 * The path is resolved against the page's current address, and an answer that is not ok becomes an
 * exception, which ends the test.
 */
async function ask(page: Page, method: string, path: string, data: object) {
  const response = await page.request.fetch(new URL(`api/v1${path}`, page.url()).href, { method, data })
  const answer = await response.json()
  if (!answer.ok) throw new Error(answer.error.message)
  return answer.data
}

test('phones and browsers score, correct, compare and collect at once, and none undoes what another did', async () => {
  await withDatabase(async (db) => {
    await insertCompetition(db, createCompetition({ archers: 8, arrows: 0 }))
    await createGreffeStore(db).saveConfig(1, { config: { tariffs: [{ id: 'all', ranks: [1200] }] } })
  })
  const owner = await openPage(PHONE)
  await ask(owner, 'POST', '/auth/setup', { user: 'owner', name: 'Anna', password: 'password' })
  const apps: CompanionApp[] = []
  for (const user of ['ADA', 'BEN', 'CLEO']) {
    await ask(owner, 'PUT', `/tournaments/1/roles/${user}`, { roles: ['scoring', 'greffe'] })
    const { code } = await ask(owner, 'POST', '/app/pairing-codes', { user })
    apps.push(await pairCompanionApp(`marwen-pair:${code}@${new URL(owner.url()).origin}`))
  }
  // The judge gets a context of his own with a copy of the owner's cookies and storage, so this
  // must follow the setup of the account.
  const judge = await openPage({ ...PHONE, storageState: await owner.context().storageState() })
  for (const page of [owner, judge]) {
    await page.reload()
    await openScreen(page, '/zedazire?tournamentId=1', 'ZedazIre')
  }

  /** What stood on a card when somebody marked it as compared, as his phone showed it. */
  const compared = new Set<string>()
  // Shared by all phone loops and read only at the start of a turn: a turn that has begun is still
  // finished.
  let isOver = false
  // Both sides of the final check are written by this function. Arrows are joined by commas, as in
  // "10001: X,10,9".
  const cardIn = (archer: number, { arrows }: { arrows: string[] }) => `${archer}: ${arrows}`
  async function scoreOnPhone(app: CompanionApp, seed: number) {
    const random = createRandom(seed)
    const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
    while (!isOver) {
      const archer = pick(ARCHERS)
      const [distance] = (await app.check(1, archer, 1)).distances
      // What is kept is the card as this answer showed it, not as it may stand a moment later.
      if (distance.checked) compared.add(cardIn(archer, distance))
      const arrows = Array.from({ length: 12 }, () => pick(KEYS))
      // About three turns in ten write nothing, which leaves some compared cards as they are.
      if (random() < 0.7) await app.score(1, archer, 1, arrows)
      await setTimeout(100)
    }
  }

  // Read before anybody pays: all amounts below are shares of this first balance.
  const [{ code: club, balanceCents }] = (await apps[0]!.desk(1)).clubs
  // Four payments of a tenth, the third of them cancelled, leave three tenths for each phone. With
  // a balance of 2400, that is 720 a phone and 2160 for three; the two browsers add 120 each,
  // which makes 2400 again.
  async function collectOnPhone(app: CompanionApp) {
    for (let time = 0; time < 4; time++) {
      const payer = { kind: 'club', key: club } as const
      const { payment } = await app.pay(1, { payer, amountCents: balanceCents / 10 })
      if (time === 2) await app.cancel(1, payment.id)
    }
  }

  async function collectInBrowser(colleague: Page) {
    // A page of its own, since the colleague's first page is scoring at the same time.
    const page = await openPage({ ...PHONE, storageState: await colleague.context().storageState() })
    await openScreen(page, '/greffe', 'Registration desk')
    await page.getByRole('button', { name: 'Clubs' }).tap()
    await page.locator('[data-role=list] button').filter({ hasText: 'To pay' }).first().tap()
    await page.getByLabel('Amount').fill(writeAmount(balanceCents / 20))
    await page.getByRole('button', { name: 'Collect for the club' }).tap()
    await page.getByText('Payment recorded.').waitFor()
  }

  async function scoreInBrowser(page: Page, target: string) {
    const tabs = page.getByRole('navigation', { name: 'ZedazIre' })
    await tabs.getByRole('button', { name: 'Scan' }).tap()
    await page.getByLabel('Enter code manually').fill(`@100${target}`)
    await page.getByRole('button', { name: 'Open', exact: true }).tap()
    const keypad = page.getByRole('group', { name: 'Keypad' })
    // Where a phone came first, the judge has looked at the paper.
    const mine = page.getByRole('button', { name: 'Save mine' }).first()
    // Others may be asked meanwhile.
    await page.addLocatorHandler(mine, () => mine.tap(), { noWaitAfter: true })
    for (const letter of 'ABCD') {
      await page.getByRole('button', { name: `${target}${letter}` }).tap()
      const back = page.getByRole('button', { name: 'Previous end' })
      // Goes back until the button is disabled, so that the three arrows are typed from the first
      // end on.
      while (await back.isEnabled()) await back.tap()
      for (const key of ['9', '9', '8']) await keypad.getByRole('button', { name: key, exact: true }).tap()
    }
  }

  // Started but not awaited, because these loops end only once the flag is set after the work
  // below.
  const phones = apps.map((app, index) => scoreOnPhone(app, index + 1))
  await Promise.all([
    ...apps.map(collectOnPhone),
    ...[owner, judge].map(collectInBrowser),
    scoreInBrowser(owner, '1'),
    scoreInBrowser(judge, '2'),
  ]).finally(() => {
    // Set on failure too; otherwise the phones would go on scoring after the test had failed.
    isOver = true
  })
  // A last turn may still be writing, so the cards are read only after this.
  await Promise.all(phones)

  for (const archer of ARCHERS) {
    const [{ distances }] = await apps[0]!.cards(1, { quId: archer })
    // A card that still counts as compared must hold arrows that some phone saw when it was
    // marked. Had a later score left the mark standing, its arrows would be missing from the set.
    if (distances[0].checked) expect([...compared]).toContain(cardIn(archer, distances[0]))
  }
  await withDatabase(async (db) => {
    const { bundle, ledger } = await readDesk(db, 1)
    const settled = ledger.people.filter(({ status }) => status === 'paid').flatMap(({ entryIds }) => entryIds)
    // The entries marked as paid have to be exactly those of the people whom the ledger calls
    // paid; sorting both takes their order out of the comparison.
    expect(bundle.ianseo.paid.toSorted()).toEqual(settled.toSorted())
    expect(ledger.totals.collectedCents).toBe(balanceCents)
  })
})
