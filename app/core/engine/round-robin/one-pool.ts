import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { LEVEL } from './round-robin'

interface PoolSide {
  event: string
  club: number
  subTeam: number
  setScore: number
  won: number
  tied: number
  irm: number
  round: number
  number: number
}

/** A pool in which all clubs of an event meet, so that its table is their final ranking. */
export interface OnePool {
  /** The place of each club. */
  places: ReadonlyMap<number, number>
  /** Both sides of each; a win against nobody is none. */
  matches: PoolSide[][]
  /** Whether some are still to be shot. */
  isOpen: boolean
}

const isDecided = (sides: readonly PoolSide[]) => sides.some(({ won, tied, irm }) => won || tied || irm)

/** The events of a competition whose clubs all stand in one pool, by their codes. */
export async function readOnePools(db: Database, tournamentId: number): Promise<ReadonlyMap<string, OnePool>> {
  const clubs = await db.query<{ event: string; pool: number; club: number; place: number }>(
    `SELECT RrPartEvent AS event, RrPartGroup AS pool, RrPartParticipant AS club, RrPartGroupRank AS place
     FROM RoundRobinParticipants
     WHERE RrPartTournament = ? AND RrPartTeam = 1 AND RrPartLevel = ${LEVEL} AND RrPartParticipant > 0`,
    [tournamentId],
  )
  const sides = await db.query<PoolSide>(
    `SELECT RrMatchEvent AS event, RrMatchAthlete AS club, RrMatchSubTeam AS subTeam, RrMatchSetScore AS setScore,
       RrMatchWinLose AS won, RrMatchTie AS tied, RrMatchIrmType AS irm, RrMatchRound AS round,
       RrMatchMatchNo AS number
     FROM RoundRobinMatches
     WHERE RrMatchTournament = ? AND RrMatchTeam = 1 AND RrMatchLevel = ${LEVEL}`,
    [tournamentId],
  )
  const sidesIn = groupBy(sides, ({ event }) => event)
  const pools = [...groupBy(clubs, ({ event }) => event)].filter(
    ([, own]) => new Set(own.map(({ pool }) => pool)).size === 1,
  )
  return new Map(
    pools.map(([event, own]) => {
      const pairs = groupBy(sidesIn.get(event) ?? [], ({ round, number }) => `${round}/${Math.floor(number / 2)}`)
      const matches = [...pairs.values()].filter((pair) => pair.every(({ club }) => club > 0))
      const places = new Map(own.map(({ club, place }) => [club, place]))
      return [event, { places, matches, isOpen: !matches.every(isDecided) }]
    }),
  )
}
