/*
 * Measures automatic placement of 1,000 archers, computed and saved through the field plan store,
 * against plain updates of as many rows. Each test starts from a new competition whose archers are
 * in session 1 without a target. `before` then prepares both sides from one random placement: the
 * statements that write it, and a board that shows it as done.
 */
import { beforeEach, describe } from 'vitest'
import type { Statement } from '../../app/core/db/database'
import { updateRows } from '../../app/core/db/statements'
import { placeAutomatically } from '../../app/core/engine/field/automatic-placement'
import type { Board } from '../../app/core/engine/field/board'
import { createFieldPlanStore } from '../../app/core/engine/field/field-plan.store'
import { placeIn } from '../../app/core/engine/registrations/placing'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

describe.each([
  ['SQLite', 'sqlite', 8],
  ['MariaDB', 'mysql', 2],
] as const)('a session of 1,000 archers on %s', (name, dialect, atMost) => {
  const db = useDatabase(dialect)
  const { board, placeArchers } = createFieldPlanStore(db)
  beforeEach(async () => {
    const { Session, Qualifications, ...competition } = createCompetition({
      archers: 1000,
      individualEvents: 8,
      arrows: 0,
    })
    await insertCompetition(db, {
      ...competition,
      Session: [{ ...Session[0]!, SesTar4Session: 300 }],
      Qualifications: Qualifications.map((row) => ({ ...row, QuSession: 1, ...placeIn(1, 0, '') })),
    })
  })

  let current: Board
  let bare: Statement[]
  benchRatio(`1,000 archers placed automatically on ${name}, against as many places written bare`, {
    atMost,
    before: async () => {
      const read = await board(1)
      const places = placeAutomatically(1, read, 'random')
      bare = [...places].map(([QuId, { QuTarget, QuLetter }]) =>
        updateRows('Qualifications', placeIn(1, QuTarget, QuLetter), { QuId }),
      )
      // The places come last in the spread and so replace what was read. This is the board as the
      // database has it once `bare` has been written.
      current = { ...read, archers: read.archers.map((archer) => ({ ...archer, ...places.get(archer.QuId) })) }
    },
    baseline: () => db.transaction(bare),
    // Nearly everybody moves once more.
    work: () => {
      const places = placeAutomatically(1, current, 'team')
      // Each move carries the archer's former state as `was`, beside the new target and letter.
      const moves = current.archers.map((was) => ({ QuId: was.QuId, ...places.get(was.QuId)!, was }))
      return placeArchers(1, { session: 1, moves })
    },
  })
})
