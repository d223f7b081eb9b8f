import type { TournamentRow } from '../../db/schema'
import {
  type Block,
  type Cell,
  type DocumentDescription,
  documentInfo,
  type Orientation,
  type TableBlock,
  type TableRules,
  type TextBlock,
  type TextStyle,
} from '../description'
import type { DocumentLabels } from '../labels'
import { safeText } from './row-labels'

// The one look of all lists and reports.

export const REPORT_COLORS = {
  ink: '#132238',
  muted: '#5e6b85',
  line: '#d7deea',
  headerFill: '#edf3ff',
  sectionFill: '#f6f8fc',
  accent: '#2f6fed',
  accentSoft: '#dce8ff',
  successSoft: '#e7f6ee',
  warningSoft: '#fff4db',
}

const { ink, muted, line, headerFill, accent } = REPORT_COLORS
export const REPORT_STYLES = {
  reportKicker: { fontSize: 9, bold: true, color: accent },
  reportTitle: { fontSize: 20, bold: true, color: ink },
  reportSubtitle: { fontSize: 9, color: muted },
  summaryPill: { fontSize: 8, bold: true, color: ink },
  sectionTitle: { fontSize: 12, bold: true, color: ink },
  sectionMeta: { fontSize: 8, color: muted },
  tableHeader: { fontSize: 8, bold: true, color: ink, fillColor: headerFill },
  tableCell: { fontSize: 8, color: ink },
  tableCellMuted: { fontSize: 8, color: muted },
  tinyNote: { fontSize: 7, color: muted },
  totalLine: { fontSize: 8, bold: true, color: ink },
  notice: { fontSize: 10, bold: true, color: '#b4232f' },
} satisfies Record<string, TextStyle>

/** A figure below the title, such as the number of archers. */
export interface SummaryItem {
  label: string
  value: string | number
  tone: 'accent' | 'success' | 'warning'
}

export const buildCountSummary = (
  label: string,
  value: string | number,
  tone: SummaryItem['tone'] = 'accent',
): SummaryItem => ({ label, value, tone })

const buildSummaryPill = ({ label, value, tone }: SummaryItem): Block => ({
  width: 'auto',
  table: {
    body: [
      [
        {
          fillColor: REPORT_COLORS[`${tone}Soft`],
          stack: [
            { text: label, style: 'tinyNote' },
            { text: value, style: 'summaryPill', margin: [0, 2, 0, 0] },
          ],
        },
      ],
    ],
  },
  rules: { padding: [10, 6, 10, 6] },
})

type ReportTournament = Pick<TournamentRow, 'ToName' | 'ToWhere' | 'ToVenue' | 'ToWhenFrom' | 'ToWhenTo'>

function buildTournamentMeta({ ToWhere, ToVenue, ToWhenFrom, ToWhenTo }: ReportTournament) {
  const dates = [...new Set([ToWhenFrom, ToWhenTo].filter(Boolean))].join(' – ')
  return [ToWhere, ToVenue, dates].filter(Boolean).join(' • ')
}

interface Report {
  tournament?: ReportTournament | null
  title: string
  subtitle?: string
  /** What readers must know, in red. */
  notice?: string
  summary?: (SummaryItem | undefined)[]
  content: Block[]
  labels: Pick<DocumentLabels, 'generatedBy'>
  pageOrientation?: Orientation
}

