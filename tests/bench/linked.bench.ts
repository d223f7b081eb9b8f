/*
 * Measures what a competition linked to the web costs, in two situations. Without a network, a
 * score saved in a linked competition is compared with one saved in an unlinked competition of the
 * same size, both through the desktop's page. With the web back, sending 500 waiting scores is
 * compared with posting as many straight to the server. The second suite needs an account, a link
 * and a complete pull before it can queue anything, and does that once.
 */
import type { Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { beforeAll, describe } from 'vitest'
import { createAccountsStore } from '../../app/api/v1/features/auth/accounts.store'
import { hashPassword } from '../../app/api/v1/features/auth/passwords'
import { withAccountTables } from '../../app/api/v1/lib/account-tables'
import type { Database } from '../../app/core/db/database'
import { insertRow } from '../../app/core/db/statements'
import { createLinksStore } from '../../app/core/engine/linked/links.store'
import { recomputeQualificationRanking } from '../../app/core/engine/ranking/qualification-ranking.store'
import { dataOf } from '../../app/core/repositories/linked/remote-answer'
import { useEdition } from '../journeys/support/edition'
import type { Field } from '../journeys/support/field-page'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { useLinkedComputer } from '../support/linked-computer'
import { useWebServer } from '../support/web-server'
import { benchRatio } from './support/ratio'

/**
 * The ranking is computed from the stored rows, so the competition has to be inserted first.
 */
async function fill(db: Database, tournamentId: number) {
  const size = { tournamentId, archers: 1000, individualEvents: 40, teamEvents: 20 }
  await insertCompetition(db, createCompetition(size))
  await recomputeQualificationRanking(db, tournamentId)
}

describe('without a network', () => {
  const { openPage, withDatabase } = useEdition('desktop')
  let page: Page
  beforeAll(async () => {
    page = await openPage()
    await withDatabase(async (db) => {
      for (const id of [1, 2]) await fill(db, id)
      // This row ties competition 1 to the web. Competition 2 gets none and serves as the
      // baseline.
      const taken = { ToCode: 'TEST1', RemoteToId: 1, BaseUrl: 'https://web.test', PulledAt: '' }
      await db.transaction([insertRow('MwSyncTournament', taken)])
    })
    // Bundles the helper in memory, without writing files. As an iife named field it becomes a
    // global of the page once evaluated, which is where save finds it.
    const built = await build({
      configFile: false,
      logLevel: 'silent',
      build: { write: false, lib: { entry: 'tests/journeys/support/field-page.ts', formats: ['iife'], name: 'field' } },
    })
    await page.evaluate((built as Rolldown.RolldownOutput[])[0]!.output[0].code)
  }, 60_000)
  const score = 300
  const save = (tournamentId: number) =>
    page.evaluate(
      async ([tournamentId, score]) => {
        // The first archer's id follows from the competition: 10,001 in competition 1 and 20,001
        // in competition 2.
        const { call } = (window as unknown as { field: Field }).field
        await call('results', 'set', [tournamentId, { QuId: 10_000 * tournamentId + 1, QuD1Score: score }])
      },
      [tournamentId, score] as const,
    )

  benchRatio('A score saved offline in a competition of the web with 1,000 archers, against one that is not', {
    atMost: 1.2,
    rounds: 31,
    work: () => save(1),
    baseline: () => save(2),
  })
})

describe('once the web is back', () => {
  const web = useDatabase('mysql')
  const here = useDatabase('sqlite')
  const server = useWebServer(web)
  const computer = useLinkedComputer(here)
  const links = createLinksStore(here)
  const typist = { user: 'ada', password: 'correct horse' }
  let headers: Record<string, string> | undefined
  let round = 0

  // Order matters: the account must exist before signing in, and the link must stand before TEST1
  // can be pulled. The token returned here is what the baseline's requests carry.
  async function takeAlong() {
    await fill(web, 1)
    const AclUsPwd = await hashPassword(typist.password)
    await createAccountsStore(withAccountTables(web)).create(typist.user, { AclUsPwd, AclUsAuthAdmin: 1 }, [])
    const { data } = await server.send('POST', '/app/desktop-link', typist)
    await dataOf(computer.remote.link({ ...typist, baseUrl: server.apiBaseUrl }))
    await dataOf(computer.remote.pull('TEST1', { complete: true }))
    return { Authorization: `Bearer ${data.token}` }
  }
  // Ids 10,001 to 10,500 all get 100 plus the round, so round 2 writes 102 everywhere.
  const scores = () => Array.from({ length: 500 }, (_, index) => ({ QuId: 10_001 + index, QuD1Score: 100 + round }))

  benchRatio('500 scores that waited, sent to a web over MariaDB, against as many typed there', {
    atMost: 1.3,
    rounds: 3,
    async before() {
      // Prepared on the first call only; later rounds reuse the token and the pulled competition.
      headers ??= await takeAlong()
      round++
    },
    async baseline() {
      for (const score of scores()) await server.send('POST', '/results/1', score, headers)
    },
    async work() {
      // Raises the number again, so the scores sent differ from those written last.
      round++
      for (const score of scores()) {
        // Queueing happens before the clock starts. Only the sending is timed and returned.
        await links.add({ id: 1, code: 'TEST1' }, { domain: 'results', name: 'set', args: [1, score] }, {}, 'ada')
      }
      const start = performance.now()
      await computer.sync.sendPending()
      return performance.now() - start
    },
  })
})
