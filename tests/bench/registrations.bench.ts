import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, describe } from 'vitest'
import { localDay } from '../../app/core/days'
import { createRegistrationsStore } from '../../app/core/engine/registrations/registrations.store'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { useEdition } from '../journeys/support/edition'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

const ARCHERS = { archers: 1000, individualEvents: 40, arrows: 0 }

describe('the roster of 1,000', () => {
  const { openPage, withDatabase } = useEdition('web')
  let page: Page

  beforeAll(async () => {
    await withDatabase(async (db) => {
      await createSettingsStore(db).setSetting('locale', 'en')
      const competition = createCompetition(ARCHERS)
      Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay() })
      await insertCompetition(db, competition)
    })
    page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await page.evaluate(() => {
      location.hash = '#/registrations'
    })
    await page.getByRole('heading', { level: 1, name: 'Registrations' }).waitFor()
    await page.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<ul id="bare"></ul>'))
  }, 60_000)

  /** Shows one thing after the other, each until it is painted: the second frame begins once the first one is. */
  const paint = (show: 'filter' | 'names') =>
    page.evaluate(async (show) => {
      const filter = document.querySelector<HTMLInputElement>('[data-role=filter]')!
      const names = Array.from({ length: 1000 }, (_, index) => `<li>DUPONT-MARTIN Anne ${index}</li>`).join('')
      for (const typed of ['m', 'ma', 'mar', 'ma', 'm', '']) {
        if (show === 'filter') {
          filter.value = typed
          filter.dispatchEvent(new Event('input', { bubbles: true }))
        } else document.querySelector('#bare')!.innerHTML = names
        await new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))
      }
      document.querySelector('#bare')!.replaceChildren()
    }, show)

  benchRatio(
    'A letter typed or deleted in the filter of 1,000 archers until it is painted, against a bare list of 1,000 names',
    {
      atMost: 3,
      work: () => paint('filter'),
      baseline: () => paint('names'),
    },
  )
})

describe.each([
  ['SQLite', 'sqlite'],
  ['MariaDB', 'mysql'],
] as const)('on %s', (name, dialect) => {
  const db = useDatabase(dialect)
  const store = createRegistrationsStore(db)
  let target = 0
  beforeEach(() => insertCompetition(db, createCompetition(ARCHERS)))

  benchRatio(`One of 1,000 registrations saved on ${name}, against one bare read of them`, {
    atMost: 2,
    // Each time another place, which nobody has.
    work: () =>
      store.upsertRegistration({
        ...{ tournamentId: 1, qualificationId: 10_001, archerCode: '610001A', session: 9 },
        targetNo: 20 + (target++ % 10),
        targetLetter: 'A',
      }),
    baseline: () => db.query('SELECT * FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = 1'),
  })
})
