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
    return rows.flatMap((row, down) =>
      // Neighbours are one rectangle: a document has hundreds of thousands of squares.
      [...row.matchAll(/1+/g)].map(({ 0: dark, index }) => ({
        ...look,
        type: 'rect' as const,
        x: x + index * side,
        y: y + down * side,
        w: dark.length * side + OVERLAP,
        h: side + OVERLAP,
      })),
    )
  }
  return [shape]
}
