import type { EventFormat } from '../../core/engine/run-archery/event-format'
import type { RaceViewRow } from '../../core/engine/run-archery/race-view'
import { clockOf, clockOn, formatTime, parseTime } from '../../core/engine/run-archery/times'
import type { Translate } from '../../core/i18n/i18n'

export const TIME_FIELDS = ['running', 'finish', 'minus', 'plus'] as const
export type TimeField = (typeof TIME_FIELDS)[number]

/** Metres a second that somebody can run over a whole race. */
const [SLOWEST, FASTEST] = [0.5, 8]

export const shownTime = (row: RaceViewRow, field: TimeField) =>
  field === 'finish' ? clockOf(row.startAt, row.running) : formatTime(row[field])

/** What a typed time means in seconds, or why it cannot be one. With both, it is unlikely, and its user may insist. */
export function readTime(
  t: Translate,
  { startAt }: RaceViewRow,
  { totalDistance }: EventFormat,
  field: TimeField,
  text: string,
): { seconds?: number; problem?: string } {
  if (!text.trim()) return { seconds: 0 }
  const typed = parseTime(text)
  if (!typed) return { problem: t('runArchery.race.badTime', 'Times are written m:ss.s, for example 6:22.1') }
  if (field === 'plus' || field === 'minus') return { seconds: typed }
  const seconds = field === 'finish' ? clockOn(startAt, text) : typed
  if (seconds <= 0) {
    return { problem: t('runArchery.race.badFinish', 'The finish time must come after the start time') }
  }
  const speed = totalDistance / seconds
  return speed < SLOWEST || speed > FASTEST
    ? {
        seconds,
        problem: t(
          'runArchery.race.unlikely',
          { time: formatTime(seconds), m: totalDistance },
          '{time} for {m} m? Check the time',
        ),
      }
    : { seconds }
}
