// Colours as Ianseo keeps those of cards: six capital digits without a "#".

/** What categories get in turns, and what a model can have as its only colour. */
export const PALETTE: readonly string[] = [
  ...['1F4E9E', 'C0392B', '1E8C5A', 'E8A020', '7B3FA0', '0E7C86', 'D35400', '2C3E50', 'B03A6E', '6B8E23'],
]
const [DEFAULT_COLOR = ''] = PALETTE

/** The colour that a value holds, else the other one. */
export function hex(value: unknown, otherwise = DEFAULT_COLOR): string {
  const digits = String(value ?? '')
    .trim()
    .replace(/^#/, '')
    .toUpperCase()
  return /^[\dA-F]{6}$/.test(digits) ? digits : otherwise
}

/** Whether white text is read better on it than black. */
export function isDark(color: unknown): boolean {
  const digits = hex(color)
  const [red = 0, green = 0, blue = 0] = [0, 2, 4].map((start) => Number.parseInt(digits.slice(start, start + 2), 16))
  return (299 * red + 587 * green + 114 * blue) / 1000 < 150
}
