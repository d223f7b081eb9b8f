/*
 * Describes two printed tables of a race, the start list and the results, without drawing
 * anything. Each build function sets up its columns, sorts a copy of the rows, and passes both to
 * tableOf; listDocument puts the title, header and footer around the tables. A column keeps its
 * heading, width, alignment and cell together, so leaving one out, as for teams, takes it from the
 * whole table.
 */
import { compareCodes, groupBy } from '../../collections'
import { irmMark } from '../../engine/ranking/irm'
import { formatTime } from '../../engine/run-archery/times'
import type { Translate } from '../../i18n/i18n'
import { addProgramMinutes } from '../../times'
import { type Alignment, type Block, type Cell, type DocumentDescription, documentInfo } from '../description'

const GREY = '#777777'
/** Behind the highest rank, which Ianseo gives to those who are out of the ranking. */
const UNRANKED = 99_999

export interface Race {
  /** The competition's name. */
  tournament: { name: string }
  /** The event and the phase. */
  raceTitle: string
  /** Whether teams run. */
  team: boolean
}

interface Runner {
  bib: string
  name: string
  /** Empty for teams. */
  category: string
  club: string
}

export interface StartListRow extends Runner {
  /** 0 where there is none. */
  group: number
  target: number
  /** Local date and time, "2026-05-16T09:05:30"; empty before the draw. */
  startAt: string
}

/** Times are seconds, 0 where there are none. */
export interface RaceResultRow extends Runner {
  pool: number
  /**
   * 0 where there is none; such a row prints no rank and sorts behind the ranked ones.
   */
  rank: number
  /** The mark of an invalid result. */
  irm: number
  /** What the officials wrote about him. */
  note: string
  final: number
  running: number
  arrowPenalty: number
  loopPenalty: number
  /**
   * Seconds added, with those taken off in minus; the table shows only the difference.
   */
  plus: number
  minus: number
  /** "Q" by place, "q" by time. */
  qualified: string
}

/**
 * Bib and target use the same keys as the forms for officials, so a translation changed there
 * changes here as well.
 */
const listLabels = (t: Translate) => ({
  titleStart: t('runArchery.pdf.titleStart', 'Start list'),
  titleResults: t('runArchery.pdf.titleResults', 'Results'),
  bib: t('runArchery.form.bib', 'Bib'),
  group: t('runArchery.col.group', 'Group'),
  target: t('runArchery.form.target', 'Target'),
  athlete: t('runArchery.col.athlete', 'Athlete'),
  team: t('runArchery.col.team', 'Team'),
  category: t('runArchery.col.category', 'Cat.'),
  club: t('runArchery.col.club', 'Club'),
  startAt: t('runArchery.col.startAt', 'Start'),
  callRoom: t('runArchery.col.callRoom', 'Call room'),
  rank: t('runArchery.col.rank', 'Rank'),
  final: t('runArchery.formula.final', 'Final time'),
  running: t('runArchery.col.running', 'Running'),
  penalties: t('runArchery.col.penalties', 'Penalties'),
  adjust: t('runArchery.col.adjust', 'Adj.'),
  irmNote: t('runArchery.pdf.irmNote', 'DNF did not finish · DNS did not start · DSQ disqualified'),
  printed: t('runArchery.pdf.printed', 'Printed'),
})
type Labels = ReturnType<typeof listLabels>

/** Wide enough for a licence of ten characters, which most runners wear as their number. */
const BIB = 56

/**
 * The cell gets the whole row, so one column can combine several values, as the penalties do.
 */
interface Column<Row> {
  header: string
  width: number | '*'
  cell: (row: Row) => Cell
  alignment?: Alignment
}

/**
 * 0 prints as nothing, which keeps a missing group or target from looking like a number.
 */
const plain = (text: string | number): Cell => ({ text: text || '' })
const bold = (text: string | number): Cell => ({ text: text || '', bold: true })

/**
 * The first row of the body holds the headings, which headerRows must match. The alignment of the
 * column is written after the cell's own content and replaces any alignment set there, even when
 * the column has none.
 */
const tableOf = <Row>(columns: readonly Column<Row>[], rows: readonly Row[], heading?: Block): Block => ({
  table: {
    ...(heading && { heading }),
    headerRows: 1,
    widths: columns.map(({ width }) => width),
    body: [
      columns.map(({ header, alignment }) => ({ text: header, alignment, bold: true, fontSize: 8 })),
      ...rows.map((row) => columns.map(({ cell, alignment }) => ({ ...cell(row), alignment }))),
    ],
  },
  rules: {
    lines: { top: 0.8, header: 0.8, rows: 0.4, bottom: 0.4 },
    columnLines: 0.4,
    lineColor: '#999999',
    headerFill: '#eeeeee',
    padding: [4, 4, 4, 4],
  },
})

function listDocument(title: string, { tournament, raceTitle }: Race, labels: Labels, content: Block[]) {
  // The moment the description is built, written in the language settings of the machine or
  // browser, which may differ from those of the labels.
  const printedAt = `${labels.printed} ${new Date().toLocaleString()}`
  return {
    info: documentInfo(title),
    pageSize: 'A4',
    pageOrientation: 'portrait',
    pageMargins: [28, 34, 28, 34],
    defaultStyle: { fontSize: 9 },
    header: { text: `${tournament.name} · ${raceTitle}`, fontSize: 8, color: GREY, margin: [28, 14, 28, 0] },
    footer: {
      margin: [28, 8, 28, 0],
      columns: [
        { text: printedAt, fontSize: 7, color: GREY },
        { text: '{page} / {pages}', fontSize: 7, color: GREY, alignment: 'right' },
      ],
    },
    content: [
      { text: title, fontSize: 15, bold: true },
      { text: raceTitle, fontSize: 10, color: GREY, margin: [0, 2, 0, 10] },
      ...content,
    ],
  } satisfies DocumentDescription as DocumentDescription
}

