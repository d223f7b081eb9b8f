/*
 * Builds the printable field plan. Each session in scope becomes a model, colours are then
 * assigned once over the segments of all models, and only after that is each model turned into a
 * section of heading, legend and grid tables. The sections are finally strung together with page
 * breaks between them. If no session is in scope, one section with a heading and a short notice
 * takes their place, so the document has content in either case.
 */
import type { Translate } from '../../i18n/i18n'
import { type Block, type DocumentDescription, documentInfo, type Orientation } from '../description'
import type { DocumentLabels } from '../labels'
import type { PdfContext } from '../pdf-context'
import { buildColorKey, buildSessionPlanModel, type PlanSegment, type SessionPlanModel } from './field-plan'
import { assignColors, buildGridChunk, type SegmentColors, splitModelIntoGridChunks } from './field-plan-grid'
import { getSessionLabel } from './row-labels'

const GREY = '#666666'
/** Small letters in a lighter grey would not be read on paper. */
const DARK = '#444444'

const centred = (text: string, style: string, above: number, below = 0): Block => ({
  text,
  style,
  alignment: 'center',
  margin: [0, above, 0, below],
})

function buildHeader({ tournament, labels }: PdfContext): Block {
  // Missing parts of the place are dropped before joining, so no stray separators appear; if all
  // three are missing, the header leaves the whole line out.
  const place = [tournament?.ToComDescr, tournament?.ToVenue, tournament?.ToWhere].filter(Boolean).join(' · ')
  return {
    stack: [
      centred(tournament?.ToName || 'Marwen', 'title', 8),
      ...(place ? [centred(place, 'subtitle', 1)] : []),
      centred(labels.fieldTitle, 'subtitle', 1, 4),
    ],
  }
}

/**
 * Only what the heading reads, so that buildEmptySection can supply one without a whole model.
 */
type Heading = Pick<SessionPlanModel, 'sessionLabel' | 'sourceLabel' | 'targetCount' | 'note' | 'segments'>

function buildSessionHeading({ sessionLabel, sourceLabel, targetCount, note, segments }: Heading, t: Translate): Block {
  const counts = [
    t('pdf.field.targetCount', { count: targetCount }, 'Targets: {count}'),
    t('pdf.field.segmentCount', { count: segments.length }, 'Details: {count}'),
    sourceLabel,
  ]
  // The table with one empty cell is there for its top line alone, which draws a rule under the
  // heading. keepWithNext ties the heading to the block after it.
  return {
    unbreakable: true,
    keepWithNext: true,
    stack: [
      { ...centred(sessionLabel, 'subtitle', 4, 2), fontSize: 15, bold: true, color: '#222222' },
      centred(counts.join('   •   '), 'meta', 0),
      ...(note ? [centred(note, 'small', 2)] : []),
      {
        margin: [0, 6, 0, 8],
        table: { widths: ['*'], body: [[{ text: '' }]] },
        rules: { lines: { top: 0.6 }, lineColor: '#b0b0b0', padding: [0, 0, 0, 0] },
      },
    ],
  }
}

const formatLegendLabel = ({ distanceLabel, categoryLabel, faceLabel }: PlanSegment, labels: DocumentLabels) =>
  [distanceLabel || labels.distance, categoryLabel, faceLabel].filter(Boolean).join(' · ')

const legendEntry = (segment: PlanSegment, color: string, labels: DocumentLabels): Block => ({
  margin: [0, 0, 0, 4],
  columnGap: 3,
  columns: [
    { width: 12, canvas: [{ type: 'rect', x: 0, y: 1, w: 10, h: 7, r: 1, color }] },
    { width: '*', text: formatLegendLabel(segment, labels), style: 'tiny' },
  ],
})

