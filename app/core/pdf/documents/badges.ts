/*
 * Turns drawn cards, measured in millimetres, into blocks with fixed places on sheets, measured in
 * points. Each card takes the next slot of the layout, and its items are moved by that slot's
 * corner before they become shapes, texts, images or codes. Since blocks with a place take up no
 * room, nothing flows on to a new page by itself, and page breaks are put in by counting cards.
 */
import { type BadgeItem, type Box, zoneSquares } from '../../engine/badges/drawing'
import type { SheetLayout } from '../../engine/badges/sheet'
import type { Translate } from '../../i18n/i18n'
import {
  type Alignment,
  type Block,
  type DocumentDescription,
  documentInfo,
  type Shape,
  type TextStyle,
} from '../description'
import { qrSquares } from './qr-code'
import { MM } from './text-width'

/** A line's height, and the letters' widths, as parts of the type size. */
const LINE = 1.2
/**
 * Used for centring in place of LINE, since texts are set with a line height of 1.
 */
const DRAWN_LINE = 1.17
const LETTER = { bold: 0.6, regular: 0.54 }
const SMALLEST = 4
const ALIGNMENTS: Alignment[] = ['left', 'center', 'right']

/**
 * Rounds to hundredths of a point.
 */
const points = (millimetres: number) => Math.round(millimetres * MM * 100) / 100

/** The type size that keeps a line within its box, and that is not above `size`. */
export function fitSize(text: string, size: number, width: number, height: number, bold = false): number {
  const letters = Math.max(1, text.length)
  // Ten bold letters in a box of 60 by 10 mm could be about 28 points by width but 23.6 by height,
  // so a wished size of 30 becomes 23.6. The lower limit of SMALLEST wins over both, even where
  // the text then exceeds the box.
  const byWidth = (width * MM) / (letters * LETTER[bold ? 'bold' : 'regular'])
  return Math.max(SMALLEST, Math.min(size, byWidth, (height * MM) / LINE))
}

/**
 * The rectangle starts at 0, 0 because the canvas itself stands at the box's corner. `look` comes
 * last, so it can replace the line width of 0.
 */
const shapeAt = ({ x, y, w, h }: Box, look: Partial<Shape>): Block => ({
  absolutePosition: { x: points(x), y: points(y) },
  canvas: [{ type: 'rect', x: 0, y: 0, w: points(w), h: points(h), lineWidth: 0, ...look } as Shape],
})

/** A line of text in the middle of its box's height. */
function textIn({ x, y, w, h }: Box, text: string, fontSize: number, look: TextStyle): Block {
  // At 14 points a line is about 5.8 mm high, which leaves 2.1 mm above it in a box of 10 mm. A
  // line higher than its box starts at the box's top instead of above it.
  const above = Math.max(0, (h - (fontSize * DRAWN_LINE) / MM) / 2)
  return {
    absolutePosition: { x: points(x), y: points(y + above) },
    width: points(w),
    text,
    fontSize,
    lineHeight: 1,
    noWrap: true,
    ...look,
  }
}

function imageNodes(box: Box, src: string, placeholder: boolean, photoLabel: string): Block[] {
  const { x, y, w, h } = box
  if (src) return [{ image: src, fit: [points(w), points(h)], absolutePosition: { x: points(x), y: points(y) } }]
  if (!placeholder) return []
  // With a height of 0, textIn adds no space above, so the label starts right here: 1.5 mm over
  // the middle, about half the height of a line at 7 points.
  const label = { x, y: y + h / 2 - 1.5, w, h: 0 }
  return [shapeAt(box, { color: '#EEEEEE' }), textIn(label, photoLabel, 7, { color: '#999999', alignment: 'center' })]
}

