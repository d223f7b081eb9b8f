/*
 * Describes the printed programme of a competition as blocks, without drawing them.
 * buildDayBuckets sorts the events into days, and each day becomes a coloured band followed by its
 * general events, qualification rounds and finals, as far as it has any. The PdfContext is passed
 * down unchanged and supplies the labels, the locale and the competition. Where there are no days,
 * a single line says so.
 */
import { type Day, dayOf } from '../../days'
import { formatDays } from '../../i18n/days'
import { type Block, type Cell, type DocumentDescription, documentInfo, type Sides } from '../description'
import type { PdfContext } from '../pdf-context'
import { buildDayBuckets, type DayBucket, type ScheduleEvent } from './schedule'

const COLORS = {
  ink: '#111827',
  muted: '#5f6b7a',
  brand: '#2563eb',
  line: '#e2e8f0',
  dayBand: '#eff6ff',
}
/**
 * The strip at the left of each entry shows by its colour which part of the programme the entry
 * belongs to.
 */
const ACCENTS = { general: '#64748b', qualification: COLORS.brand, finals: '#b45309' }

const { ink, muted, brand, line } = COLORS
/**
 * Blocks refer to these by name as plain text, so a key renamed here must be renamed wherever a
 * style is set.
 */
const STYLES = {
  eyebrow: { fontSize: 9, bold: true, color: brand, characterSpacing: 1 },
  tournamentName: { fontSize: 17, bold: true, color: ink },
  topMeta: { fontSize: 10, color: muted },
  dayHeader: { fontSize: 10.5, bold: true, color: ink },
  sectionHeader: { fontSize: 9, bold: true, color: muted, characterSpacing: 0.5 },
  time: { fontSize: 9.5, bold: true, color: ink },
  duration: { fontSize: 8, color: muted },
  body: { fontSize: 9.5, color: ink },
  muted: { fontSize: 8.5, color: muted },
}

/**
 * Missing and blank parts are dropped before joining, so no sign is left at either end: "Hall" and
 * " " give just "Hall".
 */
const joined = (texts: (string | undefined)[], sign: string) =>
  texts
    .map((text) => text?.trim())
    .filter(Boolean)
    .join(sign)

