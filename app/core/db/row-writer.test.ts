/*
 * Runs the row writer against a real database of each dialect and checks both what it answers and
 * what the tables then hold. Each write reads the live schema afresh and passes a fixed time, so
 * that a filled date can be compared exactly. The cases go from mended values through refused rows
 * to a table that does not exist and a row too long to send.
 */
import { describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../tests/support/databases'
import { createRowWriter } from './row-writer'
import { readSchema } from './table-columns'

const NOW = '2027-05-01 09:30:00'

describe.each(DIALECTS)('rows from elsewhere on %s', (dialect) => {
  const db = useDatabase(dialect)
  const write = async (...written: Parameters<ReturnType<typeof createRowWriter>>) =>
    createRowWriter(db, await readSchema(db), NOW)(...written)
  const entry = async (columns: string) => (await db.query(`SELECT ${columns} FROM Entries`))[0]

  test('lose unknown columns, gain required ones and are numbered', async () => {
    // The empty EnCountry is no number and becomes 0, as does 'none' in the second row.
    // EnMainInfoUpdate is not given, so the first filled time of the entry, here EnTimestamp,
    // stands in for it.
    const row = { EnTournament: '1', EnFirstName: 'Petit', EnCountry: '', EnClub: 'Nowhere', EnTimestamp: '2027-04-30' }
    await write('Entries', [row, { EnTournament: 1, EnName: null, EnCountry: 'none' }])
    expect(await db.query('SELECT EnId, EnTournament, EnFirstName, EnCountry, EnMainInfoUpdate FROM Entries')).toEqual([
      { EnId: 1, EnTournament: 1, EnFirstName: 'Petit', EnCountry: 0, EnMainInfoUpdate: '2027-04-30 00:00:00' },
      { EnId: 2, EnTournament: 1, EnFirstName: '', EnCountry: 0, EnMainInfoUpdate: NOW },
    ])
  })

  // '0000-00-00' counts as given but is normalised like an empty value: the change time falls back
  // to NOW, the badge to the zero date.
  test.each([
    ['', NOW, '0000-00-00 00:00:00'],
    [null, NOW, '0000-00-00 00:00:00'],
    ['0000-00-00', NOW, '0000-00-00 00:00:00'],
    ['2027-04-30', '2027-04-30 00:00:00', '2027-04-30 00:00:00'],
    ['2027-04-30 18:05:00', '2027-04-30 18:05:00', '2027-04-30 18:05:00'],
  ])('have the time %j made whole, but no badge printed that was not', async (time, changed, printed) => {
    await write('Entries', [{ EnTournament: 1, EnMainInfoUpdate: time, EnBadgePrinted: time }])
    expect(await entry('EnMainInfoUpdate, EnBadgePrinted')).toEqual({
      EnMainInfoUpdate: changed,
      EnBadgePrinted: printed,
    })
  })

  test('are all written but for those that the database refuses', async () => {
    // The ids repeat after 998, so row 999 is the first duplicate and 1001 rows are refused.
    // Halving goes on down to single rows, left half first, which keeps the order and lets the
    // earlier row win.
    const divisions = Array.from({ length: 2000 }, (_, index) => ({ DivId: index % 999, DivTournament: 1 }))
    const written = await write('Divisions', divisions)
    expect(written.map(({ row }) => row)).toEqual(divisions)
    expect(written.flatMap(({ refusal }, index) => (refusal ? index : []))).toEqual(
      Array.from({ length: 1001 }, (_, index) => 999 + index),
    )
    expect(written[999]?.refusal).toMatch(/UNIQUE|Duplicate/)
  })

  test('go nowhere without their table', async () => {
    expect(await write('Nowhere', [{ Id: 1 }])).toEqual([])
  })

  test.runIf(dialect === 'mysql')('keep the connection when one is too long for it', async () => {
    const [server] = await db.query<{ longest: number }>('SELECT @@max_allowed_packet AS longest')
    // Bytes count double in the estimated length, so the first photo exceeds the limit and is
    // refused without being sent; the second gets a statement of its own.
    const photos = [server!.longest, 1].map((length, PhEnId) => ({ PhEnId, PhPhoto: new Uint8Array(length) }))
    expect(await write('Photos', photos)).toMatchObject([{ refusal: expect.any(String) }, { row: { PhEnId: 1 } }])
    expect(await db.query('SELECT PhEnId FROM Photos')).toEqual([{ PhEnId: 1 }])
  })
})
