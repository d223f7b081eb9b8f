import type { StartView } from '../../core/engine/run-archery/start-view'
import type { Locale } from '../../core/i18n/locales'
import { readDay, writeDay } from '../../core/i18n/typed'
import { startTime } from './race-texts'

/** Whether the starts of a phase are told with their day: on a competition's only day, the time says all. */
export const tellsDays = ({ rows }: StartView, { date, dateTo }: { date: string; dateTo: string }) =>
  date !== dateTo || rows.some(({ startAt }) => startAt && !startAt.startsWith(date))

export const shownStart = (startAt: string, hasDay: boolean, locale: Locale) =>
  startAt && hasDay ? `${writeDay(startAt.slice(0, 10), locale)} ${startTime(startAt)}` : startTime(startAt)

/** A time as it is typed: "9:04", "090430" or "09:04:30". */
function readClock(text: string): string | undefined {
  const [, hours = '', minutes = '', seconds = '00'] = /^(\d{1,2})\D?(\d\d)(?:\D?(\d\d))?$/.exec(text) ?? []
  const isTime = hours && Number(hours) < 24 && Number(minutes) < 60 && Number(seconds) < 60
  return isTime ? `${hours.padStart(2, '0')}:${minutes}:${seconds}` : undefined
}

/** A start as it is typed: a time on the given day, or behind a day of its own. */
export function readStart(text: string, day: string, locale: Locale): string | undefined {
  const [, typedDay = '', time = ''] = /^(?:(.*)\s)?(\S+)$/.exec(text.trim()) ?? []
  const [startDay, clock] = [typedDay ? readDay(typedDay, locale, day) : day, readClock(time)]
  return startDay && clock && `${startDay}T${clock}`
}
