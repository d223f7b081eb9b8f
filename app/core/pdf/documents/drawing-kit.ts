import { sum } from '../../collections'
import type { Alignment, Block, DrawingBlock, Shape } from '../description'
import { code39Widths } from './code39'
import { MM, textWidth } from './text-width'

// Forms whose lines and texts stand at exact places on the paper. Places and sizes are millimetres from the page's top
// left corner, sizes of letters points.

export const LINE = '#333333'
/** The usual width of a line. */
export const LW = 0.1
const THICK = 0.5
const LINE_HEIGHT = 1.17
const SMALLEST = 4
/** Nobody reads smaller letters at a target. */
export const LEGIBLE = 6
/** Letters get smaller only where a text needs more than this part of its room in addition. */
const NARROWEST = 0.75

/** The blank form, or what is written into it. */
export interface Layers {
  showTemplate: boolean
  showData: boolean
}
type Layer = 'tpl' | 'data' | 'all'

interface CellOptions {
  layer?: Layer
  size?: number
  bold?: boolean
  italic?: boolean
  align?: 'L' | 'C' | 'R'
  valign?: 'T' | 'B'
  fill?: string
  /** The cell's own layer where it is left out. */
  fillLayer?: Layer
  /** "1" for all sides, or some of T, B, L and R. */
  border?: string
}

interface Line {
  text: string | { text: string; bold?: boolean }[]
  bold?: boolean
  align?: 'L' | 'C' | 'R'
}

const ALIGNMENTS: Record<'L' | 'C' | 'R', Alignment> = { L: 'left', C: 'center', R: 'right' }

/** The size and the spacing of letters with which a line fits into its room: it gets narrower first, then smaller. */
export function condense(text: string, size: number, bold: boolean, room: number) {
  const need = textWidth(text, size, bold)
  if (need <= room) return { fontSize: size }
  const ratio = room / need
  const fontSize = ratio < NARROWEST ? Math.max(SMALLEST, (size * ratio) / NARROWEST) : size
  const excess = Math.max(0, textWidth(text, fontSize, bold) - room)
  return { fontSize, characterSpacing: (-excess * MM) / Math.max(1, text.length) }
}

/** A text on the one line or the two on which its letters are larger. What is too long even so ends in "…". */
function fitInto(text: string, size: number, bold: boolean, room: number, height: number) {
  const line = { text, ...condense(text, size, bold, room) }
  const most = Math.min(size, (height * MM) / (2 * LINE_HEIGHT))
  if (most <= line.fontSize) return [line]

  const splits = [...text.matchAll(/(?<=\p{L}-)(?=\p{L})|\s+/gu)].map(({ 0: gap, index }): [string, string] => [
    text.slice(0, index),
    text.slice(index + gap.length),
  ])
  if (!splits.length) return [line]

  const longer = (split: string[]) => Math.max(...split.map((half) => textWidth(half, most, bold)))
  const even = splits.reduce((best, split) => (longer(split) < longer(best) ? split : best))
  const fitting = (most * room) / longer(even) / NARROWEST
  const fontSize = Math.max(Math.min(most, LEGIBLE), Math.min(most, fitting))
  const fits = (half: string) => textWidth(half, fontSize, bold) * NARROWEST <= room + 1e-6
  const halves = even.every(fits) ? even : (splits.findLast(([first]) => fits(first)) ?? splits[0]!)
  return halves.map((half) => {
    let kept = half
    while (kept.length > 1 && !fits(kept)) kept = `${kept.replace(/.…?$/u, '').trimEnd()}…`
    return { text: kept, ...condense(kept, fontSize, bold, room) }
  })
}

/** The words of a line on as many lines as the width asks for. */
function wrap({ text, bold }: Line, size: number, width: number): Line['text'][] {
  if (typeof text !== 'string') return [text]
  const lines: string[] = []
  let line = ''
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const longer = line ? `${line} ${word}` : word
    if (line && textWidth(longer, size, bold) > width) {
      lines.push(line)
      line = word
    } else line = longer
  }
  return [...lines, line]
}

