/*
 * Turns tables into the bytes of an xlsx workbook. Each sheet becomes one XML text, its cells
 * placed by column letters and row number; further texts list the sheets, the styles and how the
 * parts refer to each other, and `buildZip` packs them all. The parts have to agree on the paths
 * of the sheets and on the `rId` numbers, both derived from the order of the sheets.
 */
import { buildZip } from './zip'

type Cell = string | number | boolean | null | undefined

/** A table of a workbook. */
export interface Sheet {
  name: string
  columns: readonly { key: string; header: string }[]
  /** By the keys of the columns. A row whose `kind` is "group" heads those below it. */
  rows: readonly Readonly<Record<string, Cell>>[]
}

const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
const SCHEMAS = 'http://schemas.openxmlformats.org'
const MAIN = `xmlns="${SCHEMAS}/spreadsheetml/2006/main"`
const RELATIONS = `xmlns="${SCHEMAS}/package/2006/relationships"`
const PART_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'
const LONGEST_NAME = 31

/** Of the parts of every archive, the earliest that it can hold, so that equal tables make equal files. */
const DATE = new Date(1980, 0, 1)

/** What XML has no way to write, and would keep the whole workbook from opening. */
const FORBIDDEN = /[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu
const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
/**
 * Forbidden signs go first; thanks to the `u` flag a paired surrogate stays and a lone one is
 * dropped. A single pass over the four signs keeps the ampersand of a fresh entity from being
 * escaped again.
 */
const escaped = (text: string) => text.replace(FORBIDDEN, '').replace(/[&<>"]/g, (sign) => ENTITIES[sign]!)

/** A for the first column, AA for the 27th. */
function columnLetters(column: number): string {
  // No letter stands for zero, hence the minus 1. Column 28 leaves 27 % 26 = 1, a B, and before it
  // (27 - 1) / 26 = 1, an A: AB.
  const rest = (column - 1) % 26
  const before = column > 26 ? columnLetters((column - 1 - rest) / 26) : ''
  return before + String.fromCharCode(65 + rest)
}

function writeCell(value: Cell, place: string, isBold: boolean): string {
  const start = `<c r="${place}"${isBold ? ' s="1"' : ''}`
  // An empty cell still keeps its place and its bold format.
  if (value === undefined || value === null || value === '') return `${start}/>`
  // `Number.isFinite` converts nothing: 12 is a number here, while '12', true and NaN go on as
  // text.
  if (Number.isFinite(value)) return `${start}><v>${value}</v></c>`
  return `${start} t="inlineStr"><is><t xml:space="preserve">${escaped(String(value))}</t></is></c>`
}

const writeRow = (values: readonly Cell[], row: number, isBold: boolean) =>
  `<row r="${row}">${values.map((value, index) => writeCell(value, columnLetters(index + 1) + row, isBold)).join('')}</row>`

function writeSheet({ columns, rows }: Sheet): string {
  const heading = writeRow(
    columns.map(({ header }) => header),
    1,
    true,
  )
  const written = rows.map((row, index) =>
    writeRow(
      columns.map(({ key }) => row[key]),
      index + 2,
      row.kind === 'group',
    ),
  )
  // The heading adds one to the rows. Without columns, `columnLetters(0)` would yield `@`, so at
  // least A is named.
  const lastPlace = columnLetters(Math.max(1, columns.length)) + (rows.length + 1)
  return `<worksheet ${MAIN}><dimension ref="A1:${lastPlace}"/><sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetFormatPr defaultRowHeight="15"/><sheetData>${heading}${written.join('')}</sheetData></worksheet>`
}

/**
 * Cut before it is escaped, so a quotation mark counts as one character and no entity is torn.
 * Names have to differ even after the replacing and cutting.
 */
const nameOf = ({ name }: Sheet, index: number) =>
  name.replace(/[[\]:*?/\\]/g, ' ').slice(0, LONGEST_NAME) || `Sheet${index + 1}`

const relation = (id: number, type: string, target: string) =>
  `<Relationship Id="rId${id}" Type="${SCHEMAS}/officeDocument/2006/relationships/${type}" Target="${target}"/>`

const FONT = '<sz val="11"/><name val="Calibri"/>'
const FORMAT = 'numFmtId="0" fillId="0" borderId="0"'
/** The second format is bold. */
const STYLES = `<styleSheet ${MAIN}><fonts count="2"><font>${FONT}</font><font><b/>${FONT}</font></fonts><fills count="1"><fill><patternFill patternType="none"/></fill></fills><borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf ${FORMAT} fontId="0"/></cellStyleXfs><cellXfs count="2"><xf ${FORMAT} fontId="0" xfId="0"/><xf ${FORMAT} fontId="1" xfId="0" applyFont="1"/></cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`

/** The tables as a file for spreadsheet programs, one sheet each. Their names differ. */
export function buildXlsxWorkbookBytes(sheets: readonly Sheet[]): Uint8Array<ArrayBuffer> {
  // Relative to the folder `xl`, as the relationships of the workbook need them.
  const names = sheets.map((_, index) => `worksheets/sheet${index + 1}.xml`)
  const override = (part: string, type: string) =>
    `<Override PartName="/xl/${part}" ContentType="${PART_TYPE}.${type}+xml"/>`
  // With two sheets, rId1 and rId2 of the workbook's relationships lead to them and rId3 to the
  // styles; the list of sheets has to use the same numbers.
  const parts: Record<string, string> = {
    '[Content_Types].xml': `<Types xmlns="${SCHEMAS}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${override('workbook.xml', 'sheet.main')}${names.map((name) => override(name, 'worksheet')).join('')}${override('styles.xml', 'styles')}</Types>`,
    '_rels/.rels': `<Relationships ${RELATIONS}>${relation(1, 'officeDocument', 'xl/workbook.xml')}</Relationships>`,
    'xl/workbook.xml': `<workbook ${MAIN} xmlns:r="${SCHEMAS}/officeDocument/2006/relationships"><sheets>${sheets.map((sheet, index) => `<sheet name="${escaped(nameOf(sheet, index))}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`).join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships ${RELATIONS}>${names.map((name, index) => relation(index + 1, 'worksheet', name)).join('')}${relation(names.length + 1, 'styles', 'styles.xml')}</Relationships>`,
    'xl/styles.xml': STYLES,
    ...Object.fromEntries(sheets.map((sheet, index) => [`xl/${names[index]}`, writeSheet(sheet)])),
  }
  const texts = Object.entries(parts).map(([name, part]) => [name, DECLARATION + part])
  return buildZip(Object.fromEntries(texts), { date: DATE })
}
