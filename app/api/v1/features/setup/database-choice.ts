import { isDeepStrictEqual } from 'node:util'
import type { Database } from '../../../../core/db/database'
import { openMariaDb } from '../../../../core/db/drivers/mariadb'
import { codedError, isCoded, messageOf } from '../../../../core/errors'
import type { DatabaseState } from '../../../../core/server-setup'
import { changeConfig, type TenantConnection } from '../../config/config'
import { mariaDbOptions } from '../../config/databases'
import type { ApiRequest } from '../../lib/request'
import { certificateOf, needsCertificate } from './certificate'
import { readConnection } from './connection'
import { findIanseo } from './ianseo-installation'
import { giveProperNames, inspectDatabase, installIanseoSchema, installOwnTables, tableNames } from './ianseo-schema'

const CONNECT_MILLISECONDS = 5000

const TRIAL: TenantConnection = { dsn: 'sqlite:api/data/trial.sqlite', user: '', pass: '' }

/** A file is for trying Marwen out. */
export const isTrial = ({ dsn }: TenantConnection) => dsn.startsWith('sqlite:')

type Visitor<Answer> = (db: Database, connection: TenantConnection) => Promise<Answer>

/**
 * Works on the database of a connection, which may gain a certificate by that. One that cannot be reached is an answer,
 * with the driver's words and code.
 */
export async function visit<Answer>(
  connection: TenantConnection,
  work: Visitor<Answer>,
): Promise<Answer | ReturnType<typeof refusalOf>> {
  const db = openMariaDb({ ...mariaDbOptions(connection), connectTimeout: CONNECT_MILLISECONDS })
  try {
    const refusal = await db.query('SELECT 1').then(() => undefined, refusalOf)
    const ca = (await needsCertificate(db, connection, refusal?.code)) && (await certificateOf(connection))
    if (ca) return await visit({ ...connection, ca }, work)
    return refusal ?? (await work(db, connection))
  } finally {
    await db.close()
  }
}

function refusalOf(error: unknown) {
  const code = isCoded(error) ? error.code : ''
  // A host with several addresses fails without words.
  return { ok: false, error: messageOf(error) || code, code }
}

function refusalOfTables(error: unknown) {
  if (!isCoded(error, 'ER_TABLEACCESS_DENIED_ERROR')) throw error
  return refusalOf(error)
}

const alreadySetUp = () =>
  codedError('ALREADY_SET_UP', 'This server has been set up already. Reload the page.', { status: 409 })

/** Keeps the connection for all requests from now on. */
function store({ config }: ApiRequest, connection: TenantConnection) {
  changeConfig(config.file, ({ dbTenants }) => {
    // On the first run anybody may choose, and somebody else may have been quicker.
    if (config.isFirstRun && dbTenants && !isDeepStrictEqual(dbTenants.default, connection)) throw alreadySetUp()
    return { dbTenants: { ...dbTenants, default: connection } }
  })
}

/** What was sent, or what that wraps. */
export const inputOf = ({ body }: ApiRequest) => (body.json ?? body) as ApiRequest['body']

const describedBy = (request: ApiRequest) => readConnection(inputOf(request), request.config, findIanseo())

export const testConnection = (request: ApiRequest) =>
  visit(describedBy(request), async (db) => ({ ok: true, state: await inspectDatabase(db) }))

const notEmpty = ({ tableCount }: DatabaseState) =>
  `This database already has ${tableCount} table(s) but none named \`Tournament\` - it does not look empty or Ianseo-compatible. Point to an empty database or an existing Ianseo/Marwen one.`

export interface Refusal {
  ok: false
  error: string
  state: DatabaseState
}

interface Choice {
  connection?: TenantConnection
  /** May refuse the database, by an answer of its own. */
  prepare?: (db: Database, state: DatabaseState) => Promise<Refusal | undefined>
}

/** Takes a database into use: as it stands when it is Ianseo's, with Ianseo's tables when it is empty. */
export function chooseDatabase(
  request: ApiRequest,
  { connection = describedBy(request), prepare = async () => undefined }: Choice = {},
) {
  async function complete(db: Database) {
    await giveProperNames(db, await tableNames(db))
    const state = await inspectDatabase(db)
    if (!state.seeded) {
      if (!state.empty) return { ok: false, error: notEmpty(state), state }
      if (inputOf(request).confirmSeed !== true) return { ok: false, error: 'needsSeedConfirmation', state }
      await installIanseoSchema(db)
    }
    await installOwnTables(db)
    return { ok: true, state }
  }
  return visit(connection, async (db, reached) => {
    const completed = await db.exclusive(complete, 'setup').catch(refusalOfTables)
    if (!('state' in completed && completed.ok)) return completed
    const refusal = await prepare(db, completed.state)
    if (refusal) return refusal
    store(request, reached)
    return { ok: true, seeded: !completed.state.seeded }
  })
}

/** Takes a file into use, for who wants to look around before there is a database server. */
export async function startTrial(request: ApiRequest) {
  if (!request.config.isFirstRun) throw alreadySetUp()
  await request.databases.makeFile(TRIAL)
  store(request, TRIAL)
  return { ok: true, seeded: true }
}
