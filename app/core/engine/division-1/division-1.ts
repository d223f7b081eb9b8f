import type { TournamentRow } from '../../db/schema'

/** The rule sets of Ianseo for the French first division. */
export const D1_RULES = ['SetFRD12023', 'SetFRD12026'] as const

export const isD1 = ({ ToTypeSubRule }: Pick<TournamentRow, 'ToTypeSubRule'>) =>
  D1_RULES.some((rule) => rule === ToTypeSubRule)

export const D1_DEFAULT_MATCH_LENGTH = 30

/** The codes in a pasted list. */
export const parseClubList = (text: string) => text.split(/[^A-Za-z0-9]+/).filter(Boolean)

const TYPED_TIME = /^(\d{1,2})\s*[:h]\s*(\d{2})?$/i

/** A time as people write it: "9h30", "9h"; an empty text where it is none. */
export function cleanTime(typed: string): string {
  const [, hours, minutes = '00'] = typed.trim().match(TYPED_TIME) ?? []
  if (!hours || Number(hours) > 23 || Number(minutes) > 59) return ''
  return `${hours.padStart(2, '0')}:${minutes}`
}

type Events = { is?: string; isNot?: string; isLong?: boolean }
type Step = readonly [events: Events, level: number, firstRound: number, lastRound: number]
interface Chain {
  /** When it begins, in minutes after the day's start. */
  after: number
  steps: readonly Step[]
}

/** The event of women's compound, which has levels of its own. */
const FCO = 'FCO'
/** The halves of the 2026 format have longer codes; they are shot on the third day alone. */
const ALL: Events = { isLong: false }
const OTHERS: Events = { isNot: FCO, isLong: false }
const ITS_OWN: Events = { is: FCO }
/** From the evening to half an hour before the start of the next morning. */
const OVERNIGHT = 23 * 60 + 30

const chain = (after: number, ...steps: Step[]): Chain => ({ after, steps })

/** What is shot on each day, chain beside chain; within a chain, round follows round. */
function dayChains(rule: string, day: number): Chain[] {
  if (day === 1) return [chain(0, [ALL, 1, 1, 7])]
  if (day === 2) return [chain(0, [OTHERS, 1, 8, 15]), chain(0, [ITS_OWN, 2, 1, 7])]
  if (day !== 3) return []
  if (rule === 'SetFRD12026') return [chain(0, [{ isLong: true }, 1, 1, 7]), chain(0, [ITS_OWN, 3, 1, 7])]
  return [
    chain(0, [OTHERS, 2, 1, 12]),
    chain(0, [ITS_OWN, 3, 1, 7], [ITS_OWN, 4, 1, 5]),
    chain(OVERNIGHT, [OTHERS, 2, 13, 15]),
    chain(OVERNIGHT, [ITS_OWN, 4, 6, 7]),
  ]
}

export const isAmong = (code: string, { is, isNot, isLong }: Events) =>
  (!is || code === is) && (!isNot || code !== isNot) && (isLong === undefined || code.length > 3 === isLong)

export interface TimedRound {
  events: Events
  level: number
  round: number
  date: string
  time: string
  length: number
}

const DAY = /^\d{4}-\d{2}-\d{2}$/
const TIME = /^\d{2}:\d{2}$/
const MINUTE = 60_000

/** When each round of a day begins; none without a day and a time. */
export function daySchedule(
  rule: string,
  day: number,
  { date, time, length = D1_DEFAULT_MATCH_LENGTH }: { date: string; time: string; length?: number },
): TimedRound[] {
  if (!DAY.test(date) || !TIME.test(time)) return []
  // Without a time zone, no clock is ever put forward.
  const start = Date.parse(`${date}T${time}:00Z`)
  return dayChains(rule, day).flatMap(({ after, steps }) =>
    steps
      .flatMap(([events, level, first, last]) =>
        Array.from({ length: last - first + 1 }, (_, index) => ({ events, level, round: first + index })),
      )
      .map((round, index) => {
        const moment = new Date(start + (after + index * length) * MINUTE).toISOString()
        return { ...round, date: moment.slice(0, 10), time: `${moment.slice(11, 16)}:00`, length }
      }),
  )
}
