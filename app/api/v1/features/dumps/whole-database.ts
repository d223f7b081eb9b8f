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

/** By then the download has begun: its own text says that it failed, and breaking off there lets the browser know. */
async function* withFailure({ log }: ApiRequest, parts: AsyncIterable<string>) {
  try {
    yield* parts
  } catch (error) {
    log.error('dumps', 'download broken off', { error: messageOf(error) })
    yield `\n-- EXPORT FAILED: ${messageOf(error)}\n`
    throw error
  }
}

/** Sends the dump of a database as a file, while it is written. */
export function download(request: ApiRequest, connection: TenantConnection, name: string) {
  // Each part is on its way before the next is asked for, so that nothing is lost that stands before a failure.
  const dump = Readable.from(withFailure(request, writeDump(connection)), { objectMode: false, highWaterMark: 1 })
  return new Answer(dump, 200, {
    'Content-Type': 'application/sql; charset=utf-8',
    'Content-Disposition': `attachment; filename="${name}"`,
  })
}

export function exportDatabase(request: ApiRequest) {
  const connection = ownConnection(request)
  return request.query.check ? { ok: true } : download(request, connection, `marwen-export-${dumpTime()}.sql`)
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
