/*
 * Describes a one-page-wide tick list for the archers of one session. The rows are filtered by
 * session, sorted by target and letter, and then turned into cells by a list of column
 * definitions, which also supplies the headers and widths. The sort has to come before the
 * grouping, because the groups are passed on only as row counts and must match neighbouring rows.
 */
import { compareCodes, groupBy } from '../../collections'
import { licenceOf } from '../../engine/names'
import { type Alignment, type Cell, type DocumentDescription, documentInfo } from '../description'
import type { ArcherRow, PdfContext } from '../pdf-context'
import { getCategoryLabel, getSessionLabel, getTargetLabel } from './row-labels'

const MARGIN = 22.68
const INNER = 3
/**
 * Portrait A4 is 595.28 points wide, so 549.92 are left for the table. A change of page size,
 * orientation or side margins has to be followed here.
 */
const CONTENT_WIDTH = 595.28 - 2 * MARGIN

/** By place; whoever has none stands last, by name. */
export const compareRegistrationRows = (one: ArcherRow, other: ArcherRow) =>
  (one.QuTarget || Number.POSITIVE_INFINITY) - (other.QuTarget || Number.POSITIVE_INFINITY) ||
  compareCodes(one.QuLetter, other.QuLetter) ||
  one.EnFirstName.localeCompare(other.EnFirstName) ||
  one.EnName.localeCompare(other.EnName)

interface Column {
  header: string
  /** Of the page's content, in percent. */
  share: number
  cell: (row: ArcherRow) => string
  alignment?: Alignment
}

/**
 * The shares add up to 100; a new column has to take its share from the others, or the table
 * outgrows the page.
 */
const columnsOf = ({ labels }: PdfContext): Column[] => [
  { header: labels.lastName, share: 16, cell: ({ EnFirstName }) => EnFirstName },
  { header: labels.firstName, share: 16, cell: ({ EnName }) => EnName },
  { header: labels.licence, share: 10, cell: ({ EnCode }) => licenceOf(EnCode) },
  { header: labels.club, share: 20, cell: ({ CoName }) => CoName },
  { header: labels.category, share: 13, cell: (row) => getCategoryLabel(row, labels) },
  { header: labels.session, share: 8, cell: ({ QuSession }) => String(QuSession), alignment: 'center' },
  { header: labels.target, share: 8, cell: (row) => getTargetLabel(row, labels), alignment: 'center' },
  { header: labels.checked, share: 9, cell: () => '', alignment: 'center' },
]

/** The archers of a session by their places, to tick off. */
export function buildRegistrationListDocument(context: PdfContext): DocumentDescription {
  const { tournament, archers, selectedSession, selectedSessionId, labels } = context
  const columns = columnsOf(context)
  // The filter makes a new array, so the sort leaves the order of the context's archers alone. The
  // match is strict: 0 does not mean all sessions here.
  const rows = archers.filter(({ QuSession }) => QuSession === selectedSessionId).sort(compareRegistrationRows)
  // Only the first cell has a text and spans the row; the empty ones keep the row as long as the
  // header.
  const nobody: Cell[] = columns.map((_, index) =>
    index ? { text: '' } : { text: labels.noRegistrations, italics: true, colSpan: columns.length },
  )
  // Archers on one target form a group; one without a target gets the key -EnId and stands alone,
  // so targets 1, 1, 2, 0, 0 give the groups 2, 1, 1, 1. Each width is the share less the padding
  // on both sides and the line: 16 percent is 87.99 points, of which 81.49 remain.
  return {
    info: documentInfo(labels.registrationTitle),
    pageSize: 'A4',
    pageOrientation: 'portrait',
    pageMargins: [MARGIN, 52, MARGIN, MARGIN],
    defaultStyle: { fontSize: 7 },
    header: {
      alignment: 'center',
      stack: [
        { text: tournament?.ToName || 'Marwen', fontSize: 12, bold: true, margin: [MARGIN, 12, MARGIN, 0] },
        {
          text: `${labels.registrationTitle} — ${getSessionLabel(selectedSession, labels)}`,
          fontSize: 8,
          color: '#444444',
          margin: [MARGIN, 2, MARGIN, 6],
        },
      ],
    },
    footer: { text: '{page} / {pages}', fontSize: 7, alignment: 'right', margin: [0, 4, 24, 0] },
    content: [
      {
        table: {
          headerRows: 1,
          groups: [...groupBy(rows, ({ QuTarget, EnId }) => QuTarget || -EnId).values()].map(({ length }) => length),
          widths: columns.map(({ share }) => (share / 100) * CONTENT_WIDTH - 2 * INNER - 0.5),
          body: [
            columns.map(({ header, alignment }) => ({ text: header, alignment, bold: true, fillColor: '#f0f3f8' })),
            ...(rows.length
              ? rows.map((row) => columns.map(({ cell, alignment }) => ({ text: cell(row), alignment })))
              : [nobody]),
          ],
        },
        rules: {
          lines: { top: 0.5, header: 0.5, rows: 0.5, bottom: 0.5 },
          columnLines: 0.5,
          padding: [INNER, INNER, INNER, INNER],
        },
      },
    ],
  }
}
