/*
 * Runs the links store and the refusals store against one SQLite database, since each depends on
 * the rows of the other: what the refusals store puts aside, the links store skips when it takes
 * the next change. The first two tests follow journal entries from being queued to being
 * confirmed, refused, settled or forgotten. The last one follows provisional ids until the web's
 * own replace them.
 */
import { expect, test } from 'vitest'
import { createCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { insertTables } from '../../../../tests/support/whole-competition'
import { numberedProvisionally, takeIds } from '../../db/ids'
import { insertRow } from '../../db/statements'
import { createLinksStore } from './links.store'
import { createRefusalsStore } from './refusals.store'

const db = useDatabase('sqlite')
const links = createLinksStore(db)
const refusals = createRefusalsStore(db)

async function takeAlong(...ids: number[]) {
  for (const id of ids) {
    await insertTables(db, createCompetition({ tournamentId: id, archers: 4, individualEvents: 2, teamEvents: 1 }))
    // RemoteToId has to equal the competition's own id, since the store joins the two tables on
    // it.
    const row = { ToCode: `TEST${id}`, RemoteToId: id, BaseUrl: 'https://web', PulledAt: '' }
    await db.transaction([insertRow('MwSyncTournament', row)])
  }
}
const change = (args: unknown[]) =>
  links.add({ id: 1, code: 'TEST1' }, { domain: 'results', name: 'set', args }, {}, 'ada')

test('changes go out in their order, and each is known to have been sent', async () => {
  await takeAlong(1, 2)
  // Neither undefined may come back as null: JSON drops the one in the object, and textOf cuts the
  // one at the end, so two arguments are left.
  await change([1, { QuId: 5, QuD1Score: undefined, was: {} }, undefined])
  await change([1, { QuId: 6 }])
  expect(await links.all()).toMatchObject([
    { id: 1, code: 'TEST1', isLinked: false, waiting: 2, refused: 0 },
    { id: 2, waiting: 0 },
  ])
  const first = (await links.takeNext(1))!
  expect(first).toMatchObject({ args: [1, { QuId: 5, was: {} }], user: 'ada', wasSent: false })
  // takeNext stamps the row but returns it as it was before. So putBack sees wasSent false and
  // clears the stamp, the next take still reads false, and only the one after it reads true.
  await links.putBack(first)
  expect(await links.takeNext(1)).toMatchObject({ id: first.id, wasSent: false })
  expect(await links.takeNext(1)).toMatchObject({ id: first.id, wasSent: true })
  await links.confirm(first, new Map())
  expect(await links.takeNext(1)).toMatchObject({ args: [1, { QuId: 6 }] })
  expect(await links.takeNext(2)).toBeUndefined()
})

test('a refused change steps aside, and goes again only by a choice and over what was seen', async () => {
  await takeAlong(1)
  for (const QuId of [10, 20, 30]) await change([1, { QuId, QuD1Score: QuId, was: { QuD1Score: 0 } }])
  for (const stored of [{ QuD1Score: 7 }, undefined]) {
    const refusal = { code: 'SCORE_CHANGED', message: '', stored }
    const entry = (await links.takeNext(1))!
    await refusals.refuse({ id: 1, code: 'TEST1' }, entry, refusal, async () => ({ who: 'Ada', values: {} }))
  }
  // Both refused changes are still in the journal but are passed over: 3 changes less 2 refused
  // leave 1 waiting.
  expect(await links.takeNext(1)).toMatchObject({ args: [1, { QuD1Score: 30 }] })
  expect(await links.all()).toMatchObject([{ waiting: 1, refused: 2 }])

  const [first, second] = await refusals.list(1)
  expect(first).toMatchObject({ here: { who: 'Ada' }, choice: null, refusal: { stored: { QuD1Score: 7 } } })
  await refusals.choose(
    new Map([
      [first!.key, 'local'],
      [second!.key, null],
    ]),
  )
  await refusals.settle(1, 'berta')
  // The stored 7 has replaced the 0 in was, and the change goes out ahead of the 30, which is
  // still queued.
  expect(await links.takeNext(1)).toMatchObject({ args: [1, { QuD1Score: 10, was: { QuD1Score: 7 } }], user: 'berta' })
  expect(await refusals.list(1)).toMatchObject([{ key: second!.key, choice: null }])
  // Earlier versions have kept less.
  const kept = JSON.stringify({ label: 'Ada', refusal: { code: 'SCORE_CHANGED', message: '' } })
  await db.execute('UPDATE MwSyncConflict SET Data = ? WHERE RowKey = ?', [kept, second!.key])
  expect(await refusals.list(1)).toMatchObject([{ here: { who: 'Ada', values: {} } }])

  // The undecided refusal is still there, so this also covers the conflict rows, which can only be
  // found through the journal and must go before it.
  await links.forget(1)
  for (const table of ['MwSyncTournament', 'MwSyncJournal', 'MwSyncConflict']) {
    expect(await db.query(`SELECT * FROM ${table}`)).toEqual([])
  }
})

test('whoever was added here is known by his own id once the web has given it', async () => {
  await takeAlong(1)
  const take = () => db.exclusive((db) => numberedProvisionally(db).exclusive((db) => takeIds(db, 'Entries')))
  const [ada, bob] = [await take(), await take()]
  expect([ada, bob]).toEqual([2_000_000_001, 2_000_000_002])
  await db.execute('UPDATE Entries SET EnId = ? WHERE EnId = (SELECT MIN(EnId) FROM Entries)', [ada])

  // As large as a provisional id, yet it must be reported neither as a pair nor as unknown.
  const phone = 2_025_550_123
  expect(await links.pairsFor([ada, phone])).toEqual({ pairs: new Map(), unknown: [ada] })
  await links.pair(
    new Map([
      [ada, 512],
      [bob, 513],
    ]),
  )
  expect(await links.pairsFor([ada, bob])).toMatchObject({ unknown: [] })
  // Ada still has the provisional one here.
  expect(await links.renewed([{ enIds: [ada, bob] }])).toEqual([{ enIds: [ada, 513] }])
})
