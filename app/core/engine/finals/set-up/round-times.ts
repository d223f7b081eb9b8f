import { addDays, type Day } from '../../../days'
import { phaseOf } from '../bracket'

const twoDigits = (number: number | string) => String(number).padStart(2, '0')

/** What was typed as a date: "d2" for the second day, or what `readDay` reads as one; empty for none. */
export function resolveDate(
  text: string,
  firstDay: Day,
  readDay: (text: string) => Day | undefined,
): Day | '' | undefined {
  const typed = text.trim()
  if (typed === '' || typed === '-') return ''
  const [, count] = /^d(\d{1,2})$/i.exec(typed) ?? []
  if (!count) return readDay(typed)
  return firstDay ? addDays(firstDay, Number(count) - 1) : undefined
}

/** What was typed as a time: "14:30", "14h30", or "+20" for as many minutes after the previous one; empty for none. */
export function resolveTime(text: string, previous = ''): string | undefined {
  const typed = text.trim().toLowerCase()
  if (typed === '') return ''
  const [, later] = /^\+\s*(\d{1,3})$/.exec(typed) ?? []
  if (later) {
    const [, hours, minutes] = /^(\d{1,2}):(\d\d)/.exec(previous) ?? []
    return hours && minutes ? timeOf(60 * Number(hours) + Number(minutes) + Number(later)) : undefined
  }
  const [, hours, minutes = '0'] = /^(\d{1,2}?)\s*[:h.]?\s*(\d\d)?$/.exec(typed) ?? []
  if (!hours || Number(hours) > 23 || Number(minutes) > 59) return undefined
  return timeOf(60 * Number(hours) + Number(minutes))
}

/** The time so many minutes after midnight, going round at the next one. */
export function timeOf(minutes: number): string {
  const inDay = ((minutes % 1440) + 1440) % 1440
  return `${twoDigits(Math.floor(inDay / 60))}:${twoDigits(inDay % 60)}`
}

export const minutesOf = (time: string) => 60 * Number(time.slice(0, 2)) + Number(time.slice(3, 5))

interface Timed {
  matchNo: number
  date: string
  time: string
}

/** The last match of the rounds before this one, from which "+20" counts. */
export const previousRoundTime = <Row extends Timed>(rows: readonly Row[], phase: number): Row | undefined =>
  rows
    .filter(({ matchNo, time }) => time && phaseOf(matchNo) > phase)
    .toSorted((a, b) => `${a.date} ${a.time}`.localeCompare(`${b.date} ${b.time}`))
    .at(-1)
