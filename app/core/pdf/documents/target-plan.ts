/*
 * Describes a landscape plan of the field: for each session a page of targets with their faces and
 * archers, then a table of the faces to take along. Requests come in fully prepared, and nothing
 * here counts faces or assigns places. sessionPages decides which of the two pages a session gets,
 * the row and cell builders fill them, and the last step flattens everything into one list with
 * page breaks. Widths are fixed in points and derived from one another, so that six targets fill a
 * row exactly.
 */
import { localDay } from '../../days'
import type { FaceOrder, FaceOrderRow } from '../../engine/field/face-order'
import type { I18n, Translate } from '../../i18n/i18n'
import { writeDay } from '../../i18n/typed'
import { type ButtPlace, buttSvg, LIGHT_BUTT } from '../../ui/target-face/butt'
import { faceIcon } from '../../ui/target-face/face'
import { type Block, type Cell, type DocumentDescription, documentInfo } from '../description'
import { condense } from './drawing-kit'
import { MM } from './text-width'

const GREY = '#666666'
const RESERVED = '#2563eb'
const FREE = '#9ba0b4'
const PER_ROW = 6
/**
 * An A4 sheet on its side is about 842 points wide, less the margins of 24 on either side. It has
 * to change together with pageMargins.
 */
const CONTENT_WIDTH = 794
const GAP = 10
/**
 * (794 - 5 x 10) / 6 = 124 points for each target.
 */
const CELL_WIDTH = (CONTENT_WIDTH - (PER_ROW - 1) * GAP) / PER_ROW
const LETTER_WIDTH = 12
const BUTT_WIDTH = 92
/**
 * Used both for the table's font size and for fitting the names; if the two differed, names would
 * be fitted for the wrong size.
 */
const NAME_SIZE = 7

export interface PlannedTarget {
  number: number
  /** "70 m", or nothing. */
  distance: string
  /** The faces on its butt; on a course there is none, and the pegs are named. */
  places?: readonly ButtPlace[]
  /**
   * Read only when places is missing.
   */
  pegs?: readonly string[]
  /** Who stands on each letter; without a text nobody does. */
  rows: readonly { letter: string; text?: string; wheelchair?: boolean; reserved?: boolean }[]
}

export interface PlannedSession {
  title: string
  subtitle: string
  letters: readonly string[]
  /** None for the face order alone. */
  targets?: readonly PlannedTarget[]
  /**
   * The margin is a percentage that is merely printed in the table's heading. The total is taken
   * as it comes and not raised by it.
   */
  order?: Pick<FaceOrder, 'rows' | 'total'> & { margin: number }
}

export interface TargetPlanRequest {
  tournament: { name: string; dates: string }
  sessions: readonly PlannedSession[]
}

/**
 * Empty parts vanish together with their separator: a target 3 without a distance reads "Target
 * 3", with no dot trailing behind.
 */
const joined = (...texts: string[]) =>
  texts
    .map((text) => text.trim())
    .filter(Boolean)
    .join(' · ')

/**
 * Texts that need a value from the request or the clock are functions. The page label is asked for
 * without values, as page numbers are unknown while the document is being described.
 */
const targetPlanLabels = (t: Translate) => ({
  title: t('field.plan.pdf.title', 'Target plan'),
  order: t('field.plan.faces.title', 'Face summary'),
  target: t('field.plan.target', 'Target'),
  reserved: t('field.plan.pdf.reserved', 'reserved'),
  legend: t('field.plan.pdf.legend', 'Hatching: reserved place · (W) wheelchair'),
  wheelchair: t('field.plan.pdf.wheelchairMark', '(W)'),
  face: t('field.plan.faces.face', 'Face'),
  archers: t('field.plan.pdf.archers', 'Archers'),
  start: t('field.plan.faces.startHelp', 'Pinned at the start'),
  spare: t('field.plan.faces.spare', 'Spare'),
  total: t('field.plan.faces.toOrder', 'To order'),
  margin: (margin: number) => t('field.plan.faces.marginNote', { margin }, 'margin {margin} %'),
  grandTotal: t('field.plan.faces.total', 'Total'),
  printed: (date: string) => t('field.plan.pdf.printed', { date }, 'Printed on {date}'),
  page: t('field.plan.pdf.page', 'Page {page}/{pages}'),
})
type Labels = ReturnType<typeof targetPlanLabels>

