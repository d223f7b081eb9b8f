import type { Runtime } from '../config'
import type { DatabaseHealth, DesktopApi } from '../platform/desktop-api'
import type { Database } from './database'

export interface SqliteClient extends Database, Pick<DesktopApi['db'], 'importLookupEntries'> {
  health(): Promise<DatabaseHealth>
}

/** The page's database on the desktop, which the host opens at its first use; null on the web. */
export function createSqliteClient({ runtime }: { runtime: Runtime }): SqliteClient | null {
  if (runtime !== 'desktop') return null
  const db = window.desktopAPI?.db
  if (!db) {
    throw new Error(
      'The desktop runtime was detected but its database bridge is unavailable. Check that the host publishes desktopAPI to the page.',
    )
  }
  return { ...overBridge(db), importLookupEntries: (file) => db.importLookupEntries(file), health: () => db.health() }
}

/** With a `hold`, the database of the transaction that the host keeps under that number. */
const overBridge = (db: DesktopApi['db'], hold?: number): Database => ({
  dialect: 'sqlite',
  query: (sql, params = []) => db.query(sql, params, hold),
  execute: (sql, params = []) => db.execute(sql, params, hold),
  transaction: (statements) => db.transaction(statements, hold),

  async exclusive(work) {
    const own = await db.begin(hold)
    try {
      const result = await work(overBridge(db, own))
      await db.commit(own)
      return result
    } catch (error) {
      // The host may have undone it already; the first error says why.
      await db.rollback(own).catch(() => {})
      throw error
    }
  },
})
