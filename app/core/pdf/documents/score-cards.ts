/*
 * Describes an A4 page whose only content is the notice that no archers are assigned; page margins
 * are zero, so the text brings its own.
 */
import { type DocumentDescription, documentInfo } from '../description'
import type { PdfContext } from '../pdf-context'

/** The score cards of a session's qualification. */
export function buildScoreCardsDocument({ labels }: PdfContext): DocumentDescription {
  return {
    info: documentInfo(labels.scorecardsTitle),
    pageSize: 'A4',
    pageOrientation: 'portrait',
    pageMargins: [0, 0, 0, 0],
    defaultStyle: { fontSize: 8 },
    content: [{ text: labels.noAssignedArchers, margin: [40, 40, 40, 40] }],
  }
}