function placeLine({ text, wheelchair, reserved }: PlannedTarget['rows'][number], labels: Labels): Cell {
  // An empty place shows either that it is reserved or a dash. Once somebody stands there, the
  // reserved flag no longer shows in this line.
  if (!text) return reserved ? { text: labels.reserved, color: RESERVED } : { text: '—', color: FREE }
  // The mark is added before the line is fitted, so its width counts too.
  const line = wheelchair ? `${text} ${labels.wheelchair}` : text
  // The name column is 124 - 12 = 112 points wide, but condense works in millimetres, hence the
  // division: about 39.5. Without wrapping, each letter keeps to one line and the rows of
  // neighbouring targets stay level.
  return { text: line, noWrap: true, ...condense(line, NAME_SIZE, false, (CELL_WIDTH - LETTER_WIDTH) / MM) }
}

/** A target as it stands on the field, and who shoots there. */
function targetCell(
  { number, distance, places, pegs = [], rows }: PlannedTarget,
  letters: readonly string[],
  labels: Labels,
): Block {
  // The prefix holds the target's number, which keeps the ids of a session's butts apart. An empty
  // list of places still draws a butt; just a missing one leads to the pegs.
  const butt = places && buttSvg({ places, letters, inline: true, palette: LIGHT_BUTT, idPrefix: `t${number}` })
  return {
    width: CELL_WIDTH,
    stack: [
      { text: joined(`${labels.target} ${number}`, distance), style: 'cellTitle', margin: [0, 0, 0, 2] },
      butt
        ? { svg: butt.toString(), width: BUTT_WIDTH, alignment: 'center' }
        : { text: pegs.join(' / ') || '—', alignment: 'center' },
      {
        margin: [0, 3, 0, 0],
        fontSize: NAME_SIZE,
        table: {
          widths: [LETTER_WIDTH, CELL_WIDTH - LETTER_WIDTH],
          body: rows.map((row) => [{ text: row.letter, bold: true }, placeLine(row, labels)]),
        },
        rules: { padding: [0, 1, 0, 1] },
      },
    ],
  }
}

function targetRows({ targets = [], letters }: PlannedSession, labels: Labels): Block[] {
  // Fourteen targets give rows of 6, 6 and 2. A row moves to the next page as a whole, so no butt
  // is parted from its names. Cells have a fixed width, so a short last row is not stretched. No
  // targets means no rows.
  return Array.from({ length: Math.ceil(targets.length / PER_ROW) }, (_, row) => ({
    unbreakable: true,
    margin: [0, 0, 0, 10],
    columnGap: GAP,
    columns: targets.slice(row * PER_ROW, (row + 1) * PER_ROW).map((target) => targetCell(target, letters, labels)),
  }))
}

/**
 * The look comes last and may therefore override the alignment as well.
 */
const right = (text: string | number, look = {}): Cell => ({ text, alignment: 'right', ...look })

/**
 * The icon is taller than a line of text, so the label and the counts are all lowered by the same
 * 3 points to stay level with each other.
 */
const orderRow = ({ face, archers, start, spare, total }: FaceOrderRow): Cell[] => [
  {
    columnGap: 6,
    columns: [
      { svg: faceIcon(face, { inline: true, size: 16 }).toString(), width: 14 },
      { width: '*', text: face.label, margin: [0, 3, 0, 0] },
    ],
  },
  ...[archers, start, spare].map((count) => right(count, { margin: [0, 3, 0, 0] })),
  right(total, { bold: true, margin: [0, 3, 0, 0] }),
]

/** How many faces of each kind to take along. */
function orderTable({ rows, total, margin }: NonNullable<PlannedSession['order']>, labels: Labels): Block {
  const head = { style: 'tableHead' }
  // The right margin narrows the table to 794 - 240 = 554 points, of which the four number columns
  // take 350 and the faces the rest. The heading row is repeated if the table runs on to another
  // page. In the last row three empty cells fill the middle, as a row needs a cell for each of the
  // five columns.
  return {
    margin: [0, 0, 240, 0],
    fontSize: 9,
    table: {
      headerRows: 1,
      widths: ['*', 60, 90, 70, 130],
      body: [
        [
          { text: labels.face, ...head },
          right(labels.archers, head),
          right(labels.start, head),
          right(labels.spare, head),
          right(`${labels.total} (${labels.margin(margin)})`, head),
        ],
        ...rows.map(orderRow),
        [
          { text: labels.grandTotal, bold: true },
          ...[1, 2, 3].map(() => ({ text: '' })),
          right(total, { bold: true, fontSize: 10 }),
        ],
      ],
    },
    rules: {
      lines: { top: 0.8, header: 0.8, rows: 0.4, bottom: 0.4 },
      lineColor: '#c9c6bd',
      padding: [0, 4, 0, 4],
    },
  }
}

