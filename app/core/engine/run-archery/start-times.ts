import { ZERO_DATE_TIME, ZERO_TIME } from '../../db/schema/columns'
import { laterBy } from './start-list'

/** Athletes are called this long before they start. */
const CALL_SECONDS = 600

const LOCAL = /^(?!0000)(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d)(:\d\d)?/

/** A local date and time as the tables hold it; nothing for a text that is none. */
export function startIn(text: string): string | undefined {
  const [, day, time, seconds = ':00'] = LOCAL.exec(text.trim()) ?? []
  const start = `${day} ${time}${seconds}`
  const isReal = !Number.isNaN(Date.parse(`${start.replace(' ', 'T')}Z`)) && laterBy(start, 0) === start
  return isReal ? start : undefined
}

/** "2026-05-16T09:05:30", and empty while there is no start. */
export const isoStart = (stored: string) => startIn(stored)?.replace(' ', 'T') ?? ''

/** What a start comes to in its columns. Its moment goes by the clocks of where it is entered. */
export const startColumns = (start: string | undefined) =>
  start
    ? {
        RarStartlist: start,
        RarDateTimeStart: new Date(start.replace(' ', 'T')).getTime() / 1000,
        RarCallTime: laterBy(start, -CALL_SECONDS).slice(11),
      }
    : { RarStartlist: ZERO_DATE_TIME, RarDateTimeStart: 0, RarCallTime: ZERO_TIME }
