/*
 * Runs the real consistency service against a fake SQLite client and checks the text that
 * formatConsistencyReport makes of its report. Each test picks the pattern of the queries that
 * find rows, or passes null for a runtime without a client, and reportOf takes it through check
 * and formatting.
 */
import { expect, test } from 'vitest'
import { createDbConsistencyService } from '../../core/services/db-consistency.service'
import { formatConsistencyReport } from './consistency-report'

/** A database in which the queries that match find 25 rows. */
const databaseWith = (pattern: RegExp) => ({
  query: async <Row>(sql: string) => {
    if (/^PRAGMA/.test(sql)) return [] as Row[]
    if (!pattern.test(sql)) return [{ count: 0 }] as Row[]
    // The total and the samples come from separate queries, so 25 rows can be counted while ten
    // are listed.
    return (/COUNT/.test(sql) ? [{ count: 25 }] : Array(10).fill({ EnId: 1 })) as Row[]
  },
})
const reportOf = async (sqliteClient: ReturnType<typeof databaseWith> | null) =>
  formatConsistencyReport(await createDbConsistencyService({ sqliteClient }).runCheck())

test('a sound database has nothing to tell', async () => {
  // This pattern matches nothing but an empty string, so each real query falls through to a count
  // of 0.
  const text = await reportOf(databaseWith(/^$/))
  expect(text).toContain('Status: clean\nRead-only: yes')
  expect(text).toMatch(/\n\nNo orphan records or broken relations detected\.$/)
})

test('what is broken is counted, with a few samples', async () => {
  const text = await reportOf(databaseWith(/FROM Entries /))
  expect(text).toMatch(/\n\n.+: 25\n(- {"EnId":1}\n?){10}/)
  expect(text).not.toContain('No orphan')
})

test('the web says that it checks nothing', async () => {
  const text = await reportOf(null)
  expect(text).toContain('Status: unsupported')
  expect(text).toContain('Skipped checks:\n- ')
  expect(text).toContain('SQLite client unavailable in this runtime.')
  expect(formatConsistencyReport(null)).toBe('No consistency report available.')
})
