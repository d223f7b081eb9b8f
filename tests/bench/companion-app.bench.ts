/*
 * Sets the live overview of a competition day against loading the qualification cards of the same
 * 1,000 archers, on both dialects. The setup stores the competition first and then thirty
 * connected devices, so the overview runs with devices on record.
 */
import { beforeEach, describe } from 'vitest'
import { liveDay } from '../../app/api/v1/features/companion/live'
import { createLog } from '../../app/api/v1/lib/log'
import { rowOf } from '../../app/core/db/rows'
import { IskDevices } from '../../app/core/db/schema/devices'
import { insertRows } from '../../app/core/db/statements'
import { loadCards } from '../../app/core/engine/zedazire/qualification-cards'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { benchRatio } from './support/ratio'

describe.each([
  ['SQLite', 'sqlite'],
  ['MariaDB', 'mysql'],
] as const)('on %s', (name, dialect) => {
  const db = useDatabase(dialect)
  const log = createLog('')
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 1000, individualEvents: 40 }))
    // `target` counts from 0 while targets count from 1: `device-0` stands on target 1 and
    // `device-29` on target 30.
    const devices = Array.from({ length: 30 }, (_, target) =>
      rowOf(IskDevices, {
        IskDvTournament: 1,
        IskDvDevice: `device-${target}`,
        IskDvTarget: String(target + 1),
        IskDvProActive: 1,
        IskDvProConnected: 1,
      }),
    )
    await db.transaction(insertRows('IskDevices', devices))
  })

  benchRatio(`The live overview of 1,000 archers on ${name}, against reading their rows`, {
    atMost: 2.5,
    rounds: 31,
    work: () => liveDay({ db, log }, 1, {}),
    baseline: () => loadCards(db, 1),
  })
})
