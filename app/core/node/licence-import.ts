import type { Database, SqlValue } from '../db/database'
import { withoutIndexes } from '../db/indexes'
import { deleteRows } from '../db/statements'
import { DEFAULT_COUNTRY } from '../engine/archers/archer'
import type { ImportedLicenceList, ListProgress, SentLicenceList } from '../engine/archers/archer-files.operations'
import { LICENCES_LOCK } from '../engine/archers/archers.store'
import type { ListRules } from '../engine/archers/licence-list'
import { othersTurn } from '../turns'
import { openLicenceFile } from './licence-file'

const BASE64 = /^[A-Za-z0-9+/\s]*={0,2}$/

function bytesOf({ file, fileContentBase64 = '' }: SentLicenceList, { refusals }: ListRules): Uint8Array {
  const content = fileContentBase64.trim()
  if (!file && !BASE64.test(content)) throw new Error(refusals.notBase64)
  const bytes = file?.bytes ?? Buffer.from(content, 'base64')
  if (!bytes.length) throw new Error('Missing input file content.')
  return bytes
}

/** The imports that run, for all who ask how far they have come. */
const running = new WeakMap<Database, ListProgress>()

/** Fills the licence base from federations' lists, over the database that the desktop's host or the web's server has. */
export function createLicenceImport(db: Database, rules: ListRules) {
  async function write(bytes: Uint8Array, iocCode: string, progress: ListProgress) {
    const open = () => openLicenceFile(bytes, { iocCode, rules, dialect: db.dialect })
    let opened: Awaited<ReturnType<typeof open>> | undefined = await open()
    const { total, skipped } = opened
    await db.exclusive(async (db) => {
      // After a collision, the file is read once more.
      const { inserts } = opened ?? (await open())
      opened = undefined
      Object.assign(progress, { stage: 'writing', done: 0, total })
      await withoutIndexes(db, 'LookUpEntries', async () => {
        const { sql, params } = deleteRows('LookUpEntries', { LueIocCode: iocCode })
        await db.execute(sql, params)
        for await (const { sql, runs, count } of inserts) {
          await db.transaction(JSON.parse(runs).map((params: SqlValue[]) => ({ sql, params })))
          progress.done += count
          // Others are answered in between: SQLite leaves them no turn by itself.
          await othersTurn()
        }
      })
    }, LICENCES_LOCK)
    return { total, skipped }
  }

  return {
    /** Replaces a country's archers by those of a list, all or none. */
    async importArchersFile(sent: SentLicenceList = {}): Promise<ImportedLicenceList> {
      const start = performance.now()
      const iocCode = sent.iocCode?.trim() || DEFAULT_COUNTRY
      const progress: ListProgress = { stage: 'reading', done: 0, total: 0 }
      const bytes = bytesOf(sent, rules)
      running.set(db, progress)
      try {
        const { total, skipped } = await write(bytes, iocCode, progress)
        return {
          ok: true,
          iocCode,
          fileName: sent.file?.name ?? sent.fileName?.trim() ?? '',
          insertedCount: total,
          skippedCount: skipped,
          deletedScope: iocCode,
          durationMs: Math.round(performance.now() - start),
        }
      } finally {
        if (running.get(db) === progress) running.delete(db)
      }
    },

    getImportProgress: async (): Promise<ListProgress | undefined> => running.get(db),
  }
}
