/*
 * Turns a competition day into calendar items. Four functions take the same PrintedDay, for
 * qualification sessions, other sessions, programme lines and finals, and calendarItems joins
 * their lists and sorts them by start, then by title. Moments are texts such as "2026-05-16
 * 09:30", so comparing them as text compares them in time. Other sessions, programme lines and
 * finals without a day are dropped, and what has no length gets one from its session or from
 * LENGTHS. The uid prefixes ses-, sch- and fin- keep the sources apart once toIcs writes them into
 * one file.
 */
import { compareCodes, groupBy } from '../collections'
import { type Day, dayOf } from '../days'
import { sqlDateTime } from '../db/date-time'
import type { SessionRow } from '../db/schema'
import type { PrintedDay } from '../engine/day/day'
import { finalsSchedule, type MatchSlot, type WarmupSlot } from '../engine/day/finals-days'
import { isQualification } from '../engine/day/participants'
import { phaseName } from '../engine/finals/round-names'
import { compareText, ownSessionName } from '../engine/names'
import { scheduledSessions } from '../engine/sessions/session-parts'
import { competitionDates, readProgramLines } from '../engine/tournaments/programme-lines'
import type { Translate } from '../i18n/i18n'
import { timeToMinutes } from '../times'
import type { CalendarItem } from './ics'

/** How long things take of which nobody said it, in minutes. */
const LENGTHS = { session: 120, line: 30, finals: 20 }

/**
 * Empty texts go first, so no sign is left over: "ses-Q1" and "" give "ses-Q1", not "ses-Q1-".
 */
const joined = (texts: readonly string[], sign: string) => texts.filter(Boolean).join(sign)

