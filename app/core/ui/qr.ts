import qrcode from 'qrcode-generator'
import { type Html, html } from './html'

const encoder = new TextEncoder()
// Phones read the bytes as UTF-8.
qrcode.stringToBytes = (text) => [...encoder.encode(text)]

/** The modules of the smallest symbol for a text, row by row, dark ones true; without the quiet zone around them. */
export function qrMatrix(text: string, level: 'L' | 'M' | 'Q' | 'H' = 'L'): boolean[][] {
  if (!text) return []
  const symbol = qrcode(0, level)
  symbol.addData(text)
  symbol.make()
  const places = Array.from({ length: symbol.getModuleCount() }, (_, place) => place)
  return places.map((row) => places.map((column) => symbol.isDark(row, column)))
}

/** A picture that scales to its surroundings. `margin` is the quiet zone in modules; no text gives no picture. */
export function createQrSvg(text: string, { cellSize = 5, margin = 4 } = {}): Html {
  const matrix = qrMatrix(text.trim(), 'M')
  if (!matrix.length) return html``
  const side = (matrix.length + 2 * margin) * cellSize
  const squares = matrix.flatMap((row, y) =>
    row.flatMap((isDark, x) =>
      isDark ? `M${(x + margin) * cellSize} ${(y + margin) * cellSize}h${cellSize}v${cellSize}h-${cellSize}z` : [],
    ),
  )
  return html`
    <svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${side} ${side}" role="img" aria-label="QR code">
      <rect width="${side}" height="${side}" fill="#fff" />
      <path fill="#000" d="${squares}" />
    </svg>`
}
