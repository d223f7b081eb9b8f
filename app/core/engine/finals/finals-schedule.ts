import { groupBy } from '../../collections'
import { dayOf } from '../../days'
import type { FinalsRow, FinScheduleRow, GridsRow, TeamFinalsRow } from '../../db/schema'
import type { Translate } from '../../i18n/i18n'

type Schedule = Pick<
  FinScheduleRow,
  'FSTeamEvent' | 'FSEvent' | 'FSMatchNo' | 'FSTarget' | 'FSScheduledDate' | 'FSScheduledTime'
>

/** The brackets of a competition and what is planned of them. */
interface FinalsRows {
  finals: readonly Pick<FinalsRow, 'FinEvent' | 'FinMatchNo'>[]
  teamFinals: readonly Pick<TeamFinalsRow, 'TfEvent' | 'TfMatchNo'>[]
  grids: readonly Pick<GridsRow, 'GrMatchNo' | 'GrPhase'>[]
  finSchedule: readonly Schedule[]
}

/** One side of a match. */
interface MatchEntry {
  teamEvent: 0 | 1
  eventCode: string
  matchNo: number
  phase: number
  schedule?: { target: string; date: string; time: string }
}

const keyOf = (teamEvent: number, eventCode: string, matchNo: number) => [teamEvent, eventCode, matchNo].join('|')

const readSchedule = ({ FSTarget, FSScheduledDate, FSScheduledTime }: Schedule) => ({
  target: FSTarget.trim(),
  date: FSScheduledDate.slice(0, 10),
  time: /^\d\d:\d\d/.exec(FSScheduledTime ?? '')?.[0] ?? '',
})

function matchEntries({ finals, teamFinals, grids, finSchedule }: FinalsRows): MatchEntry[] {
  const phases = new Map(grids.map(({ GrMatchNo, GrPhase }) => [GrMatchNo, GrPhase]))
  const schedules = new Map(
    finSchedule.map((row) => [keyOf(row.FSTeamEvent && 1, row.FSEvent.trim(), row.FSMatchNo), readSchedule(row)]),
  )
  const entries = new Map<string, MatchEntry>()
  function add(teamEvent: 0 | 1, event: string, matchNo: number) {
    const eventCode = event.trim()
    const phase = phases.get(matchNo)
    const key = keyOf(teamEvent, eventCode, matchNo)
    if (!eventCode || phase === undefined || entries.has(key)) return
    entries.set(key, { teamEvent, eventCode, matchNo, phase, schedule: schedules.get(key) })
  }
  for (const { FinEvent, FinMatchNo } of finals) add(0, FinEvent, FinMatchNo)
  for (const { TfEvent, TfMatchNo } of teamFinals) add(1, TfEvent, TfMatchNo)
  // A match can be planned before it stands in a bracket.
  for (const { FSTeamEvent, FSEvent, FSMatchNo } of finSchedule) add(FSTeamEvent && 1, FSEvent, FSMatchNo)
  return [...entries.values()]
}

/** Numbers before each other by size, all else as texts. */
const compareTargets = (one: string, other: string) => Number(one) - Number(other) || one.localeCompare(other)

/**
 * The matches of all events that are shot in the same round on the same day: what a programme says of the finals. The
 * day is empty for matches without a schedule, and "0000-00-00" for those that have a target alone.
 */
export const buildFinalsScheduleGroups = (rows: FinalsRows) =>
  [
    ...groupBy(matchEntries(rows), ({ teamEvent, phase, schedule }) =>
      [teamEvent, phase, schedule?.date ?? ''].join('|'),
    ).values(),
  ].map((matches) => {
    const { teamEvent, phase, schedule } = matches[0]!
    const schedules = matches.flatMap(({ schedule }) => schedule ?? [])
    const times = schedules.map(({ time }) => time).filter(Boolean)
    const targets = new Set(schedules.map(({ target }) => target).filter(Boolean))
    return {
      teamEvent,
      phase,
      day: schedule?.date ?? '',
      matches,
      /** Two for each match. */
      matchCount: matches.length,
      scheduledCount: schedules.filter(({ date, time }) => dayOf(date) && time).length,
      startTime: times.sort()[0] ?? '',
      targets: [...targets].sort(compareTargets),
    }
  })
export type FinalsScheduleGroup = ReturnType<typeof buildFinalsScheduleGroups>[number]

/** "1, 3–8" for targets that are sorted already; Ianseo keeps them with zeros before the number. */
export function writeTargets(targets: readonly string[]): string {
  const ranges: string[][] = []
  for (const target of targets.map((stored) => stored.replace(/^0+(?=\d)/, ''))) {
    const range = ranges.at(-1)
    if (range && Number(target) === Number(range.at(-1)) + 1) range.push(target)
    else ranges.push([target])
  }
  return ranges
    .map(([first, ...others]) => [first, ...others.slice(-1)].join(others.length > 1 ? '–' : ', '))
    .join(', ')
}

/** What people call the round played on a phase of `Grids`. */
export function resolveFinalsPhaseTitle(phase: number, t: Translate): string {
  if (phase === 0) return t('finals.phase.gold', 'Gold match')
  if (phase === 1) return t('finals.phase.bronze', 'Bronze match')
  if (phase === 2) return t('finals.phase.semi', 'Semifinals')
  return t('finals.phase.roundOf', { count: 2 * phase }, 'Round of {count}')
}
