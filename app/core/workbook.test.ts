/*
 * Unpacks the workbooks built here and reads their XML as text, so the tests see the very cells,
 * formats and names that a spreadsheet program would get.
 */
import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { buildXlsxWorkbookBytes } from './workbook'

const partsOf = (bytes: Uint8Array) =>
  Object.fromEntries(Object.entries(unzipSync(bytes)).map(([name, part]) => [name, strFromU8(part)]))

test('writes numbers as numbers and all else as text, without what XML forbids', () => {
  // 28 columns reach past Z, to AB.
  const columns = Array.from({ length: 28 }, (_, index) => ({ key: `c${index}`, header: `C${index}` }))
  const rows = [
    { c0: 12, c1: '12', c2: 'A & <b>\u0007\ud800', c27: -1.5 },
    { kind: 'group', c0: 'Women' },
  ]
  const parts = partsOf(buildXlsxWorkbookBytes([{ name: 'Scores', columns, rows }]))
  const sheet = parts['xl/worksheets/sheet1.xml']!
  expect(sheet).toContain('<dimension ref="A1:AB3"/>')
  // Maps each place to what follows it in its cell, so an empty cell without a format gives an
  // empty string.
  const cells = new Map([...sheet.matchAll(/<c r="(\w+)"(.*?)(?:\/>|<\/c>)/g)].map(([, place, rest]) => [place, rest]))
  expect(cells.get('A2')).toBe('><v>12</v>')
  expect(cells.get('B2')).toContain('t="inlineStr"><is><t xml:space="preserve">12</t>')
  expect(cells.get('C2')).toContain('>A &amp; &lt;b&gt;</t>')
  expect(cells.get('D2')).toBe('')
  expect(cells.get('AB2')).toBe('><v>-1.5</v>')
  expect(cells.get('A3')).toMatch(/^ s="1" t="inlineStr"/)
})

test('gives each sheet a name that spreadsheet programs take, and makes the same file of the same tables', () => {
  const sheet = (name: string) => ({ name, columns: [{ key: 'a', header: 'A' }], rows: [] })
  // Four signs become spaces, then 31 characters are kept, which ends the name after `and`;
  // quotation marks are escaped only later and count once.
  const sheets = [sheet('Recurve/Compound: [men] "A" and more'), sheet('')]
  const bytes = buildXlsxWorkbookBytes(sheets)
  const names = [...partsOf(bytes)['xl/workbook.xml']!.matchAll(/<sheet name="(.*?)"/g)].map(([, name]) => name)
  expect(names).toEqual(['Recurve Compound   men  &quot;A&quot; and', 'Sheet2'])
  // Holds only with a fixed date in the archive.
  expect(buildXlsxWorkbookBytes(sheets)).toEqual(bytes)
})
