import type { Database, Statement } from './database'
import { noneWhereMissing } from './missing'

/**
 * Deletes the rows of a table that the database may lack. It looks first: on MariaDB a deletion locks every row that
 * it looks at, also where it finds nothing to delete.
 */
export async function deleteFound(db: Database, { sql, params }: Statement) {
  const [found] = await db.query(`${sql.replace(/^DELETE/, 'SELECT 1')} LIMIT 1`, params).catch(noneWhereMissing)
  if (found) await db.execute(sql, params)
}
