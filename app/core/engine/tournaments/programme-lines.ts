import { type Day, dayOf } from '../../days'
import { type SchedulerRow, type TournamentRow, ZERO_TIME } from '../../db/schema'
import { addProgramMinutes, timeToMinutes } from '../../times'

/** A line of the programme as screens and other programs send it. */
export interface ProgrammeLine {
  /** The line's lasting name, or its day, start and order where it is stored without one; empty for a new line. */
  uid?: string
  day?: string
  startTime?: string
  durationMinutes?: number
  title?: string
  subtitle?: string
  text?: string
  /** Q for qualification, E elimination, F individual finals, T team finals, Z anything else. */
  sesType?: string
  /** The number of the shooting session that it belongs to. */
  sesOrder?: number
  descr?: string
  targets?: string
  location?: string
  dateStart?: string
  dateEnd?: string
}

/** A line of the programme as screens show it. */
export interface ProgramLine extends Required<Omit<ProgrammeLine, 'dateStart' | 'dateEnd'>> {
  /** Empty where it has none. */
  day: Day
  /** Empty where it has none, which Ianseo stores as midnight. */
  startTime: string
}

/** What lasts of a stored line: its own name, or its place where Ianseo gave it none. */
export const programLineId = ({ SchUID, SchDay, SchStart, SchOrder }: SchedulerRow) =>
  SchUID || [SchDay, SchStart, SchOrder].join(' ')

/** The dates of the competition; empty while they are open. */
interface Dates {
  from: Day
  to: Day
}

export function competitionDates({ ToWhenFrom, ToWhenTo }: Pick<TournamentRow, 'ToWhenFrom' | 'ToWhenTo'>): Dates {
  const from = dayOf(ToWhenFrom) ?? ''
  return { from, to: dayOf(ToWhenTo) ?? from }
}

/** The programme of an earlier year falls on the same days of this one. */
function dayIn(stored: Day, { from, to }: Dates): Day {
  const thisYear = from.slice(0, 4) + stored.slice(4)
  const isDuring = (day: Day) => from <= day && day <= to
  return stored && from && !isDuring(stored) && isDuring(thisYear) ? thisYear : stored
}

const readLine = (row: SchedulerRow, dates: Dates): ProgramLine => ({
  uid: programLineId(row),
  day: dayIn(dayOf(row.SchDateStart) ?? dayOf(row.SchDay) ?? '', dates),
  startTime: row.SchStart === ZERO_TIME ? '' : addProgramMinutes(row.SchStart, 0),
  durationMinutes: Math.min(row.SchDuration, 1440),
  title: row.SchTitle.trim(),
  subtitle: row.SchSubTitle.trim(),
  text: row.SchText.trim(),
  sesType: row.SchSesType.trim().toUpperCase() || 'Z',
  sesOrder: row.SchSesOrder,
  descr: row.SchDescr.trim(),
  targets: row.SchTargets.trim(),
  location: row.SchLocation.trim(),
})

/** The lines in the order in which they are stored. */
export const readProgramLines = (rows: readonly SchedulerRow[], dates: Dates): ProgramLine[] =>
  rows.map((row) => readLine(row, dates))

/** Empty where it has no start or no length. */
export const endOfLine = ({ startTime, durationMinutes }: Pick<ProgramLine, 'startTime' | 'durationMinutes'>) =>
  startTime && durationMinutes ? addProgramMinutes(startTime, durationMinutes) : ''

/** A line that is a text alone, and neither a heading nor part of the shooting. */
export const isInfoLine = ({ sesType, title, subtitle, text }: ProgramLine) =>
  sesType === 'Z' && !title && !subtitle && text !== ''

/**
 * What a request says of a stored line of which `change` was changed: nothing else, so that the rest stays as Ianseo
 * stored it.
 */
export function programLineChange(stored: ProgramLine, change: Partial<ProgramLine>): ProgrammeLine {
  const names = (Object.keys(change) as (keyof ProgramLine)[]).filter((name) => change[name] !== stored[name])
  const isMoved = names.some((name) => ['day', 'startTime', 'durationMinutes'].includes(name))
  return {
    ...Object.fromEntries(names.map((name) => [name, change[name]])),
    ...(change.startTime === '' && stored.startTime && { startTime: ZERO_TIME }),
    // Ianseo's own moments of the line, which no longer hold.
    ...(isMoved && { dateStart: '', dateEnd: '' }),
    uid: stored.uid,
  }
}

const TEXTS = ['title', 'subtitle', 'text'] as const

/** Makes the only text of a plain line a title, a subtitle or a text; a line with several keeps them. */
function moveText(line: ProgramLine, steps: number): ProgramLine {
  const [filled, ...others] = TEXTS.filter((name) => line[name])
  const place = filled && TEXTS[TEXTS.indexOf(filled) + steps]
  return place && !others.length ? { ...line, [filled]: '', [place]: line[filled] } : line
}
export const indentProgramLine = (line: ProgramLine) => moveText(line, 1)
export const outdentProgramLine = (line: ProgramLine) => moveText(line, -1)

/** The line keeps its length. */
export const updateProgramLineStartTime = (line: ProgramLine, startTime: string): ProgramLine => ({
  ...line,
  startTime,
})

/** The line keeps its start; one that would end before that has no length. */
export const updateProgramLineEndTime = (line: ProgramLine, endTime: string): ProgramLine => ({
  ...line,
  durationMinutes: line.startTime && endTime ? Math.max(0, timeToMinutes(endTime) - timeToMinutes(line.startTime)) : 0,
})