/** Draws into a page's list of blocks, whatever of it belongs to a layer that is shown. */
export function kit(nodes: Block[], { showTemplate, showData }: Layers) {
  const shows = (layer: Layer) => layer === 'all' || (layer === 'tpl' ? showTemplate : showData)

  let drawing: DrawingBlock | undefined

  /** Shapes that follow each other make one block. */
  function draw(shape: Shape) {
    if (!drawing || nodes.at(-1) !== drawing) {
      drawing = { absolutePosition: { x: 0, y: 0 }, canvas: [] }
      nodes.push(drawing)
    }
    drawing.canvas.push(shape)
  }

  const rect = (x: number, y: number, w: number, h: number) =>
    ({ type: 'rect', x: x * MM, y: y * MM, w: w * MM, h: h * MM }) as const

  function line(x1: number, y1: number, x2: number, y2: number, width = LW) {
    if (!showTemplate) return
    const ends = { x1: x1 * MM, y1: y1 * MM, x2: x2 * MM, y2: y2 * MM }
    draw({ type: 'line', ...ends, lineWidth: width * MM, lineColor: LINE })
  }

  function box(x: number, y: number, w: number, h: number, width = LW) {
    if (showTemplate) draw({ ...rect(x, y, w, h), lineWidth: width * MM, lineColor: LINE })
  }

  function border(x: number, y: number, w: number, h: number, sides: string) {
    if (sides === '1') return box(x, y, w, h)
    if (sides.includes('T')) line(x, y, x + w, y)
    if (sides.includes('B')) line(x, y + h, x + w, y + h)
    if (sides.includes('L')) line(x, y, x, y + h)
    if (sides.includes('R')) line(x + w, y, x + w, y + h)
  }

  return {
    line,
    box,

    /** A box that is drawn with a thick line. */
    thickBox: (x: number, y: number, w: number, h: number) => box(x, y, w, h, THICK),

    /** Rows of boxes to write in, as wide as it is said; each of their lines is drawn once. */
    grid(x: number, y: number, widths: readonly number[], rows: number, h: number) {
      const right = x + sum(widths)
      box(x, y, right - x, rows * h)
      for (let row = 1; row < rows; row++) line(x, y + row * h, right, y + row * h)
      let edge = x
      for (const width of widths.slice(0, -1)) {
        edge += width
        line(edge, y, edge, y + rows * h)
      }
    },

    /** A text in a box of its own; a long one gets narrower. */
    cell(x: number, y: number, w: number, h: number, text: string | number, options: CellOptions = {}) {
      const { layer = 'tpl', size = 8, bold = false, italic = false, align = 'L', valign, fill } = options
      if (fill && shows(options.fillLayer ?? layer)) draw({ ...rect(x, y, w, h), lineWidth: 0, color: fill })
      if (options.border) border(x, y, w, h, options.border)
      if (text === '' || !shows(layer)) return

      const lines = fitInto(String(text), size, bold, Math.max(1, w - 0.6), h)
      const lineHeight = LINE_HEIGHT * lines[0]!.fontSize
      const free = h * MM - lines.length * lineHeight
      const offset = valign === 'T' ? 0 : valign === 'B' ? free : free / 2
      const top = y * MM + Math.max(offset, -0.2 * lineHeight)
      for (const [index, line] of lines.entries()) {
        nodes.push({
          ...line,
          absolutePosition: { x: x * MM, y: top + index * lineHeight },
          width: w * MM,
          noWrap: true,
          bold,
          italics: italic,
          alignment: ALIGNMENTS[align],
          margin: align === 'R' ? [0, 0, 0.3 * MM, 0] : [0.3 * MM, 0, 0, 0],
        })
      }
    },

    /** Lines that are wrapped to the width of their box and stand in its middle. */
    lines(
      x: number,
      y: number,
      w: number,
      h: number,
      given: Line[],
      { layer = 'tpl', size = 8, border: framed }: Pick<CellOptions, 'layer' | 'size' | 'border'> = {},
    ) {
      if (framed) box(x, y, w, h)
      if (!shows(layer)) return
      const printed = given.flatMap((line) => wrap(line, size, w - 1).map((text) => ({ ...line, text })))
      const lineHeight = LINE_HEIGHT * size
      const top = y * MM + (h * MM - printed.length * lineHeight) / 2
      for (const [index, { text, bold = false, align = 'C' }] of printed.entries()) {
        nodes.push({
          text,
          absolutePosition: { x: x * MM, y: top + index * lineHeight },
          width: w * MM,
          fontSize: size,
          bold,
          alignment: ALIGNMENTS[align],
          margin: [0.5 * MM, 0, 0.5 * MM, 0],
        })
      }
    },

    circle(x: number, y: number, r: number) {
      if (!showTemplate) return
      draw({ type: 'ellipse', x: x * MM, y: y * MM, r1: r * MM, r2: r * MM, lineWidth: LW * MM, lineColor: LINE })
    },

    roundRect(x: number, y: number, w: number, h: number, r: number) {
      if (!showTemplate) return
      draw({ ...rect(x, y, w, h), r: Math.min(r, w / 2, h / 2) * MM, lineWidth: LW * MM, lineColor: LINE })
    },

    svg(svg: string, x: number, y: number, w: number, { layer = 'tpl' }: { layer?: Layer } = {}) {
      if (shows(layer)) nodes.push({ svg, absolutePosition: { x: x * MM, y: y * MM }, width: w * MM })
    },

    image(image: string, x: number, y: number, w: number, h: number, { layer = 'tpl' }: { layer?: Layer } = {}) {
      if (!image || !shows(layer)) return
      nodes.push({ image, absolutePosition: { x: x * MM, y: y * MM }, width: w * MM, height: h * MM })
    },

    /** The text in Code 39, as wide and as high as it is said. */
    barcode(text: string, x: number, y: number, w: number, h: number) {
      if (!showData) return
      const widths = code39Widths(`*${text}*`)
      const unit = (w * MM) / sum(widths)
      draw({
        type: 'bars',
        x: x * MM,
        y: y * MM,
        h: h * MM,
        widths: widths.map((width) => width * unit),
        color: '#000000',
      })
    },
  }
}
export type Kit = ReturnType<typeof kit>
