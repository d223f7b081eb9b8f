import { BACKUP_REASONS } from '../../backup/backup.constants'
import { readBackupSettings } from '../../backup/stored-settings'
import type { Database } from '../../db/database'
import { createTournamentStore } from '../../engine/tournaments/tournament.store'
import { tournamentCode } from '../../engine/tournaments/tournament-code'
import type { HostBackups } from '../../platform/desktop-api'
import type { TournamentRepository } from '../contracts'
import { createStoreTwin } from './operations'

/** Files are large, and come from anywhere: the host reads and writes them. */
const host = () => window.desktopAPI!.db

/** Competitions in the local database. A copy is made before one is deleted, unless the user does without. */
export function createTournamentSqliteRepository(
  sqliteClient: Database,
  backups?: Pick<HostBackups, 'create'>,
): TournamentRepository {
  // Home asks it, and waits for no other store.
  const twin = createStoreTwin(sqliteClient, 'tournament', async () => createTournamentStore(sqliteClient))
  return {
    ...twin,
    previewIanseoImport: (sent) => host().importIanseoPreview(sent),
    importIanseoTournament: (sent) => host().importIanseoTournament(sent),
    exportIanseoTournament: (tournamentId, asked) => host().exportIanseoTournament({ tournamentId, ...asked }),

    async deleteTournament(tournamentId, asked) {
      if (backups && (await readBackupSettings(sqliteClient)).beforeDangerousActions) {
        const code = await tournamentCode(sqliteClient, tournamentId)
        await backups.create({ reason: BACKUP_REASONS.BEFORE_DELETE, tournamentCode: code, tournamentId })
      }
      return twin.deleteTournament(tournamentId, asked)
    },
  }
}
