/*
 * Turns a session's plan into tables that fit the width of a page. The range of targets is first
 * cut into chunks, and each chunk becomes one table with a row of numbers and three rows of
 * labels. Letter sizes are settled in three steps: a preset chosen by the number of targets, an
 * enlargement shared by the whole table, and a reduction for single cells whose words are still
 * too wide. Colours must be assigned beehand over all segments, because cells only look them up.
 * Inside a chunk segments count from 1, while chunkStart and chunkEnd keep the numbers used on the
 * field.
 */
import type { Cell, Orientation, TableBlock, TextBlock } from '../description'
import type { DocumentLabels } from '../labels'
import { buildColorKey, type PlanLabels, type PlanSegment, type SessionPlanModel } from './field-plan'
import { type Density, formatTrackText, type Track } from './field-plan-texts'
import { MM, textWidth } from './text-width'

const MAX_TARGETS_PER_ROW = 50
const CUSTOM_HEAVY_TARGETS_PER_ROW = 40
const CUSTOM_EXTREME_TARGETS_PER_ROW = 30

const INK = '#222222'
const LINE = '#555555'
const LINE_WIDTH = 0.55
const PADDING = 1
/**
 * The points left on an A4 page, about 595 by 842, after side margins of 16 each. The margins are
 * set in buildFieldOfPlayDocument, so both have to change together.
 */
const PAGE_WIDTHS = { portrait: 563, landscape: 810 }

const COLOR_PALETTE = [
  ...['#d7f9d1', '#ffd6a5', '#fdffb6', '#caffbf', '#9bf6ff', '#bdb2ff', '#ffc6ff', '#a0c4ff'],
  ...['#f1c0e8', '#cfbaf0', '#fde4cf', '#cdeac0', '#f8edeb', '#bee1e6', '#d8e2dc', '#faedcd'],
]

/** A colour by what stands on targets; as long as there are enough, no two things share one. */
export type SegmentColors = ReadonlyMap<string, string>

export function assignColors(segments: readonly PlanLabels[]): SegmentColors {
  const colors = new Map<string, string>()
  // Keys are handled in the order in which they first appear, so the same segments in the same
  // order get the same colours again.
  for (const key of new Set(segments.map(buildColorKey))) {
    let hash = 0
    for (const unit of key.split('')) hash = (hash << 5) - hash + unit.charCodeAt(0)
    // The sum can be negative, hence the absolute value before it becomes an index. A key "AB"
    // would give 65 × 31 + 66 = 2081, and 2081 % 16 = 1, the second colour.
    const usual = Math.abs(hash) % COLOR_PALETTE.length
    // The search starts at the usual colour and wraps round: from index 14 it tries 14, 15, 0, 1
    // and so on. Once all 16 are taken, a key shares its usual colour with another.
    const turned = [...COLOR_PALETTE.slice(usual), ...COLOR_PALETTE.slice(0, usual)]
    const taken = new Set(colors.values())
    colors.set(key, turned.find((color) => !taken.has(color)) ?? turned[0]!)
  }
  return colors
}

/** Some of a session's targets, as one table shows them. */
export interface GridChunk {
  chunkStart: number
  chunkEnd: number
  /** Cut to the chunk, and numbered from 1. */
  segments: PlanSegment[]
}

/** Whether many of the organiser's own labels are long, and need wider columns. */
export function isCustomHeavyModel(segments: readonly PlanSegment[]): boolean {
  const custom = segments.filter(({ sourceKind }) => sourceKind === 'custom')
  const long = custom.filter(({ categoryLabel, faceLabel }) => categoryLabel.length >= 6 || faceLabel.length >= 6)
  // Half of the custom segments, rounded down, but at least four: of 10 custom segments 5 must be
  // long, of 6 still 4. With fewer than four the answer is always no.
  return long.length >= Math.max(4, Math.floor(custom.length / 2))
}

export function resolveMaxTargetsPerRow({ segments, targetCount }: SessionPlanModel): number {
  // Up to 50 targets stay in one table even with long labels. Beyond that, long labels lower the
  // limit: 80 targets are cut into tables of up to 40, 90 or more into tables of up to 30.
  if (targetCount <= MAX_TARGETS_PER_ROW || !isCustomHeavyModel(segments)) return MAX_TARGETS_PER_ROW
  return targetCount >= 90 ? CUSTOM_EXTREME_TARGETS_PER_ROW : CUSTOM_HEAVY_TARGETS_PER_ROW
}

