/*
 * Draws small reports through the real engine and looks at what comes out, either as the texts of
 * each page or as the drawing steps. The tests cover what a description alone cannot show: where
 * pages break, how narrowed text and dark colours are drawn, and how wide a table really becomes.
 */
import { expect, test } from 'vitest'
import { stepsOf, textsOf } from '../../../../tests/support/pdf-text'
import type { Block } from '../description'
import {
  buildDataTable,
  buildRegistrationReportBase,
  buildSectionHeader,
  buildTableHeading,
  tableCell,
} from '../documents/report-frame'
import { drawDocument } from './draw-document'

/**
 * Each cell holds its row number from 0, so a table of one line reads "Name", "0".
 */
const linesOf = (count: number) =>
  buildDataTable({
    headers: ['Name'],
    widths: ['*'],
    rows: Array.from({ length: count }, (_, row) => [tableCell(row)]),
  })

// Each added line pushes the headings further down, so that the end of the page meets them at a
// different point each time.
test.each([30, 31, 32, 33, 34, 35, 36, 37])('keeps headings with their table below %i lines', async (lines) => {
  const report = buildRegistrationReportBase({
    title: 'Archers',
    labels: { generatedBy: 'Marwen' },
    content: [linesOf(lines), buildSectionHeader('Barebow'), { text: 'Women', keepWithNext: true }, linesOf(1)],
  })
  const pages = await textsOf(await drawDocument(report))
  const withHeading = pages.find((texts) => texts.includes('Barebow'))
  // The last two texts on the page are set aside; right before them must stand both headings, the
  // column's name and its one row.
  expect(withHeading?.slice(-6, -2)).toEqual(['Barebow', 'Women', 'Name', '0'])
})

test('a table that goes on names itself again, and rows that belong together stay on one page', async () => {
  const [targets, archers] = [12, 7]
  // 12 x 7 = 84 rows, each labelled with the number of its group and a dot. The dot lets the rows
  // be counted apart from the headings.
  const table = buildDataTable({
    heading: buildTableHeading('Morning'),
    headers: ['Name'],
    widths: ['*'],
    rows: Array.from({ length: targets * archers }, (_, row) => [tableCell(`${Math.floor(row / archers)}.`)]),
    groups: Array(targets).fill(archers),
  })
  const report = buildRegistrationReportBase({ title: '', labels: { generatedBy: '' }, content: [table] })
  const pages = await textsOf(await drawDocument(report))
  expect(pages.length).toBeGreaterThan(1)
  for (const texts of pages) {
    expect(texts).toEqual(expect.arrayContaining(['Morning', 'Name']))
    // A remainder would mean that a group of seven was split between two pages.
    expect(texts.filter((text) => text.endsWith('.')).length % archers).toBe(0)
  }
})

test('narrows long texts, and draws what is nearly black in black', async () => {
  const report = buildRegistrationReportBase({ title: '', labels: { generatedBy: '' }, content: [] })
  const line = { type: 'line', x1: 0, y1: 0, x2: 9, y2: 9 } as const
  const content: Block[] = [
    { text: 'MONTMORENCY', fontSize: 9, characterSpacing: -2, style: 'tinyNote' },
    {
      canvas: [
        { ...line, lineColor: '#333333' },
        { ...line, lineColor: '#2f6fed' },
      ],
    },
  ]
  // Without the footer its own colours stay out of the steps, and the list can be compared in
  // full.
  const steps = await stepsOf(await drawDocument({ ...report, footer: undefined, content }))
  const looks = steps.filter((step) => /Color|HScale|CharSpacing/.test(step))
  // Eleven letters at -2 lose 22 points of about 67, which leaves 67 per cent. The spacing itself
  // is no longer set, so no such step appears. The dark grey turns black, while the blue stays as
  // it is.
  expect(looks).toEqual([
    'setFillRGBColor #000000',
    expect.stringMatching(/^setHScale 67/),
    'setStrokeRGBColor #000000',
    'setStrokeRGBColor #2f6fed',
  ])
})

test('keeps all columns on the sheet, however long a word is', async () => {
  // Words without a space offer no place to wrap, which would push the columns off the sheet if
  // they took their natural width.
  const table = buildDataTable({
    headers: ['Name', 'Club', 'Signature'],
    widths: ['*', '*', 80],
    rows: [[tableCell('X'.repeat(40)), tableCell('Y'.repeat(60)), tableCell('')]],
  })
  const report = buildRegistrationReportBase({ title: '', labels: { generatedBy: '' }, content: [table] })
  const steps = await stepsOf(await drawDocument({ ...report, footer: undefined }))
  // Takes the last but one number of each path, the right edge of its bounds. Steps of another
  // kind add nothing.
  const rightEdges = steps.flatMap(
    (step) => /^constructPath .* .*,([\d.]+),[\d.]+$/.exec(step)?.slice(1).map(Number) ?? [],
  )
  // The sheet is 595 points wide with a margin of 24, so the widest path has to end at 571,
  // neither beyond it nor short of it.
  expect(Math.max(...rightEdges)).toBeCloseTo(595 - 24, 0)
})
