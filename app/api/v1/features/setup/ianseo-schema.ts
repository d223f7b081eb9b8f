import type { Database, SqlValue } from '../../../../core/db/database'
import { isMissingTableOrColumn } from '../../../../core/db/missing'
import { ianseoTables } from '../../../../core/db/schema'
import * as own from '../../../../core/db/schema/own'
import { referenceRows } from '../../../../core/db/schema/reference-rows'
import { createTableSql } from '../../../../core/db/schema/sql'
import { insertRows, quoteName } from '../../../../core/db/statements'
import type { DatabaseState } from '../../../../core/server-setup'
import { accountTables } from '../../lib/account-tables'

/** What the server adds to the database that it works on, even to one that has lost everything else, and how. */
const ADDED: Record<string, string> = {
  ...accountTables('mysql'),
  ...Object.fromEntries(Object.entries(own).map(([name, table]) => [name, createTableSql('mysql', name, table)])),
}

/** Some systems keep the names of tables in lower case. */
const isIn = (names: readonly string[], name: string) =>
  names.some((other) => other.toLowerCase() === name.toLowerCase())

export async function tableNames(db: Database) {
  const rows = await db.query<{ name: string }>(
    'SELECT table_name AS name FROM information_schema.tables WHERE table_schema = DATABASE()',
  )
  return rows.map(({ name }) => name)
}

/** Whether a server that tells `tournament` from `Tournament` has Ianseo's by the first name: other programs have one, too. */
const COMES_FROM_WINDOWS = `SELECT COUNT(*) AS count FROM information_schema.columns WHERE table_schema = DATABASE()
  AND BINARY table_name = 'tournament' AND column_name = 'ToId' AND @@lower_case_table_names = 0`

/**
 * Windows keeps the names of tables in lower case, and other systems tell them apart: there, Ianseo's tables that have
 * come from Windows take their own names, and the places of those that stood there before.
 */
export async function giveProperNames(db: Database, come: readonly string[]) {
  const [found] = await db.query<{ count: number }>(COMES_FROM_WINDOWS)
  if (!found!.count || !come.includes('tournament')) return
  const others = (await tableNames(db)).filter((name) => !come.includes(name))
  const known = [...others, ...Object.keys({ ...ianseoTables, ...ADDED })]
  const proper = new Map(known.map((name) => [name.toLowerCase(), name]))
  const moves = come.flatMap((name) => {
    const own = proper.get(name)
    return own && !come.includes(own) ? { from: quoteName(name), to: quoteName(own) } : []
  })
  if (!moves.length) return
  await db.execute(`DROP TABLE IF EXISTS ${moves.map(({ to }) => to).join(', ')}`)
  // All or none: nobody would look for the rest once `tournament` has its name.
  await db.execute(`RENAME TABLE ${moves.map(({ from, to }) => `${from} TO ${to}`).join(', ')}`)
}

/** Whether a set-up that was cut off may have left the table: as Ianseo has it, with no rows but those it starts with. */
async function isUnused(db: Database, name: string) {
  const table = Object.keys(ianseoTables).find((known) => isIn([known], name))
  if (!table) return false
  const columns = Object.keys(ianseoTables[table]!).map(quoteName)
  const known = referenceRows[table] ?? []
  try {
    const rows = await db.query<Record<string, SqlValue>>(
      `SELECT ${columns.join(', ')} FROM ${quoteName(name)} LIMIT ${known.length + 1}`,
    )
    return rows.every((row) => known.some((one) => Object.keys(one).every((column) => one[column] === row[column])))
  } catch (error) {
    if (isMissingTableOrColumn(error)) return false
    throw error
  }
}

async function isEmpty(db: Database, names: readonly string[]) {
  for (const name of names) if (!isIn(Object.keys(ADDED), name) && !(await isUnused(db, name))) return false
  return true
}

export async function inspectDatabase(db: Database): Promise<DatabaseState> {
  const names = await tableNames(db)
  const seeded = isIn(names, 'Tournament')
  return { tableCount: names.length, seeded, empty: !seeded && (await isEmpty(db, names)) }
}

/** Makes what Marwen adds to Ianseo's tables. Without the right to do so, this fails where one is missing. */
export async function installOwnTables(db: Database) {
  const present = await tableNames(db)
  for (const [name, sql] of Object.entries(ADDED)) if (!isIn(present, name)) await db.execute(sql)
}

/**
 * Makes Ianseo's tables, or those that are still missing. `Tournament` comes last: a database that has it is complete,
 * whatever happened before.
 */
export async function installIanseoSchema(db: Database) {
  const present = await tableNames(db)
  const missing = Object.keys(ianseoTables).filter((name) => !isIn(present, name))
  const create = (name: string) => db.execute(createTableSql('mysql', name, ianseoTables[name]!))
  try {
    for (const name of missing) if (name !== 'Tournament') await create(name)
    for (const [table, rows] of Object.entries(referenceRows)) {
      await db.execute(`DELETE FROM ${quoteName(table)}`)
      for (const { sql, params } of insertRows(table, rows)) await db.execute(sql, params)
    }
    await create('Tournament')
  } catch (error) {
    // Tables are committed one by one, so no rollback takes them away. Should this fail as well, the first error says why.
    await db.execute(`DROP TABLE IF EXISTS ${missing.map(quoteName).join(', ')}`).catch(() => {})
    throw error
  }
}
