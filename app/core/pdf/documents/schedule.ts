/*
 * Brings programme lines, qualification sessions and finals groups into one event shape and sorts
 * them into a bucket for each day. buildDayBuckets runs the three builders on the same context,
 * collects the days they mention, then picks each day's entries from each list. An empty string
 * stands for a missing day, start or label throughout, and the sorting puts an empty day or an
 * empty event start at the end. Qualification events keep one level more, since a section holds
 * the events of one session on one day.
 */
import { compareCodes, groupBy } from '../../collections'
import { type Day, dayOf } from '../../days'
import {
  buildFinalsScheduleGroups,
  type FinalsScheduleGroup,
  resolveFinalsPhaseTitle,
  writeTargets,
} from '../../engine/finals/finals-schedule'
import { scheduledSessions } from '../../engine/sessions/session-parts'
import {
  competitionDates,
  endOfLine,
  type ProgramLine,
  readProgramLines,
} from '../../engine/tournaments/programme-lines'
import type { PdfContext } from '../pdf-context'

/** A line of the programme; what it has not is empty. */
export interface ScheduleEvent {
  day: Day
  start: string
  /** Of those that start together. */
  order: number
  /**
   * Built for print only; sorting goes by start and order. Finals carry just their start here,
   * with no end and no duration.
   */
  timeLabel: string
  durationLabel: string
  title: string
  subtitle: string
  text: string
}

/** What a session shoots on a day. */
export interface QualificationSection {
  day: Day
  sessionNo: number
  name: string
  sortStart: string
  events: ScheduleEvent[]
}

export interface DayBucket {
  /** Empty for what has no day yet. */
  day: Day
  generalEvents: ScheduleEvent[]
  qualificationSections: QualificationSection[]
  finalsEvents: ScheduleEvent[]
}

/**
 * Greater as text than any clock time, so an event without a start comes after the timed ones of
 * its day.
 */
const LATEST = '99:99'
/**
 * Drops undefined and empty parts first, so no separator is left hanging when one side is missing.
 */
const joined = (texts: (string | undefined)[], sign: string) => texts.filter(Boolean).join(sign)

const compareEvents = (one: ScheduleEvent, other: ScheduleEvent) =>
  compareCodes(one.start || LATEST, other.start || LATEST) || one.order - other.order

/** "09:00-10:30". */
const buildTimeLabel = (startTime: string, durationMinutes: number) =>
  joined([startTime, endOfLine({ startTime, durationMinutes })], '-')

/** Hours and minutes, "01:30"; longer than a day where it must be. */
const buildDurationLabel = (minutes: number) =>
  minutes > 0 ? [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':') : ''

const generalEvent = (line: ProgramLine, order: number): ScheduleEvent => ({
  day: line.day,
  start: line.startTime,
  order,
  timeLabel: buildTimeLabel(line.startTime, line.durationMinutes),
  durationLabel: buildDurationLabel(line.durationMinutes),
  title: line.title,
  subtitle: line.subtitle,
  text: line.text,
})

/**
 * The order is fetched from the scheduler row at the same index, so readProgramLines must return
 * one line for each row in the same sequence. Filtering before this pairing would shift the
 * indexes and give lines the order of another row. Lines without a day are left out, and without a
 * tournament there are none.
 */
const buildGeneralEvents = ({ tournament, scheduler }: PdfContext) => {
  const lines = tournament ? readProgramLines(scheduler, competitionDates(tournament)) : []
  return lines
    .map((line, index) => ({ line, order: scheduler[index]!.SchOrder }))
    .filter(({ line }) => line.day)
    .map(({ line, order }) => generalEvent(line, order))
}

