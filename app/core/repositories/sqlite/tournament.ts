import { BACKUP_REASONS } from '../../backup/backup.constants'
import { readBackupSettings } from '../../backup/backup.settings'
import type { Database } from '../../db/database'
import type { Api } from '../../engine/operations/domains'
import { tournamentCode } from '../../engine/tournaments/tournament-code'
import type { HostBackups } from '../../platform/desktop-api'
import { createStoreTwin } from './operations'

/** Competitions in the local database. A copy is made before one is deleted, unless the user does without. */
export function createTournamentSqliteRepository(
  sqliteClient: Database,
  backups?: Pick<HostBackups, 'create'>,
): Api['tournament'] {
  const twin = createStoreTwin(sqliteClient, 'tournament')
  return {
    ...twin,
    async deleteTournament(tournamentId, asked) {
      if (backups && (await readBackupSettings(sqliteClient)).beforeDangerousActions) {
        const code = await tournamentCode(sqliteClient, tournamentId)
        await backups.create({ reason: BACKUP_REASONS.BEFORE_DELETE, tournamentCode: code, tournamentId })
      }
      return twin.deleteTournament(tournamentId, asked)
    },
  }
}
