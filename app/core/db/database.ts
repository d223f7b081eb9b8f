export type SqlValue = string | number | bigint | null | Uint8Array

export interface Statement {
  sql: string
  params?: readonly SqlValue[]
}

/** The small interface over which every store is written once, for SQLite and for MariaDB. */
export interface Database {
  readonly dialect: 'sqlite' | 'mysql'
  query<Row>(sql: string, params?: readonly SqlValue[]): Promise<Row[]>
  execute(sql: string, params?: readonly SqlValue[]): Promise<{ changes: number; lastInsertRowid: number }>
  /** Runs the statements together or not at all. */
  transaction(statements: readonly Statement[]): Promise<{ applied: number }>
  /**
   * Runs `work` in one transaction on one connection: all that it reads is from one moment, and a failure undoes all
   * that it wrote. Only calls on the `db` handed to `work` belong to it. Named `locks` are taken before it begins and
   * released after it ends. `work` may run again from its start, when another transaction got in its way.
   */
  exclusive<T>(work: (db: Database) => Promise<T>, ...locks: string[]): Promise<T>
}
