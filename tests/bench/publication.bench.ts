/*
 * Compares preparing the published results of a large competition with merely reading its rows
 * from the same database. The competition is inserted and ranked before each benchmark, outside
 * the measured time. SQLite may take twice as long as the bare reads, MariaDB three times.
 */
import { beforeEach, describe } from 'vitest'
import { createPublicationStore } from '../../app/core/engine/publication/publication.store'
import { recomputeQualificationRanking } from '../../app/core/engine/ranking/qualification-ranking.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

describe.each([
  ['SQLite', 'sqlite', 2],
  ['MariaDB', 'mysql', 3],
] as const)('a large competition on %s', (name, dialect, atMost) => {
  const db = useDatabase(dialect)
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 1000, individualEvents: 40, teamEvents: 20 }))
    await recomputeQualificationRanking(db, 1)
  })

  benchRatio(`The results of 1,000 archers for the online catalogue on ${name}, against reading their rows`, {
    atMost,
    work: () => createPublicationStore(db).readPublished(1),
    baseline: async () => {
      await db.query('SELECT * FROM Entries WHERE EnTournament = 1')
      // Qualifications are reached through their entry, whose id they share, to pick those of
      // tournament 1.
      await db.query('SELECT Qualifications.* FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = 1')
      await db.query('SELECT * FROM Individuals WHERE IndTournament = 1')
    },
  })
})
