/*
 * Runs whole imports against each database dialect, from the sent file to the rows that a search
 * finds. `load` wraps archers into a file as the desktop sends it, and the second test takes the
 * base64 way in. The imports of the first test build on each other, so their order matters.
 */
import { describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../tests/support/databases'
import { listArchers } from '../engine/archers/archer-search'
import { desktopList } from '../engine/archers/licence-list'
import { createLicenceImport } from './licence-import'

const archer = (Id: string) => ({ Id, FamilyName: 'LEFÈVRE', GivenName: 'Anna' })

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)

  test('a list replaces that of its country, or nothing where it is incomplete', async () => {
    const { importArchersFile, getImportProgress } = createLicenceImport(db, desktopList)
    const load = (iocCode: string, ...archers: object[]) => {
      const file = { name: 'list.ffta', type: '', bytes: Buffer.from(JSON.stringify(archers)) }
      return importArchersFile({ iocCode, file })
    }
    await load('BEL', archer('1'))
    await load('', archer('2'))
    // Not awaited yet: the import registers its progress before its first pause, so the next line
    // already sees the stage 'reading'. The blanks around FRA are trimmed.
    const importing = load(' FRA ', archer('3'), archer('4'))
    expect(await getImportProgress()).toEqual({ stage: 'reading', done: 0, total: 0 })
    expect(await importing).toEqual({
      ok: true,
      iocCode: 'FRA',
      fileName: 'list.ffta',
      insertedCount: 2,
      skippedCount: 0,
      deletedScope: 'FRA',
      durationMs: expect.any(Number),
    })
    // The entry without fields is refused while the file is read, before any row is deleted. So
    // archers 3 and 4 stay, and 5 never gets in.
    await expect(load('FRA', archer('5'), {})).rejects.toThrow('incomplete row')
    // A failed import clears its progress too.
    expect(await getImportProgress()).toBeUndefined()
    // The search finds LEFÈVRE without its accent. BEL 1 is still there because an import deletes
    // only the rows of its own country.
    const { items } = await listArchers(db, { q: 'lefevre' })
    expect(items.map(({ LueIocCode, LueCode }) => `${LueIocCode} ${LueCode}`)).toEqual(['BEL 1', 'FRA 3', 'FRA 4'])
  })

  test('other programs send a list in base64', async () => {
    const { importArchersFile } = createLicenceImport(db, desktopList)
    const fileContentBase64 = Buffer.from(JSON.stringify([archer('1')])).toString('base64')
    expect(await importArchersFile({ fileName: ' list ', fileContentBase64 })).toMatchObject({
      fileName: 'list',
      insertedCount: 1,
    })
    // '%' is no base64 character, so the pattern refuses it before anything is decoded.
    await expect(importArchersFile({ fileContentBase64: '%' })).rejects.toThrow('Unable to decode')
    await expect(importArchersFile()).rejects.toThrow('Missing input file content.')
  })
})
