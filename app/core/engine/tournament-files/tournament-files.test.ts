/*
 * Sends competitions through export, file text, parser and importer, and compares what arrives
 * with what was there. Some tests start from rows in a database, others from a hand-made file that
 * skips the text form and goes straight to the importer. They cover both dialects, then the way
 * from SQLite to MySQL and back. Rows are compared after an import gave them new ids, so
 * references between tables must have been translated too.
 */
import { describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { comparableRows, createWholeCompetition, insertTables } from '../../../../tests/support/whole-competition'
import type { Database } from '../../db/database'
import type { RowValues } from '../../db/statements'
import { desktopImport, webImport } from './import-rules'
import { buildTournamentExport, serializeExport } from './tournament-export'
import { parseTournamentFile, type TournamentFile } from './tournament-file'
import { createTournamentImporter, type ImportRequest } from './tournament-importer'

/**
 * Joins the serialized pieces and parses them again, so that the text form is tested and not just
 * the payload. `complete` is needed for photos and flags to be in it.
 */
const fileOf = async (db: Database, tournamentId = 1) =>
  parseTournamentFile([...serializeExport(await buildTournamentExport(db, tournamentId, { complete: true }))].join(''))

/**
 * The code COPY keeps an import from clashing with its original in the same database. The desktop
 * rules apply on either dialect.
 */
const importInto = (db: Database, file: TournamentFile, request: ImportRequest = { code: 'COPY' }) =>
  createTournamentImporter(db, desktopImport).importFile(file, request)

const file = (tables: Record<string, RowValues[]>, tournament: RowValues = {}): TournamentFile => ({
  tournament: { ToCode: 'CUP', ToName: 'Coupe', ...tournament },
  tables,
})

describe.each(DIALECTS)('a competition on %s', (dialect) => {
  const db = useDatabase(dialect)

  test('comes back whole from its file, under new ids', async () => {
    await insertTables(db, createWholeCompetition())
    const { tournamentId, report } = await importInto(db, await fileOf(db))
    expect(report.summary).toMatchObject({ rowsSkipped: 0, errors: 0 })
    expect(await comparableRows(db, tournamentId)).toEqual(await comparableRows(db, 1))
    // The imported competition becomes the current one, and the original gives that up.
    expect(await db.query('SELECT ToId, ToCode, ToCurrent FROM Tournament ORDER BY ToId')).toEqual([
      { ToId: 1, ToCode: 'TEST1', ToCurrent: 0 },
      { ToId: 2, ToCode: 'COPY', ToCurrent: 1 },
    ])
  })

  test('loses no more than the rows that the database refuses, and those that name nobody who came along', async () => {
    // Makes the database itself refuse one archer, in the words of each dialect. A refused row
    // must cost just that row and those that depend on it.
    const refusal = {
      sqlite: "WHEN NEW.EnCode = 'C' BEGIN SELECT RAISE(ABORT, 'refused'); END",
      mysql: "FOR EACH ROW IF NEW.EnCode = 'C' THEN SIGNAL SQLSTATE '45000'; END IF",
    }
    await db.execute(`CREATE TRIGGER refusal BEFORE INSERT ON Entries ${refusal[dialect]}`)
    // PARIS names a parent that comes after it in the list, and SEINE one that is not in the file.
    // Ids come both as numbers and as text. Face 3 belongs to no single competition, face 4 does
    // not exist, and nobody has id 7.
    const { report } = await importInto(
      db,
      file({
        Countries: [
          { CoId: 8, CoCode: 'PARIS', CoParent1: 9 },
          { CoId: 9, CoCode: 'SEINE', CoParent1: 7 },
        ],
        TargetFaces: [{ TfId: 3, TfTournament: 0, TfName: 'Shared' }],
        Entries: [
          { EnId: 4, EnCode: 'C' },
          { EnId: 5, EnCode: 'A', EnCountry: 8, EnCountry2: 7, EnTargetFace: 3 },
          { EnId: '6', EnCode: 'B', EnCountry: '9', EnTargetFace: 4 },
        ],
        Qualifications: [4, 5, 6, 7].map((QuId) => ({ QuId, QuScore: QuId === 6 ? 'none' : QuId })),
        Finals: [{ FinEvent: 'R', FinMatchNo: 1, FinAthlete: 7, FinCoach: 6 }],
        Divisions: ['first', 'last'].map((DivDescription) => ({ DivId: 'R', DivDescription })),
        CasTeam: [{ CaTournament: 1 }],
        Vegas: [],
      }),
    )
    // Two scores are skipped: 4 belongs to the refused archer and 7 to nobody. Neither was given
    // to the database, so there is no error to show. CasTeam is not among the imported tables and
    // gets a reason instead. TVRules is reported although the file lacks it.
    expect(report.tables).toMatchObject({
      Entries: { total: 3, imported: 2, skipped: 1, errors: [{ message: expect.any(String) }] },
      Qualifications: { total: 4, imported: 2, skipped: 2, errors: [] },
      CasTeam: { total: 1, imported: 0, skipped: 1, errors: [{ message: expect.any(String) }] },
      TVRules: { total: 0 },
    })
    // An empty table appears in the report only if it is one of those always reported on.
    expect(report.tables).not.toHaveProperty('Vegas')
    // Joining on the new ids shows whether references still meet. Those that lead nowhere become
    // 0, face 3 keeps its id, and a score that is no number ends as 0.
    expect(
      await db.query(
        `SELECT EnCode, club.CoCode AS club, parent.CoCode AS parent, EnCountry2, EnTargetFace, QuScore FROM Entries
         JOIN Qualifications ON QuId = EnId JOIN Countries AS club ON club.CoId = EnCountry
         LEFT JOIN Countries AS parent ON parent.CoId = club.CoParent1 ORDER BY EnCode`,
      ),
    ).toEqual([
      { EnCode: 'A', club: 'PARIS', parent: 'SEINE', EnCountry2: 0, EnTargetFace: 3, QuScore: 5 },
      { EnCode: 'B', club: 'SEINE', parent: null, EnCountry2: 0, EnTargetFace: 0, QuScore: 0 },
    ])
    await db.execute('DROP TRIGGER refusal')
    // Divisions is joined without a condition, so every division would add a row. The single row
    // shows that the two with the same key became one, and that the last won.
    const finals =
      'SELECT FinAthlete, EnCode, DivDescription FROM Finals JOIN Entries ON EnId = FinCoach JOIN Divisions'
    expect(await db.query(finals)).toEqual([{ FinAthlete: 0, EnCode: 'B', DivDescription: 'last' }])
  })

  test('brings columns along that no screen knows, and gives them back', async () => {
    const unknown = {
      QuNew: 'a1',
      QuRange: 7,
      QuPicture: new Uint8Array([0, 200]),
      quscore: 1,
      'Qu-Bad': 1,
      // Queries that join the table with archers would not know any more which one is meant.
      EnId: 1,
      constructor: 1,
      QuNone: null,
    }
    const entries = [1, 2].map((EnId) => ({ EnId, EnCode: `${EnId}` }))
    const given = file({ Entries: entries, Qualifications: [{ QuId: 1, ...unknown }, { QuId: 2 }] })
    const { tournamentId, report } = await importInto(db, given)
    // Four columns cannot be had: `quscore` differs from a known one only in case, `Qu-Bad` has a
    // hyphen, `EnId` belongs to Entries, and `constructor` is a name that plain objects inherit.
    // `QuNone` holds nothing, so it does not count as lost.
    expect(report.tables.Qualifications).toMatchObject({
      imported: 2,
      lostColumns: ['quscore', 'Qu-Bad', 'EnId', 'constructor'],
    })

    const { tables } = await fileOf(db, tournamentId)
    const [first, second] = tables.Qualifications!
    // The bytes 0 and 200 are no valid UTF-8. With a zero byte in an unknown column, that is how
    // the parser tells a picture from a text.
    expect(first).toMatchObject({ QuNew: 'a1', QuPicture: new Uint8Array([0, 200]) })
    // Compared as text, since the added column may give the number back as either.
    expect(String(first!.QuRange)).toBe('7')
    // Archer 2 has null in the added column, which the export leaves out. A null in a known column
    // such as `QuTimestamp` stays.
    expect(second).not.toHaveProperty('QuNew')
    expect(second).toHaveProperty('QuTimestamp', null)
  })

  test('leaves nothing behind when its import fails at the end', async () => {
    // The function is missed only when the trigger runs, so creating the trigger succeeds and the
    // import fails at its update of Tournament.
    const failure = {
      sqlite: 'BEGIN SELECT no_such_function(); END',
      mysql: 'FOR EACH ROW SET @late = no_such_function()',
    }
    await db.execute(`CREATE TRIGGER late BEFORE UPDATE ON Tournament ${failure[dialect]}`)
    await expect(importInto(db, file({ Entries: [{ EnId: 1 }], Divisions: [{ DivId: 'R' }] }))).rejects.toThrow()
    // Unlike a refused row, this failure must undo everything, including rows already written.
    for (const table of ['Tournament', 'Entries', 'Divisions'])
      expect(await db.query(`SELECT * FROM ${table}`)).toEqual([])
    await db.execute('DROP TRIGGER late')
  })

  test('is not brought in twice, or under a code that no competition can have', async () => {
    const { importFile } = createTournamentImporter(db, webImport)
    await importFile(file({}), {})
    // A requested code is put in capitals and stripped, so " cup" becomes CUP, which the first
    // import already holds.
    await expect(importFile(file({}), { code: ' cup' })).rejects.toThrow('Tournament code already exists')
    // The web rules merely trim and shorten the file's own code, so the accent and the space
    // remain and break the pattern. The desktop rules would have reduced it to 1.
    await expect(importFile(file({}, { ToCode: 'É 1' }))).rejects.toThrow('Tournament code must contain 1 to 8')
    await expect(importFile(file({}, { ToCode: '' }))).rejects.toThrow('Missing target tournament code')
    expect(await db.query('SELECT ToCode FROM Tournament')).toEqual([{ ToCode: 'CUP' }])
  })
})

describe('from one edition to the other', () => {
  const [desktop, web] = [useDatabase('sqlite'), useDatabase('mysql')]

  test('a competition goes and comes back whole', async () => {
    await insertTables(desktop, createWholeCompetition())
    const there = await importInto(web, await fileOf(desktop))
    // The second file is made from the MySQL copy, so losses in either direction would show
    // against the original, which still has id 1.
    const back = await importInto(desktop, await fileOf(web, there.tournamentId))
    expect([there, back].map(({ report }) => report.summary.rowsSkipped)).toEqual([0, 0])
    expect(await comparableRows(desktop, back.tournamentId)).toEqual(await comparableRows(desktop, 1))
  })

  test('archers of a second club with the same code go to the first, where MariaDB takes no more', async () => {
    // Both clubs share a code, which MariaDB accepts only once.
    const clubs = [1, 2].map((CoId) => ({ CoId, CoCode: 'PARIS' }))
    await importInto(
      web,
      file({ Countries: clubs, Entries: clubs.map(({ CoId }) => ({ EnId: CoId, EnCountry: CoId })) }),
    )
    // The inner join drops an archer whose club does not exist, so a count of 2 proves that the
    // second archer was moved to the club that was kept.
    expect(await web.query('SELECT COUNT(*) AS archers FROM Entries JOIN Countries ON CoId = EnCountry')).toEqual([
      { archers: 2 },
    ])
  })
})
