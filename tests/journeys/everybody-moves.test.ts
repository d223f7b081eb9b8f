/*
 * Plays one competition through changes of sign-in and of database while phones hold scores they
 * could not send. An owner's page switches authentication off and on, moves the server from one
 * database to another and back, and finally imports a dump. Before each such change a phone is
 * taken offline with a card open and arrows typed, and afterwards it gets its network back. The
 * stored arrows then show which scores may arrive: those typed for the same database do, those
 * typed before a move or an import stay on the phone as unsaved. The steps build on each other, so
 * their order is fixed.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Database } from '../../app/core/db/database'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { useEmptyMariaDb } from '../support/empty-mariadb'
import { useEdition } from './support/edition'

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
const OWNER = { user: 'anna', name: 'Anna Nord', password: 'arrow-and-bow' }

const edition = useEdition('web', { setUp: true, signIn: true })
/**
 * The server works with `here` first. `there` stays empty until the move initializes it, and both
 * are read directly to see where a score has landed.
 */
const [here, there] = [useEmptyMariaDb(), useEmptyMariaDb()]

/** Asks the API as the page's own browser. */
const post = (page: Page, path: string, body: object) =>
  page.evaluate(
    async ([path, body]) => {
      // Only the `data` of the answer is handed back, so an answer without it comes out as
      // undefined. The refused account set-up further down is recognised by that.
      const answer = await fetch(`api/v1${path}`, { method: 'POST', body: JSON.stringify(body) })
      return (await answer.json()).data
    },
    [path, body] as const,
  )

async function signIn(page: Page) {
  await page.getByLabel('Login', { exact: true }).fill(OWNER.user)
  await page.getByLabel('Password', { exact: true }).fill(OWNER.password)
  await page.keyboard.press('Enter')
}

/** Opens the score card of a target on a phone. */
async function openTarget(page: Page, code: string) {
  // Resolving the hash against the page's current URL keeps whatever address the edition serves
  // the page from.
  await page.goto(new URL('#/zedazire?tournamentId=1', page.url()).href)
  await page.getByRole('navigation', { name: 'ZedazIre' }).getByRole('button', { name: 'Scan' }).tap()
  await page.getByLabel('Enter code manually').fill(code)
  await page.getByRole('button', { name: 'Open', exact: true }).tap()
}

/**
 * Looks for keys inside the keypad only and by their exact names, otherwise '1' would match '10'
 * and a button elsewhere on the card could be hit.
 */
async function type(page: Page, ...keys: string[]) {
  const keypad = page.getByRole('group', { name: 'Keypad' })
  for (const key of keys) await keypad.getByRole('button', { name: key, exact: true }).tap()
}

async function arrowsIn(db: Database) {
  // Archers without arrows are left out, so comparing the result as a whole also proves that
  // nobody else has a score.
  const rows = await db.query<{ place: string; arrows: string }>(
    "SELECT QuTargetNo AS place, TRIM(QuD1Arrowstring) AS arrows FROM Qualifications WHERE TRIM(QuD1Arrowstring) <> ''",
  )
  // Drops the first character and then the leading zeros: '10001A' becomes '0001A' and then '1A'.
  return Object.fromEntries(rows.map(({ place, arrows }) => [place.slice(1).replace(/^0+/, ''), arrows]))
}
/**
 * Polls, because a phone sends its arrows in its own time after the last key.
 */
const storedArrows = (db: Database, arrows: object) => expect.poll(() => arrowsIn(db)).toEqual(arrows)

const answerFirstQuestions = (db: Database) =>
  createSettingsStore(db).setMany([
    ['locale', 'en'],
    ['onboardingState', '{"completed":true}'],
  ])

async function openPane(page: Page, section: string) {
  await page.goto(new URL(`#/settings?section=${section}`, page.url()).href)
  await page.getByRole('heading', { level: 2 }).first().waitFor()
}

/** Moves the server to another database, with which its page starts anew. */
async function moveTo(page: Page, { connection }: typeof here, confirm: string) {
  await openPane(page, 'database')
  await page.getByLabel('Database name').fill(connection.dbName)
  await page.getByRole('button', { name: 'Save connection' }).click()
  // The wait for the load is set up before the confirming click, or a quick reload could be over
  // before anyone listens.
  const started = page.waitForEvent('load')
  await page.getByRole('button', { name: confirm, exact: true }).click()
  await started
}

/** Gives a page its network back, by which it learns that the database is another one. */
async function startAnew(page: Page) {
  const started = page.waitForEvent('load')
  await page.context().setOffline(false)
  await started
}

