import type { Connection } from 'mysql2'
import { KNOWN_TABLES } from '../setup/ianseo-schema'
import { ask, quoted, tablesOf } from './dump-writer'

const MAKES_TABLE = /^CREATE\s+TABLE\s+(?:IF\s+NOT\s+EXISTS\s+)?`?(\w+)/i

/** The table that a statement makes. */
export const tableMadeBy = (code: string) => MAKES_TABLE.exec(code)?.[1]

/**
 * Windows keeps the names of tables in lower case, and other systems tell them apart: there, the tables of a dump from
 * Windows take the names, and so the places, of those that they are meant for.
 */
export async function giveProperNames(client: Connection, made: ReadonlySet<string>) {
  const [server] = await ask<{ isBlind: string }>(client, 'SELECT @@lower_case_table_names AS isBlind')
  if (Number(server!.isBlind)) return
  const others = (await tablesOf(client)).filter((name) => !made.has(name))
  const proper = new Map([...others, ...KNOWN_TABLES].map((name) => [name.toLowerCase(), name]))
  for (const name of made) {
    const wanted = proper.get(name)
    if (!wanted || made.has(wanted)) continue
    await ask(client, `DROP TABLE IF EXISTS ${quoted(wanted)}`)
    await ask(client, `RENAME TABLE ${quoted(name)} TO ${quoted(wanted)}`)
  }
}
