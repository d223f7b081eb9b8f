/*
 * Drives the web edition in a real browser through joining, rights and accounts, with sign-in on
 * and MariaDB beneath. The set-up creates an owner, competition 1 and an organiser; the tests then
 * build on that one database, so accounts and competitions from one test are still there in the
 * next. Clicks go through the pages, while ask() calls the API of the same installation to prepare
 * data or to read back what a click has stored. Phones that pair are played by companion apps
 * outside the browser, whose refusals show what the server makes of a changed right.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { ACL_MODULES, ACL_READ_WRITE } from '../../app/core/engine/access/access-rules'
import { type CompanionApp, pairCompanionApp } from '../support/companion-app'
import { createCompetition, insertCompetition } from '../support/competition'
import { useMarwenServices } from '../support/marwen-services'
import { expectAccessible } from './support/accessibility'
import { useEdition } from './support/edition'
import { openScreen, pressAgain } from './support/screens'

/**
 * The first three letters must differ from name to name, because they become the key of the
 * account; two equal ones would overwrite each other. The position goes into the licence: Ben, at
 * index 1, gets 1234561A, which the first test searches for.
 */
const NAMES = ['Ada Nord', 'Ben Sud', 'Cleo Est', 'Dan Ouest', 'Eve Centre']
const tokenOf = (name: string) => name.slice(0, 3)
useMarwenServices(
  Object.fromEntries(
    NAMES.map((name, index) => {
      // 'Ada Nord' gives 'Ada', and scan() later presents the same three letters as access token,
      // which is how a phone turns out to be hers.
      const sub = tokenOf(name)
      return [sub, { sub, email: `${sub}@club.fr`, licence: `123456${index}A`, name }]
    }),
  ),
)

/**
 * Called at the top level, so that the pages and the database serve the set-up below as well as
 * each test.
 */
const { openPage, withDatabase } = useEdition('web', { signIn: true, onMariaDb: true })

/**
 * The width is also the limit in the check for sideways scrolling.
 */
const LAPTOP = { viewport: { width: 1366, height: 768 } }
/**
 * Playwright refuses tap() on a page without hasTouch.
 */
const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
const OWNER = { user: 'owner', name: 'Olga', password: 'gold in the centre' }
const ORGANIZER = { user: 'ORGANISER', name: 'Anna', password: 'gold in the blue' }

/**
 * Calls the API with the cookies of the page, since page.request shares them with its browser
 * context. The path is resolved against the page's address, so the page must have been opened
 * before. A refused call throws with the server's message, which keeps a failed preparation from
 * surfacing later as a puzzling timeout.
 */
async function ask(page: Page, method: string, path: string, data?: object) {
  const response = await page.request.fetch(new URL(`api/v1${path}`, page.url()).href, { method, data })
  const answer = await response.json()
  if (!answer.ok) throw new Error(answer.error.message)
  return answer.data
}

/**
 * The login leaves its session with the browser context, but the app that is already running knows
 * nothing of it. Hence the reload, and the wait for a heading, before which a next step could
 * still meet the old page.
 */
async function signIn(page: Page, account: typeof OWNER) {
  await ask(page, 'POST', '/auth/login', account)
  await page.reload()
  await page.locator('.app-shell__main h1').waitFor()
}

// The order counts: the owner comes first because the later calls go out from his page, and both
// the competition and the account must exist before a role can join them.
beforeAll(async () => {
  const page = await openPage()
  await ask(page, 'POST', '/auth/setup', OWNER)
  await withDatabase((db) => insertCompetition(db, createCompetition({ archers: 8, arrows: 0 })))
  await ask(page, 'POST', '/auth/users', { ...ORGANIZER, enabled: true, isNew: true })
  await ask(page, 'PUT', `/tournaments/1/roles/${ORGANIZER.user}`, { roles: ['organizer'], name: ORGANIZER.name })
})

