import type { Database, Statement } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import { ianseoTables } from '../../db/schema'
import { deleteRows } from '../../db/statements'
import { SETTINGS_MODULE_NAME } from '../settings/settings.store'

/** The column that names the competition, by table. Scoring devices outlive theirs. */
const TOURNAMENT_COLUMNS = Object.entries(ianseoTables).flatMap(([table, columns]) => {
  const column = Object.keys(columns).find((name) => name.endsWith('Tournament'))
  return column && table !== 'IskDevices' ? [[table, column] as const] : []
})

/** Rows that belong to an entry or a club, whose ids a database may give out again. */
const BELONGINGS = [
  ['Qualifications', 'QuId'],
  ['QuTieBreakExtra', 'QuId'],
  ['QualOldPositions', 'QopId'],
  ['ElabQualifications', 'EqId'],
  ['Individuals', 'IndId'],
  ['Photos', 'PhEnId'],
  ['Vegas', 'VeId'],
  ['ExtraData', 'EdId'],
  ['ExtraDataCountries', 'EdcId', 'CoId FROM Countries'],
] as const

const deletions = (tournamentId: number): Statement[] => [
  ...TOURNAMENT_COLUMNS.map(([table, column]) => deleteRows(table, { [column]: tournamentId })),
  ...BELONGINGS.map(([table, id, owners = 'EnId FROM Entries']) => ({
    sql: `DELETE FROM ${table} WHERE ${id} NOT IN (SELECT ${owners})`,
  })),
  // The codes that link it to outside services stand among the settings of the installation.
  ...[`inscriptionsSync.code.${tournamentId}`, `resultsSync.token.${tournamentId}`].map((MpParameter) =>
    deleteRows('ModulesParameters', { MpModule: SETTINGS_MODULE_NAME, MpTournament: 0, MpParameter }),
  ),
  deleteRows('Tournament', { ToId: tournamentId }),
]

/**
 * Removes all that belongs to a competition, which may long be gone: the next one may take its id. Call it within a
 * transaction.
 */
export async function clearTournament(db: Database, tournamentId: number) {
  for (const { sql, params } of deletions(tournamentId)) {
    // On MariaDB a deletion locks every row that it looks at, also where it finds nothing to delete.
    const [found] = await db.query(`${sql.replace(/^DELETE/, 'SELECT 1')} LIMIT 1`, params).catch(noneWhereMissing)
    if (found) await db.execute(sql, params)
  }
  const release = 'UPDATE IskDevices SET IskDvTournament = 0 WHERE IskDvTournament = ?'
  await db.execute(release, [tournamentId]).catch(noneWhereMissing)
}