/** Which colour means what; what does not fit stands in the grid alone. */
function buildLegend(
  { segments, orientation }: SessionPlanModel,
  colors: SegmentColors,
  labels: DocumentLabels,
): Block {
  // A landscape page takes up to 14 entries in 4 columns, a portrait page up to 12 in 3.
  const [most, columns] = orientation === 'landscape' ? [14, 4] : [12, 3]
  // A Map keeps the last value set for a key, so going through the segments backwards leaves the
  // first segment of each colour key. That also mixes up the order, which the sort below restores
  // by position in the plan. The sort finds segments by identity, so they must not be copied on
  // the way.
  const different = [...new Map(segments.toReversed().map((segment) => [buildColorKey(segment), segment])).values()]
  const entries = different
    .sort((one, other) => segments.indexOf(one) - segments.indexOf(other))
    .slice(0, most)
    .map((segment) => legendEntry(segment, colors.get(buildColorKey(segment))!, labels))
  // Entries run down the columns, not across. With 14 entries in 4 columns each stack takes 4,
  // which gives 4, 4, 4 and 2. Rounding up can leave fewer stacks than columns: 5 entries make
  // stacks of 2, 2 and 1.
  const size = Math.ceil(entries.length / columns)
  const stacks = Array.from({ length: Math.ceil(entries.length / size) }, (_, index) => ({
    width: '*' as const,
    stack: entries.slice(index * size, (index + 1) * size),
  }))
  return { columns: stacks, columnGap: 8, margin: [0, 0, 0, 6] }
}

const emptyText = (text: string, above: number): Block => ({ text, margin: [0, above, 0, 0] })

interface Section {
  orientation: Orientation
  content: Block[]
}

function buildSessionSection(model: SessionPlanModel, colors: SegmentColors, { labels, t }: PdfContext): Section {
  const { orientation, segments } = model
  const heading = buildSessionHeading(model, t)
  // Returning here means that the legend and the grids below are built only for a session that has
  // segments.
  if (!segments.length) return { orientation, content: [heading, emptyText(labels.noFieldAssignments, 14)] }
  const grids = splitModelIntoGridChunks(model).map(
    (chunk): Block => ({ ...buildGridChunk(chunk, orientation, colors, labels), margin: [0, 0, 0, 10] }),
  )
  return { orientation, content: [heading, buildLegend(model, colors, labels), ...grids] }
}

function buildEmptySection({ selectedSession, labels, t }: PdfContext): Section {
  const heading = {
    sessionLabel: getSessionLabel(selectedSession, labels),
    sourceLabel: labels.fieldSourceAuto,
    targetCount: 0,
    note: '',
    segments: [],
  }
  return {
    orientation: 'portrait',
    content: [buildSessionHeading(heading, t), emptyText(labels.noFieldAssignments, 16)],
  }
}

/** What stands on which targets, one session a page. */
export function buildFieldOfPlayDocument(context: PdfContext): DocumentDescription {
  const { sessions, selectedSessionId, pdfOptions, labels } = context
  const { sessionScope, sourceMode = 'auto' } = pdfOptions
  // A session whose SesOrder is 0 or missing is left out even when the scope is "all". With any
  // other scope only the session with the selected number remains.
  const models = sessions
    .filter(({ SesOrder }) => SesOrder && (sessionScope === 'all' || SesOrder === selectedSessionId))
    .map((session) => buildSessionPlanModel(context, session, sourceMode))
  // Done over all sessions together, not one by one, so that the same colour key has the same
  // colour on every page. The legend and the grid look their colours up here without a fallback,
  // so every segment that is drawn has to be included.
  const colors = assignColors(models.flatMap(({ segments }) => segments))
  const sections = models.length
    ? models.map((model) => buildSessionSection(model, colors, context))
    : [buildEmptySection(context)]
  const isLandscape = sections.some(({ orientation }) => orientation === 'landscape')
  // Sections after the first open with a page break and their own orientation, both set on the
  // heading, which therefore has to stay the first block of a section. The first needs no break,
  // as it already starts on a new page.
  return {
    info: documentInfo(labels.fieldTitle),
    pageSize: 'A4',
    pageOrientation: isLandscape ? 'landscape' : 'portrait',
    pageMargins: [16, 60, 16, 24],
    defaultStyle: { fontSize: 7 },
    styles: {
      title: { fontSize: 17, bold: true },
      subtitle: { fontSize: 9, color: GREY },
      meta: { fontSize: 8, color: GREY },
      label: { fontSize: 7, bold: true, color: DARK },
      small: { fontSize: 7, color: DARK },
      tiny: { fontSize: 7, color: DARK },
    },
    header: buildHeader(context),
    footer: {
      margin: [16, 0, 16, 0],
      columns: [
        { text: labels.generatedBy, fontSize: 6.5 },
        { text: '{page} / {pages}', fontSize: 6.5, alignment: 'right' },
      ],
    },
    content: sections.flatMap(({ orientation, content: [heading, ...rest] }, index) =>
      index
        ? [{ ...heading!, pageBreak: 'before', pageOrientation: orientation } as Block, ...rest]
        : [heading!, ...rest],
    ),
  }
}
