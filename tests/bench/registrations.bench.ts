/*
 * Covers two things users do in the registrations: typing in the filter, and saving one
 * registration. The filter is measured in the web edition by comparing a roster of 1,000 with one
 * of 20, so the ratio shows how its cost grows with the list. Saving is measured on the store
 * itself, on each database, against reading all registrations once.
 */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, describe } from 'vitest'
import { createRegistrationsStore } from '../../app/core/engine/registrations/registrations.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { useEdition } from '../journeys/support/edition'
import { openScreen } from '../journeys/support/screens'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'
import { provideUntilPainted } from './support/until-painted'

const ARCHERS = { archers: 1000, individualEvents: 40, arrows: 0 }

describe('the filter', () => {
  const { openPage, withDatabase } = useEdition('web')
  let many: Page
  let few: Page

  async function openRoster(tournamentId: number) {
    const page = await openPage()
    await openScreen(page, `/registrations?tournamentId=${tournamentId}`, 'Registrations')
    // A row must be shown before anything is typed. The painting helper is added to the page as it
    // stands then.
    await page.getByRole('rowheader').first().waitFor()
    await provideUntilPainted(page)
    return page
  }

  beforeAll(async () => {
    await withDatabase(async (db) => {
      // The roster is found by its English heading, so the language is fixed first.
      await createSettingsStore(db).setSetting('locale', 'en')
      await insertCompetition(db, createCompetition(ARCHERS))
      // The later archers value wins over the 1,000 in ARCHERS.
      await insertCompetition(db, createCompetition({ ...ARCHERS, tournamentId: 2, archers: 20 }))
    })
    many = await openRoster(1)
    few = await openRoster(2)
  }, 60_000)

  /** Types and deletes, and answers how long the page was busy until each letter was painted. */
  const type = (page: Page) =>
    page.evaluate(async () => {
      const filter = document.querySelector<HTMLInputElement>('[data-role=filter]')!
      let busy = 0
      // Ends with an empty filter, so the next round starts from the full list again.
      for (const typed of ['m', 'ma', 'mar', 'ma', 'm', '']) {
        busy += await window.untilPainted(() => {
          filter.value = typed
          // Setting the value from a script fires no event, so one is sent; it bubbles to reach
          // listeners on ancestors too.
          filter.dispatchEvent(new Event('input', { bubbles: true }))
        })
      }
      return busy
    })

  benchRatio('A letter typed or deleted in the filter until it is painted, with 1,000 archers against 20', {
    atMost: 2,
    work: () => type(many),
    baseline: () => type(few),
  })
})

describe.each([
  ['SQLite', 'sqlite'],
  ['MariaDB', 'mysql'],
] as const)('on %s', (name, dialect) => {
  const db = useDatabase(dialect)
  const store = createRegistrationsStore(db)
  // Counts the saves. The target runs from 20 to 29 and starts again at 20 with the eleventh save,
  // so two saves in a row never ask for the same place.
  let target = 0
  beforeEach(() => insertCompetition(db, createCompetition(ARCHERS)))

  benchRatio(`One of 1,000 registrations saved on ${name}, against one bare read of them`, {
    atMost: 2,
    // Each time another place, which nobody has.
    work: () =>
      store.upsertRegistration({
        tournamentId: 1,
        qualificationId: 10_001,
        archerCode: '610001A',
        session: 9,
        targetNo: 20 + (target++ % 10),
        targetLetter: 'A',
      }),
    baseline: () => db.query('SELECT * FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = 1'),
  })
})
