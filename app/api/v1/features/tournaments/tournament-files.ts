/*
 * Answers requests to preview, export and import competitions as files. Preview and export go
 * straight to the file functions built on the request's database. An import goes on: it brings the
 * official roles in line and reads the stored competition back for the answer.
 */
import { webImport } from '../../../../core/engine/tournament-files/import-rules'
import { tournamentFileOperations } from '../../../../core/engine/tournament-files/tournament-files.operations'
import { createTournamentStore } from '../../../../core/engine/tournaments/tournament.store'
import { createTournamentFiles } from '../../../../core/node/tournament-files'
import { routesFor } from '../../lib/domains'
import { syncOfficials } from '../roles/officials'

/** Competitions as files, which only a server reads and writes. */
export const tournamentFiles = routesFor(tournamentFileOperations, ({ db }) => {
  const files = createTournamentFiles(db, webImport)
  return {
    previewIanseoImport: files.preview,
    exportIanseoTournament: files.exportFile,

    async importIanseoTournament(sent) {
      const { tournamentId, report } = await files.importFile(sent)
      // Needs the id that the import gave, and comes before the read below, so a failure here
      // fails the request although the file is already imported.
      await syncOfficials(db, tournamentId)
      const tournament = await createTournamentStore(db).getTournamentById(tournamentId)
      return { ...tournament!, _import: report }
    },
  }
})
