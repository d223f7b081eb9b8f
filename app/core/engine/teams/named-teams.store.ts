import type { Database } from '../../db/database'
import { parametersOf } from '../settings/parameters'

const NAMED = 'named'
const parameters = (db: Database, tournamentId: number) => parametersOf(db, 'MarwenTeams', tournamentId, JSON.stringify)

/** The ids of the teams that were composed here, each of which is stored like a club. */
export const readNamedTeams = async (db: Database, tournamentId: number): Promise<number[]> =>
  (await parameters(db, tournamentId).read()).list(NAMED).map(Number).filter(Boolean)

export const setNamedTeams = (db: Database, tournamentId: number, ids: readonly number[]) =>
  parameters(db, tournamentId).set(NAMED, ids)
