// A document as plain data: the page describes it, and a worker lays it out and draws it. Lengths are points.

/** Left, top, right and bottom. */
export type Sides = [left: number, top: number, right: number, bottom: number]
export type Orientation = 'portrait' | 'landscape'
export type Alignment = 'left' | 'center' | 'right'

export interface TextStyle {
  fontSize?: number
  bold?: boolean
  italics?: boolean
  color?: string
  /** The ground of a table's cell. */
  fillColor?: string
  alignment?: Alignment
  lineHeight?: number
  /** Below 0 it narrows the letters by as much as it would take from the space between them. */
  characterSpacing?: number
  margin?: Sides
}

interface Placed extends TextStyle {
  /** Names of the document's `styles`; a later one lies over those before it. */
  style?: string | string[]
  /** From the page's top left corner. Blocks that have a place take no room of the others. */
  absolutePosition?: { x: number; y: number }
  /** Of a column, or of a block that has a place. */
  width?: number | 'auto' | '*'
  pageBreak?: 'before' | 'after'
  /** From this block's page break on. */
  pageOrientation?: Orientation
  /** Whether it moves to the next page rather than be cut in two. */
  unbreakable?: boolean
  /** Whether it moves to the next page when it would stand last on its own, as the heading of a table. */
  keepWithNext?: boolean
}

export interface TextBlock extends Placed {
  text: string | number | (string | TextPart)[]
  noWrap?: boolean
}
export interface TextPart extends TextStyle {
  text: string
  style?: string | string[]
}

export interface StackBlock extends Placed {
  stack: Block[]
}

export interface ColumnsBlock extends Placed {
  columns: Block[]
  columnGap?: number
}

export interface TableBlock extends Placed {
  table: {
    /** Stands above the header, and again with it on each page. */
    heading?: Block
    body: Cell[][]
    widths?: (number | 'auto' | '*')[]
    /** How many rows stand again at the top of each page. */
    headerRows?: number
    /** How many rows stay on the page of the header. */
    keepWithHeaderRows?: number
    /** How many rows below the header stay on one page each time, where that is more than one. */
    groups?: number[]
    heights?: number | number[]
  }
  rules?: TableRules
}
/** A block in a table; rows that it spans hold an empty text in its other places. */
export type Cell = Block & { colSpan?: number; rowSpan?: number; border?: [boolean, boolean, boolean, boolean] }

/** The lines and the inner spacing of a table. No row is cut in two at the end of a page. */
export interface TableRules {
  /** The widths of the horizontal lines. */
  lines?: { top?: number; header?: number; rows?: number; bottom?: number }
  /** The width of all vertical lines, or of each, from the left edge on. */
  columnLines?: number | number[]
  lineColor?: string
  headerFill?: string
  padding?: Sides
}

interface ShapeLook {
  lineWidth?: number
  lineColor?: string
  color?: string
  dash?: { length: number }
}

export type PlainShape = ShapeLook &
  (
    | { type: 'rect'; x: number; y: number; w: number; h: number; r?: number }
    | { type: 'line'; x1: number; y1: number; x2: number; y2: number }
    | { type: 'ellipse'; x: number; y: number; r1: number; r2: number }
    | { type: 'polyline'; points: { x: number; y: number }[]; closePath?: boolean }
  )

/** Many rectangles of one look, which would be long to describe one by one. */
export type Pattern = ShapeLook &
  (
    | {
        type: 'bars'
        x: number
        y: number
        h: number
        /** Of bars and the spaces between them in turn. */
        widths: number[]
      }
    | {
        type: 'squares'
        x: number
        y: number
        side: number
        /** The dark ones of each row as 1, the others as 0. */
        rows: string[]
      }
  )

export type Shape = PlainShape | Pattern
export interface DrawingBlock extends Placed {
  canvas: Shape[]
}

export interface ImageBlock extends Placed {
  /** A data URI, or a name among the document's `images`. */
  image: string
  height?: number
  /** The room into which it is scaled. */
  fit?: [width: number, height: number]
}

export interface SvgBlock extends Placed {
  svg: string
}

export type Block = TextBlock | StackBlock | ColumnsBlock | TableBlock | DrawingBlock | ImageBlock | SvgBlock

export interface DocumentDescription {
  info: { title: string; subject: string; author: 'Marwen'; creator: 'Marwen' }
  pageSize: 'A4' | { width: number; height: number }
  pageOrientation: Orientation
  pageMargins: Sides
  content: Block[]
  styles?: Record<string, TextStyle>
  defaultStyle?: TextStyle
  /** On every page. In its texts, {page} and {pages} stand for the page's number and how many there are. */
  header?: Block
  footer?: Block
  /** Data URIs by name. */
  images?: Record<string, string>
}

export const documentInfo = (title: string, subject = title): DocumentDescription['info'] => ({
  title,
  subject,
  author: 'Marwen',
  creator: 'Marwen',
})
