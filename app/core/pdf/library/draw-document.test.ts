import { expect, test } from 'vitest'
import { textsOf } from '../../../../tests/support/pdf-text'
import { buildDataTable, buildRegistrationReportBase, buildSectionHeader, tableCell } from '../documents/report-frame'
import { drawDocument } from './draw-document'

const linesOf = (count: number) =>
  buildDataTable({
    headers: ['Name'],
    widths: ['*'],
    rows: Array.from({ length: count }, (_, row) => [tableCell(row)]),
  })

test.each([30, 31, 32, 33, 34, 35, 36, 37])('keeps headings with their table below %i lines', async (lines) => {
  const report = buildRegistrationReportBase({
    title: 'Archers',
    labels: { generatedBy: 'Marwen' },
    content: [linesOf(lines), buildSectionHeader('Barebow'), { text: 'Women', keepWithNext: true }, linesOf(1)],
  })
  const pages = await textsOf(await drawDocument(report))
  const withHeading = pages.find((texts) => texts.includes('Barebow'))
  expect(withHeading?.slice(-6, -2)).toEqual(['Barebow', 'Women', 'Name', '0'])
})
