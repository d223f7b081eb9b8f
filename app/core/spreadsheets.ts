import { csvOf } from './csv'
import { buildXlsxWorkbookBytes, type Sheet } from './workbook'

const csvCell = (value: Sheet['rows'][number][string]) => (typeof value === 'number' ? value : String(value ?? ''))

/** A table for any program that reads spreadsheets. */
export const csvExport = (name: string, { columns, rows }: Sheet) => ({
  filename: `${name}.csv`,
  content: csvOf(
    [columns.map(({ header }) => header), ...rows.map((row) => columns.map(({ key }) => csvCell(row[key])))],
    ',',
  ),
  mimeType: 'text/csv;charset=utf-8',
})

export const WORKBOOK_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

/** A table as a workbook, which keeps numbers apart from texts. */
export const workbookExport = (name: string, sheet: Sheet) => ({
  filename: `${name}.xlsx`,
  bytes: buildXlsxWorkbookBytes([sheet]),
  mimeType: WORKBOOK_TYPE,
})
