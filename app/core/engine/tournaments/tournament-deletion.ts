import type { Database, Statement } from '../../db/database'
import { deleteFound } from '../../db/deletion'
import { rememberIds } from '../../db/ids'
import { noneWhereMissing } from '../../db/missing'
import { deleteRows } from '../../db/statements'
import { SETTINGS_MODULE_NAME } from '../settings/settings-place'
import { ownedByEntry, tournamentColumns, tournamentReferences } from './tournament-references'

/** Rows that belong to an entry or a club, whose ids a database may give out again. */
const BELONGINGS = [
  ...Object.entries(ownedByEntry).map(([table, column]) => [table, column, 'EnId FROM Entries'] as const),
  ...Object.entries(tournamentReferences.countryJoined).map(
    ([table, column]) => [table, column, 'CoId FROM Countries'] as const,
  ),
]

const deletions = (tournamentId: number): Statement[] => [
  ...[...tournamentColumns]
    .filter(([table]) => table !== 'Tournament')
    .map(([table, column]) => deleteRows(table, { [column]: tournamentId })),
  ...BELONGINGS.map(([table, id, owners]) => ({
    sql: `DELETE FROM ${table} WHERE ${id} NOT IN (SELECT ${owners})`,
  })),
  // The codes that link it to outside services stand among the settings of the installation.
  ...[`inscriptionsSync.code.${tournamentId}`, `resultsSync.token.${tournamentId}`].map((MpParameter) =>
    deleteRows('ModulesParameters', { MpModule: SETTINGS_MODULE_NAME, MpTournament: 0, MpParameter }),
  ),
  deleteRows('Tournament', { ToId: tournamentId }),
]

/** Removes all that belongs to a competition, which may long be gone itself. Call it within a transaction. */
export async function clearTournament(db: Database, tournamentId: number) {
  await rememberIds(db)
  for (const deletion of deletions(tournamentId)) await deleteFound(db, deletion)
  const release = 'UPDATE IskDevices SET IskDvTournament = 0 WHERE IskDvTournament = ?'
  await db.execute(release, [tournamentId]).catch(noneWhereMissing)
}
