import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import { quoteName, type RowValues } from '../../db/statements'
import { tournamentReferences } from '../tournaments/tournament-references'

const { tournamentTables, entryJoined, countryJoined } = tournamentReferences

const named = (table: string, column: string) => `SELECT * FROM ${quoteName(table)} WHERE ${column} = ?`
const ofEntries = (table: string) =>
  `SELECT ${table}.* FROM Entries JOIN ${table} ON ${entryJoined[table]} = EnId WHERE EnTournament = ?`
const ofCountries = (table: string) =>
  `SELECT ${table}.* FROM Countries JOIN ${table} ON ${countryJoined[table]} = CoId WHERE CoTournament = ?`

/** Pictures, which make a competition several times as large. */
export const PICTURES = ['Photos', 'Flags']

/** How the rows of a competition are found, by table. Each ? stands for its id. */
const SELECTS: Readonly<Record<string, string>> = {
  Tournament: named('Tournament', 'ToId'),
  Countries: `${named('Countries', 'CoTournament')} ORDER BY CoId`,
  Entries: `${named('Entries', 'EnTournament')} ORDER BY EnId`,
  Photos: ofEntries('Photos'),
  Flags: `${named('Flags', 'FlTournament')} AND FlCode IN (
    SELECT CoCode FROM Countries JOIN Entries ON EnCountry = CoId WHERE EnTournament = FlTournament) ORDER BY FlCode`,
  RecAreas: `
    SELECT RecAreas.* FROM RecAreas JOIN TourRecords ON TrRecCode = ReArCode
    WHERE TrTournament = ? AND ReArWaMaintenance = 0`,
  ...Object.fromEntries(
    Object.entries(tournamentTables).map(([table, prefix]) => [table, named(table, `${prefix}Tournament`)]),
  ),
  // With the faces that all competitions share, as far as archers here shoot on them.
  TargetFaces: `
    SELECT * FROM TargetFaces WHERE TfTournament = ?
      OR TfTournament = 0 AND TfId IN (SELECT EnTargetFace FROM Entries WHERE EnTournament = ?)
        AND TfId NOT IN (SELECT TfId FROM TargetFaces WHERE TfTournament = ?)`,
  ExtraData: ofEntries('ExtraData'),
  ExtraDataCountries: ofCountries('ExtraDataCountries'),
  ElabQualifications: ofEntries('ElabQualifications'),
  Qualifications: ofEntries('Qualifications'),
  Vegas: ofEntries('Vegas'),
  // Not a table of Ianseo's, which has no place for what decided these ties.
  QuTieBreakExtra: `${ofEntries('QuTieBreakExtra')} AND QuTbClosest > 0`,
}

/** The rows of a competition by table, all from one moment; none of a table that this database lacks. */
export const readTournamentRows = (db: Database, tournamentId: number, without: readonly string[] = []) =>
  db.exclusive(async (db) => {
    const tables: Record<string, RowValues[]> = {}
    for (const [table, sql] of Object.entries(SELECTS)) {
      const params = [...sql.matchAll(/\?/g)].map(() => tournamentId)
      tables[table] = without.includes(table) ? [] : await db.query<RowValues>(sql, params).catch(noneWhereMissing)
    }
    return tables
  })
