import { describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../tests/support/databases'
import { createRowWriter } from './row-writer'

const NOW = '2027-05-01 09:30:00'

describe.each(DIALECTS)('rows from elsewhere on %s', (dialect) => {
  const db = useDatabase(dialect)
  const write = () => createRowWriter(db, () => NOW)
  const entry = async (columns: string) => (await db.query(`SELECT ${columns} FROM Entries`))[0]

  test('lose unknown columns, gain required ones and are numbered', async () => {
    const row = { EnTournament: '1', EnFirstName: 'Petit', EnCountry: '', EnClub: 'Nowhere', EnTimestamp: '2027-04-30' }
    expect(await write().insert('Entries', row)).toBe(1)
    expect(await write().insert('Entries', { EnTournament: 1 })).toBe(2)
    expect(await entry('EnTournament, EnFirstName, EnCountry, EnMainInfoUpdate')).toEqual({
      EnTournament: 1,
      EnFirstName: 'Petit',
      EnCountry: 0,
      EnMainInfoUpdate: '2027-04-30 00:00:00',
    })
  })

  test.each([
    ['', NOW, '0000-00-00 00:00:00'],
    [null, NOW, '0000-00-00 00:00:00'],
    ['0000-00-00', NOW, '0000-00-00 00:00:00'],
    ['2027-04-30', '2027-04-30 00:00:00', '2027-04-30 00:00:00'],
    ['2027-04-30 18:05:00', '2027-04-30 18:05:00', '2027-04-30 18:05:00'],
  ])('have the time %j made whole, but no badge printed that was not', async (time, changed, printed) => {
    await write().insert('Entries', { EnTournament: 1, EnMainInfoUpdate: time, EnBadgePrinted: time })
    expect(await entry('EnMainInfoUpdate, EnBadgePrinted')).toEqual({
      EnMainInfoUpdate: changed,
      EnBadgePrinted: printed,
    })
  })

  test('update or replace the row with the same key', async () => {
    const session = { SesTournament: 1, SesOrder: 1, SesType: 'Q', SesName: 'Morning', SesTar4Session: 20 }
    const sessions = () => db.query('SELECT SesName, SesTar4Session FROM Session')
    const { upsert, replace } = write()
    await upsert('Session', session)
    await upsert('Session', { SesTournament: 1, SesOrder: 1, SesType: 'Q', SesName: 'Evening' })
    expect(await sessions()).toEqual([{ SesName: 'Evening', SesTar4Session: 20 }])
    await replace('Session', { SesTournament: 1, SesOrder: 1, SesType: 'Q', SesName: 'Noon' })
    expect(await sessions()).toEqual([{ SesName: 'Noon', SesTar4Session: 0 }])
  })

  test('go nowhere without their table', async () => {
    expect(await write().insert('Nowhere', { Id: 1 })).toBe(0)
  })
})
