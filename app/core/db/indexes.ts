import type { Database } from './database'
import { quoteName } from './statements'

/**
 * For work that writes a large part of a table, within the same transaction: SQLite builds an index far quicker
 * afterwards than row by row.
 */
export async function withoutIndexes(db: Database, table: string, work: () => Promise<void>) {
  const indexes =
    db.dialect === 'sqlite'
      ? await db.query<{ name: string; sql: string }>(
          "SELECT name, sql FROM sqlite_schema WHERE type = 'index' AND tbl_name = ? AND sql <> ''",
          [table],
        )
      : []
  for (const { name } of indexes) await db.execute(`DROP INDEX ${quoteName(name)}`)
  await work()
  for (const { sql } of indexes) await db.execute(sql)
}
