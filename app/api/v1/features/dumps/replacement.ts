import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, open, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { setTimeout as pause } from 'node:timers/promises'
import type { Database } from '../../../../core/db/database'
import { openMariaDb } from '../../../../core/db/drivers/mariadb'
import { badRequest, isCoded, messageOf } from '../../../../core/errors'
import { diskFull } from '../../../../core/node/disk-full'
import { syncFolder } from '../../../../core/node/sync-folder'
import type { TenantConnection } from '../../config/config'
import { type Databases, mariaDbOptions } from '../../config/databases'
import { withAccountTables } from '../../lib/account-tables'
import { markContent } from '../../lib/page-database'
import { giveProperNames } from '../setup/ianseo-schema'
import { ask, connect, dropTables, isCutOff, writeDump } from './dump-writer'
import { runningOwn } from './own-statements'
import { type SqlStatement, splitStatements } from './statements'

/** Where what stood before lies, below the copies of the competitions. */
const FOLDER = 'backups/_pre_import'
/** Stands beside such a dump until the new content is complete. It names the database, password included. */
const UNFINISHED = '.unfinished'

const RETRY_MILLISECONDS = 10_000

async function edgesOf(file: string) {
  const handle = await open(file)
  try {
    const { size } = await handle.stat()
    const read = async (position: number) => String((await handle.read(Buffer.alloc(200), 0, 200, position)).buffer)
    return [await read(0), (await read(Math.max(0, size - 200))).replaceAll('\0', '')] as const
  } finally {
    await handle.close()
  }
}

const statementsOf = (dump: string) => splitStatements(createReadStream(dump, 'utf8'))

export async function isEmptyDump(dump: string) {
  const first = await statementsOf(dump).next()
  return first.done === true
}

interface Run {
  dropsAll: boolean
  /** Whether it is the server's own, and may do all that the database once did. */
  isOwn?: boolean
}

const MAKES_TABLE = /^CREATE\s+TABLE\s+(?:IF\s+NOT\s+EXISTS\s+)?`?(\w+)/i

/** Fails where the database's user may not make and drop tables: he could not put back, either, what stood there. */
async function checkRights(connection: TenantConnection) {
  const client = await connect(connection)
  try {
    const drop = 'DROP TABLE IF EXISTS MwImport'
    for (const sql of [drop, 'CREATE TABLE MwImport (Id INT PRIMARY KEY)', drop]) await ask(client, sql)
  } finally {
    client.destroy()
  }
}

/** Runs a dump statement by statement, and answers how many there were and which tables they have made. */
async function runDump(connection: TenantConnection, dump: string, { dropsAll, isOwn }: Run) {
  const client = await connect(connection)
  try {
    await ask(client, "SET SESSION sql_mode = 'NO_UNSIGNED_SUBTRACTION,NO_AUTO_VALUE_ON_ZERO', foreign_key_checks = 0")
    const run = isOwn ? ({ sql }: SqlStatement) => ask(client, sql) : await runningOwn(client)
    if (dropsAll) await dropTables(client)
    let count = 0
    const made: string[] = []
    for await (const statement of statementsOf(dump)) {
      await run(statement)
      const [, table] = MAKES_TABLE.exec(statement.code) ?? []
      if (table) made.push(table)
      count++
    }
    return { count, made }
  } finally {
    client.destroy()
  }
}

/** Completes the new content before anybody works on it. */
async function complete(
  connection: TenantConnection,
  made: readonly string[],
  work: (db: Database) => Promise<unknown>,
) {
  const opened = openMariaDb(mariaDbOptions(connection))
  const db = withAccountTables(opened)
  try {
    await giveProperNames(opened, made)
    await db.transaction([markContent(db)])
    await work(db)
  } finally {
    await opened.close()
  }
}

/** Tries until the database is as it was: nobody may work on half of one. */
async function putBack(safety: string) {
  for (;;) {
    try {
      const connection = JSON.parse(await readFile(safety + UNFINISHED, 'utf8'))
      await runDump(connection, safety, { dropsAll: true, isOwn: true })
      return await rm(safety + UNFINISHED)
    } catch (error) {
      console.error(`The database could not be put back from ${safety}: ${messageOf(error)}`)
      await pause(RETRY_MILLISECONDS)
    }
  }
}

interface Replacement {
  dropsAll?: boolean
  /** Adds to the new content what must outlast the old one. */
  keep?: (db: Database) => Promise<unknown>
}

/**
 * Replaces the content of a database by that of a dump, while everybody else is kept away. What stood there is saved
 * before, and comes back should this fail or the server end.
 */
export async function replaceContent(
  databases: Pick<Databases, 'alone' | 'folder'>,
  connection: TenantConnection,
  dump: string,
  { dropsAll = false, keep = async () => {} }: Replacement = {},
) {
  if (isCutOff(...(await edgesOf(dump))))
    throw badRequest('This dump is not complete: its end is missing', 'dumpCutOff')
  return databases.alone(connection, async () => {
    await checkRights(connection)
    const folder = join(databases.folder, FOLDER)
    await mkdir(folder, { recursive: true, mode: 0o770 })
    const safety = join(folder, `${dumpTime()}.sql`)
    try {
      await pipeline(writeDump(connection), createWriteStream(`${safety}.part`, { flags: 'wx', flush: true }))
      await rename(`${safety}.part`, safety)
      await writeFile(`${safety}.part`, JSON.stringify(connection), { mode: 0o600, flush: true })
      await rename(`${safety}.part`, safety + UNFINISHED)
      syncFolder(folder)
    } catch (error) {
      await rm(`${safety}.part`, { force: true })
      await rm(safety + UNFINISHED, { force: true })
      throw isCoded(error, 'ENOSPC') ? diskFull() : error
    }
    try {
      const { count: statements, made } = await runDump(connection, dump, { dropsAll })
      await complete(connection, made, keep)
      await rm(safety + UNFINISHED)
      return { statements, safetyBackup: basename(safety) }
    } catch (error) {
      await putBack(safety)
      throw error
    }
  })
}

/** The database that such a file names. One that is incomplete goes: nothing was replaced yet when it was written. */
async function readConnection(unfinished: string): Promise<TenantConnection | undefined> {
  try {
    return JSON.parse(await readFile(unfinished, 'utf8'))
  } catch (error) {
    console.error(`An import ended before it replaced anything (${unfinished}: ${messageOf(error)})`)
    await rm(unfinished)
  }
}

/** Puts back what the last run of the server left half replaced. Call it before anybody can ask for a database. */
export async function resumeReplacements(databases: Pick<Databases, 'alone' | 'folder'>) {
  const folder = join(databases.folder, FOLDER)
  const names = await readdir(folder).catch(() => [])
  for (const name of names) if (name.endsWith('.part')) await rm(join(folder, name))
  for (const name of names.filter((each) => each.endsWith(UNFINISHED))) {
    const safety = join(folder, name.slice(0, -UNFINISHED.length))
    const connection = await readConnection(join(folder, name))
    if (connection) databases.alone(connection, () => putBack(safety))
  }
}

/** The moment in UTC as the names of dumps have it: "2026-03-01_14-05-09". */
export const dumpTime = () => new Date().toISOString().slice(0, 19).replace('T', '_').replaceAll(':', '-')
