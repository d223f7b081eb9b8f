import pdfMake from 'pdfmake/build/pdfmake'
import type { PlainShape } from '../description'

export type StraightShape = Extract<PlainShape, { type: 'line' | 'rect' }>

/** What takes up a path: PDFKit, on which the engine stands, or the engine's own measure, which knows no rectangles. */
interface Pen {
  moveTo(x: number, y: number): Pen
  lineTo(x: number, y: number): Pen
  rect?(x: number, y: number, w: number, h: number): Pen
}
interface Canvas extends Pen {
  path(path: string | readonly StraightShape[]): Pen
  text(text: string, x: number, y: number, options: { characterSpacing?: number; horizontalScaling?: number }): Pen
  widthOfString(text: string): number
}

function draw(pen: Pen, shape: StraightShape) {
  if (shape.type === 'line') pen.moveTo(shape.x1, shape.y1).lineTo(shape.x2, shape.y2)
  else if (pen.rect) pen.rect(shape.x, shape.y, shape.w, shape.h)
  else pen.moveTo(shape.x, shape.y).lineTo(shape.x + shape.w, shape.y + shape.h)
}

/** Teaches PDFKit what the engine does not pass on to it. */
export async function extendCanvas() {
  const document = await pdfMake.createPdf({ content: [] }).getStream()
  const canvas: Canvas = Object.getPrototypeOf(Object.getPrototypeOf(document))
  const { path: drawPath, text: drawText } = canvas

  /** A path may be a list of shapes, which is read sooner than the text of one. */
  canvas.path = function (path) {
    if (typeof path === 'string') return drawPath.call(this, path)
    for (const shape of path) draw(this, shape)
    return this
  }

  /** Letters that are pushed together run into each other: they get narrower, by as much as the spacing takes away. */
  canvas.text = function (text, x, y, options) {
    const { characterSpacing = 0 } = options
    if (characterSpacing >= 0) return drawText.call(this, text, x, y, options)
    const narrowed = 1 + (characterSpacing * [...text].length) / this.widthOfString(text)
    return drawText.call(this, text, x, y, { ...options, characterSpacing: 0, horizontalScaling: 100 * narrowed })
  }
}
