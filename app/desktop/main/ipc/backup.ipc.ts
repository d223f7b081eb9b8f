/*
 * Offers the backup adapter's work to pages and adds the steps that need the desktop: a save
 * dialog, a copy to the chosen place and opening the recovery page. One adapter is made at
 * registration and shared by whatever the group's callback creates.
 */
import { copyFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { createSqliteBackupAdapter, type SqliteBackupOptions } from '../../services/backup/sqlite-backup.adapter'
import { openLink } from '../../shell/open-link'
import { platform } from '../../shell/platform/current'
import type { BridgeHost } from '../bridge-host'

export function registerBackupIpc(host: BridgeHost, options: SqliteBackupOptions) {
  const backups = createSqliteBackupAdapter(options)

  async function downloadKit({ kitPath, kitFilename }: { kitPath: string; kitFilename?: string }) {
    if (!kitPath) throw new Error('No kit path provided.')
    // The copy is made from the file that the adapter finds, not straight from the path that the
    // page sent.
    const kit = await backups.findKit(kitPath)
    if (!kit) throw new Error(`Recovery kit not found: ${kitPath}`)
    const [savedTo] = await platform.chooseFiles({
      kind: 'save',
      title: '',
      folder: homedir(),
      name: kitFilename || 'recovery-kit.zip',
      multiple: false,
      filters: [{ name: 'Recovery Kit', extensions: ['zip'] }],
    })
    // A dismissed dialog is an ordinary answer, not an error.
    if (!savedTo) return { ok: false as const, reason: 'canceled' as const }
    await copyFile(kit.filePath, savedTo)
    return { ok: true as const, savedTo }
  }

  host.register('backup', (gone) => ({
    create: backups.createBackup,
    list: backups.listBackups,
    // After a restore, ids that other pages hold may mean other records, so the adapter is given a
    // way to cut those pages off.
    restore: (copy) => backups.restoreBackup(copy, () => host.cutOffOthers(gone)),
    delete: backups.deleteBackup,
    cleanup: backups.cleanupOldBackups,
    validate: backups.validateBackup,
    createRecoveryKit: backups.createRecoveryKit,
    listRecoveryKits: backups.listRecoveryKits,
    downloadKit,
    async openRecoveryApp() {
      await openLink(options.recoveryPage)
      return { ok: true }
    },
  }))
}
