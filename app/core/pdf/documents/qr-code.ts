import { codedError } from '../../errors'
import type { Translate } from '../../i18n/i18n'
import { qrMatrix } from '../../ui/qr'
import type { DrawingBlock, Pattern } from '../description'

const SHOWN = 40

/** A code with its corner at a place, in points. A text that no code can hold is named. */
export function qrSquares(
  text: string,
  { x = 0, y = 0, side, level = 'L' }: { x?: number; y?: number; side: number; level?: 'L' | 'M' },
  t: Translate,
) {
  try {
    const rows = qrMatrix(text, level).map((row) => row.map(Number).join(''))
    return { type: 'squares', x, y, side: side / rows.length, rows, color: '#000000' } satisfies Pattern
  } catch {
    const start = text.length > SHOWN ? `${text.slice(0, SHOWN)}…` : text
    throw codedError(
      'QR_TOO_LONG',
      t('prints.qrTooLong', { text: start }, 'This text is too long for a QR code: “{text}”'),
    )
  }
}

/** A QR code in the middle of a line of that width. */
export const qrLine = (text: string, side: number, width: number, t: Translate): DrawingBlock => ({
  canvas: [qrSquares(text, { x: (width - side) / 2, side }, t)],
  margin: [0, 10, 0, 4],
})
