import { sqlDateTime } from '../db/date-time'

/** What a calendar shows of a programme; moments are those of the place, "2026-05-16 09:30". */
export interface CalendarItem {
  /** Tells it from the others of its competition, so that a newer file replaces it. */
  uid: string
  start: string
  end: string
  title: string
  location: string
  /** Of one or more lines. */
  description: string
}

interface Calendar {
  name: string
  /** The competition's code. */
  code: string
  /** Makes the items those of this publisher. */
  domain: string
  now?: number
}

const LINE_END = '\r\n'
const LONGEST_LINE = 75

const octetsOf = (sign: string) => new TextEncoder().encode(sign).length

/** Longer lines go on behind a blank on the next one, never within a letter. */
function fold(line: string): string {
  const lines: string[] = []
  let [part, octets] = ['', 0]
  for (const sign of line) {
    const length = octetsOf(sign)
    if (octets + length > LONGEST_LINE) {
      lines.push(part)
      ;[part, octets] = [' ', 1]
    }
    part += sign
    octets += length
  }
  return [...lines, part].join(LINE_END)
}

const escaped = (text: string) =>
  text
    .trim()
    .replace(/[\\;,]/g, '\\$&')
    .replace(/\r\n?|\n/g, '\\n')
    .replace(/\p{Cc}/gu, '')

/** "20260516T093000", without a time zone: a programme is read on site. */
const momentOf = (moment: string) => `${moment.replace(/[-:]/g, '').replace(' ', 'T')}00`

const wordOf = (code: string) => (code || 'marwen').toLowerCase().replace(/[^a-z0-9-]/g, '-')

/** The items as a file for calendar programs, in the form of RFC 5545. */
export function toIcs(items: readonly CalendarItem[], { name, code, domain, now = Date.now() }: Calendar): string {
  const stamp = `${sqlDateTime(now).replace(/[-:]/g, '').replace(' ', 'T')}Z`
  const text = (property: string, value: string) => (value.trim() ? [`${property}:${escaped(value)}`] : [])
  return [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Marwen//Programme//FR',
    'CALSCALE:GREGORIAN',
    'METHOD:PUBLISH',
    `X-WR-CALNAME:${escaped(name || 'Marwen')}`,
    ...items.flatMap(({ uid, start, end, title, location, description }) => [
      'BEGIN:VEVENT',
      // Some come from files of other programs, and a line break in them would add lines here.
      `UID:${uid.replace(/[\s\p{Cc}]/gu, '')}@${wordOf(code)}.${domain}`,
      `DTSTAMP:${stamp}`,
      `DTSTART:${momentOf(start)}`,
      `DTEND:${momentOf(end)}`,
      `SUMMARY:${escaped(title)}`,
      ...text('LOCATION', location),
      ...text('DESCRIPTION', description),
      'END:VEVENT',
    ]),
    'END:VCALENDAR',
  ]
    .map((line) => fold(line) + LINE_END)
    .join('')
}