/** So many minutes after a time of a day, which may be on another one. */
function momentAt(day: Day, time: string, minutes = 0) {
  const [year, month, date] = day.split('-').map(Number) as [number, number, number]
  // Date.UTC counts months from 0 and carries surplus minutes over: 23:30 and 60 minutes make
  // minute 1470, which is 00:30 on the day after. An empty time counts as midnight.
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

/** Whatever has no length of its own ends with its session, where that ends later than it begins. */
function endOf(day: Day, start: string, { SesDtEnd = '' }: Partial<SessionRow> = {}): string {
  const end = momentAt(dayOf(SesDtEnd) ?? day, SesDtEnd.slice(11, 16))
  // Midnight counts as no end at all. From 09:00, an end at 12:30 stays, while 00:00 or 08:30 of
  // that day gives 11:00, by the 120 minutes of a session.
  return end > momentAt(day, start) && !end.endsWith('00:00') ? end : momentAt(day, start, LENGTHS.session)
}

/** The sessions of the qualification, from their warm-up to their last distance; one item for each of their days. */
function qualificationItems({ tournament, sessions, distance_info }: PrintedDay, t: Translate): CalendarItem[] {
  return scheduledSessions(tournament, sessions, distance_info).flatMap(({ session, parts }) => {
    const { originalOrder: number, name, location } = session
    // SesOrder alone could also match a session of another kind, so those are filtered out first.
    // Without a match, endOf falls back on the usual length.
    const stored = sessions.filter(isQualification).find(({ SesOrder }) => SesOrder === number)
    return [...groupBy(parts, ({ day }) => day)].map(([day, parts], index) => {
      // A part without minutes lasts until its session ends; the latest of these ends closes the
      // item.
      const ends = parts.map(({ start, minutes }) =>
        minutes ? momentAt(day, start, minutes) : endOf(day, start, stored),
      )
      // The first day keeps the plain uid, "ses-Q1"; a later one adds its date,
      // "ses-Q1-2026-05-17", since items that share a uid would replace one another.
      return {
        uid: joined([`ses-Q${number}`, index ? day : ''], '-'),
        start: momentAt(day, parts.map(({ start }) => start).sort()[0]!),
        end: ends.sort().at(-1)!,
        title: sessionName(name, number!, t),
        location: location || tournament.ToWhere,
        description: '',
      }
    })
  })
}

/** Sessions of another kind have no distances, and only times of their own. */
const otherSessions = ({ tournament, sessions }: PrintedDay, t: Translate): CalendarItem[] =>
  sessions
    .filter((session) => !isQualification(session))
    .flatMap((session) => {
      const { SesType, SesOrder, SesName, SesDtStart, SesLocation } = session
      const [day, start] = [dayOf(SesDtStart), SesDtStart.slice(11, 16)]
      // Without a day there is no place in a calendar; the empty list makes flatMap skip the
      // session.
      if (!day) return []
      return {
        uid: `ses-${SesType}${SesOrder}`,
        start: momentAt(day, start),
        end: endOf(day, start, session),
        title: sessionName(SesName, SesOrder, t),
        location: SesLocation.trim() || tournament.ToWhere,
        description: '',
      }
    })

/**
 * A line without title and subtitle is named by its text, then by its descr, and left out if these
 * are empty, too. The filter for titles therefore has to come after the mapping.
 */
const programmeItems = ({ tournament, scheduler }: PrintedDay, t: Translate): CalendarItem[] =>
  readProgramLines(scheduler, competitionDates(tournament))
    .filter(({ day }) => day)
    .map(({ uid, day, startTime, durationMinutes, title, subtitle, text, descr, targets, location }) => ({
      uid: `sch-${uid}`,
      ...lasting(day, startTime, durationMinutes > 0 ? durationMinutes : LENGTHS.line),
      title: joined([title, subtitle], ' — ') || text || descr,
      location: location || tournament.ToWhere,
      description: joined([text, targets && `${t('prints.ical.targets', 'Targets')} ${targets}`], '\n'),
    }))
    .filter(({ title }) => title)

/** Who shoots against whom, and where. */
const matchLine = ({ target, a, b }: MatchSlot) => `${target || '—'} · ${a.name || '?'} — ${b.name || '?'}`

const warmupLines = ({ target, note }: WarmupSlot, t: Translate) =>
  joined([target && `${t('prints.ical.targets', 'Targets')} ${target}`, note], '\n')

type Slot = MatchSlot | WarmupSlot
const isMatch = (slot: Slot): slot is MatchSlot => !slot.warmup

/** The matches of a round that start together are one item, and so is each warm-up. */
function finalsItems({ tournament, brackets, fin_schedule, fin_warmup }: PrintedDay, t: Translate): CalendarItem[] {
  // Slots with the same key become one item. The first letter keeps matches and warm-ups apart,
  // and the team flag, as 0 or 1, keeps apart events that share a code. The key is also part of
  // the uid, so another make-up of it turns known items into new ones for a calendar.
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
        // The longest match sets the length: 0 and 25 minutes give 25, and nothing but zeros gives
        // the 20 of LENGTHS. A group is never mixed, so its first slot tells the kind of all of
        // them.
        const minutes = isMatch(slot) ? Math.max(...together.filter(isMatch).map(({ len }) => len)) : slot.duration
        const round = isMatch(slot) ? phaseName(slot, t) : t('prints.schedule.warmup', 'Warm-up')
        return {
          uid: `fin-${key}-${date}`,
          ...lasting(date, slot.time, minutes > 0 ? minutes : LENGTHS.finals),
          title: `${slot.event} — ${round}`,
          location: tournament.ToWhere,
          description: isMatch(slot) ? together.filter(isMatch).map(matchLine).join('\n') : warmupLines(slot, t),
        }
      }),
    )
}

/** All that takes place, by its start. */
export const calendarItems = (day: PrintedDay, t: Translate): CalendarItem[] =>
  [qualificationItems, otherSessions, programmeItems, finalsItems]
    .flatMap((itemsOf) => itemsOf(day, t))
    .sort((one, other) => compareCodes(one.start, other.start) || compareText(one.title, other.title))
