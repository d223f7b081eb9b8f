import { createHash } from 'node:crypto'
import type { Database, Statement } from '../../../core/db/database'
import { IDS_MODULE } from '../../../core/db/ids'
import { noneWhereMissing } from '../../../core/db/missing'
import { parameterTexts } from '../../../core/engine/settings/parameters'
import { codedError } from '../../../core/errors'
import { DATABASE_HEADER, DATABASE_REPLACED } from '../../../core/http/opened-database'
import type { TenantConnection } from '../config/config'
import { databaseOf } from '../config/databases'
import type { ApiRequest } from './request'

const CONTENT = 'Content'

/** Marks the content of a database as new, so that no id that was read before counts there any more. */
export const markContent = (db: Database): Statement =>
  parameterTexts(db, IDS_MODULE, 0).set(CONTENT, crypto.randomUUID())

async function readMark(db: Database) {
  const texts = await parameterTexts(db, IDS_MODULE, 0)
    .read({ only: [CONTENT] })
    .catch(noneWhereMissing)
  return CONTENT in texts ? texts[CONTENT] : ''
}

/** Each holds for as long as its database is open: whoever replaces the content closes it. */
const marks = new WeakMap<Database, Promise<string>>()

async function markOf(db: Database) {
  const mark = marks.get(db) ?? readMark(db)
  marks.set(db, mark)
  try {
    return await mark
  } catch (error) {
    marks.delete(db)
    throw error
  }
}

async function nameOf({ databases, config, tenant }: ApiRequest) {
  const mark = await markOf(databases.tenant(config, tenant))
  const connection: TenantConnection | undefined = config.dbTenants[tenant]
  const place = connection ? databaseOf(connection) : ''
  return createHash('sha256').update(`${place} ${mark}`).digest('base64url').slice(0, 16)
}

/**
 * Names the database behind the answer to a page, and refuses what a page sends that was opened on another one: a score
 * would be stored for whoever has the same id here. Other programs send no name.
 */
export async function nameDatabase(request: ApiRequest): Promise<Record<string, string>> {
  if (request.isOffline || request.operation.right === 'everybody') return {}
  // Without a database, the request itself tells why.
  const name = await nameOf(request).catch(() => undefined)
  if (!name) return {}
  const known = request.headers[DATABASE_HEADER.toLowerCase()]
  if (known && known !== name) {
    throw codedError(DATABASE_REPLACED, 'This page was opened on another database', { status: 409 })
  }
  return { [DATABASE_HEADER]: name }
}
