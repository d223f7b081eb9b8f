/** Millimetres to points. */
export const MM = 72 / 25.4

// The typeface's average widths, as parts of its size: the page measures no text while it describes a document.
const WIDTHS: [signs: RegExp, width: number][] = [
  [/[il.,:;|!'’ ]/, 0.27],
  [/[MWmw@%]/, 0.85],
  [/[A-Z]/, 0.66],
  [/\d/, 0.56],
]
const OTHER = 0.52
const BOLD = 1.06

/** About how wide a line comes out, in millimetres; its size is in points. */
export function textWidth(text: string, size: number, bold = false): number {
  let width = 0
  for (const sign of text) width += WIDTHS.find(([signs]) => signs.test(sign))?.[1] ?? OTHER
  return (width * size * (bold ? BOLD : 1)) / MM
}
