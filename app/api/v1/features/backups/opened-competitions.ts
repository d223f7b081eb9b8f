import { BACKUP_REASONS } from '../../../../core/backup/backup.constants'
import { copiesAtStart } from '../../../../core/backup/backup.settings'
import { readBackupSettings } from '../../../../core/backup/stored-settings'
import type { Database } from '../../../../core/db/database'
import { ACL_READ_WRITE } from '../../../../core/engine/access/access-rules'
import { isArea } from '../../../../core/engine/access/areas'
import { isCoded, messageOf } from '../../../../core/errors'
import { isAllowed } from '../../access/caller'
import { competitionsOf } from '../../access/competitions'
import type { ApiRequest } from '../../lib/request'
import { createBackup, isRecent } from './backup-service'

/** When the competitions of each database were last looked after, by their ids. */
const copiedAt = new WeakMap<Database, Map<number, number>>()

function isDue(db: Database, tournamentId: number) {
  const times = copiedAt.get(db) ?? new Map<number, number>()
  copiedAt.set(db, times)
  if (isRecent(times.get(tournamentId) ?? 0)) return false
  times.set(tournamentId, Date.now())
  return true
}

async function copy(request: ApiRequest, tournamentId: number) {
  try {
    if (!copiesAtStart(await readBackupSettings(request.db))) return
    await createBackup(request, { reason: BACKUP_REASONS.AUTO_STARTUP, tournamentId })
  } catch (error) {
    if (isCoded(error, 'NOT_FOUND')) return
    request.log.error('backups', 'competition not copied', { tournamentId, error: messageOf(error) })
  }
}

/**
 * Copies a competition while people work on it whose pages ask for no copy of all. Its club goes back to that without
 * taking back what others have scored. Nobody waits for it.
 */
export async function copyOpened(request: ApiRequest) {
  const { method, operation, isOffline } = request
  if (method !== 'GET' || isOffline || !isArea(operation.right)) return
  if (await isAllowed(request, { module: 'marwen.settings', level: ACL_READ_WRITE, tournamentId: 0 })) return
  for (const id of await competitionsOf(request)) if (isDue(request.db, id)) copy(request, id)
}
