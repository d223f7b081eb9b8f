/*
 * Measures saving one runner's time, with the ranks that come back, against reading the race's two
 * tables. Setup works through the store in order: list the entrants, make all of them
 * participants, then import a time for each.
 */
import { beforeEach, describe } from 'vitest'
import { createRunArcheryStore } from '../../app/core/engine/run-archery/run-archery.store'
import { useDatabase } from '../support/databases'
import { insertRaces } from '../support/races'
import { benchRatio } from './support/ratio'

describe.each([
  ['SQLite', 'sqlite', 3],
  ['MariaDB', 'mysql', 5],
] as const)('a race of 120 on %s', (name, dialect, atMost) => {
  const db = useDatabase(dialect)
  const store = createRunArcheryStore(db)
  let key = ''
  beforeEach(async () => {
    await insertRaces(db, { archers: 120, individualEvents: 1, teamEvents: 0 })
    const { rows } = await store.participants(1, 0, 'CLS1F', 0)
    await store.setParticipants(1, 0, 'CLS1F', { keys: rows.map((row) => row.key) })
    // One line per runner with bib and time, from 400 for the first to 519 for the last of 120.
    const sheet = rows.map(({ bib }, index) => `${bib};${400 + index}`).join('\n')
    await store.importTimes(1, 0, 'CLS1F', 0, { text: sheet })
    // A runner from the middle, imported with 460.
    key = rows[60]!.key
  })

  let running = 400
  benchRatio(`A time among 120 runners saved and answered with all ranks on ${name}, against reading their rows`, {
    atMost,
    rounds: 31,
    // Alternates between 401 and 400, so every save changes the time.
    work: () => store.saveAthlete(1, 0, 'CLS1F', 0, key, { running: running === 400 ? ++running : --running }),
    baseline: () =>
      db.exclusive(async (db) => {
        await db.query('SELECT * FROM RunArcheryRank WHERE RarTournament = 1')
        await db.query('SELECT * FROM RunArchery WHERE RaTournament = 1')
      }),
  })
})
