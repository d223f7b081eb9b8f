import type { Paper } from './card-options'

/** Where the cards lie on a sheet, in millimetres. */
export interface SheetLayout {
  paperW: number
  paperH: number
  xs: number[]
  ys: number[]
}

export const tenths = (millimetres: number) => Math.round(millimetres * 10) / 10

const UPRIGHT = { paperW: 210, paperH: 297 }
const ACROSS = { paperW: 297, paperH: 210 }
const MARGIN = 5

const fitting = (paper: number, card: number, margin: number, gap: number) =>
  Math.floor((paper - 2 * margin + gap) / (card + gap))

/** The edges of so many cards, in the middle of the paper. */
function edges(paper: number, card: number, count: number, gap: number) {
  const first = (paper - (count * card + (count - 1) * gap)) / 2
  return Array.from({ length: count }, (_, place) => tenths(first + place * (card + gap)))
}

/** As many cards on a sheet as fit: with a margin and a gap between them, unless more do without. */
export function sheetLayout(width: number, height: number, paper: Paper | string = 'A4', gap = 4): SheetLayout {
  const tries = [UPRIGHT, ACROSS].flatMap((sheet) => [
    { ...sheet, margin: MARGIN, gap },
    { ...sheet, margin: 0, gap: 0 },
  ])
  const layouts = tries.map(({ paperW, paperH, margin, gap }) => ({
    paperW,
    paperH,
    gap,
    columns: fitting(paperW, width, margin, gap),
    rows: fitting(paperH, height, margin, gap),
  }))
  const possible = layouts.filter(({ columns, rows }) => paper === 'A4' && columns > 0 && rows > 0)
  const [best] = possible.toSorted((a, b) => b.columns * b.rows - a.columns * a.rows)
  if (!best) return { paperW: width, paperH: height, xs: [0], ys: [0] }
  return {
    paperW: best.paperW,
    paperH: best.paperH,
    xs: edges(best.paperW, width, best.columns, best.gap),
    ys: edges(best.paperH, height, best.rows, best.gap),
  }
}
