/*
 * Times the import of a tournament file against plain inserts of the same rows, once per database
 * dialect. The setup fills a competition, ranks it, adds finals and then takes two things from
 * tournament 1: the compressed export that the import reads, and the raw rows that the baseline
 * writes. Both come from the same stored state, so the ratio shows what reading, checking and
 * renumbering cost beyond writing.
 */
import { beforeEach, describe } from 'vitest'
import { rowOf } from '../../app/core/db/rows'
import { Finals } from '../../app/core/db/schema/finals'
import { insertRows, type RowValues } from '../../app/core/db/statements'
import { recomputeQualificationRanking } from '../../app/core/engine/ranking/qualification-ranking.store'
import { webImport } from '../../app/core/engine/tournament-files/import-rules'
import { buildTournamentExport } from '../../app/core/engine/tournament-files/tournament-export'
import type { TournamentFile } from '../../app/core/engine/tournament-files/tournament-file'
import { createTournamentImporter } from '../../app/core/engine/tournament-files/tournament-importer'
import { readTournamentRows } from '../../app/core/engine/tournament-files/tournament-rows'
import { clearTournament } from '../../app/core/engine/tournaments/tournament-deletion'
import { compressExport, readTournamentFile } from '../../app/core/node/tournament-file'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

describe.each([
  ['SQLite', 'sqlite'],
  ['MariaDB', 'mysql'],
] as const)('a large competition on %s', (name, dialect) => {
  const db = useDatabase(dialect)
  let file: Uint8Array
  let tables: Record<string, RowValues[]>

  beforeEach(async () => {
    const competition = createCompetition({ archers: 1000, individualEvents: 40, teamEvents: 20 })
    await insertCompetition(db, competition)
    await recomputeQualificationRanking(db, 1)
    // Finals go to individual events only. The first 32 entries fill match numbers 0 to 31 of
    // each, so 40 such events make 1,280 rows.
    const matches = competition.Events.filter(({ EvTeamEvent }) => !EvTeamEvent).flatMap(({ EvCode }) =>
      competition.Entries.slice(0, 32).map(({ EnId }, FinMatchNo) =>
        rowOf(Finals, {
          FinTournament: 1,
          FinEvent: EvCode,
          FinMatchNo,
          FinAthlete: EnId,
          FinArrowstring: 'LKKJJJKKL',
        }),
      ),
    )
    // The finals must be stored before the export and the row reading below, or neither side would
    // carry them.
    await db.transaction(insertRows('Finals', matches))
    file = await compressExport(await buildTournamentExport(db, 1))
    tables = await readTournamentRows(db, 1)
  })

  // Gives each import a code of its own: COPY1, COPY2 and so on.
  let imports = 0
  let copyId = 0
  benchRatio(`The import of 1,000 archers with finals on ${name}, against writing the same rows`, {
    atMost: 3,
    // The first ones compile what reads the file.
    rounds: 41,
    async work() {
      // Reading the compressed file and cloning its content count as work; the baseline starts
      // from rows already in memory.
      const content = structuredClone(readTournamentFile(file, false)) as TournamentFile
      const code = `COPY${++imports}`
      copyId = (await createTournamentImporter(db, webImport).importFile(content, { code })).tournamentId
    },
    async baseline() {
      await db.transaction(Object.entries(tables).flatMap(([table, rows]) => insertRows(table, rows)))
    },
    // Whoever imports looks through all that is there already: each time as much.
    before: () =>
      db.exclusive(async (db) => {
        // Tournament 1 goes too, because the baseline writes its rows again. Until the first
        // import copyId is 0.
        for (const id of [1, copyId]) await clearTournament(db, id)
      }),
  })
})
