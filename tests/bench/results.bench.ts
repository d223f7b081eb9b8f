import { beforeEach, describe } from 'vitest'
import type { Database } from '../../app/core/db/database'
import {
  loadCompetition,
  recomputeQualificationRanking,
} from '../../app/core/engine/ranking/qualification-ranking.store'
import { createResultsStore } from '../../app/core/engine/results/results.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

const LETTERS = 'KLJIHG'
let saved = 0

/** Saves an end of six arrows, other ones each time. */
const saveEnd = (db: Database, archer: number, end: number) => {
  const letter = LETTERS[saved++ % LETTERS.length]!
  const arrows = Object.fromEntries([1, 2, 3, 4, 5, 6].map((arrow) => [6 * end + arrow, letter]))
  return createResultsStore(db).setArrowString(1, { QuId: 10_001 + archer, serie: 2, arrows })
}

const saveEnds = async (db: Database, archers: readonly number[]) => {
  for (const archer of archers) for (const end of [0, 1, 2, 3, 4, 5]) await saveEnd(db, archer, end)
}

const useLargeCompetition = (dialect: Database['dialect']) => {
  const db = useDatabase(dialect)
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 1000, individualEvents: 40, teamEvents: 20 }))
    await recomputeQualificationRanking(db, 1)
  })
  return db
}

describe.each([
  ['SQLite', 'sqlite', 3],
  ['MariaDB', 'mysql', 5],
] as const)('a large competition on %s', (name, dialect, atMost) => {
  const db = useLargeCompetition(dialect)
  benchRatio(`An end saved with all new ranks among 1,000 archers on ${name}, against reading their rows`, {
    atMost,
    rounds: 31,
    work: () => saveEnd(db, 500, 3),
    baseline: () => loadCompetition(db, 1),
  })
})

describe('scorers on MariaDB', () => {
  const db = useLargeCompetition('mysql')
  const archers = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10]
  benchRatio('60 ends saved by three scorers at once on MariaDB, against the same by one', {
    atMost: 1.3,
    rounds: 5,
    work: () =>
      Promise.all([archers.slice(0, 3), archers.slice(3, 6), archers.slice(6)].map((own) => saveEnds(db, own))),
    baseline: () => saveEnds(db, archers),
  })
})
