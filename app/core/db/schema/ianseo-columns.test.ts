/*
 * Compares the tables in `ianseoTables` with a text file that has one line for each table.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { ianseoTables } from '.'

test('the tables of Ianseo have its columns alone: no update adds one where they exist already', () => {
  const listed = readFileSync(join(import.meta.dirname, 'ianseo-columns.txt'), 'utf8')
  // A line looks like `HhtData: HdTournament`. The columns stay in declared order, so moving one
  // fails the test too.
  const columns = Object.entries(ianseoTables).map(([table, columns]) => `${table}: ${Object.keys(columns).join(' ')}`)
  const help = 'A new fact goes into ExtraData, ModulesParameters or a table of its own in own.ts, as the README says'
  // Both sides are sorted, so the order of the tables does not matter.
  expect(columns.sort(), help).toEqual(listed.trimEnd().split('\n').sort())
})
