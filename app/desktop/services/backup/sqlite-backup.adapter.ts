/*
 * Makes, lists, restores, checks and clears away copies of the desktop's database, and packs
 * recovery kits from them. What changes files waits in one queue, while listing and validating go
 * past it. A kit starts from a copy, and a restore has the present database copied shortly before
 * it is replaced. The latest automatic copy and kit are remembered in the adapter, so a new
 * adapter begins without that memory.
 */
import { join } from 'node:path'
import { BACKUP_DEFAULTS, BACKUP_REASONS, GLOBAL_CODE } from '../../../core/backup/backup.constants'
import type { BackupRequest, Validation } from '../../../core/backup/manifest'
import { createQueue } from '../../../core/db/drivers/connection'
import { isUnreadable } from '../../../core/db/drivers/sqlite-file'
import { codedError } from '../../../core/errors'
import { checksumOf, createCopyFiles } from '../../../core/node/backup/copy-files'
import { desktopEdition } from '../../../core/node/backup/edition'
import { createKitFiles } from '../../../core/node/backup/kit-files'
import { orDiskFull } from '../../../core/node/disk-full'
import { inThread } from '../../../core/node/in-thread'
import { COPIES, type DesktopDbService } from '../desktop-db.service'

interface NamedCopy {
  backupId: string
  tournamentCode?: string
}

export interface SqliteBackupOptions {
  dataFolder: string
  appVersion: string
  /** The page that opens recovery kits. */
  recoveryPage: string
  dbService: Pick<DesktopDbService, 'backupTo' | 'keepUnreadable' | 'replaceDatabase'>
}

const HOUR = 60 * 60 * 1000

/** Each window and each reload asks for a copy and a kit. After the first ones of a start, one an hour will do. */
function hourly<Made>(make: (request: BackupRequest) => Promise<Made>) {
  // Calls must come one after the other, as the queue sees to: two at once would both find nothing
  // here and both make one.
  let latest: { at: number; made: Made } | undefined
  return async (request: BackupRequest) => {
    if (request.reason !== BACKUP_REASONS.AUTO_STARTUP) return make(request)
    // A copy from 9:05 still serves at 10:04, but not at 10:05. The distance counts in both
    // directions, or a clock set back by years would stop new copies for as long. If making fails,
    // the assignment does not happen and the next call tries again.
    if (!latest || Math.abs(Date.now() - latest.at) >= HOUR) latest = { at: Date.now(), made: await make(request) }
    return latest.made
  }
}

