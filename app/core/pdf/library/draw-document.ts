import pdfMake from 'pdfmake/build/pdfmake'
import roboto from 'pdfmake/build/vfs_fonts'
import type { Content, ContentTable, CustomTableLayout, TDocumentDefinitions } from 'pdfmake/interfaces'
import type {
  Block,
  Cell,
  DocumentDescription,
  PlainShape,
  Sides,
  TableBlock,
  TableRules,
  TextStyle,
} from '../description'
import { extendCanvas, type StraightShape } from './canvas'
import { plainShapes } from './plain-shapes'

pdfMake.addVirtualFileSystem(roboto)
// A document brings all that it shows.
pdfMake.setUrlAccessPolicy(() => false)

/** Up to this part of red, green and blue, of 255 each, a colour counts as black. */
const NEARLY_BLACK = 0x60
/** So do the greys of a report's small print, which stands on white ground. */
const SMALL_PRINT = 0x90

/** A black-and-white printer makes dots of any other colour, and thin lines and letters out of dots cannot be read. */
function inked(color: string, limit = NEARLY_BLACK): string {
  const digits = color.length === 4 ? color.replaceAll(/[^#]/g, '$&$&') : color
  return digits.match(/[^#]./g)!.every((part) => Number.parseInt(part, 16) <= limit) ? '#000000' : color
}

const inkedText = <Style extends TextStyle>(style: Style, limit?: number): Style =>
  style.color ? { ...style, color: inked(style.color, limit) } : style

const isStraight = (shape: PlainShape): shape is StraightShape =>
  shape.type === 'line' || (shape.type === 'rect' && !shape.r)

/** Shapes that follow each other in one look are drawn in one go: forms have them by the thousand. */
function drawingOf(shapes: readonly PlainShape[]): object[] {
  const drawn: object[] = []
  let last: { look: string; shapes: StraightShape[] } | undefined
  for (const shape of shapes) {
    const { lineWidth, color, dash } = shape
    const look = { lineWidth, color, dash, lineColor: shape.lineColor && inked(shape.lineColor) }
    const key = JSON.stringify(look)
    if (!isStraight(shape)) {
      last = undefined
      drawn.push({ ...shape, ...look })
    } else if (last?.look === key) {
      last.shapes.push(shape)
    } else {
      last = { look: key, shapes: [shape] }
      drawn.push({ type: 'path', d: last.shapes, ...look })
    }
  }
  return drawn
}

/** French amounts are grouped by a narrow blank, which the typeface lacks. */
const printable = (text: string) => text.replaceAll('\u202f', '\u00a0')

const PADDING: Sides = [4, 2, 4, 2]

const lineAt = ({ columnLines = 0 }: TableRules = {}, line: number) =>
  typeof columnLines === 'number' ? columnLines : (columnLines[line] ?? 0)

/** `headings` is the number of rows above the header that only name the table. */
function tableLayout(rules: TableRules, headings: number) {
  const { lines = {}, lineColor = '#000000', headerFill, padding = PADDING } = rules
  const { top = 0, header = 0, rows = 0, bottom = 0 } = lines
  const [left, above, right, below] = padding
  const isHeader = (row: number, { table }: ContentTable) => row >= headings && row < (table.headerRows ?? 0)
  return {
    hLineWidth: (line, node) => {
      if (line < headings) return 0
      if (line === headings) return top
      if (line === node.table.body.length) return bottom || (isHeader(line - 1, node) ? header : 0)
      return isHeader(line - 1, node) ? header : rows
    },
    vLineWidth: (line) => lineAt(rules, line),
    hLineColor: () => inked(lineColor),
    vLineColor: () => inked(lineColor),
    fillColor: (row, node) => (headerFill && isHeader(row, node) ? headerFill : null),
    paddingLeft: () => left,
    paddingTop: () => above,
    paddingRight: () => right,
    paddingBottom: () => below,
  } satisfies CustomTableLayout
}

/** What the other columns leave. The engine would widen it to its longest word, and push them off the sheet. */
const remainingWidth = () => Object.defineProperty({ width: '*' }, '_minWidth', { get: () => 0, set() {} })

/** A row of one cell, in which the block begins and ends where the other rows do. */
function wholeRow(block: Block, { rules, table }: TableBlock, border?: Cell['border']): Cell[] {
  const [left, above, right, below] = rules?.padding ?? PADDING
  const columns = table.body[0]!.length
  const cell: Cell = { stack: [block], margin: [-left, -above, -right, -below], colSpan: columns }
  return [border ? { ...cell, border } : cell, ...Array.from({ length: columns - 1 }, () => ({ text: '' }))]
}

/** The engine keeps no rows together but those of a table that stands in a row itself. */
function groupedRows(block: TableBlock): Cell[][] {
  const { table, rules } = block
  const { body, groups = [], headerRows = 0, widths = [] } = table
  // The table around them draws its edges.
  const columnLines = widths.map((_, line) => (line ? lineAt(rules, line) : 0))
  const inner: TableRules = { ...rules, lines: { rows: rules?.lines?.rows ?? 0 }, columnLines }
  let next = headerRows
  const grouped = groups.flatMap((size) => {
    const rows = body.slice(next, next + size)
    next += size
    return size > 1 ? [wholeRow({ table: { body: rows, widths }, rules: inner }, block)] : rows
  })
  return [...body.slice(0, headerRows), ...grouped, ...body.slice(next)]
}

function tableNode(described: TableBlock) {
  const { rules = {}, table, ...block } = described
  const { heading, groups, headerRows = 0, widths, ...rest } = table
  const headings = heading ? [wholeRow(heading, described, [false, false, false, true])] : []
  return {
    ...block,
    table: {
      ...rest,
      headerRows: headings.length + headerRows,
      dontBreakRows: true,
      widths: widths?.map((width) => (width === '*' ? remainingWidth() : width)),
      body: [...headings, ...groupedRows(described)].map((row) => row.map(nodeOf)),
    },
    layout: tableLayout(rules, headings.length),
  }
}

function textOf(text: string | number | (string | (TextStyle & { text: string }))[]) {
  if (!Array.isArray(text)) return printable(String(text))
  return text.map((part) =>
    typeof part === 'string' ? printable(part) : { ...inkedText(part), text: printable(part.text) },
  )
}

function partsOf(block: Block): Block[] {
  const parts = 'stack' in block ? block.stack : 'columns' in block ? block.columns : []
  return ('table' in block ? block.table.body.flat() : parts).flatMap((part) => [part, ...partsOf(part)])
}

/** The block as the engine knows it: a copy, since the engine writes into what it draws. */
function nodeOf(described: Block): Content {
  const { keepWithNext, ...block } = inkedText(described)
  // The engine tells of a block what follows it on its page, its own parts among that.
  const node = keepWithNext ? { ...block, headlineLevel: 1 + partsOf(block).length } : block
  if ('stack' in node) return { ...node, stack: node.stack.map(nodeOf) } as Content
  if ('columns' in node) return { ...node, columns: node.columns.map(nodeOf) } as Content
  if ('table' in node) return tableNode(node) as Content
  if ('canvas' in node) return { ...node, canvas: drawingOf(node.canvas.flatMap(plainShapes)) } as Content
  if (!('text' in node)) return node as Content
  const text = { ...node, text: textOf(node.text) }
  // Only as a column does a text keep to a width.
  if (!node.absolutePosition || node.width === undefined) return text as Content
  const { absolutePosition, ...column } = text
  return { absolutePosition, columns: [column] } as Content
}

const onEachPage = (block: Block | undefined) =>
  block &&
  ((page: number, pages: number) => {
    const text = JSON.stringify(block).replaceAll('{page}', String(page)).replaceAll('{pages}', String(pages))
    return nodeOf(JSON.parse(text))
  })

const inHeading = (block: Block): Block => ({ ...block, keepWithNext: false })

/** Headings that follow each other move to the next page as one. */
function joinHeadings(blocks: readonly Block[]): Block[] {
  const joined: Block[] = []
  for (const block of blocks) {
    const heading = joined.at(-1)
    if (!block.keepWithNext || !heading?.keepWithNext) joined.push(block)
    else joined.splice(-1, 1, { stack: [heading, block].map(inHeading), unbreakable: true, keepWithNext: true })
  }
  return joined
}
const standsAlone: TDocumentDefinitions['pageBreakBefore'] = ({ headlineLevel }, { getFollowingNodesOnPage }) =>
  headlineLevel !== undefined && getFollowingNodesOnPage().length < headlineLevel

function definitionOf(description: DocumentDescription): TDocumentDefinitions {
  const { content, styles = {}, defaultStyle = {}, header, footer, ...rest } = description
  return {
    ...rest,
    content: joinHeadings(content).map(nodeOf),
    styles: Object.fromEntries(Object.entries(styles).map(([name, style]) => [name, inkedText(style, SMALL_PRINT)])),
    defaultStyle: inkedText(defaultStyle),
    header: onEachPage(header),
    footer: onEachPage(footer),
    // The engine works long for it.
    ...(content.some(({ keepWithNext }) => keepWithNext) && { pageBreakBefore: standsAlone }),
  }
}

const ready = extendCanvas()

/** The document as a PDF file. `onProgress` hears which part of its pages is drawn, from 0 to 1. */
export async function drawDocument(
  description: DocumentDescription,
  onProgress: (done: number) => void = () => {},
): Promise<Uint8Array<ArrayBuffer>> {
  await ready
  pdfMake.setProgressCallback(onProgress)
  return new Uint8Array(await pdfMake.createPdf(definitionOf(description)).getBuffer())
}
