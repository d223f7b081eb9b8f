import type { Database, Statement } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { codedError, notFound } from '../../errors'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { classIn, type Race } from './race-reads'
import { alignRace, hasResult, lapKey, type RaceRows, rankKey } from './race-rows'
import { lapsByKey, recalculate } from './recalculation'

/** Runs a write alone: two people who save at once would lose each other's times. */
export const changeRaces = <T>(db: Database, tournamentId: number, work: (db: Database) => Promise<T>): Promise<T> =>
  db.exclusive(async (db) => {
    await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
    return work(db)
  }, rankingLock(tournamentId))

/** Stores what has changed of a phase together with `others`, and all that follows from it. */
export async function writeRace(
  db: Database,
  race: Race,
  changed: RaceRows,
  others: readonly Statement[] = [],
): Promise<Race> {
  const wanted = recalculate(changed, race.format, race.id.phase, classIn(race))
  const statements = [...alignRace(race, wanted), ...others]
  if (statements.length) await db.transaction(statements)
  return { ...race, ...wanted }
}

/** The phase with other values for one athlete or team. */
export function withRank(race: RaceRows, key: string, change: Partial<RaceRows['ranks'][number]>): RaceRows {
  const stamp = { RarLastUpdate: localSqlDateTime() }
  const ranks = race.ranks.map((rank) => (rankKey(rank) === key ? { ...rank, ...change, ...stamp } : rank))
  return { ...race, ranks }
}

export const withLaps = (
  race: RaceRows,
  key: string,
  change: (lap: RaceRows['laps'][number]) => Partial<RaceRows['laps'][number]>,
): RaceRows => ({ ...race, laps: race.laps.map((lap) => (lapKey(lap) === key ? { ...lap, ...change(lap) } : lap)) })

export function requireRank({ ranks }: RaceRows, key: string) {
  const rank = ranks.find((rank) => rankKey(rank) === key)
  if (!rank) throw notFound('Unknown athlete')
  return rank
}

export const refused = (code: string, reason: string) => codedError(code, reason, { status: 422 })

export function countResults(race: RaceRows, isMeant: (key: string) => boolean = () => true) {
  const lapsOf = lapsByKey(race)
  return race.ranks.filter((rank) => isMeant(rankKey(rank)) && hasResult(rank, lapsOf.get(rankKey(rank)) ?? [])).length
}

/** Refuses to drop or rewrite more results than whoever asks has been told of; who says nothing is not asked. */
export function requireKnownResults(known: number | undefined, results: number) {
  if (known === undefined || results <= known) return
  throw codedError('RESULTS_ENTERED', 'errors.RESULTS_ENTERED', { status: 409, stored: { results } })
}
