/*
 * Imports several lists one after the other into an SQLite database, then reads the table to see
 * which entries are left.
 */
import { expect, test } from 'vitest'
import { useDatabase } from '../../../tests/support/databases'
import { importLookupEntries } from './lookup-import'

const db = useDatabase('sqlite')
const load = (iocCode: string, ...archers: object[]) => {
  const fileContentBase64 = Buffer.from(JSON.stringify(archers)).toString('base64')
  return importLookupEntries(db, { iocCode, fileName: ' list.gz ', fileContentBase64 })
}
const archer = (Id: string) => ({ Id, FamilyName: 'PETIT', GivenName: 'Anna' })

test('a list replaces that of its country, or nothing where it is incomplete', async () => {
  await load('fra', archer('1'))
  // A blank code stands for FRA, so the next import replaces archer 2. The entry under `fra`
  // stays, because codes are compared with their case.
  await load('', archer('2'))
  expect(await load(' FRA ', archer('3'), archer('4'))).toEqual({
    ok: true,
    iocCode: 'FRA',
    fileName: 'list.gz',
    insertedCount: 2,
    deletedScope: 'FRA',
    durationMs: expect.any(Number),
  })
  // One good row beside an empty one: the whole file is refused, and archers 3 and 4 stay.
  await expect(load('FRA', archer('5'), {})).rejects.toThrow('incomplete row')
  const entries = await db.query<{ entry: string }>(
    "SELECT LueIocCode || ' ' || LueCode AS entry FROM LookUpEntries ORDER BY LueCode",
  )
  expect(entries.map(({ entry }) => entry)).toEqual(['fra 1', 'FRA 3', 'FRA 4'])
})