function planPage(session: PlannedSession, { name, dates }: TargetPlanRequest['tournament'], labels: Labels): Block[] {
  const { title, subtitle } = session
  // The heading and the rule below it come first, so this list has a block even without targets;
  // startPage relies on that.
  return [
    {
      margin: [0, 0, 0, 4],
      columns: [
        {
          width: '*',
          stack: [
            { text: joined(labels.title, title), style: 'title' },
            { text: joined(name, dates, subtitle), style: 'subtitle' },
          ],
        },
        { width: 'auto', text: 'Marwen', style: 'brand' },
      ],
    },
    {
      margin: [0, 0, 0, 8],
      canvas: [{ type: 'line', x1: 0, y1: 0, x2: CONTENT_WIDTH, y2: 0, lineWidth: 1.2 }],
    },
    ...targetRows(session, labels),
  ]
}

/**
 * Needs a session with an order, which sessionPages checks beforehand.
 */
const orderPage = ({ title, subtitle, order }: PlannedSession, name: string, labels: Labels): Block[] => [
  { text: joined(labels.order, title), style: 'title', margin: [0, 0, 0, 2] },
  { text: joined(name, subtitle), style: 'subtitle', margin: [0, 0, 0, 10] },
  orderTable(order!, labels),
]

/** The pages of a session, each with its blocks. */
function sessionPages(session: PlannedSession, tournament: TargetPlanRequest['tournament'], labels: Labels): Block[][] {
  // An order without rows counts as no order.
  const hasOrder = (session.order?.rows.length ?? 0) > 0
  // Targets with an order give two pages, and either of them alone gives one. A session with
  // neither still gets its heading, so each session yields at least one page.
  return [
    // The order alone needs no sheet with a heading and no targets.
    ...(session.targets?.length || !hasOrder ? [planPage(session, tournament, labels)] : []),
    ...(hasOrder ? [orderPage(session, tournament.name, labels)] : []),
  ]
}

/**
 * The break goes on a copy of the page's first block, which must therefore exist. Page 0 gets
 * none, or the document would open with a blank sheet. flatMap supplies the page's index across
 * all sessions, not within one.
 */
const startPage = ([first, ...rest]: Block[], page: number): Block[] => [
  page ? { ...first!, pageBreak: 'before' } : first!,
  ...rest,
]

/** For those who set up the field: every butt with its faces and archers, and the faces to take along. */
export function buildTargetPlanDocument(
  { tournament, sessions }: TargetPlanRequest,
  { t, getLocale }: Pick<I18n, 't' | 'getLocale'>,
): DocumentDescription {
  const labels = targetPlanLabels(t)
  const pages = sessions.flatMap((session) => sessionPages(session, tournament, labels))
  // Without sessions a single dash stands in for the content. The side margins fix the width that
  // the cells are reckoned from, and the footer repeats them to line up with the page.
  return {
    info: documentInfo(`${labels.title} - ${tournament.name.trim()}`, labels.title),
    pageSize: 'A4',
    pageOrientation: 'landscape',
    pageMargins: [24, 24, 24, 30],
    defaultStyle: { fontSize: 7.5 },
    styles: {
      title: { fontSize: 14, bold: true },
      subtitle: { fontSize: 8, color: GREY },
      brand: { fontSize: 8, color: GREY, alignment: 'right' },
      cellTitle: { fontSize: 8.5, bold: true, alignment: 'center' },
      tableHead: { fontSize: 8, bold: true, color: GREY },
      note: { fontSize: 7, color: GREY },
    },
    footer: {
      margin: [24, 8, 24, 0],
      columns: [
        { text: labels.legend, style: 'note' },
        {
          text: joined(labels.printed(writeDay(localDay(), getLocale())), labels.page),
          style: 'note',
          alignment: 'right',
        },
      ],
    },
    content: sessions.length ? pages.flatMap(startPage) : [{ text: '—' }],
  }
}
