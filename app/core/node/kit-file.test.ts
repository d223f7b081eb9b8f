/*
 * Builds one SQLite file with two competitions and a copy of it in the form of a server, then
 * imports from both into a database of each dialect and compares the rows with the source. The
 * second half feeds in files that must be refused. The files are made once before all tests, and
 * the tests read them anew from the folder each time.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { strToU8, zipSync } from 'fflate'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { createCompetition } from '../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../tests/support/databases'
import { useFolder } from '../../../tests/support/folder'
import { comparableRows, createWholeCompetition, insertTables } from '../../../tests/support/whole-competition'
import { writeCopy } from '../../api/v1/features/backups/copied-rows'
import { createSqliteDatabase } from '../db/drivers/sqlite'
import { openSqliteFile } from '../db/drivers/sqlite-file'
import { desktopImport } from '../engine/tournament-files/import-rules'
import { createTournamentFiles } from './tournament-files'

const folder = useFolder()
/**
 * The handle is asked for at each use, so this may stand here before `beforeAll` has opened the
 * file.
 */
const source = createSqliteDatabase(() => handle)
let handle: Sqlite.Database

beforeAll(async () => {
  handle = openSqliteFile(join(folder, 'desktop.sqlite'))
  await insertTables(source, createWholeCompetition())
  await insertTables(source, createCompetition({ tournamentId: 2, archers: 4 }))
  // Competitions in a kit are listed by start date, the latest first, and the first is taken where
  // none is chosen. The early date puts number 2 behind number 1.
  await source.execute("UPDATE Tournament SET ToWhenFrom = '2020-01-01' WHERE ToId = 2")
  await writeCopy(source, { tournamentId: 0, title: '' }, { sqlite: join(folder, 'web.sqlite') })
})
afterAll(() => {
  handle.close()
})

const content = (name: string) => readFileSync(join(folder, name))
/**
 * The manifest may be empty, since `readKitFile` takes nothing but `database.sqlite` out of an
 * archive.
 */
const kitOf = (database: Uint8Array) =>
  zipSync({ 'manifest.json': strToU8('{}'), 'database.sqlite': [database, { level: 0 }] })
const fileOf = (bytes: Uint8Array) => ({ file: { name: 'kit.zip', type: '', bytes } })

describe.each(DIALECTS)('into a database on %s', (dialect) => {
  const db = useDatabase(dialect)
  const files = createTournamentFiles(db, desktopImport)

  // The contents are functions because this table is built before `beforeAll` has written the
  // files. The bare database is also sent as `kit.zip`: `isKit` goes by the first bytes, not by
  // the name.
  test.each([
    ['a kit of a computer', () => kitOf(content('desktop.sqlite'))],
    ['a kit of a server', () => kitOf(content('web.sqlite'))],
    ['the database out of a kit', () => content('desktop.sqlite')],
  ])('%s brings back the competition that is chosen, whole and beside all others', async (_name, bytes) => {
    await insertTables(db, createCompetition({ archers: 2 }))
    // Taken before the import, to show afterwards that the competition already there has kept its
    // rows.
    const standing = await comparableRows(db, 1)
    const sent = fileOf(bytes())
    const { targetCode, inKit } = await files.preview(sent)
    expect(targetCode).toBe('TEST1')
    expect(inKit).toMatchObject([
      { id: 1, code: 'TEST1' },
      { id: 2, code: 'TEST2', startDate: '2020-01-01' },
    ])

    // No competition is chosen here, so the one that comes first in the kit is imported, under the
    // new code.
    const { tournamentId, report } = await files.importFile({ ...sent, targetCode: 'BACK' })
    expect(report.summary).toMatchObject({ rowsSkipped: 0, errors: 0 })
    expect(await comparableRows(db, tournamentId)).toEqual(await comparableRows(source, 1))
    expect(await comparableRows(db, 1)).toEqual(standing)
    // Without a target code, the competition keeps the code that it has in the kit.
    const other = await files.importFile({ ...sent, kitTournament: 2 })
    const [row] = await db.query('SELECT ToCode FROM Tournament WHERE ToId = ?', [other.tournamentId])
    expect(row).toEqual({ ToCode: 'TEST2' })
  })
})

function withView() {
  const database = new Sqlite(':memory:')
  // The recursion has no end, so reading this view to its last row would never finish. SQLite
  // records root page 0 for a view, by which `readDatabase` turns the file away before it queries
  // any competition.
  database.exec(
    'CREATE VIEW Tournament AS WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT i AS ToId FROM n',
  )
  return database.serialize()
}

// The causes differ: the first archive has no `database.sqlite`, the overwritten header is no
// longer that of a database, and table `A` is no `Tournament`. The user gets the same message for
// all. `fill` changes just the bytes in memory, not the file in the folder.
test.each([
  ['an archive of something else', () => zipSync({ 'a.txt': strToU8('a') })],
  ['a kit that is cut off', () => kitOf(content('desktop.sqlite')).subarray(0, 90_000)],
  ['a kit with a damaged database', () => kitOf(content('desktop.sqlite').fill(7, 0, 20_000))],
  ['a database of something else', () => new Sqlite(':memory:').exec('CREATE TABLE A (b)').serialize()],
  ['a database that computes without end', withView],
])('%s is refused', async (_name, bytes) => {
  const files = createTournamentFiles(source, desktopImport)
  await expect(files.preview(fileOf(bytes()))).rejects.toThrow('Unable to decode the provided Ianseo file.')
})
