import type { Connection } from 'mysql2'
import { badRequest } from '../../../../core/errors'
import { ask } from './dump-writer'
import type { SqlStatement } from './statements'

/** Whose tables they are, the server decides: a dump of one database fills another. */
const CHOOSES_DATABASE = /^(?:USE|(?:ALTER|CREATE|DROP)\s+(?:DATABASE|SCHEMA))\b/i

const OF_DUMPS =
  /^(?:ALTER|ANALYZE|BEGIN|COMMIT|CREATE|DELETE|DROP|INSERT|LOCK|OPTIMIZE|RENAME|REPLACE|SELECT|SET|START|TRUNCATE|UNLOCK|UPDATE)\b/i

const BEYOND = [
  /^(?:ALTER|CREATE|DROP|RENAME)(?:\s+OR\s+REPLACE)?\s+(?:ROLE|SERVER|USER)\b/i,
  /^SET\b.*\b(?:GLOBAL|PASSWORD|PERSIST|ROLE|STATEMENT)\b/is,
  // Files, other servers, and what is put together only while it runs.
  /\b(?:DIRECTORY|DUMPFILE|INFILE|LOAD_FILE|OUTFILE|SONAME|ENGINE\s*=?\s*(?:CONNECT|FEDERATED|SPIDER))\b/i,
  /\b(?:EXECUTE|PREPARE)\b/i,
]

const isBeyond = (code: string) => {
  const unnamed = code.replace(/`[^`]*`/g, '``')
  return !OF_DUMPS.test(unnamed) || BEYOND.some((pattern) => pattern.test(unnamed))
}

/** With these, the database would take other places for the ends of texts than who looks for them here. */
const OTHER_QUOTES = /NO_BACKSLASH_ESCAPES|ANSI_QUOTES|big5|cp932|gb|sjis/

const escaped = (name: string) => name.replace(/[^\w]/g, '\\$&')

/**
 * Makes a function that runs the statements of somebody's dump, and refuses those that reach beyond the database, such
 * as to files, users and other databases.
 */
export async function runningOwn(client: Connection) {
  const others = await ask<{ name: string }>(
    client,
    'SELECT schema_name AS name FROM information_schema.schemata WHERE schema_name <> DATABASE()',
  )
  const inOthers = new RegExp(`(?:^|[^\\w$])\`?(?:${others.map(({ name }) => escaped(name)).join('|')})\`?\\s*\\.`, 'i')

  return async ({ sql, code }: SqlStatement) => {
    if (CHOOSES_DATABASE.test(code)) return
    if (isBeyond(code) || inOthers.test(code)) {
      throw badRequest(`This dump reaches beyond the database: ${code.slice(0, 80)}`)
    }
    await ask(client, sql)
    if (!/^SET\b/i.test(code)) return
    const [session] = await ask<{ quotes: string }>(
      client,
      "SELECT CONCAT(@@sql_mode, ' ', @@character_set_client) AS quotes",
    )
    if (OTHER_QUOTES.test(session!.quotes)) throw badRequest(`This dump reads quotes in a way of its own: ${sql}`)
  }
}