const writeDay = (locale: string, day: Day, style: Intl.DateTimeFormatOptions) => {
  // One day is written as a range that begins and ends on it.
  const text = formatDays(locale, day, day, style)
  // Some languages write weekdays in lower case; "samedi 16 mai 2026" would look wrong at the
  // start of a band and becomes "Samedi 16 mai 2026".
  return text.charAt(0).toUpperCase() + text.slice(1)
}
const formatDayHeader = (locale: string, day: Day) =>
  writeDay(locale, day, { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' })
const formatShortDate = (locale: string, day: Day) =>
  writeDay(locale, day, { day: 'numeric', month: 'short', year: 'numeric' })

/** A band over the width of the page. */
const band = (cell: Cell, color: string, margin: Sides, padding: Sides): Block => ({
  margin,
  table: { widths: ['*'], body: [[{ ...cell, fillColor: color }]] },
  rules: { padding },
})

function buildTopMatter({ tournament, labels, locale }: PdfContext): Block {
  const place = joined([tournament?.ToWhere, tournament?.ToVenue], ' - ')
  // A date that is missing or yields no day is dropped by flatMap, so there may be two days, one
  // or none.
  const days = [tournament?.ToWhenFrom, tournament?.ToWhenTo].flatMap((stored) => dayOf(stored ?? '') ?? [])
  // The Set keeps a competition of one day from printing its date twice, which counts on a Day
  // being a plain value.
  const dates = [...new Set(days)].map((day) => formatShortDate(locale, day)).join(' - ')
  const meta = joined([place, dates], ' · ')
  // The stack ends with an empty band: text of size 1 and a padding of 1 leave a thin coloured
  // rule. A competition without a name gets a fixed one.
  return {
    margin: [0, 0, 0, 4],
    stack: [
      { text: labels.scheduleTitleCaps, style: 'eyebrow' },
      { text: tournament?.ToName || 'Marwen Tournament', style: 'tournamentName', margin: [0, 3, 0, 0] },
      ...(meta ? [{ text: meta, style: 'topMeta', margin: [0, 3, 0, 0] } as Block] : []),
      band({ text: '', fontSize: 1 }, brand, [0, 12, 0, 16], [0, 1, 0, 1]),
    ],
  }
}

function buildEventTextCell({ title, subtitle, text }: ScheduleEvent): Cell {
  const lines = [
    { text: title, style: 'body', bold: true },
    { text: subtitle, style: 'body' },
    { text, style: 'muted' },
  ].filter((line) => line.text)
  // An event without any text still gets a cell with one line in it.
  if (!lines.length) return { text: ' ', style: 'body' }
  return { stack: lines.map((line, index) => ({ ...line, margin: [0, index ? 1 : 0, 0, 0] })) }
}

/**
 * The sides have no padding, so that the strip fills its 5 points from edge to edge; the other
 * cells keep their distance with a left margin of 8 instead. The duration is set 1.5 lower because
 * its type is that much smaller than the time's.
 */
const buildEntryTable = (events: readonly ScheduleEvent[], accent: string): Block => ({
  margin: [0, 0, 0, 10],
  table: {
    widths: [5, 74, 52, '*'],
    body: events.map((event) => [
      { text: '', fillColor: accent },
      { text: event.timeLabel, style: 'time', noWrap: true, margin: [8, 0, 0, 0] },
      { text: event.durationLabel, style: 'duration', noWrap: true, margin: [8, 1.5, 0, 0] },
      { ...buildEventTextCell(event), margin: [8, 0, 0, 0] },
    ]),
  },
  rules: { lines: { rows: 0.5 }, lineColor: line, padding: [0, 6, 0, 6] },
})

/**
 * Kept with the next block, so that a heading does not stand alone at the foot of a page.
 */
const heading = (text: string, above: number): Block => ({
  text: text.toLocaleUpperCase(),
  style: 'sectionHeader',
  margin: [0, above, 0, 6],
  keepWithNext: true,
})

function buildDaySection(bucket: DayBucket, isFirst: boolean, { tournament, labels, locale }: PdfContext): Block[] {
  const { day, generalEvents, qualificationSections, finalsEvents } = bucket
  const place = joined([tournament?.ToWhere, tournament?.ToVenue], ' ')
  // Events without a day share a bucket, which gets a label in place of the date.
  const date = day ? formatDayHeader(locale, day) : labels.unscheduledDay
  // The gaps depend on what stands above: the first day has none over its band, and the
  // qualification heading gets 2 only after general events. Each heading is left out together with
  // its events.
  return [
    {
      ...band(
        { text: joined([date, place], '  ·  '), style: 'dayHeader' },
        COLORS.dayBand,
        [0, isFirst ? 0 : 14, 0, 10],
        [10, 6, 10, 6],
      ),
      keepWithNext: true,
    },
    ...(generalEvents.length ? [buildEntryTable(generalEvents, ACCENTS.general)] : []),
    ...(qualificationSections.length ? [heading(labels.qualificationRounds, generalEvents.length ? 2 : 0)] : []),
    ...qualificationSections.flatMap(({ name, events }, index): Block[] => [
      { text: name, style: 'body', bold: true, margin: [4, index ? 8 : 0, 0, 4], keepWithNext: true },
      buildEntryTable(events, ACCENTS.qualification),
    ]),
    ...(finalsEvents.length ? [heading(labels.finalsSection, 8), buildEntryTable(finalsEvents, ACCENTS.finals)] : []),
  ]
}

/** The competition's programme, day by day. */
export function buildSchedulerDocument(context: PdfContext): DocumentDescription {
  const { labels } = context
  const days = buildDayBuckets(context)
  return {
    info: documentInfo(labels.scheduleTitle),
    pageSize: 'A4',
    pageOrientation: 'portrait',
    pageMargins: [28, 30, 28, 34],
    styles: STYLES,
    defaultStyle: { fontSize: 9, color: ink },
    footer: {
      margin: [28, 0, 28, 0],
      table: {
        widths: ['*', 'auto'],
        body: [
          [
            { text: labels.generatedBy, fontSize: 7, color: muted },
            { text: '{page} / {pages}', fontSize: 7, color: muted, alignment: 'right' },
          ],
        ],
      },
      rules: { lines: { top: 0.5 }, lineColor: line, padding: [0, 3, 0, 0] },
    },
    content: [
      buildTopMatter(context),
      ...(days.length
        ? days.flatMap((bucket, index) => buildDaySection(bucket, index === 0, context))
        : [{ text: labels.noScheduleData, italics: true, color: muted }]),
    ],
  }
}
