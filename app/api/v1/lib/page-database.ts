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

/** A database that nobody has signed in to lacks the table. */
const nothingYet = (error: unknown): Record<string, string> => Object.fromEntries(noneWhereMissing(error))

/** Marks the content of a database as new, so that no id that was read before counts there any more. */
export const markContent = (db: Database): Statement =>
  parameterTexts(db, IDS_MODULE, 0).set(CONTENT, crypto.randomUUID())

async function readName(db: Database, connection?: TenantConnection) {
  const { [CONTENT]: mark = '' } = await parameterTexts(db, IDS_MODULE, 0)
    .read({ only: [CONTENT] })
    .catch(nothingYet)
  const place = connection ? databaseOf(connection) : ''
  return createHash('sha256').update(`${place} ${mark}`).digest('base64url').slice(0, 16)
}

/** Each holds for as long as its database is open: whoever replaces the content closes it. */
const names = new WeakMap<Database, Promise<string>>()

async function nameOf({ databases, config, tenant }: ApiRequest) {
  const db = databases.tenant(config, tenant)
  const name = names.get(db) ?? readName(db, config.dbTenants[tenant])
  names.set(db, name)
  try {
    return await name
  } catch (error) {
    names.delete(db)
    throw error
  }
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
