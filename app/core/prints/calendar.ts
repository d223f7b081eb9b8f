import { compareCodes, groupBy } from '../collections'
import { type Day, dayOf } from '../days'
import { sqlDateTime } from '../db/date-time'
import type { PrintedDay } from '../engine/day/day'
import { finalsSchedule, type MatchSlot, type WarmupSlot } from '../engine/day/finals-days'
import { isQualification } from '../engine/day/participants'
import { phaseName } from '../engine/finals/round-names'
import { compareText, ownSessionName } from '../engine/names'
import { normalizeSessionDrafts, sessionSetting } from '../engine/sessions/session-drafts'
import { partsOfSession } from '../engine/sessions/session-parts'
import { competitionDates, isOfSession, readProgramLines } from '../engine/tournaments/programme-lines'
import type { Translate } from '../i18n/i18n'
import { computeDurationMinutes, timeToMinutes } from '../times'
import type { CalendarItem } from './ics'

/** How long things take of which nobody said it, in minutes. */
const LENGTHS = { session: 120, line: 30, finals: 20 }

const joined = (texts: readonly string[], sign: string) => texts.filter(Boolean).join(sign)

/** So many minutes after a time of a day, which may be on another one. */
function momentAt(day: Day, time: string, minutes = 0) {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  return sqlDateTime(Date.UTC(year, month - 1, date, 0, (time ? timeToMinutes(time) : 0) + minutes)).slice(0, 16)
}
const lasting = (day: Day, time: string, minutes: number) => ({
  start: momentAt(day, time),
  end: momentAt(day, time, minutes),
})

function sessionName(name: string, number: number, t: Translate) {
  const label = t('prints.common.session', { n: number }, 'Session {n}')
  return ownSessionName(number, name, label) || label
}

/** The sessions of the qualification, from their warm-up to their last distance; one item for each of their days. */
function qualificationItems({ tournament, sessions, distance_info }: PrintedDay, t: Translate): CalendarItem[] {
  return normalizeSessionDrafts(sessions, distance_info, sessionSetting(tournament)).flatMap((draft) => {
    const number = draft.originalOrder
    // A competition without sessions has a suggested one.
    if (!number) return []
    return [...groupBy(partsOfSession(draft, distance_info), ({ day }) => day)].map(([day, parts], index) => {
      const inOrder = parts.toSorted((one, other) => compareCodes(one.start, other.start))
      const [start, end] = [inOrder[0]!.start, inOrder.at(-1)!.end]
      return {
        uid: joined([`ses-Q${number}`, index ? day : ''], '-'),
        ...lasting(day, start, computeDurationMinutes(start, end)),
        title: sessionName(draft.name, number, t),
        location: draft.location || tournament.ToWhere,
        description: '',
      }
    })
  })
}

/** Sessions of another kind have no distances, and only times of their own. */
const otherSessions = ({ tournament, sessions }: PrintedDay, t: Translate): CalendarItem[] =>
  sessions
    .filter((session) => !isQualification(session))
    .flatMap(({ SesType, SesOrder, SesName, SesDtStart, SesDtEnd, SesLocation }) => {
      const day = dayOf(SesDtStart)
      if (!day) return []
      const times = lasting(day, SesDtStart.slice(11, 16), LENGTHS.session)
      const end = momentAt(dayOf(SesDtEnd) ?? day, SesDtEnd.slice(11, 16))
      return {
        uid: `ses-${SesType}${SesOrder}`,
        ...times,
        ...(end > times.start && !end.endsWith('00:00') && { end }),
        title: sessionName(SesName, SesOrder, t),
        location: SesLocation.trim() || tournament.ToWhere,
        description: '',
      }
    })

function programmeItems({ tournament, sessions, scheduler }: PrintedDay, t: Translate): CalendarItem[] {
  const planned = sessions.filter(isQualification).map(({ SesOrder }) => SesOrder)
  return readProgramLines(scheduler, competitionDates(tournament))
    .filter((line) => line.day && !isOfSession(line, planned))
    .map(({ uid, day, startTime, durationMinutes, title, subtitle, text, descr, targets, location }) => ({
      uid: `sch-${uid}`,
      ...lasting(day, startTime, durationMinutes > 0 ? durationMinutes : LENGTHS.line),
      title: joined([title, subtitle], ' — ') || text || descr,
      location: location || tournament.ToWhere,
      description: joined([text, targets && `${t('prints.ical.targets', 'Targets')} ${targets}`], '\n'),
    }))
    .filter(({ title }) => title)
}

/** Who shoots against whom, and where. */
function matchLine({ target, a, b, status }: MatchSlot, t: Translate) {
  const open = status === 'bye' ? t('finals.bye', 'bye') : '?'
  return `${target || '—'} · ${a.name || open} — ${b.name || open}`
}

const warmupLines = ({ target, note }: WarmupSlot, t: Translate) =>
  joined([target && `${t('prints.ical.targets', 'Targets')} ${target}`, note], '\n')

type Slot = MatchSlot | WarmupSlot
const isMatch = (slot: Slot): slot is MatchSlot => !slot.warmup

/** The matches of a round that start together are one item, and so is each warm-up. */
function finalsItems({ tournament, brackets, fin_schedule, fin_warmup }: PrintedDay, t: Translate): CalendarItem[] {
  const keyOf = (slot: Slot) =>
    isMatch(slot)
      ? ['m', slot.eventCode, Number(slot.team), slot.phase, slot.time].join('-')
      : ['w', slot.eventCode, Number(slot.team), slot.time].join('-')
  const days = finalsSchedule(brackets, fin_schedule, { warmups: fin_warmup })
  return days
    .filter(({ date }) => date)
    .flatMap(({ date, slots }) =>
      [
        ...groupBy(
          slots.filter(({ time }) => time),
          keyOf,
        ),
      ].map(([key, together]) => {
        const [slot] = together as [Slot]
        const minutes = isMatch(slot) ? Math.max(...together.filter(isMatch).map(({ len }) => len)) : slot.duration
        const round = isMatch(slot) ? phaseName(slot, t) : t('prints.schedule.warmup', 'Warm-up')
        return {
          uid: `fin-${key}-${date}`,
          ...lasting(date, slot.time, minutes > 0 ? minutes : LENGTHS.finals),
          title: `${slot.event} — ${round}`,
          location: tournament.ToWhere,
          description: isMatch(slot)
            ? together
                .filter(isMatch)
                .map((match) => matchLine(match, t))
                .join('\n')
            : warmupLines(slot, t),
        }
      }),
    )
}

/** All that takes place, by its start. */
export const calendarItems = (day: PrintedDay, t: Translate): CalendarItem[] =>
  [qualificationItems, otherSessions, programmeItems, finalsItems]
    .flatMap((itemsOf) => itemsOf(day, t))
    .sort((one, other) => compareCodes(one.start, other.start) || compareText(one.title, other.title))