export function splitModelIntoGridChunks(model: SessionPlanModel): GridChunk[] {
  const size = resolveMaxTargetsPerRow(model)
  const last = model.firstTarget + model.targetCount - 1
  return Array.from({ length: Math.ceil(model.targetCount / size) }, (_, index) => {
    const chunkStart = model.firstTarget + index * size
    const chunkEnd = Math.min(chunkStart + size - 1, last)
    // Each segment is clipped to the chunk and renumbered. With chunks 1 to 50 and 51 to 70, a
    // segment from 45 to 60 becomes 45 to 50 in the first and 1 to 10 in the second. A segment
    // wholly outside ends up with its start after its end, which is how the filter recognises it.
    const segments = model.segments
      .map((segment) => ({
        ...segment,
        start: Math.max(segment.start, chunkStart) - chunkStart + 1,
        end: Math.min(segment.end, chunkEnd) - chunkStart + 1,
      }))
      .filter(({ start, end }) => start <= end)
    return { chunkStart, chunkEnd, segments }
  })
}

interface GridMetrics extends Density {
  leftLabelWidth: number
  /** The width of one target. */
  columnWidth: number
  numberFontSize: number
  labelFontSize: number
  trackFontSizes: Record<Track, number>
  /** Above and below the texts. */
  trackMargin: number
  padding: number
}

/**
 * The first pair is landscape before portrait. The last number serves twice, as margin inside the
 * label cells and as padding of the table, so raising it makes rows grow by both.
 */
const sizes = (
  [landscape, portrait]: [number, number],
  [numberFontSize, labelFontSize, distance, category, face]: [number, number, number, number, number],
  space: number,
) => ({
  labelWidths: { landscape, portrait },
  numberFontSize,
  labelFontSize,
  trackFontSizes: { distance, category, face },
  trackMargin: space,
  padding: space,
})

const SIZES = {
  customDense: sizes([42, 68], [4.1, 5.2, 4.2, 4.4, 4.2], 0),
  extremeCrowded: sizes([44, 68], [4.5, 5.5, 4.6, 5, 4.6], 0.5),
  veryCrowded: sizes([48, 68], [5, 5.8, 5, 5.6, 5], 0.5),
  crowded: sizes([52, 68], [5.6, 6.1, 5.6, 6.1, 5.6], 0.5),
  roomy: sizes([64, 68], [6.5, 6.8, 7, 7.5, 6.8], 2),
}

export function computeGridMetrics(
  { chunkStart, chunkEnd, segments }: GridChunk,
  orientation: Orientation,
): GridMetrics {
  const count = chunkEnd - chunkStart + 1
  // Judged on this chunk's segments alone, so two tables of one session can come out with
  // different presets.
  const customHeavy = isCustomHeavyModel(segments)
  const density = {
    crowded: count > 24,
    veryCrowded: count > 30,
    extremeCrowded: count > 42,
    customHeavy,
    customDense: customHeavy && count >= 45,
  }
  // The order of the names matters. A chunk of 45 targets is crowded, veryCrowded and
  // extremeCrowded at once, and the first match has to be the tightest.
  const tightest = (['customDense', 'extremeCrowded', 'veryCrowded', 'crowded'] as const).find((name) => density[name])
  const { labelWidths, ...metrics } = SIZES[tightest ?? 'roomy']
  const leftLabelWidth = labelWidths[orientation]
  // For 50 targets in landscape with the extremeCrowded preset this is (810 - 44) / 50, about 15.3
  // points.
  const columnWidth = (PAGE_WIDTHS[orientation] - leftLabelWidth) / count
  return { ...density, ...metrics, leftLabelWidth, columnWidth }
}

const TRACKS: Track[] = ['distance', 'category', 'face']
const LARGEST = 2
const LARGEST_LABEL = 8

/** How many times as large a word could be written over so many targets. */
const roomFor = (word: string, size: number, targets: number, { columnWidth }: GridMetrics) =>
  (targets * columnWidth - 2 * PADDING - LINE_WIDTH) / (textWidth(word, size, true) * MM || 1)

/** How many times as large each word of a segment could be written. */
const roomsIn = (track: Track, segment: PlanSegment, size: number, metrics: GridMetrics) =>
  formatTrackText(track, segment, metrics)
    .split(/\s+/)
    .map((word) => roomFor(word, size, segment.end - segment.start + 1, metrics))

/**
 * Gives the letters the size that nearly all columns take, so that the plan can be read on a board. The others
 * write smaller.
 */
function enlarge(metrics: GridMetrics, { chunkEnd, segments }: GridChunk): GridMetrics {
  // How many times larger each word could be written, narrowest first. Of 40 words the one at
  // index 4 decides, so the four narrowest don't hold back the rest; buildSegmentCell shrinks
  // those later.
  const rooms = segments
    .flatMap((segment) => TRACKS.flatMap((track) => roomsIn(track, segment, metrics.trackFontSizes[track], metrics)))
    .sort((one, other) => one - other)
  const usual = rooms[Math.floor(rooms.length / 10)] ?? LARGEST
  // The widest number, the last one, must also fit over a single target. If the words allow 1.4
  // and the number 1.7, everything grows by 1.4. The scale stays between 1 and 2, so this step
  // doesn't shrink anything.
  const scale = Math.max(1, Math.min(LARGEST, roomFor(String(chunkEnd), metrics.numberFontSize, 1, metrics), usual))
  const { distance, category, face } = metrics.trackFontSizes
  return {
    ...metrics,
    numberFontSize: scale * metrics.numberFontSize,
    labelFontSize: Math.min(LARGEST_LABEL, scale * metrics.labelFontSize),
    trackFontSizes: { distance: scale * distance, category: scale * category, face: scale * face },
  }
}

