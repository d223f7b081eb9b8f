import type { Database } from '../../../core/db/database'
import { isMissingTableOrColumn } from '../../../core/db/missing'
import { AclUserFeatures, AclUsers } from '../../../core/db/schema/access'
import { ModulesParameters } from '../../../core/db/schema/settings'
import { createTableSql } from '../../../core/db/schema/sql'

const LINKS = {
  sqlite: { time: 'TEXT', options: '' },
  mysql: { time: 'DATETIME', options: ' ENGINE=InnoDB DEFAULT CHARSET=utf8mb4 COLLATE=utf8mb4_general_ci' },
}

/** Who signs in to which account with another provider's; Ianseo's own pages may read it too. */
const createLinksTable = (dialect: Database['dialect']) => `CREATE TABLE IF NOT EXISTS AclUserExternalAuth (
  Provider VARCHAR(32) NOT NULL,
  AclUsUser VARCHAR(16) NOT NULL,
  ExternalId VARCHAR(64) NOT NULL,
  LinkedAt ${LINKS[dialect].time} NOT NULL DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (Provider, AclUsUser),
  CONSTRAINT UqAclUserExternalAuthExternalId UNIQUE (Provider, ExternalId)
)${LINKS[dialect].options}`

/** The statement that makes each of the tables. */
export const accountTables = (dialect: Database['dialect']) => ({
  AclUsers: createTableSql(dialect, 'AclUsers', AclUsers),
  AclUserFeatures: createTableSql(dialect, 'AclUserFeatures', AclUserFeatures),
  ModulesParameters: createTableSql(dialect, 'ModulesParameters', ModulesParameters),
  AclUserExternalAuth: createLinksTable(dialect),
})

/**
 * The database, made to create the tables of the accounts where a statement misses one. Within a transaction, the whole
 * of it runs again.
 */
export function withAccountTables(db: Database): Database {
  async function repeated<T>(run: () => Promise<T>): Promise<T> {
    try {
      return await run()
    } catch (error) {
      if (!isMissingTableOrColumn(error)) throw error
      for (const sql of Object.values(accountTables(db.dialect))) await db.execute(sql)
      return run()
    }
  }
  return {
    dialect: db.dialect,
    query: (sql, params) => repeated(() => db.query(sql, params)),
    execute: (sql, params) => repeated(() => db.execute(sql, params)),
    transaction: (statements) => repeated(() => db.transaction(statements)),
    exclusive: (work, ...locks) => repeated(() => db.exclusive(work, ...locks)),
  }
}