test('sign-in and the database change under three phones, and no score is lost or somebody else’s', async () => {
  const owner = await edition.openPage()
  await post(owner, '/setup/complete', { ...here.connection, confirmSeed: true })
  await insertCompetition(here.db, createCompetition({ archers: 8, arrows: 0 }))
  await answerFirstQuestions(here.db)
  await post(owner, '/auth/setup', OWNER)
  await owner.reload()

  // An open day: nobody signs in.
  await openPane(owner, 'ianseoAuth')
  await owner.getByLabel('Require a sign-in to use Marwen').click()
  await owner.getByRole('button', { name: 'Turn it off' }).click()
  await owner.getByText('Authentication is off.').waitFor()

  const [first, second, away] = [
    await edition.openPage(PHONE),
    await edition.openPage(PHONE),
    await edition.openPage(PHONE),
  ]
  await openTarget(first, '@1001')
  await type(first, 'X', '10', '9', '9', '8', 'M')
  await openTarget(away, '@1002')
  await away.getByRole('button', { name: '2A', pressed: true }).waitFor()
  // The card must be open before the network goes, which is why the pressed 2A button is awaited
  // first.
  await away.context().setOffline(true)
  await type(away, '9', '9', '9', '8', '8', '8')
  await away.getByText('Waits to be sent').first().waitFor()
  // X, 10, 9, 9, 8, M are stored as K, L, J, J, I, A. 2A is missing here because its phone is
  // still offline.
  await storedArrows(here.db, { '1A': 'KLJJIA' })

  // Whoever turns it on again goes on; all others sign in, and what they have typed comes along.
  await owner.getByLabel('Require a sign-in to use Marwen').click()
  await signIn(owner)
  await owner.getByText('Authentication is on.').waitFor()
  await owner.getByText('Everyone signs in').waitFor()
  await second.goto(new URL('#/dashboard', second.url()).href)
  // Going to another hash loads nothing by itself, so the reload makes this phone ask the server
  // again and meet the sign-in.
  await second.reload()
  await signIn(second)
  await away.context().setOffline(false)
  await signIn(away)
  await storedArrows(here.db, { '1A': 'KLJJIA', '2A': 'JJJIII' })

  // The server moves to an empty database while a score waits on a phone without a network.
  await openTarget(away, '@1002')
  await away.getByRole('button', { name: '2B', pressed: true }).waitFor()
  await away.context().setOffline(true)
  await type(away, '7', '7', '7', '6', '6', '6')
  await away.getByText('Waits to be sent').first().waitFor()
  await moveTo(owner, there, 'Initialize and connect')
  await answerFirstQuestions(there.db)
  // The same eight archers stand on the same targets as in the first database, so a score sent to
  // the wrong one would find a row to land in. The tables exist only after the move, hence the
  // order.
  await insertCompetition(there.db, createCompetition({ archers: 8, arrows: 0 }))
  await owner.reload()
  await startAnew(away)
  await away.locator('.unsaved-mark').tap()
  await away.getByText('7 7 7 6 6 6').waitFor()
  await away.getByText('Typed for the database that Marwen worked with before').waitFor()
  // A score typed for the former database is shown but must not be offered for sending, since it
  // would end up in the new one.
  expect(await away.getByRole('button', { name: 'Retry' }).count()).toBe(0)
  expect(await arrowsIn(there.db)).toEqual({})
  expect(await post(owner, '/auth/setup', { ...OWNER, user: 'eve' })).toBeUndefined()

  // And back.
  await moveTo(owner, here, 'Move')

  // A dump from before takes the place of everything.
  await openPane(owner, 'database')
  await owner.getByText('Connected', { exact: true }).waitFor()
  const downloading = owner.waitForEvent('download')
  await owner.getByRole('button', { name: 'Download full export' }).click()
  // `path()` waits until the download is complete. The dump is taken before 1B is typed, so it
  // holds the scores of 1A and 2A alone.
  const dump = await (await downloading).path()
  await second.reload()
  await openTarget(second, '@1001')
  await second.getByRole('button', { name: '1B', pressed: true }).waitFor()
  await second.context().setOffline(true)
  await type(second, '5', '5', '5', '4', '4', '4')
  await second.getByText('Waits to be sent').first().waitFor()
  await owner.locator('[data-role=database-import-input]').setInputFiles(dump)
  await owner.locator('[data-role=retyped]').fill('REPLACE')
  await owner.keyboard.press('Enter')
  await owner.getByText('Database imported.').waitFor()
  await startAnew(second)
  await second.locator('.unsaved-mark').tap()
  await second.getByText('5 5 5 4 4 4').waitFor()
  // The 5 5 5 4 4 4 of 1B must not appear: it was typed before the import and belongs to the state
  // that the dump has replaced.
  await storedArrows(here.db, { '1A': 'KLJJIA', '2A': 'JJJIII' })
  await openPane(owner, 'ianseoAuth')
  // The sign-in was required when the dump was made, and it must still be so after the import.
  await owner.getByText('Everyone signs in').waitFor()
})
