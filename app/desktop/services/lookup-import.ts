/*
 * Decodes a base64 file, reads its licence rows and puts them in the place of those stored under
 * the same country code.
 */
import type { Database } from '../../core/db/database'
import { deleteRows, insertRows } from '../../core/db/statements'
import { openLicenceFile } from '../../core/node/licence-file'
import type { LookupImport } from '../../core/platform/desktop-api'

/** Replaces a country's licence list by that of a file. */
export async function importLookupEntries(
  db: Database,
  { iocCode: code = '', fileName = '', fileContentBase64 = '' }: LookupImport = {},
) {
  const iocCode = code.trim() || 'FRA'
  const content = fileContentBase64.trim()
  if (!content) throw new Error('Missing input file content.')
  // The file is read before the table is touched, so an unreadable one leaves the old list. The
  // time reported starts only after this.
  const rows = await openLicenceFile(Buffer.from(content, 'base64'), iocCode)
  const start = performance.now()
  await db.transaction([deleteRows('LookUpEntries', { LueIocCode: iocCode }), ...insertRows('LookUpEntries', rows)])
  return {
    ok: true as const,
    iocCode,
    fileName: fileName.trim(),
    insertedCount: rows.length,
    deletedScope: iocCode,
    durationMs: Math.round(performance.now() - start),
  }
}
