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
   * Runs `work` in one transaction on one connection; a failure undoes all that it wrote. Only calls on the
   * `db` handed to `work` belong to it. A named `lock` is taken before it begins and released after it ends.
   */
  exclusive<T>(work: (db: Database) => Promise<T>, lock?: string): Promise<T>
}