test('an organiser builds a team of phones, and each next request goes by the rights of that moment', async () => {
  const page = await openPage(PHONE)
  await signIn(page, ORGANIZER)
  await openScreen(page, '/team?tournamentId=1', 'Team & devices')

  /** Scans what the screen shows, as whoever holds that Marwen account. */
  async function scan(name: string) {
    // Read anew at each call, so a scan takes whichever invitation is on the screen at that
    // moment: first the general one, later Ben's own.
    const code = (await page.locator('[data-role=spoken]').textContent())!.replace(' ', '')
    const qr = `marwen-join:${code}@${new URL('.', page.url()).href}`
    return pairCompanionApp(qr, { accessToken: tokenOf(name), deviceLabel: `Phone of ${name}` })
  }
  // Turns the outcome of a request into a plain word, 'none' or the code of the error, so that a
  // refusal can be compared like any value and does not end the test.
  const refusalOf = (request: Promise<unknown>) =>
    request.then(
      () => 'none',
      ({ code }) => code,
    )
  const card = (name: string) => page.getByRole('row', { name })

  const invitation = page.getByRole('region', { name: 'Invite' })
  // These two ticks are what everybody who joins here receives. Dan's list further down shows them
  // again as 'scoring' and 'reader'.
  await invitation.getByLabel('Scoring').check()
  await invitation.getByLabel('Read only').check()
  await page.getByRole('button', { name: 'Show the QR code' }).tap()
  const apps: CompanionApp[] = []
  // One after the other, so that the apps stand in the order of NAMES and the first three can be
  // picked by position.
  for (const name of NAMES) apps.push(await scan(name))
  const [ada, ben, cleo] = apps as [CompanionApp, CompanionApp, CompanionApp]
  // Who joins appears by himself.
  await page.getByRole('status').filter({ hasText: NAMES[4] }).waitFor()
  await expectAccessible(page)

  // Lost.
  await card('Ada Nord').getByRole('button', { name: 'Unpair' }).tap()
  await pressAgain(page.getByRole('dialog').getByRole('button', { name: 'Unpair' }))
  await card('Ada Nord').getByText('No phone yet').waitFor()
  // Unpairing ends the token itself, though the person stays in the list. Ben's case below
  // differs: his token lives on, and he is merely forbidden.
  expect(await refusalOf(ada.competitions())).toBe('APP_TOKEN_INVALID')

  // Removed, with a code of his own in the pocket, and taken back.
  await card('Ben Sud').getByRole('button', { name: 'Personal QR' }).tap()
  // Without this wait the scan below could still read the general code, and would test the wrong
  // invitation.
  await page.getByRole('heading', { name: 'Personal invitation: Ben Sud' }).waitFor()
  // Kept as a function, because the code has to be used after the removal and not now.
  const again = () => scan('Ben Sud')
  await card('Ben Sud').getByRole('button', { name: 'Remove' }).tap()
  await pressAgain(page.getByRole('dialog').getByRole('button', { name: 'Remove' }))
  await card('Ben Sud').waitFor({ state: 'detached' })
  // Removing somebody has to close two ways: the phone already paired, and the personal code that
  // could pair a new one. The entries are awaited in turn, the old phone first.
  expect([await refusalOf(ben.cards(1, { quId: 10_001 })), await refusalOf(again())]).toEqual([
    'APP_FORBIDDEN',
    'INVITATION_INVALID',
  ])
  await page.getByText('Add by name or licence number').tap()
  // Typed with a small 'a', while the account carries 1234561A: the search must not depend on
  // case.
  await page.getByLabel('Name or licence number').fill('1234561a')
  await page.keyboard.press('Enter')
  await card('1234561A').waitFor()
  // The same app object works again without another scan, so being taken back revives the phone
  // that was paired before.
  expect(await refusalOf(ben.cards(1, { quId: 10_001 }))).toBe('none')

  // Each tick builds on the one before, whose answer is still on its way.
  for (const role of ['Referee', 'Registration desk']) await card('Dan Ouest').getByLabel(role).check()
  const rolesOfDan = async () => {
    const { items } = await ask(page, 'GET', '/tournaments/1/team')
    return items.find(({ name }: { name: string }) => name === 'Dan Ouest').roles
  }
  // Polled, since the ticks return before the server has stored them. The roles come in an order
  // of their own: 'referee' was ticked before 'greffe' and still stands behind it.
  await expect.poll(rolesOfDan).toEqual(['greffe', 'scoring', 'referee', 'reader'])

  // One role fewer, while the phone sends without a pause.
  const refusals: string[] = []
  const score = () => refusalOf(cleo.score(1, 10_002, 1, ['9', '9', '8']))
  // Sends the next score as soon as the last is answered, until one is forbidden. On the empty
  // list at(-1) is undefined, so at least one goes out. Any other error is recorded too and does
  // not stop the loop.
  async function sendOn() {
    while (refusals.at(-1) !== 'APP_FORBIDDEN') refusals.push(await score())
  }
  const sending = sendOn()
  // At least three answers must be in before the role goes; otherwise the refusal might be the
  // first answer, and nothing would show that scoring had worked.
  await expect.poll(() => refusals.length).toBeGreaterThan(2)
  await card('Cleo Est').getByLabel('Scoring').uncheck()
  // Ends with the first refusal. Were the role still honoured, this would wait until the test runs
  // out of time.
  await sending
  // As sets, because the number of scores that got through varies. A third kind of answer at the
  // moment of the change would fail here.
  expect(new Set(refusals)).toEqual(new Set(['none', 'APP_FORBIDDEN']))
  // Losing 'Scoring' leaves 'Read only' untouched: the same phone may still fetch its cards.
  expect([await score(), await refusalOf(cleo.cards(1, { quId: 10_002 }))]).toEqual(['APP_FORBIDDEN', 'none'])
})

