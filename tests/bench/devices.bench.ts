/*
 * Times the import of ends that devices have sent, against plain statements on as many rows. Two
 * competitions of the same size take part: the import works on the first, the baseline on the
 * second. The setup runs the import once on both to learn which rows it leaves, and derives from
 * them the statements that write these rows and those that take them back. Both sides change the
 * tables, so `before` restores the staged state.
 */
import { beforeEach, describe } from 'vitest'
import type { Statement } from '../../app/core/db/database'
import { rowOf } from '../../app/core/db/rows'
import type { QualificationsRow } from '../../app/core/db/schema'
import { IskData } from '../../app/core/db/schema/devices'
import { alignRows, insertRows, type RowValues } from '../../app/core/db/statements'
import { createDevicesStore } from '../../app/core/engine/devices/devices.store'
import { placeNumber } from '../../app/core/engine/sessions/session-places'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { createRandom, shoot } from '../support/shooting'
import { benchRatio } from './support/ratio'

const ENDS = [1, 2, 3, 4, 5, 6]

describe.each([
  ['SQLite', 'sqlite', 10],
  ['MariaDB', 'mysql', 6],
] as const)('on %s', (name, dialect, atMost) => {
  const db = useDatabase(dialect)
  const { importNow } = createDevicesStore(db)
  const readCards = (tournamentId: number) =>
    db.query<RowValues & QualificationsRow>(
      'SELECT Qualifications.* FROM Qualifications JOIN Entries ON EnId = QuId WHERE EnTournament = ? ORDER BY QuId',
      [tournamentId],
    )
  // `stage` inserts the rows of the devices, `clean` takes the scores back out, and `write` puts
  // in what an import has left.
  let stage: Statement[]
  let clean: Statement[]
  let write: Statement[]

  beforeEach(async () => {
    const random = createRandom(3)
    const staged: RowValues[] = []
    for (const tournamentId of [1, 2]) {
      await insertCompetition(db, createCompetition({ tournamentId, archers: 500, individualEvents: 20, arrows: 0 }))
      for (const { QuSession, QuTarget, QuLetter } of await readCards(tournamentId)) {
        // 500 archers with 6 ends give 3,000 rows a competition, 6,000 in all.
        for (const end of ENDS) {
          const row = rowOf(IskData, {
            IskDtTournament: tournamentId,
            IskDtType: 'Q',
            IskDtTargetNo: placeNumber(QuSession, QuTarget, QuLetter),
            IskDtDistance: 1,
            IskDtEndNo: end,
            IskDtSession: QuSession,
            IskDtArrowstring: shoot(random, 2, 6),
          })
          staged.push(row as unknown as RowValues)
        }
      }
    }
    stage = insertRows('IskData', staged)
    await db.transaction(stage)
    clean = []
    for (const tournamentId of [1, 2]) {
      // Has to be read before the import: `empty` and `scored` are the two states between which
      // the statements below move, in one direction or the other.
      const empty = await readCards(tournamentId)
      await importNow({ tournamentId })
      const scored = await readCards(tournamentId)
      const kept = await db.query<RowValues>('SELECT * FROM MwDeviceEnds WHERE DeTournament = ?', [tournamentId])
      // Overwritten in the second pass, so it ends up with competition 2, the one of the baseline.
      // `clean` collects the statements of both.
      write = [...alignRows('Qualifications', ['QuId'], empty, scored), ...insertRows('MwDeviceEnds', kept)]
      clean.push(...alignRows('Qualifications', ['QuId'], scored, empty))
    }
  })

  benchRatio(`3,000 ends of devices imported and ranked on ${name}, against the same rows read, written and deleted`, {
    atMost,
    async before() {
      // The deletions come first, so that `stage` can insert its rows again without doubling those
      // still there.
      await db.transaction([{ sql: 'DELETE FROM IskData' }, { sql: 'DELETE FROM MwDeviceEnds' }, ...clean, ...stage])
    },
    async baseline() {
      await db.query('SELECT * FROM IskData WHERE IskDtTournament = 2')
      await db.transaction([...write, { sql: 'DELETE FROM IskData WHERE IskDtTournament = 2' }])
    },
    work: () => importNow({ tournamentId: 1 }),
  })
})
