/*
 * Runs one set of tests on each dialect, so that callers of `Database` can count on the same
 * values, row counts, batches, nested exclusives and locks wherever they run. A second set covers
 * MariaDB alone: its pool, deadlocks, lock waits and a server that falls silent. Rows are mostly
 * written through the statement helpers and read back with plain queries. The expected results
 * count on tables that are empty when a test begins.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { describe, expect, test, vi } from 'vitest'
import { DIALECTS, useDatabase } from '../../../tests/support/databases'
import type { Database } from './database'
import { isMissingTableOrColumn } from './missing'
import { insertRow, insertRows, updateRows } from './statements'

describe.each(DIALECTS)('a database on %s', (dialect) => {
  const db = useDatabase(dialect)
  // All belong to tournament 1, so writing a code twice breaks the unique key; the tests below use
  // that to make a batch fail.
  const division = (code: string) => insertRow('Divisions', { DivId: code, DivTournament: 1, DivTourRules: '' })
  // Given `inside`, it reads within the transaction and sees rows that are not committed yet.
  const divisions = async (on: Database = db) =>
    (await on.query<{ DivId: string }>('SELECT DivId FROM Divisions ORDER BY DivId')).map((row) => row.DivId).join(' ')

  test('answers values as they were written', async () => {
    const logo = new Uint8Array([0, 39, 92, 255])
    // Values that are easily damaged on the way: the largest unsigned 32-bit number, both kinds of
    // quotes, a backslash, a question mark that is no placeholder, a character of four bytes, and
    // bytes that include 0, a quote (39) and a backslash (92).
    const tournament = {
      ToId: 4_294_967_295,
      ToName: `L'\\Arc "d'or" ? 🎯 é`,
      ToWhenFrom: '2027-05-01',
      ToDbVersion: '0000-00-00 00:00:00',
      ToCurrency: null,
      ToImgL: logo,
    }
    await db.transaction([insertRow('Tournament', tournament)])
    const [row] = await db.query<typeof tournament & { ToImgR: Uint8Array }>('SELECT * FROM Tournament')
    expect(row).toMatchObject({ ...tournament, ToImgL: Buffer.from(logo) })
    // This image was never written: it comes back as empty bytes, not as null.
    expect(row?.ToImgR).toHaveLength(0)
  })

  test('writes a whole number into a text column as its digits', async () => {
    await db.execute('INSERT INTO Countries (CoTournament, CoCode) VALUES (?, ?)', [1, 1375])
    expect(await db.query('SELECT CoCode FROM Countries')).toEqual([{ CoCode: '1375' }])
  })

  test('answers numbers for sums and decimals', async () => {
    await db.execute('INSERT INTO AccPrice (APTournament, APDivClass, APPrice) VALUES (1, ?, ?)', ['RM', 12.5])
    expect(await db.query('SELECT APPrice, SUM(APPrice * 2) AS total, COUNT(*) AS prices FROM AccPrice')).toEqual([
      { APPrice: 12.5, total: 25, prices: 1 },
    ])
  })

  test('answers a number that is too long as near as it can', async () => {
    // Numbers of this size lie 16 apart in a double. The nearest to …931 is …936, and the literal
    // …940 is read as that same double.
    expect(await db.query('SELECT 90071992547409931 AS number')).toEqual([{ number: 90071992547409940 }])
  })

  test('answers the id of a new row and the number of rows that a statement found', async () => {
    const insert = 'INSERT INTO Countries (CoTournament, CoCode) VALUES (1, ?)'
    expect(await db.execute(insert, ['A'])).toEqual({ changes: 1, lastInsertRowid: 1 })
    expect(await db.execute(insert, ['B'])).toEqual({ changes: 1, lastInsertRowid: 2 })
    const rename = updateRows('Countries', { CoName: 'Club' }, { CoTournament: 1 })
    expect(await db.execute(rename.sql, rename.params)).toMatchObject({ changes: 2 })
    // The second run changes nothing and still counts 2, because rows are counted when found.
    // MariaDB by itself would count only those changed.
    expect(await db.execute(rename.sql, rename.params)).toMatchObject({ changes: 2 })
    expect(await db.execute('DELETE FROM Countries WHERE CoCode = ?', ['C'])).toMatchObject({ changes: 0 })
  })

  test('refuses a list in place of a value', async () => {
    // The cast gets the list past the types. A driver that spelled it out would turn `IN (?)` into
    // a query for both codes.
    const smuggled = [['A', 'B']] as unknown as string[]
    await expect(db.query('SELECT * FROM Divisions WHERE DivId IN (?)', smuggled)).rejects.toThrow()
  })

  test('runs a batch together or not at all', async () => {
    expect(await db.transaction([])).toEqual({ applied: 0 })
    expect(await db.transaction([division('R'), division('C')])).toEqual({ applied: 2 })
    // "B" could be written, but "R" exists already, so "B" has to vanish with it.
    await expect(db.transaction([division('B'), division('R')])).rejects.toThrow(/UNIQUE|Duplicate/)
    expect(await divisions()).toBe('C R')
  })

  test('keeps what an exclusive wrote, and nothing of one that failed', async () => {
    const kept = await db.exclusive(async (inside) => {
      await inside.transaction([division('R')])
      return divisions(inside)
    })
    expect(kept).toBe('R')
    const failing = db.exclusive(async (inside) => {
      await inside.transaction([division('C')])
      throw new Error('changed my mind')
    })
    await expect(failing).rejects.toThrow('changed my mind')
    expect(await divisions()).toBe('R')
  })

  test('undoes only the failed part of an exclusive that goes on', async () => {
    await db.exclusive(async (inside) => {
      await inside.transaction([division('A')])
      // "B" goes with the second "A", and "C" with the error of the inner exclusive. As both
      // errors are caught here, the outer transaction goes on and keeps "A" and "D".
      await expect(inside.transaction([division('B'), division('A')])).rejects.toThrow()
      await expect(
        inside.exclusive(async (deeper) => {
          await deeper.transaction([division('C')])
          throw new Error('no')
        }),
      ).rejects.toThrow('no')
      await inside.exclusive((deeper) => deeper.transaction([division('D')]))
    })
    expect(await divisions()).toBe('A D')
  })

  test('lets work under one lock happen one after the other', async () => {
    await db.transaction([division('R')])
    const raise = () =>
      db.exclusive(async (inside) => {
        const [row] = await inside.query<{ DivViewOrder: number }>('SELECT DivViewOrder FROM Divisions')
        // The pause between reading and writing would let other runs read the same number; without
        // the lock the sum would stay below 20.
        await pause(1)
        await inside.execute('UPDATE Divisions SET DivViewOrder = ?', [row!.DivViewOrder + 1])
      }, 'order')
    await Promise.all(Array.from({ length: 20 }, raise))
    expect(await db.query('SELECT DivViewOrder FROM Divisions')).toEqual([{ DivViewOrder: 20 }])
  })

  test('shows nobody a half-done exclusive', async () => {
    const seen: Promise<string>[] = []
    await db.exclusive(async (inside) => {
      await inside.transaction([division('A')])
      // Kept in a list and not awaited: if the query has to wait until the exclusive ends,
      // awaiting it here would never return.
      seen.push(divisions())
      await pause(5)
      await inside.transaction([division('B')])
    })
    // Either the state before or the one after; "A" alone would be the half-done one.
    expect(['', 'A B']).toContain(await seen[0])
  })

  test('closes a transaction to calls that come too late', async () => {
    const leaked = await db.exclusive(async (inside) => [inside])
    await expect(leaked[0]!.transaction([division('A')])).rejects.toThrow('This transaction has ended')
    expect(await divisions()).toBe('')
  })

  test.each([
    ['SELECT * FROM Nowhere', true],
    ['SELECT DivNone FROM Divisions', true],
    ['INSERT INTO Divisions (DivNone) VALUES (1)', true],
    ['SELECT * FRO Divisions', false],
  ])('tells whether %j lacks a table or column', async (sql, missing) => {
    // Turns the rejection into a value. If the statement succeeded, its result would fail the next
    // line, being no `Error`.
    const error = await db.execute(sql).catch((failure) => failure)
    expect(error).toBeInstanceOf(Error)
    expect(isMissingTableOrColumn(error)).toBe(missing)
  })

  test('takes more rows at once than a statement has room for', async () => {
    // These are 36,000 values, more than the 32,766 parameters that SQLite takes by default, so
    // `insertRows` has to split them.
    const rows = Array.from({ length: 12_000 }, (_, id) => ({ QuId: id + 1, QuScore: 1, QuHits: 1 }))
    await db.transaction(insertRows('Qualifications', rows))
    // The underscore is needed because `ROWS` is a reserved word in MariaDB.
    expect(await db.query('SELECT COUNT(*) AS rows_ FROM Qualifications')).toEqual([{ rows_: 12_000 }])
  })
})

describe('MariaDB', () => {
  const db = useDatabase('mysql')

  const score = (id: number) => updateRows('Qualifications', { QuScore: 300 }, { QuId: id })
  const scored = () => db.query('SELECT QuId FROM Qualifications WHERE QuScore = 300')
  const addArchers = () =>
    db.transaction(
      insertRows(
        'Qualifications',
        Array.from({ length: 100 }, (_, id) => ({ QuId: id + 1 })),
      ),
    )

  test('prepares every connection of the pool', async () => {
    // The short sleep keeps a connection busy, so that questions asked together spread over
    // several.
    const question = 'SELECT @@sql_mode AS mode, @@idle_transaction_timeout AS silence, SLEEP(0.02) AS slept'
    const answers = await Promise.all(Array.from({ length: 5 }, () => db.query(question)))
    expect(answers).toEqual(Array(5).fill([{ mode: 'NO_UNSIGNED_SUBTRACTION', silence: 20, slept: 0 }]))
  })

  test.each([
    ['a batch', () => db.transaction([score(2), score(1)])],
    [
      'an exclusive',
      () =>
        db.exclusive(async (inside) => {
          await inside.transaction([score(2)])
          await inside.transaction([score(1)])
        }),
    ],
  ])('runs %s again that was undone to end a deadlock', async (_, write) => {
    await addArchers()
    const writes: Promise<unknown>[] = []
    await db.exclusive(async (inside) => {
      // The server undoes the transaction that has written less.
      await inside.execute('UPDATE Qualifications SET QuHits = 30 WHERE QuId > 2')
      await inside.transaction([score(1)])
      // Not awaited, since it can end only after this exclusive: it takes row 2 and then waits for
      // row 1, which is locked here.
      writes.push(write())
      await waitingTransaction()
      // Closes the circle. This side has written to about a hundred rows and the other to one, so
      // the other is undone and has to run again.
      await inside.transaction([score(2)])
    })
    await Promise.all(writes)
    expect(await scored()).toHaveLength(2)
  })

  test('undoes no transaction for what others have changed in rows that it only looks at', async () => {
    await addArchers()
    let runs = 0
    await db.exclusive(async (inside) => {
      // Ends a repeated run at once, leaving only the count to show that there was one.
      if (++runs > 1) return
      await inside.query('SELECT QuId FROM Qualifications')
      await db.transaction([score(1)])
      // Has to look at row 1, which another transaction has changed since the query above. If that
      // passed for a conflict, the exclusive would run again and `runs` would be 2.
      await inside.execute('DELETE FROM Qualifications WHERE QuHits = 30')
    })
    expect(runs).toBe(1)
  })

  async function waitingTransaction() {
    // Without this wait the exclusive could take row 2 before the other write does, and no
    // deadlock would come about.
    const waiting = "SELECT 1 FROM information_schema.INNODB_TRX WHERE trx_state = 'LOCK WAIT'"
    // The server renews this table only for readers who left it alone for 100 ms.
    do await pause(150)
    while (!(await db.query(waiting)).length)
  }

  test('says that it is busy when rows stay locked', async () => {
    await addArchers()
    await db.exclusive(async (inside) => {
      await inside.transaction([score(1)])
      // Shortens the wait for locks to one second, for this statement alone. The parameters are
      // the score and the id that `score(1)` would bring.
      const impatient = { sql: `SET STATEMENT innodb_lock_wait_timeout = 1 FOR ${score(1).sql}`, params: [300, 1] }
      await expect(db.transaction([score(2), impatient])).rejects.toMatchObject({ code: 'BUSY', status: 503 })
    })
    // Row 2 was written before the wait failed, and is undone with the rest of the batch.
    expect(await scored()).toEqual([{ QuId: 1 }])
  })

  test('names its locks as former versions do, which may still run while a new one starts', async () => {
    // Such locks hold for the whole server, so the name of the database is part of the hashed
    // text.
    const holder = "SELECT IS_USED_LOCK(SHA1(CONCAT(DATABASE(), '/', 'ranking'))) = CONNECTION_ID() AS isHeld"
    expect(await db.exclusive((inside) => inside.query(holder), 'ranking')).toEqual([{ isHeld: 1 }])
  })

  test('answers others while many wait for a lock', async () => {
    const writes: Promise<unknown>[] = []
    await db.exclusive(async () => {
      // All of these wait for the lock held here. If each kept a connection meanwhile, the pool
      // could run dry and the query below would get no answer.
      writes.push(...Array.from({ length: 30 }, () => db.exclusive(async () => {}, 'order')))
      await pause(50)
      expect(await db.query('SELECT 1 AS one')).toEqual([{ one: 1 }])
    }, 'order')
    await Promise.all(writes)
  })

  test('gives up on a server that answers no more', async () => {
    // Opens a connection while the timers are still real.
    await db.query('SELECT 1')
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const asked = expect(db.transaction([{ sql: 'DO SLEEP(3)' }])).rejects.toMatchObject({ fatal: true })
    // The clock may only be moved once the time limit has been set; before that, there would be
    // nothing to run out.
    await vi.waitUntil(() => vi.getTimerCount())
    vi.advanceTimersByTime(60_000)
    await asked
    vi.useRealTimers()
  })
})
