// @vitest-environment jsdom
import { describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import { sets } from '../../rules/catalogue'
import { rawSetOf } from '../../rules/raw-set'
import { ianseoTables, type TournamentRow } from '../db/schema'
import { insertRow } from '../db/statements'
import { buildRuleTemplateFromRawSet } from '../engine/rules/rule-template'
import type { CreationFields } from '../engine/tournaments/creation'
import { rowsOfTemplate } from '../engine/tournaments/creation-rows'

/**
 * The first set of the catalogue. The sub-rule, the stamp and the gold letters expected below
 * belong to it, so another set in first place would change them.
 */
const set = rawSetOf(sets[0]!)
/**
 * The same day as in FIELDS, which the distance rows are expected to carry.
 */
const ruleTemplate = buildRuleTemplateFromRawSet(set, { startDate: '2026-05-16' })

/**
 * A complete and valid creation; tests replace single fields. The code is in small letters on
 * purpose, as it must be stored as CUP26.
 */
const FIELDS: CreationFields = {
  code: 'cup26',
  name: 'Coupe de printemps',
  start_date: '2026-05-16',
  end_date: '2026-05-17',
  organizer_code: 'LOCAL',
  organizer_descr: 'Arc Club',
  session_name: 'Départ 1',
  targets_per_session: 12,
  ruleTemplate,
}

inBothEditions((create, db) => {
  // A field given as undefined replaces the default too, which is how a test leaves out the
  // template.
  const creation = (fields: Partial<CreationFields> = {}) =>
    create('tournament').createFromRulePack({ ...FIELDS, ...fields })

  test('a competition is born with all the rules of its set', async () => {
    const tournament = await creation()
    // ToOptions is text in PHP's serialized form: s:14 gives the length of "TourRulesCount", and
    // a:7 starts an array of seven entries.
    expect(tournament).toMatchObject({
      ToId: 1,
      ToCode: 'CUP26',
      ToNameShort: 'Coupe de printemps',
      ToWhenTo: '2026-05-17',
      ToTypeSubRule: 'SetFRTAE-Valides',
      ToNumSession: 1,
      ToBlock: 0,
      ToCurrent: 1,
      ToOptions: expect.stringContaining('s:14:"TourRulesCount";a:7:'),
    })

    // The session is checked by itself, since its name and number of targets come from the fields.
    // What remains in `rules` is compared with the template.
    const { Tournament, Session, ...rules } = await create('tournament').getRuleTables(1)
    expect(Session).toMatchObject([
      { SesName: 'Départ 1', SesTar4Session: 12, SesAth4Target: 4, SesDtStart: '2026-05-16 00:00:00' },
    ])
    // Twelve targets with four archers each make 48 places.
    expect((await create('tournament').getTournamentBundle(1)).available_targets).toHaveLength(12 * 4)
    for (const [table, rows] of Object.entries(rules)) {
      // The table's name is compared along with the count, so that a failure tells which table it
      // was. A table that the template lacks must be empty.
      expect([table, rows.length]).toEqual([table, ruleTemplate.tables[table as keyof typeof rules]?.length ?? 0])
    }
    const stamp = 'FR|Type_70m Round|SetFRTAE-Valides'
    expect(rules.Divisions[0]).toMatchObject({ DivTournament: 1, DivTourRules: stamp })
    expect(rules.TargetFaces[0]).toMatchObject({
      TfTournament: 1,
      TfGoldsChars: 'KL',
      TfGoldsChars8: 'KL',
      TfTourRules: stamp,
    })
    expect(rules.DistanceInformation[0]).toMatchObject({ DiDay: '2026-05-16', DiStart: '00:00:00', DiTourRules: stamp })
  })

  test('each set that organisers are offered gives a competition all its rows', async () => {
    // The query has no ORDER BY, so rows are compared as sorted texts. The order of columns counts
    // as well, because JSON keeps it.
    const sorted = (rows: object[]) => rows.map((row) => JSON.stringify(row)).sort()
    for (const [index, set] of sets.entries()) {
      const ruleTemplate = buildRuleTemplateFromRawSet(rawSetOf(set), { startDate: '2026-05-16' })
      // Each set needs a code of its own, SET0, SET1 and so on, as a code already in use is
      // refused.
      const tournament = (await creation({ code: `SET${index}`, ruleTemplate }))!
      // The expected rows are made with the stored competition, so they carry its real id. The
      // comparison then shows that each value survives writing and reading.
      const { Session, ...tables } = rowsOfTemplate(ruleTemplate, tournament as TournamentRow)
      for (const [table, rows] of Object.entries(tables)) {
        // The column of the competition has another prefix in each table, such as DivTournament or
        // TfTournament, so it is found by its ending.
        const column = Object.keys(ianseoTables[table]!).find((name) => name.endsWith('Tournament'))
        const stored = await db.query<object>(`SELECT * FROM ${table} WHERE ${column} = ?`, [tournament.ToId])
        expect([set.file, table, ...sorted(stored)]).toEqual([set.file, table, ...sorted(rows)])
      }
    }
  })

  test('a column that only a newer Ianseo has is left out', async () => {
    const { tables } = ruleTemplate
    // The added column is unknown to the table. The creation must still succeed and keep all
    // divisions.
    const Divisions = tables.Divisions.map((division) => ({ ...division, DivNewColumn: 1 }))
    await creation({ ruleTemplate: { ...ruleTemplate, tables: { ...tables, Divisions } } })
    expect((await create('tournament').getRuleTables(1)).Divisions).toHaveLength(Divisions.length)
  })

  test('those that are created at once all get their own id', async () => {
    // All four start before any has finished, so two that read the same highest id would collide
    // here.
    const born = await Promise.all(['A', 'B', 'C', 'D'].map((code) => creation({ code })))
    expect(born.map((tournament) => tournament?.ToId).sort()).toEqual([1, 2, 3, 4])
  })

  test('no id is given out again, and nothing that other programs left under a new one comes back', async () => {
    await creation()
    await create('tournament').deleteTournament(1)
    // The id 5 is put in from outside and deleted again. The next one must be 6, although the
    // table is empty by then.
    await insertCompetition(db, createCompetition({ tournamentId: 5, archers: 4 }))
    await create('tournament').deleteTournament(5)
    expect(await creation()).toMatchObject({ ToId: 6 })
    // Ianseo's own pages delete the row alone.
    await db.execute('DELETE FROM Tournament')
    // Deleting only the row leaves the four archers of competition 7 behind, with their scores and
    // clubs.
    await insertCompetition(db, createCompetition({ tournamentId: 7, archers: 4 }))
    await db.execute('DELETE FROM Tournament')
    // MySQL's counter has moved past the deleted 7 and gives 8. The other database gives 7 again,
    // so there the new competition must not inherit the archers left behind.
    const isCounted = db.dialect === 'mysql'
    const next = isCounted ? 8 : 7
    // This row belongs to competition 0 and names the next id only at the end of its parameter, so
    // clearing by MpTournament alone would miss it.
    const link = { MpModule: 'Marwen', MpTournament: 0, MpParameter: `resultsSync.token.${next}`, MpValue: 'secret' }
    await db.transaction([insertRow('ModulesParameters', link)])
    expect(await creation()).toMatchObject({ ToId: next })
    expect(await create('tournament').getTournamentBundle(next)).toMatchObject({
      entries: [],
      qualifications: [],
      countries: [],
    })
    expect(await db.query("SELECT 1 FROM ModulesParameters WHERE MpValue = 'secret'")).toEqual([])
  })

  // The same row twice breaks the table's unique key, so the creation fails after it has begun to
  // write.
  const twice = (rows: object[]) => [rows[0], rows[0]]
  describe('nothing is written', () => {
    // Each case replaces one or two fields of a valid creation. The last message has two forms
    // because SQLite reports UNIQUE and MySQL reports Duplicate.
    test.each<[string, object, string | RegExp]>([
      ['without a template', { ruleTemplate: undefined }, 'Missing rule template'],
      ['without a name', { name: ' ' }, 'Missing required field: ToName'],
      ['without a date', { start_date: '' }, 'Missing required field: ToWhenFrom'],
      ['on a day in another form', { start_date: '16/05/2026' }, 'Invalid date: 16/05/2026'],
      ['under a code that is no code', { code: 'cup-26' }, 'Invalid tournament code'],
      ['under the code of another one', { code: 'test7' }, 'Tournament code already exists'],
      [
        'into a table that is none of a rule set',
        { ruleTemplate: { tables: { AclUsers: [{}] } } },
        'no table AclUsers',
      ],
      [
        'when a row fails',
        { ruleTemplate: { tables: { Divisions: twice(ruleTemplate.tables.Divisions) } } },
        /UNIQUE|Duplicate/,
      ],
    ])('%s', async (_, fields, message) => {
      // Competition 7 is there to own the code that one case tries to take, and to show that a
      // failure leaves existing data alone.
      await insertCompetition(db, createCompetition({ tournamentId: 7, archers: 2 }))
      await expect(creation(fields)).rejects.toThrow(message)
      expect(await create('tournament').listTournaments()).toMatchObject([{ ToId: 7 }])
      // 8 would be the id of the failed competition, so a division under it would mean that only
      // part of the work was undone.
      expect(await db.query('SELECT 1 FROM Divisions WHERE DivTournament = 8')).toEqual([])
    })
  })
})