/** A report with its heading on the first page, and the number of each page at its foot. */
export function buildRegistrationReportBase({
  tournament,
  title,
  subtitle,
  notice,
  summary = [],
  content,
  labels,
  pageOrientation = 'portrait',
}: Report): DocumentDescription {
  const pills = summary.filter((item) => item !== undefined).map(buildSummaryPill)
  const below = (text: string | undefined): Block[] =>
    text ? [{ text, style: 'reportSubtitle', margin: [0, 4, 0, 0] }] : []
  const heading: Block = {
    margin: [0, 0, 0, 16],
    stack: [
      { text: tournament?.ToName || 'Marwen', style: 'reportKicker' },
      { text: title, style: 'reportTitle', margin: [0, 4, 0, 0] },
      ...below(subtitle),
      ...below(tournament ? buildTournamentMeta(tournament) : ''),
      ...(notice ? [{ text: notice, style: 'notice', margin: [0, 6, 0, 0] } as Block] : []),
      ...(pills.length ? [{ columns: pills, columnGap: 8, margin: [0, 12, 0, 0] } as Block] : []),
      {
        margin: [0, 10, 0, 0],
        canvas: [
          { type: 'line', x1: 0, y1: 10, x2: pageOrientation === 'portrait' ? 547 : 794, y2: 10, lineColor: line },
        ],
      },
    ],
  }
  return {
    info: documentInfo(title),
    pageSize: 'A4',
    pageOrientation,
    pageMargins: [24, 22, 24, 28],
    styles: REPORT_STYLES,
    defaultStyle: { fontSize: 9, color: ink },
    footer: {
      margin: [24, 0, 24, 0],
      columns: [
        { text: labels.generatedBy, style: 'tinyNote' },
        { text: '{page} / {pages}', style: 'tinyNote', alignment: 'right' },
      ],
    },
    content: [heading, ...content],
  }
}

/** The band above a table, which stands again wherever that goes on. */
export const buildTableHeading = (title: string, meta = ''): Block => ({
  margin: [0, 0, 0, 6],
  stack: [
    {
      table: {
        widths: ['*'],
        body: [[{ text: title, style: 'sectionTitle', fillColor: REPORT_COLORS.sectionFill, margin: [0, 0, 0, 1] }]],
      },
      rules: { padding: [12, 10, 12, 4] },
    },
    ...(meta ? [{ text: meta, style: 'sectionMeta', margin: [12, 4, 12, 0] } as Block] : []),
  ],
})

/** The band above several tables; it stays with what follows. */
export const buildSectionHeader = (title: string, meta?: string): Block => ({
  ...buildTableHeading(title, meta),
  keepWithNext: true,
})

interface DataTable {
  /** Stands above the headers, and again with them on each page. */
  heading?: Block | undefined
  /** How many rows stay on one page each time. */
  groups?: number[] | undefined
  headers: string[]
  rows: Cell[][]
  /** In points without the inner spacing; columns of "*" share what is left. */
  widths: (number | '*')[]
  /** In place of the usual lines and spacing. */
  rules?: TableRules
  compact?: boolean
}

export function buildDataTable({
  heading,
  groups,
  headers,
  rows,
  widths,
  rules,
  compact = false,
}: DataTable): TableBlock {
  const alignments = rows[0]?.map(({ alignment }) => alignment) ?? []
  const header = headers.map(
    (text, column): TextBlock => ({
      text,
      style: 'tableHeader',
      alignment: alignments[column] ?? 'left',
      margin: [0, 1, 0, 1],
    }),
  )
  return {
    table: {
      ...(heading && { heading }),
      ...(groups && { groups }),
      headerRows: 1,
      keepWithHeaderRows: 1,
      widths,
      body: [header, ...rows],
    },
    rules: {
      lines: { header: 0.75, rows: 0.75, bottom: 0.75 },
      lineColor: line,
      headerFill,
      padding: compact ? [5, 4, 5, 4] : [7, 5, 7, 5],
      ...rules,
    },
  }
}

/** A column, with what it shows of each row. */
export interface Column<Row> {
  header: string
  /** In points without the inner spacing; columns of "*" share what is left. */
  width: number | '*'
  cell: (row: Row) => Cell
}

export const buildColumnTable = <Row>(
  columns: readonly Column<Row>[],
  rows: readonly Row[],
  look: Pick<DataTable, 'heading' | 'groups' | 'rules' | 'compact'> = {},
) =>
  buildDataTable({
    headers: columns.map(({ header }) => header),
    widths: columns.map(({ width }) => width),
    rows: rows.map((row) => columns.map(({ cell }) => cell(row))),
    ...look,
  })

/** A ready cell of a data table. */
export const tableCell = (
  value: string | number | null | undefined,
  style: TextStyle & { muted?: boolean } = {},
): Cell => {
  const { muted = false, ...look } = style
  return { text: safeText(value, ''), style: muted ? 'tableCellMuted' : 'tableCell', ...look }
}