function zoneNodes(item: BadgeItem & { kind: 'zones' }, allZones: string): Block[] {
  const { w, h, zones, size = 14, fill } = item
  const color = `#${fill}`
  const look = { color: '#FFFFFF', bold: true, alignment: 'center' } as const
  // A star in first place stands for all zones: one bar with a label replaces the squares.
  if (zones[0] === '*') {
    return [shapeAt(item, { color, r: 3 }), textIn(item, allZones, fitSize(allZones, 14, w, h, true), look)]
  }
  // Letters take at most 0.7 of a square's height: in one 5 mm high, 14 points shrink to about
  // 9.9.
  return zoneSquares(item).flatMap((square) => [
    shapeAt(square, { color, r: 2 }),
    textIn(square, square.zone, Math.min(size, 0.7 * square.h * MM), look),
  ])
}

/** What a card's item looks like on the sheet, with the card's corner at `left` and `top`. */
function nodesFor(item: BadgeItem, left: number, top: number, t: Translate): Block[] {
  // From here on the coordinates count from the sheet's corner, so the helpers need not know about
  // cards.
  const placed = { ...item, x: left + item.x, y: top + item.y }
  switch (placed.kind) {
    case 'rect':
      return [shapeAt(placed, { color: `#${placed.fill}` })]
    case 'text': {
      const { text, size = 10, bold = false, align = 0, color, w, h } = placed
      // `align` is an index into ALIGNMENTS; one outside of it means left.
      const look = { bold, color: `#${color}`, alignment: ALIGNMENTS[align] ?? 'left' }
      return text ? [textIn(placed, text, fitSize(text, size, w, h, bold), look)] : []
    }
    case 'image':
      return imageNodes(placed, placed.src, placed.placeholder ?? false, t('acc.photo', 'Photo'))
    case 'qr': {
      // The code's side is the shorter one of the box, measured from its top left corner, so a box
      // that is not square keeps its spare room on the right or below.
      const { x, y, w, h, text } = placed
      // Badges get worn.
      const code = () => qrSquares(text, { side: points(Math.min(w, h)), level: 'M' }, t)
      return text ? [{ canvas: [code()], absolutePosition: { x: points(x), y: points(y) } }] : []
    }
    case 'zones':
      return placed.zones.length ? zoneNodes(placed, t('acc.allZones', 'All areas')) : []
  }
}

interface BadgeSheets {
  /** All of one size. */
  cards?: readonly { drawing: readonly BadgeItem[]; width: number; height: number }[]
  layout: SheetLayout
  title?: string
  /** Dashed lines to cut along, where several cards share a sheet. */
  frames?: boolean
}

/** Badges or back numbers, as many on a sheet as fit. */
export function buildBadgesDocument(
  { cards = [], layout: { paperW, paperH, xs, ys }, title = 'Badges', frames = true }: BadgeSheets,
  t: Translate,
): DocumentDescription {
  // Slots run along a row before the next row begins. The layout must give at least one x and one
  // y, as each card takes its slot from this list.
  const slots = ys.flatMap((y) => xs.map((x) => ({ x, y })))
  const pages = cards.map(({ drawing, width, height }, index): Block[] => {
    const { x, y } = slots[index % slots.length]!
    const frame = shapeAt({ x, y, w: width, h: height }, { lineWidth: 0.3, lineColor: '#BBBBBB', dash: { length: 2 } })
    // With six slots, the cards with index 6 and 12 start a page. The first card does not, or the
    // document would begin with an empty sheet.
    const startsPage = index > 0 && index % slots.length === 0
    return [
      ...(startsPage ? [{ text: '', pageBreak: 'before' } as Block] : []),
      ...(frames && slots.length > 1 ? [frame] : []),
      ...drawing.flatMap((item) => nodesFor(item, x, y, t)),
    ]
  })
  // The page has no margins because the cards' places already count from the paper's corner; the
  // text for an empty list brings its own.
  return {
    info: documentInfo(title),
    pageSize: { width: points(paperW), height: points(paperH) },
    pageOrientation: paperW > paperH ? 'landscape' : 'portrait',
    pageMargins: [0, 0, 0, 0],
    defaultStyle: { fontSize: 10 },
    content: cards.length
      ? pages.flat()
      : [{ text: t('acc.print.nobody', 'Nobody to print.'), margin: [20, 20, 20, 20] }],
  }
}