/** The copies of the desktop's database. Whatever the code that one is filed under, it holds every competition. */
export function createSqliteBackupAdapter({ dataFolder, appVersion, recoveryPage, dbService }: SqliteBackupOptions) {
  const edition = desktopEdition(appVersion)
  const copies = createCopyFiles(join(dataFolder, COPIES), edition)
  const kits = createKitFiles(join(dataFolder, 'marwen/recovery-kits'), edition, recoveryPage)
  // Two at a time would only wait for each other at the disk, or write the same file.
  const queue = createQueue()
  // Work that already has its turn must call copy or makeKit directly: the returned methods would
  // queue behind the very work that waits for them.
  const inTurn = <T>(work: () => Promise<T>) => orDiskFull(queue.run(work))

  /** With each copy that nobody asked for, an older one goes: a damaged file would cost all that are sound. */
  async function copySound(file: string) {
    await dbService.backupTo(file)
    // Inspects the finished copy rather than the live file, which others may be changing.
    const { integrity } = await inThread('inspectSnapshot', [file])
    if (integrity !== 'ok') throw codedError('DATABASE_DAMAGED', 'errors.DATABASE_DAMAGED')
  }
  // Copies with other reasons go unchecked, so a damaged database can still be kept before a
  // restore.
  const copy = hourly((request) =>
    copies.make(request, request.reason === BACKUP_REASONS.AUTO_STARTUP ? copySound : dbService.backupTo),
  )
  const makeKit = hourly(async (request) => {
    const moment = new Date()
    const { path } = await copy(request)
    const { integrity, tables, error } = await inThread('inspectSnapshot', [path])
    // A fault found in the copy goes into the kit's diagnostic instead of stopping the kit. If the
    // inspection itself failed, integrity is left out, since nothing was learnt about it.
    return kits.make(request, moment, path, {
      checks: error ? { sqlite: 'fail' } : { integrity: integrity === 'ok' ? 'ok' : 'fail', sqlite: 'ok' },
      tables,
      errors: error ? [error] : [],
    })
  })

  /** Of a file that SQLite cannot read there is no copy; it stays under another name. */
  async function keepPresent(request: BackupRequest) {
    try {
      await copy(request)
    } catch (error) {
      // Anything else, such as a full disk, has to end the restore: going on would replace a
      // database of which nothing was kept.
      if (!isUnreadable(error)) throw error
      await dbService.keepUnreadable(`marwen_${edition.minuteOf(new Date())}_damaged.sqlite`)
    }
  }

  return {
    createBackup: (request: BackupRequest = {}) =>
      inTurn(async () => {
        const { path: backupPath, manifestPath, manifest } = await copy(request)
        return { ok: true as const, backupPath, manifestPath, manifest }
      }),

    async listBackups({ tournamentCode }: Pick<BackupRequest, 'tournamentCode'> = {}) {
      const found = await copies.list(tournamentCode)
      return found.map(({ entry, files: { sqlite } }) => ({ ...entry, sqlitePath: sqlite, exists: Boolean(sqlite) }))
    },

    /** `beforeReplacing` runs when nobody can write any more. */
    restoreBackup: ({ backupId, tournamentCode }: NamedCopy, beforeReplacing = () => {}) =>
      inTurn(async () => {
        const { sqlite, 'manifest.json': manifestFile } = await copies.find(backupId, tournamentCode)
        if (!sqlite) throw codedError('NOT_FOUND', `Backup file not found: ${backupId}`)
        // A copy without a readable manifest, or without a checksum in it, can be restored too;
        // replaceDatabase still inspects the file itself.
        const manifest = manifestFile ? await copies.readManifest(manifestFile) : undefined
        if (manifest?.checksum && manifest.checksum !== (await checksumOf(sqlite))) {
          throw codedError('DAMAGED', 'errors.copyDamaged')
        }
        const present = {
          reason: BACKUP_REASONS.BEFORE_RESTORE,
          tournamentCode: manifest?.tournamentCode ?? tournamentCode,
        }
        // The safety copy is made inside the callback, when writes have ended, so it holds the
        // last of them. If it fails, or beforeReplacing throws, the database stays. The callback
        // runs in the database service's own queue, so nothing in it may wait for a query there.
        await dbService.replaceDatabase(sqlite, async () => {
          await keepPresent(present)
          beforeReplacing()
        })
        return { ok: true as const, restoredFrom: backupId }
      }),

    deleteBackup: ({ backupId, tournamentCode }: NamedCopy) =>
      inTurn(async () => {
        await copies.remove(await copies.find(backupId, tournamentCode || GLOBAL_CODE))
        return { ok: true as const, deleted: backupId }
      }),

    cleanupOldBackups: ({
      tournamentCode,
      keepLast = BACKUP_DEFAULTS.keepLast,
    }: {
      tournamentCode?: string
      keepLast?: number
    } = {}) =>
      inTurn(async () => {
        // Kits are cleared first, but the returned number counts copies alone.
        await kits.prune(keepLast, await kits.list(tournamentCode))
        return { deleted: await copies.prune(keepLast, await copies.list(tournamentCode)) }
      }),

    async validateBackup({ backupId, tournamentCode }: NamedCopy): Promise<Validation> {
      const { sqlite, 'manifest.json': manifestFile } = await copies.find(backupId, tournamentCode || GLOBAL_CODE)
      if (!sqlite)
        return { ok: false, checks: { fileExists: false }, errors: ['Backup file not found.'], manifest: null }
      const errors: string[] = []
      const manifest = manifestFile ? await copies.readManifest(manifestFile) : undefined
      if (manifestFile && !manifest) errors.push('Manifest file could not be read.')
      // Null means that there was nothing to compare, which is no error.
      const checksum = manifest?.checksum ? manifest.checksum === (await checksumOf(sqlite)) : null
      if (checksum === false) errors.push('Checksum mismatch — file may be corrupted.')
      const { integrity, tableCount = null, error } = await inThread('inspectSnapshot', [sqlite])
      if (error) errors.push(`Cannot open backup database: ${error}`)
      else if (integrity !== 'ok') errors.push('SQLite integrity check failed.')
      // A sound copy that has lost its manifest gives ok true with manifestReadable false, and no
      // checksum entry.
      return {
        ok: !errors.length,
        checks: {
          fileExists: true,
          ...(manifest && { checksum }),
          manifestReadable: Boolean(manifest),
          integrity: integrity === 'ok',
          ...(tableCount !== null && { tableCount }),
        },
        errors,
        manifest: manifest ?? null,
      }
    },

    createRecoveryKit: (request: BackupRequest = {}) => inTurn(() => makeKit(request)),

    listRecoveryKits: ({ tournamentCode }: Pick<BackupRequest, 'tournamentCode'> = {}) => kits.list(tournamentCode),
    findKit: kits.find,
  }
}
export type SqliteBackupAdapter = ReturnType<typeof createSqliteBackupAdapter>
