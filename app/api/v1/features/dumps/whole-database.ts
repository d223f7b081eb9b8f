import { Readable } from 'node:stream'
import type { Database } from '../../../../core/db/database'
import { badRequest, codedError, isCoded, messageOf } from '../../../../core/errors'
import type { TenantConnection } from '../../config/config'
import { Answer } from '../../lib/answers'
import type { ApiRequest } from '../../lib/request'
import { outdateTold } from '../companion/told-cards'
import { bringWayIn, readWayIn } from '../setup/way-in'
import { writeDump } from './dump-writer'
import { dumpTime, isEmptyDump, replaceContent } from './replacement'

/** The connection behind the request's own installation. */
function ownConnection({ config, tenant }: ApiRequest): TenantConnection {
  const connection = config.dbTenants[tenant]
  if (!connection?.dsn.startsWith('mysql:')) {
    throw badRequest('Only a MariaDB database can be exported and imported as a whole')
  }
  return connection
}

/** By then the download has begun, and can say only in its own text that it failed. */
async function* withFailure(parts: AsyncIterable<string>) {
  try {
    yield* parts
  } catch (error) {
    yield `\n-- EXPORT FAILED: ${messageOf(error)}\n`
  }
}

/** Sends the dump of a database as a file, while it is written. */
export const download = (connection: TenantConnection, name: string) =>
  new Answer(Readable.from(withFailure(writeDump(connection)), { objectMode: false }), 200, {
    'Content-Type': 'application/sql; charset=utf-8',
    'Content-Disposition': `attachment; filename="${name}"`,
  })

export function exportDatabase(request: ApiRequest) {
  const connection = ownConnection(request)
  return request.query.check ? { ok: true } : download(connection, `marwen-export-${dumpTime()}.sql`)
}

export async function importDatabase(request: ApiRequest) {
  const { files, body, databases } = request
  const file = files.find(({ field }) => field === 'file')
  if (!file) throw badRequest('No file uploaded.')
  if (!body.confirm || body.confirm === '0') return { ok: false, error: 'needsImportConfirmation' }
  if (await isEmptyDump(file.path)) return { ok: false, error: 'Uploaded file is empty.' }
  const wayIn = await readWayIn(request)
  const keep = (db: Database) => bringWayIn(db, wayIn)
  try {
    const { safetyBackup } = await replaceContent(databases, ownConnection(request), file.path, { keep })
    outdateTold(request)
    return { ok: true, safetyBackup }
  } catch (error) {
    throw isCoded(error, 'DISK_FULL') ? error : codedError('IMPORT_FAILED', messageOf(error), { status: 500 })
  }
}