const textCell = (text: string, fillColor: string, look: Partial<TextBlock>): Cell => ({
  text,
  alignment: 'center',
  color: INK,
  fillColor,
  ...look,
})

const buildNumberCells = ({ chunkStart, chunkEnd }: GridChunk, { numberFontSize }: GridMetrics): Cell[] =>
  Array.from({ length: chunkEnd - chunkStart + 1 }, (_, index) =>
    textCell(String(chunkStart + index), '#f5f5f5', { fontSize: numberFontSize, noWrap: true }),
  )

/** A cell over so many targets, with the empty cells that it covers. */
const spanning = (cell: Cell, colSpan: number): Cell[] => [
  { ...cell, colSpan },
  ...Array.from({ length: colSpan - 1 }, () => ({ text: '' })),
]

function buildSegmentCell(track: Track, segment: PlanSegment, metrics: GridMetrics, colors: SegmentColors): Cell {
  const isTight = segment.sourceKind === 'custom' && metrics.crowded
  const usual = metrics.trackFontSizes[track]
  // Custom labels in crowded tables lose a little size, though not below 4.6 at this point: 6.1
  // becomes 5.3 in a crowded table, and 5.6 becomes 4.6 in a veryCrowded one.
  const fontSize = isTight ? Math.max(4.6, usual - (metrics.veryCrowded ? 1.2 : 0.8)) : usual
  // A word that is wider than its columns would push the last targets off the page.
  const room = Math.min(1, ...roomsIn(track, segment, fontSize, metrics))
  const [lineHeight, tightLineHeight] = track === 'category' ? [0.95, 0.88] : [1, 0.92]
  return textCell(formatTrackText(track, segment, metrics), colors.get(buildColorKey(segment))!, {
    bold: track === 'category',
    fontSize: room * fontSize,
    lineHeight: isTight ? tightLineHeight : lineHeight,
    margin: [0, metrics.trackMargin, 0, metrics.trackMargin],
  })
}

function buildTrackCells(
  track: Track,
  { chunkStart, chunkEnd, segments }: GridChunk,
  metrics: GridMetrics,
  colors: SegmentColors,
): Cell[] {
  const gap = (targets: number) => (targets > 0 ? spanning(textCell('', '#ffffff', {}), targets) : [])
  // The first target not yet covered by a cell. This relies on segments that are sorted by start
  // and don't overlap; otherwise the row would get more cells than the table has columns.
  let next = 1
  const cells = segments.flatMap((segment) => {
    const { start, end } = segment
    const before = gap(start - next)
    next = end + 1
    return [...before, ...spanning(buildSegmentCell(track, segment, metrics, colors), end - start + 1)]
  })
  // Fills up to the end of the chunk. With 20 targets and segments 3 to 6 and 7 to 12, the row is
  // a gap of 2, cells over 4 and 6, and a last gap of 20 + 1 - 13 = 8.
  return [...cells, ...gap(chunkEnd - chunkStart + 2 - next)]
}

/** One table: the numbers of the targets, and below them what stands there. */
export function buildGridChunk(
  chunk: GridChunk,
  orientation: Orientation,
  colors: SegmentColors,
  labels: DocumentLabels,
): TableBlock {
  // Computed once for the whole table, so that its rows share their sizes.
  const metrics = enlarge(computeGridMetrics(chunk, orientation), chunk)
  const labelled = (text: string, cells: Cell[]): Cell[] => [
    {
      text,
      style: 'label',
      fontSize: metrics.labelFontSize,
      margin: [0, 0, 4, 0],
      border: [false, false, false, false],
    },
    ...cells,
  ]
  const targets = chunk.chunkEnd - chunk.chunkStart + 1
  // The target columns split evenly what the label column leaves, which is the columnWidth that
  // the letter sizes were worked out with. The first column line is 0, so no line stands left of
  // the row labels, which have no borders of their own.
  return {
    unbreakable: true,
    table: {
      widths: [metrics.leftLabelWidth, ...Array.from({ length: targets }, () => '*' as const)],
      body: [
        labelled(labels.target, buildNumberCells(chunk, metrics)),
        ...TRACKS.map((track) => labelled(labels[track], buildTrackCells(track, chunk, metrics, colors))),
      ],
    },
    rules: {
      lines: { top: 0, header: LINE_WIDTH, rows: LINE_WIDTH, bottom: LINE_WIDTH },
      columnLines: [0, ...Array.from({ length: targets + 1 }, () => LINE_WIDTH)],
      lineColor: LINE,
      padding: [PADDING, metrics.padding, PADDING, metrics.padding],
    },
  }
}
