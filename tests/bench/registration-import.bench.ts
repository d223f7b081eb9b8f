/*
 * Measures committing 1,000 registrations from an exported file against inserting the rows they
 * came from. Competition 1 supplies the file and the bare rows, and competition 2, which has the
 * same events but nobody in it, receives the import. Setup exports and reads the rows, empties the
 * tables and only then previews the file.
 */
import { beforeEach, describe } from 'vitest'
import { insertRows, type RowValues } from '../../app/core/db/statements'
import { createRegistrationImportStore } from '../../app/core/engine/registration-import/registration-import.store'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

const TABLES = ['Countries', 'Entries', 'Qualifications']

describe.each([
  ['SQLite', 'sqlite'],
  ['MariaDB', 'mysql'],
] as const)('on %s', (name, dialect) => {
  const db = useDatabase(dialect)
  const { exportRegistrations, previewImportRegistrations, commitImportRegistrations } =
    createRegistrationImportStore(db)
  let request: Parameters<typeof commitImportRegistrations>[0]
  let tables: (readonly [string, RowValues[]])[]

  // Empties the three tables for both competitions, so each run writes into empty ones.
  const clear = () => db.transaction(TABLES.map((table) => ({ sql: `DELETE FROM ${table}` })))
  beforeEach(async () => {
    const large = { archers: 1000, individualEvents: 40, arrows: 0 }
    await insertCompetition(db, createCompetition(large))
    // These rules without anybody.
    const nobody = { Countries: [], Entries: [], Qualifications: [] }
    await insertCompetition(db, { ...createCompetition({ ...large, tournamentId: 2 }), ...nobody })
    const file = await exportRegistrations(1)
    // Has to come before the clearing below. Competition 2 has no people yet, so these are the
    // rows of competition 1 alone.
    tables = await Promise.all(
      TABLES.map(async (table) => [table, await db.query<RowValues>(`SELECT * FROM ${table}`)] as const),
    )
    await clear()
    const { rows } = await previewImportRegistrations({ tournamentId: 2, file })
    // Only the raw values of each previewed row are handed on, not what the preview found out
    // about them.
    request = { tournamentId: 2, rows: rows.map(({ raw }) => raw) }
  })

  benchRatio(`1,000 archers checked and imported on ${name}, against their rows written bare`, {
    atMost: 5,
    work: () => commitImportRegistrations(request),
    baseline: () => db.transaction(tables.flatMap(([table, rows]) => insertRows(table, rows))),
    before: clear,
  })
})