/**
 * callTime goes back ten minutes by adding 1430, which is the same clock time a day later: 09:05
 * becomes 08:55. That counts on addProgramMinutes starting over at midnight. Seconds are cut off
 * first, and an empty start stays empty.
 */
const MINUTES_A_DAY = 24 * 60

/** Ten minutes before the start. */
const callTime = (startAt: string) => startAt && addProgramMinutes(startAt.slice(11, 16), MINUTES_A_DAY - 10)

/** Who starts when, in the order of the start. */
export function buildStartListDocument(race: Race & { rows: readonly StartListRow[] }, t: Translate) {
  const { team, rows } = race
  const labels = listLabels(t)
  // Kept apart because teams have no category; the column is put in below only for single runners.
  const category: Column<StartListRow> = { header: labels.category, width: 36, cell: (row) => plain(row.category) }
  const columns: Column<StartListRow>[] = [
    { header: labels.bib, width: BIB, cell: ({ bib }) => bold(bib) },
    { header: labels.group, width: 34, cell: ({ group }) => plain(group), alignment: 'center' },
    { header: labels.target, width: 34, cell: ({ target }) => plain(target), alignment: 'center' },
    { header: team ? labels.team : labels.athlete, width: '*', cell: ({ name }) => plain(name) },
    ...(team ? [] : [category]),
    { header: labels.club, width: '*', cell: ({ club }) => plain(club) },
    { header: labels.startAt, width: 52, cell: ({ startAt }) => bold(startAt.slice(11, 19)), alignment: 'center' },
    { header: labels.callRoom, width: 52, cell: ({ startAt }) => plain(callTime(startAt)), alignment: 'center' },
  ]
  // Runners who start together stand by group, then by target. Before the draw all starts are
  // empty, so these two alone decide.
  const started = rows.toSorted(
    (one, other) => compareCodes(one.startAt, other.startAt) || one.group - other.group || one.target - other.target,
  )
  return listDocument(labels.titleStart, race, labels, [tableOf(columns, started)])
}

/**
 * The note stands in small print under the name, and without one the cell is a single line.
 */
function nameWithNote({ name, note }: RaceResultRow): Cell {
  if (!note) return bold(name)
  return { stack: [bold(name), { text: note, fontSize: 7, italics: true, color: GREY }] }
}

interface Results extends Race {
  rows: readonly RaceResultRow[]
  /** 0 for the qualification. */
  phase?: number
  /** The heading of a pool. */
  poolName: (pool: number) => string
}

/** How the race ended, a table for each pool. */
export function buildResultsDocument({ rows, phase = 0, poolName, ...race }: Results, t: Translate) {
  const labels = listLabels(t)
  const { team } = race
  const category: Column<RaceResultRow> = { header: labels.category, width: 34, cell: (row) => plain(row.category) }
  // In the first column the mark of an invalid result takes the place of the rank, so a row shows
  // one or the other.
  const columns: Column<RaceResultRow>[] = [
    { header: labels.rank, width: 28, cell: ({ irm, rank }) => bold(irmMark(irm) || rank), alignment: 'center' },
    { header: labels.bib, width: BIB, cell: ({ bib }) => plain(bib) },
    { header: team ? labels.team : labels.athlete, width: '*', cell: nameWithNote },
    ...(team ? [] : [category]),
    { header: labels.club, width: '*', cell: ({ club }) => plain(club) },
    {
      header: labels.final,
      width: 46,
      // A marked result has no final time at all. For the others, a total below zero prints as
      // zero.
      cell: ({ irm, final }) => bold(irmMark(irm) ? '' : formatTime(Math.max(0, final))),
      alignment: 'right',
    },
    { header: labels.running, width: 44, cell: ({ running }) => plain(formatTime(running)), alignment: 'right' },
    {
      header: labels.penalties,
      width: 46,
      // Both penalties in one signed figure: 30 seconds for arrows and 45 for loops print as 75
      // seconds.
      cell: ({ arrowPenalty, loopPenalty }) => plain(formatTime(arrowPenalty + loopPenalty, { sign: true })),
      alignment: 'right',
    },
    {
      header: labels.adjust,
      width: 38,
      // Added 10 and taken off 25 gives -15 seconds.
      cell: ({ plus, minus }) => plain(formatTime(plus - minus, { sign: true })),
      alignment: 'right',
    },
    { header: '', width: 16, cell: ({ qualified }) => bold(qualified), alignment: 'center' },
  ]
  // Ranks 2, 0 and 1 come out as 1, 2, 0, since 0 counts as UNRANKED. Equal ranks go by bib.
  const ranked = rows.toSorted(
    (one, other) => (one.rank || UNRANKED) - (other.rank || UNRANKED) || compareCodes(one.bib, other.bib),
  )
  // The rows are ranked before they are grouped, so each pool takes over that order, and only the
  // pools themselves are left to sort by number.
  const pools = [...groupBy(ranked, ({ pool }) => pool)].sort(([one], [other]) => one - other)
  // Without rows there are no tables, and the title and the explanation of the marks remain.
  return listDocument(labels.titleResults, race, labels, [
    ...pools.map(([pool, runners]) => {
      // The name is asked for in the qualification too, where the heading is then not used, so
      // poolName must answer for any pool number in the rows.
      const heading: Block = { text: poolName(pool), fontSize: 11, bold: true, margin: [0, 10, 0, 4] }
      return tableOf(columns, runners, phase ? heading : undefined)
    }),
    { text: labels.irmNote, fontSize: 8, italics: true, color: GREY, margin: [0, 6, 0, 0] },
  ])
}
