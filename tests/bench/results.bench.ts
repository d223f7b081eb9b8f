/*
 * Measures saving an end, with the ranks that follow from it, in three settings: on the database
 * directly, from the desktop's page, and by several scorers at once on MariaDB. The first two are
 * held against loading the same competition's rows, the third against one scorer doing all the
 * work alone. Each suite starts from the same filled and ranked competition.
 */
import type { Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { beforeAll, beforeEach, describe } from 'vitest'
import type { Database } from '../../app/core/db/database'
import {
  loadCompetition,
  recomputeQualificationRanking,
} from '../../app/core/engine/ranking/qualification-ranking.store'
import { useEdition } from '../journeys/support/edition'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'
import { saveEnd } from './support/score-ends'

async function fill(db: Database) {
  await insertCompetition(db, createCompetition({ archers: 1000, individualEvents: 40, teamEvents: 20 }))
  await recomputeQualificationRanking(db, 1)
}

describe.each([
  ['SQLite', 'sqlite', 3],
  ['MariaDB', 'mysql', 5],
] as const)('a large competition on %s', (name, dialect, atMost) => {
  const db = useDatabase(dialect)
  beforeEach(() => fill(db))
  benchRatio(`An end saved with all new ranks among 1,000 archers on ${name}, against reading their rows`, {
    atMost,
    rounds: 31,
    work: () => saveEnd(db, 500, 3),
    baseline: () => db.exclusive((db) => loadCompetition(db, 1)),
  })
})

describe('a large competition in the page of the desktop', () => {
  const { openPage, withDatabase } = useEdition('desktop')
  let page: Page
  beforeAll(async () => {
    page = await openPage()
    await withDatabase(fill)
    const entry = 'tests/bench/support/page-scores.ts'
    // Built in memory and evaluated in the page, so that both functions run there and not in the
    // test's process.
    const built = await build({
      configFile: false,
      logLevel: 'silent',
      build: { write: false, lib: { entry, formats: ['iife'], name: 'scores' } },
    })
    const [bundle] = built as Rolldown.RolldownOutput[]
    await page.evaluate(bundle!.output[0].code)
  })
  // The empty then drops the result, so no rows are serialised back to the test and counted as
  // reading time.
  const run = (name: 'saveEnd' | 'readRows') => page.evaluate(`window.${name}().then(() => {})`)

  benchRatio('An end saved with all new ranks among 1,000 archers from the page, against reading their rows there', {
    atMost: 2,
    rounds: 31,
    work: () => run('saveEnd'),
    baseline: () => run('readRows'),
  })
})

describe('scorers on MariaDB', () => {
  const db = useDatabase('mysql')
  beforeEach(() => fill(db))
  const archers = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10]
  const saveCards = async (own: readonly number[]) => {
    // One scorer waits for each end before entering the next, six ends per archer.
    for (const archer of own) for (const end of [0, 1, 2, 3, 4, 5]) await saveEnd(db, archer, end)
  }
  benchRatio('60 ends saved by three scorers at once on MariaDB, against the same by one', {
    atMost: 1.3,
    rounds: 5,
    // Splits the ten archers into 3, 3 and 4, which makes 18, 18 and 24 ends. No archer belongs to
    // two scorers, so they compete for the competition but not for a card.
    work: () => Promise.all([archers.slice(0, 3), archers.slice(3, 6), archers.slice(6)].map(saveCards)),
    baseline: () => saveCards(archers),
  })
})
