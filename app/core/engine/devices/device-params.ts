import type { Database } from '../../db/database'
import type { Fields } from '../../records'
import { type ParameterValues, parametersOf } from '../settings/parameters'

export interface Competition {
  tournamentId: number
}

/** What Ianseo keeps of a competition for its scoring devices. */
export const deviceParams = (db: Database, tournamentId: number) => parametersOf(db, 'ISK-NG', tournamentId)

/** Held while a setting is read, changed and written whole. */
export const settingsLock = (tournamentId: number) => `devices/${tournamentId}`

/** Changes settings that are kept as one value, while nobody else does. */
export const changeDeviceParams = <Result>(
  db: Database,
  tournamentId: number,
  change: (params: ParameterValues, db: Database) => Promise<{ values: Fields; answer: Result }>,
) =>
  db.exclusive(async (db) => {
    const { read, set } = deviceParams(db, tournamentId)
    const { values, answer } = await change(await read(), db)
    await db.transaction(Object.entries(values).map(([name, value]) => set(name, value)))
    return answer
  }, settingsLock(tournamentId))

/** What a group of devices scores, where somebody has chosen it. */
export const sequenceOf = (sequences: Fields, group: number | null) =>
  Object(sequences[group ?? '']) as { session?: number; distance?: number }

export const lockKey = (session: number, distance: number) => `Q|${session}|${distance}`

/** The keys of the distances that take no scores from devices. */
export const lockedIn = ({ list }: ParameterValues) => list('LockedSessions').map(String)
