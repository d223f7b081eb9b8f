/*
 * Runs a maintenance script on a MySQL database holding four rows, then compares the rewritten
 * column in id order.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useDatabase } from '../../../../tests/support/databases'
import { insertRows } from '../statements'

const db = useDatabase('mysql')

test('target numbers are written anew from session, target and letter', async () => {
  const script = readFileSync(join(import.meta.dirname, 'maintenance/2026-08-23-fix-qutargetno-format.sql'), 'utf8')
  const row = (id: number, session: number, target: number, letter: string, number: string) => ({
    QuId: id,
    QuSession: session,
    QuTarget: target,
    QuLetter: letter,
    QuTargetNo: number,
  })
  await db.transaction(
    insertRows('Qualifications', [
      row(1, 2, 12, 'b', '12B'),
      row(2, 1, 0, 'A', '0A'),
      row(3, 1, 1, '', '1'),
      row(4, 1, 1, 'A', '10001a'),
    ]),
  )
  await db.exclusive(async (inside) => {
    // Each statement runs by itself, cut where a semicolon directly precedes a newline; blank
    // pieces are skipped.
    for (const sql of script.split(';\n')) if (sql.trim()) await inside.execute(sql)
  })
  const rows = await db.query<{ QuTargetNo: string }>('SELECT QuTargetNo FROM Qualifications ORDER BY QuId')
  // Session 2, target 12 and letter b give 2, 0012 and B. A zero target or an empty letter gives
  // an empty string.
  expect(rows.map((changed) => changed.QuTargetNo)).toEqual(['20012B', '', '', '10001A'])
})
