import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { codedError, isCoded, messageOf } from '../../errors'

/** What Node's own engine offers, as far as it is used here. */
interface NodeStatement {
  setReturnArrays(on: boolean): void
  setReadBigInts(on: boolean): void
  columns(): { name: string }[]
  all(...values: unknown[]): unknown[][]
  get(...values: unknown[]): unknown[] | undefined
  run(...values: unknown[]): { changes: number; lastInsertRowid: number }
}
interface NodeDatabase {
  isOpen: boolean
  isTransaction: boolean
  prepare(sql: string): NodeStatement
  exec(sql: string): void
  serialize(): Uint8Array
  deserialize(content: Uint8Array): void
  close(): void
}
const { DatabaseSync } = process.getBuiltinModule('node:sqlite') as {
  DatabaseSync: new (file: string, options: object) => NodeDatabase
}

/** The names of SQLite's failures, by their numbers from 1 on. */
const FAILURES = [
  ...['ERROR', 'INTERNAL', 'PERM', 'ABORT', 'BUSY', 'LOCKED', 'NOMEM', 'READONLY', 'INTERRUPT', 'IOERR', 'CORRUPT'],
  ...['NOTFOUND', 'FULL', 'CANTOPEN', 'PROTOCOL', 'EMPTY', 'SCHEMA', 'TOOBIG', 'CONSTRAINT', 'MISMATCH', 'MISUSE'],
  ...['NOLFS', 'AUTH', 'FORMAT', 'RANGE', 'NOTADB'],
]

function told<T>(run: () => T): T {
  try {
    return run()
  } catch (error) {
    const { errcode = 0 } = error as { errcode?: number }
    const name = FAILURES[(errcode & 0xff) - 1]
    throw name ? codedError(`SQLITE_${name}`, messageOf(error)) : error
  }
}

const asBuffer = ({ buffer, byteOffset, byteLength }: Uint8Array) => Buffer.from(buffer, byteOffset, byteLength)

/** Values as `better-sqlite3` answers them. In place: lists are long, and few have other ones. */
function usual(row: unknown[]) {
  for (let index = 0; index < row.length; index++) {
    const value = row[index]
    if (value instanceof Uint8Array) row[index] = asBuffer(value)
    else if (typeof value === 'bigint') row[index] = Number(value)
  }
  return row
}

class Statement {
  #statement: NodeStatement
  #shape = (row: unknown[]): unknown =>
    Object.fromEntries(this.#statement.columns().map(({ name }, index) => [name, row[index]]))

  constructor(statement: NodeStatement) {
    statement.setReturnArrays(true)
    this.#statement = statement
  }
  /** Rows as lists of values. */
  raw() {
    this.#shape = (row) => row
    return this
  }
  /** The first value of each row alone. */
  pluck() {
    this.#shape = ([value]) => value
    return this
  }
  /** One number that is too long for JavaScript must not keep a whole list from being read. */
  #read<T>(read: () => T): T {
    try {
      return told(read)
    } catch (error) {
      if (!isCoded(error, 'ERR_OUT_OF_RANGE')) throw error
      this.#statement.setReadBigInts(true)
      return told(read)
    }
  }
  columns = () => this.#statement.columns()
  all = (...values: unknown[]) =>
    this.#read(() => this.#statement.all(...values.flat())).map((row) => this.#shape(usual(row)))
  get(...values: unknown[]) {
    const row = this.#read(() => this.#statement.get(...values.flat()))
    return row && this.#shape(usual(row))
  }
  run = (...values: unknown[]) => told(() => this.#statement.run(...values.flat()))
}

/**
 * Stands in for `better-sqlite3` where that has no binary for the machine: it offers what is used of that, over the
 * engine that comes with Node.
 */
export default class Sqlite {
  #database: NodeDatabase

  constructor(file: string | Uint8Array, { readonly = false, fileMustExist = false } = {}) {
    const isFile = typeof file === 'string'
    if (isFile && fileMustExist && !existsSync(file))
      throw codedError('SQLITE_CANTOPEN', 'unable to open database file')
    this.#database = new DatabaseSync(isFile ? file : ':memory:', { readOnly: readonly, timeout: 5000 })
    if (!isFile) this.#database.deserialize(file)
  }

  prepare = (sql: string) => new Statement(told(() => this.#database.prepare(sql)))
  pragma(sql: string, { simple = false } = {}) {
    const statement = this.prepare(`PRAGMA ${sql}`)
    return simple ? statement.pluck().get() : statement.all()
  }
  exec(sql: string) {
    told(() => this.#database.exec(sql))
    return this
  }

  transaction<Args extends unknown[], Result>(work: (...args: Args) => Result) {
    const within =
      (begin: string) =>
      (...args: Args) => {
        this.exec(begin)
        try {
          const result = work(...args)
          this.exec('COMMIT')
          return result
        } catch (error) {
          if (this.#database.isTransaction) this.exec('ROLLBACK')
          throw error
        }
      }
    return Object.assign(within('BEGIN'), { immediate: within('BEGIN IMMEDIATE') })
  }

  serialize = () => asBuffer(told(() => this.#database.serialize()))

  /** Copies what is committed. Node's own way gives up where somebody writes meanwhile. */
  async backup(file: string) {
    while (this.#database.isTransaction) await pause(10)
    const content = told(() => this.#database.serialize())
    await writeFile(file, content, { flush: true })
    return { totalPages: content.length, remainingPages: 0 }
  }

  close() {
    if (this.#database.isOpen) this.#database.close()
    return this
  }
}