test.each([
  ['a laptop', LAPTOP],
  ['a phone', PHONE],
])('whoever runs the installation reads and reaches all about its people on %s', async (_device, options) => {
  const page = await openPage(options)
  await signIn(page, OWNER)
  for (const [address, heading] of [
    ['/team?tournamentId=1', 'Team & devices'],
    ['/profile', OWNER.name],
    ['/account', 'Users and ACL'],
  ] as const) {
    await openScreen(page, address, heading)
    await expectAccessible(page)
    // A document wider than its viewport would scroll sideways: on the phone, 391 pixels of
    // content would already be too many.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(options.viewport.width)
    // No button hides beside what is seen of a table.
    const cut = page
      .locator('.mw-card--flush')
      .evaluateAll((cards) => cards.map((card) => card.scrollWidth > card.clientWidth))
    // Looks inside the cards, which can clip a wide table without widening the document. A screen
    // without such cards gives an empty list and passes.
    expect(await cut).not.toContain(true)
  }
  // The loop has ended on '/account', which is where this tab is found.
  await page.getByRole('tab', { name: 'Roles and rights' }).click()
  await page.getByLabel('Organizer · Dashboard').waitFor()
  await expectAccessible(page)
})

test('two owners change the grid at once, and are asked where it is the same level', async () => {
  const openGrid = async () => {
    const page = await openPage(LAPTOP)
    await signIn(page, OWNER)
    await openScreen(page, '/account', 'Users and ACL')
    await page.getByRole('tab', { name: 'Roles and rights' }).click()
    return page
  }
  // Both grids must be loaded before the first save, so that the second one starts from rights
  // that are out of date by the time it is saved.
  const [one, other] = [await openGrid(), await openGrid()]
  const save = (page: Page) => page.getByRole('button', { name: 'Save the rights' }).click()
  const saved = (page: Page) => page.getByText('Rights saved').waitFor()

  await one.getByLabel('Read only · Live').selectOption('Write')
  await one.getByLabel('Read only · Record payments').check()
  await save(one)
  await saved(one)

  // Live collides with what the first owner has just stored, whereas Settings was touched by
  // nobody else. Only the former may lead to a question.
  await other.getByLabel('Read only · Live').selectOption('None')
  await other.getByLabel('Read only · Settings').selectOption('Read')
  await save(other)
  await other.getByText('Somebody else has changed this to “Write”').waitFor()
  // Agreeing with the stored value settles the conflict, and the next save goes through.
  await other.getByLabel('Read only · Live').selectOption('Write')
  await save(other)
  await saved(other)
  const { roles } = await ask(other, 'GET', '/roles/settings')
  // Both owners' work has to be there: 2 is the 'Write' for Live and 1 the 'Read' for Settings,
  // while the payment right comes from the first owner alone and must survive the save of a grid
  // that was loaded without it.
  expect(roles.reader).toMatchObject({
    modules: { 'marwen.live': 2, 'marwen.settings': 1 },
    actions: ['greffe.payment'],
  })
  // The second page has taken over the tick that its user never set, so it shows what is stored.
  expect(await other.getByLabel('Read only · Record payments').isChecked()).toBe(true)
})

