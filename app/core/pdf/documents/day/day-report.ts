import { openTieNote } from '../../../engine/day/standings'
import type { Translate } from '../../../i18n/i18n'
import type { PrintedData } from '../../../prints/printed-data'
import type { Block, Cell, DocumentDescription, TableRules, TextStyle } from '../../description'
import { documentLabels } from '../../labels'
import {
  buildColumnTable,
  buildRegistrationReportBase,
  buildTableHeading,
  type Column,
  type SummaryItem,
  tableCell,
} from '../report-frame'
import { buildSessionLabel, safeText } from '../row-labels'

// What the lists of the competition day share.

export const centred = { alignment: 'center' } as const
export const toRight = { alignment: 'right' } as const

/** A value of a table, or a dash where there is none. */
export const valueCell = (
  value: string | number | null | undefined,
  look: TextStyle & { muted?: boolean } = {},
): Cell => tableCell(safeText(value), look)

/** A table with its heading. */
export const buildPart = <Row>(
  { title, meta }: { title: string; meta?: string },
  columns: readonly Column<Row>[],
  rows: readonly Row[],
  look: { rules?: TableRules; groups?: number[] } = {},
): Block[] => [
  {
    ...buildColumnTable(columns, rows, { ...look, compact: true, heading: buildTableHeading(title, meta) }),
    margin: [0, 0, 0, 10],
  },
]

/** Below a table: what is not settled yet about the places in it. */
export const openTieNotes = (ties: readonly string[], t: Translate) =>
  ties.map((names): Block => ({ text: openTieNote(names, t), style: 'notice', margin: [0, 0, 0, 10] }))

/** The headers of archers with their clubs, or of teams with who shoots for them. */
export function entrantHeaders(team: boolean, t: Translate): [name: string, club: string] {
  const { archer, club } = documentLabels(t)
  return team ? [t('prints.col.team', 'Team'), t('prints.col.members', 'Archers')] : [archer, club]
}

interface DayReport {
  title: string
  summary?: SummaryItem[]
  content: Block[]
  /** Stands in place of the content where there is none. */
  empty?: string
}

export const buildDayReport = (
  { tournament, notice }: Pick<PrintedData['medals'], 'tournament' | 'notice'>,
  { content, empty = '', ...report }: DayReport,
  t: Translate,
): DocumentDescription =>
  buildRegistrationReportBase({
    ...report,
    tournament,
    notice,
    content: content.length ? content : [{ text: empty, style: 'sectionMeta', margin: [0, 8, 0, 0] }],
    labels: documentLabels(t),
  })

export const nothingYet = (t: Translate) => t('prints.common.empty', 'Nothing to print yet.')

export const sessionTitle = (sessions: readonly { order: number; name: string }[], order: number, t: Translate) =>
  buildSessionLabel(order, sessions.find((session) => session.order === order)?.name ?? '', documentLabels(t))

export const noStandings = (t: Translate) =>
  t('prints.finals.noStandings', 'No final standings yet: the medal matches are not finished.')

/** The first three stand out; a mark stands beside the place, or in its stead. */
export const rankCell = (rank: number, mark = '') =>
  valueCell([rank || '', mark].filter(Boolean).join(' '), { ...centred, bold: 0 < rank && rank <= 3 })
