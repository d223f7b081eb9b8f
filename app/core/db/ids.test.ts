/*
 * Checks on each dialect that ids taken from the counter in `ModulesParameters` stay unique
 * through deletions, simultaneous callers and provisional numbers. Each test counts on starting
 * without ids, so the first one taken is 1.
 */
import { describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../tests/support/databases'
import { rememberIds, takeIds } from './ids'
import { rowOf } from './rows'
import { Entries } from './schema/participants'
import { insertRows } from './statements'

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const add = (...ids: number[]) =>
    db.transaction(
      insertRows(
        'Entries',
        ids.map((EnId) => rowOf(Entries, { EnId, EnTournament: 1 })),
      ),
    )
  const take = (count?: number) => db.exclusive((db) => takeIds(db, 'Entries', count))

  test('no id is given twice, whoever gave it first and whatever was deleted since', async () => {
    expect(await take(3)).toBe(1)
    expect(await take()).toBe(4)
    await add(40)
    // Raises the kept number from 4 to 40 while row 40 still stands; on SQLite nothing else would
    // tell of it after the deletion.
    await db.exclusive(rememberIds)
    await db.execute('DELETE FROM Entries')
    expect(await take()).toBe(41)
  })

  test('those who ask at once get ids of their own', async () => {
    const taken = await Promise.all(
      Array.from({ length: 30 }, () =>
        db.exclusive(async (db) => {
          // What a transaction has read before must not make it miss the ids of others.
          await db.query('SELECT MpValue FROM ModulesParameters')
          return takeIds(db, 'Entries', 2)
        }),
      ),
    )
    // Each caller reserves two ids, so the first ones are 1, 3, 5 up to 59, sorted because turns
    // may come in any order.
    expect(taken.sort((a, b) => a - b)).toEqual(Array.from({ length: 30 }, (_, index) => 1 + 2 * index))
  })

  // SQLite has one transaction at a time.
  test.runIf(dialect === 'mysql')('nobody who takes ids waits until a competition is deleted', async () => {
    // Keeps 1, so `rememberIds` finds nothing higher and leaves the counter row unlocked.
    await take()
    await db.exclusive(async (deletion) => {
      await rememberIds(deletion)
      // Goes through the outer `db`, on another connection: waiting here for the deletion's own
      // lock could never succeed.
      expect(await take()).toBe(2)
    })
  })

  test('provisional ids of linked computers do not count', async () => {
    await add(12, 2_000_000_001)
    expect(await take()).toBe(13)
  })
})