test('a club gets an account for its own competition alone, by which its volunteers score', async () => {
  // Needed as a counterexample: with one competition alone, nothing would show that the club is
  // kept out of another.
  await withDatabase((db) => insertCompetition(db, createCompetition({ tournamentId: 2, archers: 2 })))
  const owner = await openPage(LAPTOP)
  await signIn(owner, OWNER)
  await openScreen(owner, '/account', 'Users and ACL')
  await owner.getByRole('button', { name: 'New user' }).click()
  const dialog = owner.getByRole('dialog')
  await dialog.getByLabel('Login').fill('club')
  await dialog.getByLabel('Password').fill('gold in the red')
  await dialog.getByText('ACL rules').click()
  const pattern = dialog.getByLabel('Tournament code pattern')
  // A blank counts as missing. The save must be stopped in the dialog, before an account without a
  // usable pattern exists.
  await pattern.fill(' ')
  await dialog.getByLabel('Apply profile').selectOption('Scoring crew')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.getByText('Fill this in.').waitFor()
  // Searched with its quotation marks, so that just a value that is exactly the login would match.
  expect(JSON.stringify(await ask(owner, 'GET', '/auth/users'))).not.toContain('"club"')
  await pattern.fill('TEST1')
  await dialog.getByLabel('Apply profile').selectOption('Scoring crew')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.waitFor({ state: 'detached' })
  // Small letters have to find the pattern TEST1, and 'test2' must make the same row vanish, which
  // shows that the filter looks at the rules of an account too.
  await owner.getByLabel('Name, login or competition').fill('test1')
  await owner.getByRole('row', { name: 'Written by hand (TEST1)' }).waitFor()
  await owner.getByLabel('Name, login or competition').fill('test2')
  await owner.getByRole('row', { name: 'Written by hand (TEST1)' }).waitFor({ state: 'detached' })
  await openScreen(owner, '/team?tournamentId=1', 'Team & devices')
  await owner.getByText('that can work here, too: 1.').waitFor()
  await owner.getByLabel('Name or licence number').fill('Nobody at all')
  await owner.getByText('Nobody found.').waitFor()

  const club = await openPage(LAPTOP)
  // The account was created without a name; the field is there because signIn() expects it.
  await signIn(club, { user: 'club', name: '', password: 'gold in the red' })
  // It was shot last year.
  await club.getByRole('button', { name: 'TEST1' }).click()
  await club.getByRole('heading', { level: 1, name: 'TEST1' }).waitFor()
  await expectAccessible(club)
  // count() does not wait, so it is asked after the heading has appeared. On a page still loading
  // it would be 0 in any case.
  expect(await club.getByText('TEST2').count()).toBe(0)
  await club.getByRole('main').getByRole('link', { name: 'Results' }).click()
  await club.getByRole('heading', { level: 1, name: 'Results' }).waitFor()
  // Score, tens and the third number, each closed by Enter. The first two are checked below as 287
  // and 12.
  for (const number of ['287', '12', '4']) {
    await club.keyboard.type(number)
    await club.keyboard.press('Enter')
  }
  // Finds the row by its score, since the test never picks an archer. Exactly one row may carry
  // 287.
  const scored = () => withDatabase((db) => db.query('SELECT QuD1Gold FROM Qualifications WHERE QuD1Score = 287'))
  await expect.poll(scored).toEqual([{ QuD1Gold: 12 }])
})

test('whoever may open one part of a competition alone can work on each of its screens', async () => {
  const owner = await openPage(LAPTOP)
  // No reload here: this page serves for requests alone, and its screen is never looked at.
  await ask(owner, 'POST', '/auth/login', OWNER)
  // A service worker could answer for the config file, and the route below would then never see
  // the request.
  const page = await openPage({ ...LAPTOP, serviceWorkers: 'block' })
  const config = { liveBaseUrl: new URL('.', page.url()).href }
  // Set after the page has opened, so the replaced config takes effect with the reload inside
  // signIn().
  await page.route('**/page-config.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: `MARWEN_CONFIG = ${JSON.stringify(config)}` }),
  )
  const heading = page.locator('.app-shell__main h1')
  for (const part of ['registrations', 'field', 'results', 'finals', 'devices', 'zedazire', 'live']) {
    const account = { user: part, name: part, password: 'gold in the red' }
    // One part with the right to write, and nothing else: a screen that quietly needs data of
    // another part fails to load for this account.
    const featureRules = [{ feature: ACL_MODULES, subFeature: `marwen.${part}`, level: ACL_READ_WRITE }]
    const rules = [{ pattern: 'TEST1', featureRules }]
    await ask(owner, 'POST', '/auth/users', { ...account, rules, enabled: true, isNew: true })
    // Back to the start, or the reload would open the last screen of the previous account, which
    // this one may not see.
    await page.evaluate(() => {
      location.hash = '#/'
    })
    await signIn(page, account)
    const screens = page.getByRole('heading', { name: 'Your screens' })
    // Once chosen, it stays so for the next account.
    await page.getByRole('button', { name: 'TEST1' }).or(screens).click()
    await screens.waitFor()
    const links = page.getByRole('main').locator('a[href^="#/"]')
    // '#/team' becomes '/team'. The browser puts the '#' back when the hash is set.
    const addresses = await links.evaluateAll((all) => all.map((link) => link.getAttribute('href')!.slice(1)))
    // Without links the loop below would check nothing and still pass.
    expect(addresses).not.toEqual([])
    for (const address of addresses) {
      // The change of heading is the sign that the next screen has loaded, so neighbouring screens
      // need different headings.
      const before = (await heading.textContent())!
      await page.evaluate((hash) => {
        location.hash = hash
      }, address)
      // One that cannot be loaded has none.
      await heading.filter({ hasNotText: before }).waitFor()
    }
  }
})
