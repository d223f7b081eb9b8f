/*
 * Measures one changed score together with the ranking that follows, against loading the
 * competition's rows alone. The change is made inside the callback of recomputeAfter, on the
 * transaction handed to it.
 */
import { beforeEach, describe } from 'vitest'
import {
  loadCompetition,
  recomputeAfter,
  recomputeQualificationRanking,
} from '../../app/core/engine/ranking/qualification-ranking.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

describe.each([
  ['SQLite', 'sqlite', 3],
  ['MariaDB', 'mysql', 5],
] as const)('a large competition on %s', (name, dialect, atMost) => {
  const db = useDatabase(dialect)
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 1000, individualEvents: 40, teamEvents: 20 }))
    await recomputeQualificationRanking(db, 1)
  })

  let points = 0
  benchRatio(`One changed score among 1,000 archers ranked again on ${name}, against reading the rows`, {
    atMost,
    rounds: 31,
    work: () =>
      recomputeAfter(db, 1, (transaction) => {
        // Swings between 30 and 0: the first run writes 630 and 330, the second 600 and 300. Each
        // run thus differs from the one before, and both columns move by the same amount.
        points = 30 - points
        return transaction.execute('UPDATE Qualifications SET QuScore = ?, QuD1Score = ? WHERE QuId = 10500', [
          600 + points,
          300 + points,
        ])
      }),
    baseline: () => db.exclusive((db) => loadCompetition(db, 1)),
  })
})
