import { dayOf } from '../../days'
import { folded } from '../../db/folded'
import type { FinScheduleRow } from '../../db/schema'
import type { EventBracket } from '../finals/bracket-detail'

export type ScheduleRow = Pick<
  FinScheduleRow,
  `FS${'Event' | 'TeamEvent' | 'MatchNo' | 'Target' | 'Letter' | `Scheduled${'Date' | 'Time' | 'Len'}`}`
>

/** Ianseo keeps numbers with zeros before them. */
const targetIn = ({ FSTarget }: ScheduleRow) => FSTarget.trim().replace(/^0+(?=\d+$)/, '')
const letterIn = ({ FSLetter }: ScheduleRow) => /(?<=^\d+)[A-Z]$/.exec(FSLetter)?.[0] ?? ''

/** Writes a target, with the letter of the place where the target has more than one in use at that time. */
function targetWriter(schedule: readonly ScheduleRow[]) {
  const keyOf = (row: ScheduleRow) => [row.FSScheduledDate, row.FSScheduledTime, targetIn(row)].join(' ')
  const letters = new Map<string, string>()
  const shared = new Set<string>()
  for (const row of schedule) {
    const [key, letter] = [keyOf(row), letterIn(row)]
    if ((letters.get(key) ?? letter) !== letter) shared.add(key)
    letters.set(key, letter)
  }
  return (row: ScheduleRow) => targetIn(row) && targetIn(row) + (shared.has(keyOf(row)) ? letterIn(row) : '')
}

/** Tells when and where the matches of an event are shot, by what is planned of all events. */
export function findTimes({ event, team }: EventBracket, schedule: readonly ScheduleRow[]) {
  const code = folded(event.EvCode)
  const planned = new Map(
    schedule
      .filter((row) => row.FSTeamEvent === Number(team) && folded(row.FSEvent) === code)
      .map((row) => [row.FSMatchNo, row]),
  )
  // Most targets have one place, and a competition has thousands of rows.
  const writeTarget = [...planned.values()].some(letterIn) ? targetWriter(schedule) : targetIn
  return (matchNo: number) => {
    const rows = [matchNo, matchNo + 1].flatMap((slot) => planned.get(slot) ?? [])
    const first = (read: (row: ScheduleRow) => string | undefined) => rows.map(read).find(Boolean) ?? ''
    return {
      target: rows.map(writeTarget).filter(Boolean).join(' / '),
      date: first(({ FSScheduledDate }) => dayOf(FSScheduledDate)),
      time: first(({ FSScheduledTime }) => FSScheduledTime?.slice(0, 5)),
      len: Math.max(0, ...rows.map(({ FSScheduledLen }) => FSScheduledLen)),
    }
  }
}
