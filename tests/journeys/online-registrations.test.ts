/*
 * Stands in for the online registration service by answering the page's requests inside the
 * browser, then checks what reaches the database and the screen. One test creates a competition
 * from the service; the other links an existing competition and settles the differences. Both use
 * the same database within an edition, so the first deletes its tournaments before the second
 * inserts its own.
 */
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { createTournamentStore } from '../../app/core/engine/tournaments/tournament.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { expectAccessible } from './support/accessibility'
import { EDITIONS, useEdition } from './support/edition'
import { openScreen } from './support/screens'

const SERVICE = 'https://inscriptions.example'
const CODE = 'the-code'
/**
 * Fields that the online entries have in common. Each test spreads them first and then adds or
 * overrides, as with sessionId 2 for Petit.
 */
const ENTRY = { status: 'accepted', gender: 'F', category: 'S1', division: 'CL', epreuveCode: 'TAE', sessionId: 1 }

describe.each(EDITIONS)('the %s edition', (edition) => {
  const { openPage, withDatabase } = useEdition(edition)

  /** Opens the system with a service that has this competition. */
  async function openLinkedPage(found: object) {
    // Requests that a service worker handles can bypass page.route, so workers are blocked to keep
    // both routes below in charge.
    const page = await openPage({ serviceWorkers: 'block' })
    await page.route('**/page-config.js', (route) =>
      route.fulfill({ contentType: 'text/javascript', body: `MARWEN_CONFIG = { inscriptionsBaseUrl: '${SERVICE}' }` }),
    )
    await page.route(`${SERVICE}/**`, (route) => {
      // Playwright gives header names in lower case. The code alone decides the answer: the
      // competition with status 200, or a 401 with the message that the second test waits for.
      const isKnown = route.request().headers()['x-sync-token'] === CODE
      // The service has another origin than the page, so the browser would withhold the answers
      // without these headers.
      const headers = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': '*' }
      const json = isKnown ? found : { ok: false, message: 'Nobody knows this code.' }
      return route.fulfill({ status: isKnown ? 200 : 401, headers, json })
    })
    // The page was first loaded before the routes existed. Loading it again fetches the
    // configuration through them, and with it the address of the service.
    await page.reload()
    return page
  }

  test('a competition is created with the sessions and the archers that it has online', async () => {
    await withDatabase((db) => createSettingsStore(db).setSetting('locale', 'en'))
    const page = await openLinkedPage({
      competition: {
        name: 'Summer Cup',
        eventDate: localDay(),
        sessions: [
          { id: 1, name: 'Morning', startsAt: '09:00' },
          { id: 2, name: 'Afternoon', startsAt: '14:00' },
        ],
        epreuves: [{ code: 'TAE' }],
      },
      entries: {
        items: [
          { ...ENTRY, fftaLicence: '0398765B', archerLastname: 'Dupont', archerFirstname: 'Anne' },
          { ...ENTRY, fftaLicence: '0398766C', archerLastname: 'Petit', archerFirstname: 'Zoé', sessionId: 2 },
        ],
      },
    })
    await page.getByRole('heading', { level: 1, name: 'Welcome to Marwen' }).waitFor()
    await page.evaluate(() => {
      location.hash = '#/tournament'
    })
    await page.getByRole('button', { name: 'From Marwen Inscriptions' }).click()
    const dialog = page.getByRole('dialog', { name: 'Create from inscriptions' })
    await dialog.getByLabel('Sync code').fill(CODE)
    await dialog.getByRole('button', { name: 'Fetch competition' }).click()
    await dialog.getByRole('button', { name: 'Create tournament' }).click()
    await page.getByRole('heading', { level: 1, name: 'Summer Cup' }).waitFor()
    await page.getByText('2 participant(s) synced.').waitFor()
    await withDatabase(async (db) => {
      // Follows each archer to a session by number. Anne has sessionId 1 from ENTRY and Zoé has 2,
      // so ordering by session gives Morning with Dupont, then Afternoon with Petit. An archer
      // without a matching session would drop out of the join and fail the comparison.
      const sessions = `SELECT SesName, EnFirstName FROM Session JOIN Qualifications ON QuSession = SesOrder
         JOIN Entries ON EnId = QuId ORDER BY SesOrder`
      expect(await db.query(sessions)).toEqual([
        { SesName: 'Morning', EnFirstName: 'Dupont' },
        { SesName: 'Afternoon', EnFirstName: 'Petit' },
      ])
      // The next test has a competition of its own.
      const store = createTournamentStore(db)
      for (const { ToId } of await store.listTournaments()) await store.deleteTournament(ToId)
    })
  })

  test('once its code is accepted, a competition takes over who has registered online', async () => {
    const competition = createCompetition({ archers: 6, arrows: 0 })
    // This archer is already in the database. Using the same licence online makes the service's
    // entry meet an existing one.
    const [moved] = competition.Entries
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
    })

    // The three entries take different ways: Anne is new, the second has the licence of a stored
    // archer but other details, and the third has a licence without a name.
    const page = await openLinkedPage({
      competition: { name: 'Grand Prix', sessions: [{ id: 1 }], epreuves: [{ code: 'TAE' }] },
      entries: {
        items: [
          { ...ENTRY, fftaLicence: '0398765B', archerLastname: 'Dupont', archerFirstname: 'Anne' },
          { ...ENTRY, fftaLicence: moved!.EnCode, gender: 'H' },
          { ...ENTRY, fftaLicence: '0111111C' },
        ],
      },
    })
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await page.evaluate(() => {
      location.hash = '#/tournament?view=infos'
    })

    await page.getByRole('button', { name: 'Enter the sync code' }).click()
    const codeDialog = page.getByRole('dialog', { name: 'Marwen Inscriptions' })
    // A refused code leaves the dialog open, so the right one can be typed over it.
    await codeDialog.getByLabel('Sync code').fill('another')
    await codeDialog.getByRole('button', { name: 'Validate' }).click()
    await codeDialog.getByText('Nobody knows this code.').waitFor()
    await codeDialog.getByLabel('Sync code').fill(CODE)
    await codeDialog.getByRole('button', { name: 'Validate' }).click()
    await page.getByRole('button', { name: 'Sync now' }).waitFor()
    await withDatabase(async (db) => {
      // All settings are searched as one text, so the code would be noticed under whatever key it
      // stood.
      expect(JSON.stringify(await createSettingsStore(db).getAllSettings())).not.toContain(CODE)
    })

    await openScreen(page, '/registrations', 'Registrations')
    await page.getByRole('button', { name: 'More actions', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Sync with Marwen Inscriptions' }).click()
    const conflicts = page.getByRole('dialog', { name: 'Sync conflicts' })
    // Division CL, category S1 and gender H from the online entry make up this text.
    await conflicts.getByText('Online: CL S1H').waitFor()
    await expectAccessible(page)
    await conflicts.getByRole('button', { name: 'Apply all changes' }).click()
    // Anne and the changed archer make two; the entry without a name is not counted.
    await page.getByText('2 participant(s) synced.').waitFor()
    await page.getByRole('row', { name: 'DUPONT Anne' }).waitFor()

    await page.getByRole('button', { name: 'Show', exact: true }).click()
    // The entry left out of the count is still reported, by its licence number.
    await page.getByRole('dialog').getByText('0111111C').waitFor()
  })
})
