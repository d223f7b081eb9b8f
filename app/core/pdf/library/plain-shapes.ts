import type { PlainShape, Shape } from '../description'

/** Squares overlap a little, so that no printer leaves a line between them. */
const OVERLAP = 0.05

/** The shapes of which a pattern is made. */
export function plainShapes(shape: Shape): PlainShape[] {
  if (shape.type === 'bars') {
    const { widths, x, y, h, ...look } = shape
    let left = x
    return widths.flatMap((w, index) => {
      left += w
      return index % 2 ? [] : [{ ...look, type: 'rect', x: left - w, y, w, h }]
    })
  }
  if (shape.type === 'squares') {
    const { rows, x, y, side, ...look } = shape
    const size = { w: side + OVERLAP, h: side + OVERLAP }
    return rows.flatMap((row, down) =>
      [...row].flatMap((square, across) =>
        square === '1' ? [{ ...look, type: 'rect', x: x + across * side, y: y + down * side, ...size }] : [],
      ),
    )
  }
  return [shape]
}
