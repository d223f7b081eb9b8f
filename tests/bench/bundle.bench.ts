/*
 * Sets the tournament bundle of a large competition against two plain reads of its entries and
 * qualification scores, on both database dialects. The bundle may take twice as long, which bounds
 * all that it does beyond these two reads.
 */
import { beforeEach, describe } from 'vitest'
import { createTournamentStore } from '../../app/core/engine/tournaments/tournament.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

describe.each([
  ['SQLite', 'sqlite'],
  ['MariaDB', 'mysql'],
] as const)('a large competition on %s', (name, dialect) => {
  const db = useDatabase(dialect)
  beforeEach(() => insertCompetition(db, createCompetition({ archers: 1000, individualEvents: 40, teamEvents: 20 })))

  benchRatio(`The bundle of 1,000 archers on ${name}, against reading their entries and scores alone`, {
    atMost: 2,
    work: () => createTournamentStore(db).getTournamentBundle(1),
    baseline: async () => {
      await db.query('SELECT * FROM Entries WHERE EnTournament = 1')
      await db.query('SELECT Qualifications.* FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = 1')
    },
  })
})
