import type { RoundRobinMatchesRow } from '../../db/schema'
import { notNegative as wholeIn } from '../../numbers'

/** All groups belong to one stage. Only rule sets have further ones. */
export const LEVEL = 1

/** What marks an event as a round robin in `EvElimType`. */
export const ROUND_ROBIN = 5

/** Whoever changes an event's pools holds this. */
export const poolsLock = (tournamentId: number, event: string) => `round-robin/${tournamentId}/${event}`

export type Seeding = 'qualification' | 'manual'

/** A day on which rounds are shot, one after the other from its start on. */
export interface MatchDay {
  date: string
  time: string
  rounds: number[]
}

export interface MatchDays {
  days: MatchDay[]
  /** Minutes from one round to the next. */
  length: number
  firstTarget: number
  /** 1 where both teams shoot at one target. */
  perMatch: number
}

/** What the organiser chooses. Whatever is left out, empty or zero takes its usual value, but for the match points. */
export interface PoolSettings {
  groups?: number
  scoreMode?: number
  arrows?: number
  ends?: number
  winPoints?: number
  tiePoints?: number
  legs?: number
  seeding?: string
  order?: string[]
}

/** More would make a plan that nobody oversees. */
export const MOST_GROUPS = 16
const MOST_POINTS = 10
/** As many ends and arrows as Ianseo's tables hold: whoever scores gets a field for each. */
const MOST_SHOT = 255
const LENGTH = { usual: 30, least: 5, most: 240 }

const between = (least: number, value: number, most: number) => Math.min(most, Math.max(least, value))
const shotOf = (value: number | undefined, usual: number) => between(1, value || usual, MOST_SHOT)
const pointsOf = (value: number | undefined, usual: number) => between(0, value ?? usual, MOST_POINTS)

export const levelOf = ({ groups, scoreMode, arrows, ends, winPoints, tiePoints }: PoolSettings) => ({
  RrLevGroups: Math.max(1, groups || 2),
  RrLevMatchMode: Number(scoreMode === 1),
  RrLevArrows: shotOf(arrows, 6),
  RrLevEnds: shotOf(ends, 4),
  RrLevWinPoints: pointsOf(winPoints, 2),
  RrLevTiePoints: pointsOf(tiePoints, 1),
})

const DAY = /^\d{4}-\d{2}-\d{2}$/
const TIME = /^\d{2}:\d{2}$/

const roundsIn = (rounds: unknown) =>
  [...new Set(Object.values(Object(rounds)).map(Number))].filter((round) => round > 0).sort((a, b) => a - b)

/** The match days as they are stored; a day that cannot be read is left out. */
export function matchDaysOf({ days, length, firstTarget, perMatch }: Partial<MatchDays>): MatchDays {
  return {
    days: Object.values(days ?? [])
      .filter(({ date, time }) => DAY.test(date) && TIME.test(time))
      .map(({ date, time, rounds }) => ({ date, time, rounds: roundsIn(rounds) })),
    length: between(LENGTH.least, wholeIn(length) || LENGTH.usual, LENGTH.most),
    firstTarget: Math.max(1, wholeIn(firstTarget) ?? 1),
    perMatch: perMatch === 1 ? 1 : 2,
  }
}

const MINUTES_A_DAY = 24 * 60
const two = (number: number) => String(number).padStart(2, '0')

const minutesOf = (time: string) => {
  const [hours, minutes] = time.split(':').map(Number) as [number, number]
  return 60 * hours + minutes
}

/** When each round begins. Of a round on several days, the last one counts. */
export function roundTimes({ days, length }: Pick<MatchDays, 'days' | 'length'>) {
  return new Map(
    days.flatMap(({ date, time, rounds }) => {
      return rounds.map((round, index) => {
        const start = (minutesOf(time) + index * length) % MINUTES_A_DAY
        return [round, { date, time: `${two(Math.floor(start / 60))}:${two(start % 60)}:00` }] as const
      })
    }),
  )
}

/** Two rounds that are shot at the same time, though every team shoots in both. */
export function clashOf(schedule: Pick<MatchDays, 'days' | 'length'>): [number, number] | undefined {
  const times = [...roundTimes(schedule)]
  for (const [index, [round, { date, time }]] of times.entries()) {
    const other = times
      .slice(index + 1)
      .find(([, at]) => at.date === date && Math.abs(minutesOf(at.time) - minutesOf(time)) < schedule.length)
    if (other) return [round, other[0]]
  }
}

type Side = Pick<RoundRobinMatchesRow, 'RrMatchGroup' | 'RrMatchRound' | 'RrMatchMatchNo'>

/** The matches among the rows of an event, each with both sides, by group, round and number. */
export function pairsOf<Row extends Side>(rows: readonly Row[]): [Row, Row][] {
  const placeOf = ({ RrMatchGroup, RrMatchRound, RrMatchMatchNo }: Side, side: number) =>
    `${RrMatchGroup}/${RrMatchRound}/${2 * Math.floor(RrMatchMatchNo / 2) + side}`
  const others = new Map(rows.filter((row) => row.RrMatchMatchNo % 2).map((row) => [placeOf(row, 1), row]))
  return rows
    .filter((row) => row.RrMatchMatchNo % 2 === 0)
    .flatMap((row): [Row, Row][] => {
      const other = others.get(placeOf(row, 1))
      return other ? [[row, other]] : []
    })
    .sort(
      ([a], [b]) =>
        a.RrMatchGroup - b.RrMatchGroup || a.RrMatchRound - b.RrMatchRound || a.RrMatchMatchNo - b.RrMatchMatchNo,
    )
}

type Shot = Pick<RoundRobinMatchesRow, 'RrMatchAthlete' | 'RrMatchConfirmed' | 'RrMatchSetPoints' | 'RrMatchIrmType'>

/** Whether somebody has entered a match; one against nobody is none. */
export const isShot = (sides: readonly Shot[]) =>
  sides.every(({ RrMatchAthlete }) => RrMatchAthlete > 0) &&
  sides.some(
    ({ RrMatchConfirmed, RrMatchSetPoints, RrMatchIrmType }) =>
      RrMatchConfirmed === 1 && (RrMatchSetPoints !== '' || RrMatchIrmType > 0),
  )

const EVENT_CODE = /[^A-Z0-9_-]/g

/** A code as paths and forms give it. */
export const eventCodeIn = (given: string) => given.toUpperCase().replace(EVENT_CODE, '').slice(0, 10)
