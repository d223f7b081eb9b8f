/*
 * Gives pages the database: single statements, transactions that stay open over several calls, and
 * imports and exports of files. The importers are built once on the service's own database, while
 * each run of the group's callback makes its own holds, so a hold's id has a meaning only there.
 * Imports and exports therefore run outside those holds.
 */
import type { TournamentRow } from '../../../core/db/schema'
import { desktopList } from '../../../core/engine/archers/licence-list'
import { desktopImport } from '../../../core/engine/tournament-files/import-rules'
import type { TournamentToImport } from '../../../core/engine/tournament-files/tournament-files.operations'
import { createLicenceImport } from '../../../core/node/licence-import'
import { createTournamentFiles } from '../../../core/node/tournament-files'
import type { DesktopDbService } from '../../services/desktop-db.service'
import type { BridgeHost } from '../bridge-host'
import { createHolds } from '../holds'
import { asTable } from '../messages'

export function registerDbIpc(host: BridgeHost, service: DesktopDbService) {
  const licences = createLicenceImport(service.database, desktopList)
  const files = createTournamentFiles(service.database, desktopImport)

  async function importTournament(sent: TournamentToImport) {
    const { tournamentId, report } = await files.importFile(sent)
    // The page gets the stored row, with the report of the import beside its columns.
    const [row] = await service.database.query<TournamentRow>('SELECT * FROM Tournament WHERE ToId = ?', [tournamentId])
    return { ...row!, _import: report }
  }

  host.register('db', (gone) => {
    const { within, begin, commit, rollback } = createHolds(service.databaseFor(gone), gone)
    return {
      initialize: async () => service.initialize(),
      // From ten rows on, this marks the very array that the query gave, so that pack sends the
      // column names once; a copy made afterwards would lose the mark. Without a hold, the
      // statement runs on its own.
      query: async (sql, params, hold) => asTable(await within(hold, (db) => db.query(sql, params ?? []))),
      execute: (sql, params, hold) => within(hold, (db) => db.execute(sql, params ?? [])),
      transaction: (statements, hold) => within(hold, (db) => db.transaction(statements ?? [])),
      begin,
      commit,
      rollback,
      importLookupEntries: licences.importArchersFile,
      lookupImportProgress: licences.getImportProgress,
      health: async () => service.health(),
      importIanseoPreview: files.preview,
      importIanseoTournament: importTournament,
      exportIanseoTournament: ({ tournamentId, complete }) => files.exportFile(tournamentId, { complete }),
    }
  })
}
