import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import type { BracketEntrant } from '../finals/entrants'
import { LEVEL } from './round-robin'

interface PoolSide {
  event: string
  pool: number
  club: number
  subTeam: number
  setScore: number
  won: number
  tied: number
  irm: number
  round: number
  number: number
}

/** The pools of an event, with their clubs. Where all meet in one, its table is the final ranking. */
export interface Pools {
  /** How many there are. */
  count: number
  clubs: readonly Club[]
  /** The place of each club in its own. */
  places: ReadonlyMap<number, number>
  /** The clubs whose order nobody has settled: those of a list are level on points and difference. */
  openTies: readonly (readonly number[])[]
  /** Both sides of each; a win against nobody is none. */
  matches: PoolSide[][]
  /** Whether some are still to be shot, in these or in those of a further level. */
  isOpen: boolean
}

interface Club extends Pick<BracketEntrant, 'id' | 'clubCode' | 'club' | 'clubName'> {
  event: string
  pool: number
  place: number
  points: number
  difference: number
  /** Among those who are level, as the organiser has decided; 0 where it is open. */
  settled: number
}

const isDecided = (sides: readonly PoolSide[]) => sides.some(({ won, tied, irm }) => won || tied || irm)

const matchOf = ({ pool, round, number }: PoolSide) => [pool, round, Math.floor(number / 2)].join('/')

const openTiesAmong = (clubs: readonly Club[]) =>
  [...groupBy(clubs, (one) => [one.pool, one.points, one.difference, one.settled].join('/')).values()]
    .filter((level) => level.length > 1)
    .map((level) => level.map(({ id }) => id))

/** The events of a competition whose clubs stand in pools, by their codes. */
export async function readPools(db: Database, tournamentId: number): Promise<ReadonlyMap<string, Pools>> {
  const clubs = await db.query<Club>(
    `SELECT RrPartEvent AS event, RrPartGroup AS pool, RrPartParticipant AS id, RrPartGroupRank AS place,
       RrPartPoints AS points, RrPartTieBreaker AS difference, RrPartLevelRank AS settled,
       COALESCE(CoCode, '') AS clubCode, COALESCE(CoName, '') AS club,
       COALESCE(NULLIF(CoNameComplete, ''), CoName, '') AS clubName
     FROM RoundRobinParticipants LEFT JOIN Countries ON CoId = RrPartParticipant
     WHERE RrPartTournament = ? AND RrPartTeam = 1 AND RrPartLevel = ${LEVEL} AND RrPartParticipant > 0`,
    [tournamentId],
  )
  const sides = await db.query<PoolSide>(
    `SELECT RrMatchEvent AS event, RrMatchGroup AS pool, RrMatchAthlete AS club, RrMatchSubTeam AS subTeam, RrMatchSetScore AS setScore,
       RrMatchWinLose AS won, RrMatchTie AS tied, RrMatchIrmType AS irm, RrMatchRound AS round,
       RrMatchMatchNo AS number
     FROM RoundRobinMatches
     WHERE RrMatchTournament = ? AND RrMatchTeam = 1 AND RrMatchLevel = ${LEVEL}`,
    [tournamentId],
  )
  const further = await db.query<{ event: string }>(
    `SELECT RrLevEvent AS event FROM RoundRobinLevel
     WHERE RrLevTournament = ? AND RrLevTeam = 1 AND RrLevLevel > ${LEVEL}`,
    [tournamentId],
  )
  const sidesIn = groupBy(sides, ({ event }) => event)
  return new Map(
    [...groupBy(clubs, ({ event }) => event)].map(([event, own]) => {
      const pairs = groupBy(sidesIn.get(event) ?? [], matchOf)
      const matches = [...pairs.values()].filter((pair) => pair.every(({ club }) => club > 0))
      return [
        event,
        {
          count: new Set(own.map(({ pool }) => pool)).size,
          clubs: own,
          places: new Map(own.map(({ id, place }) => [id, place])),
          openTies: openTiesAmong(own),
          matches,
          isOpen: further.some((level) => level.event === event) || !matches.every(isDecided),
        },
      ]
    }),
  )
}