/** The warm-up and the shooting of each distance, session by session and day by day, at the times of the calendar. */
export function buildQualificationSections(context: PdfContext): QualificationSection[] {
  const { tournament, sessions, distanceInfo, labels } = context
  if (!tournament) return []
  return scheduledSessions(tournament, sessions, distanceInfo).flatMap(({ session: { originalOrder }, parts }) => {
    // A session without an original order counts as session 1, both for the lookup and for the
    // printed number.
    const sessionNo = originalOrder ?? 1
    const session = sessions.find(({ SesOrder }) => SesOrder === sessionNo)
    const name = session?.SesName.trim() || `${labels.session} ${sessionNo}`
    const place = joined([session?.SesLocation.trim(), tournament.ToVenue.trim()], ' ')
    // Stays an empty string when neither location nor venue is known, so no empty brackets are
    // printed.
    const at = place && ` (${place})`
    const events = parts.map(({ distance, day, start, minutes, ...part }): ScheduleEvent => {
      const { distanceNo, comments } = distance
      const label = labels.distanceWithValue.replace('{distance}', String(distanceNo))
      const warmup = part.isMain ? labels.warmup : `${label} - ${labels.warmup}`
      // A comment on the distance replaces the whole text, place included; only the fallback gets
      // the place appended.
      const shooting = comments || (part.isMain ? name : label) + at
      // The order settles equal starts: distance 1 has warm-up 9 and shooting 10, distance 2 has
      // 19 and 20, so a warm-up stands directly before its own distance.
      return {
        day,
        start,
        order: 10 * distanceNo - Number(part.isWarmup),
        timeLabel: buildTimeLabel(start, minutes),
        durationLabel: buildDurationLabel(minutes),
        title: '',
        subtitle: part.isWarmup ? warmup : shooting,
        text: '',
      }
    })
    // A session shot over two days gives two sections with the same number and name. A group has
    // at least one event, so its first element exists; sortStart is read from it in the order of
    // the parts, before the events are sorted.
    return [...groupBy(events, ({ day }) => day)].map(([day, shot]) => ({
      day,
      sessionNo,
      name,
      sortStart: shot[0]!.start,
      events: shot.toSorted(compareEvents),
    }))
  })
}

/**
 * Match counts come in doubled: 8 entries print as 4 matches, and 7 round up to 4. The note on
 * unscheduled matches compares the two raw counts, so it needs no halving. A group whose day
 * cannot be read gets the empty day and lands in the last bucket.
 */
function finalsEvent(group: FinalsScheduleGroup, { t }: PdfContext): ScheduleEvent {
  const { teamEvent, phase, matchCount, scheduledCount, startTime, targets } = group
  return {
    day: dayOf(group.day) ?? '',
    start: startTime,
    order: phase,
    timeLabel: startTime,
    durationLabel: '',
    title: resolveFinalsPhaseTitle(phase, t),
    subtitle: joined(
      [
        teamEvent ? t('finals.type.team', 'Team') : t('finals.type.individual', 'Individual'),
        // Each match stands there twice, once for each side.
        t('tournaments.plannerFinalsMatchCount', { count: Math.ceil(matchCount / 2) }, '{count} {count|match|matches}'),
      ],
      ' · ',
    ),
    text: joined(
      [
        targets.length
          ? t('tournaments.plannerFinalsTargets', { targets: writeTargets(targets) }, 'Targets {targets}')
          : '',
        scheduledCount < matchCount ? t('tournaments.plannerFinalsPartial', 'Some matches not yet scheduled') : '',
      ],
      ' · ',
    ),
  }
}

/** All that takes place, day by day; what has no day yet stands last. */
export function buildDayBuckets(context: PdfContext): DayBucket[] {
  const sections = buildQualificationSections(context)
  const general = buildGeneralEvents(context)
  const finals = buildFinalsScheduleGroups(context).map((group) => finalsEvent(group, context))
  // Days come from the entries themselves, so a day on which nothing takes place has no bucket,
  // and an empty context gives an empty list.
  const days = new Set([...general, ...sections, ...finals].map(({ day }) => day))
  return [...days]
    .sort((one, other) => compareCodes(one || '9999', other || '9999'))
    .map((bucket) => ({
      day: bucket,
      generalEvents: general.filter(({ day }) => day === bucket).sort(compareEvents),
      qualificationSections: sections
        .filter(({ day }) => day === bucket)
        .sort((one, other) => compareCodes(one.sortStart, other.sortStart) || one.sessionNo - other.sessionNo),
      finalsEvents: finals.filter(({ day }) => day === bucket).sort(compareEvents),
    }))
}
