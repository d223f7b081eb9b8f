/*
 * Waits for the export of the score cards and turns the archers that it reports without a card
 * into one sticky warning, whose title counts them all while its text names the first few.
 */
import { archerName } from '../engine/names'
import type { Translator } from '../i18n/i18n'
import type { ToastService } from '../ui/toast/toast.service'
import type { PdfOptions } from './pdf-context'
import type { PdfExportService } from './pdf-export.service'

/** How many archers a notice names. */
const NAMED = 5

interface Screen {
  pdfExportService: Pick<PdfExportService, 'exportScoreCards'>
  toastService: Pick<ToastService, 'warning'>
  i18n: Translator
}

/** Shows the score cards of a session, and tells for whom there is none. */
export async function printScoreCards({ pdfExportService, toastService, i18n: { t } }: Screen, options: PdfOptions) {
  // A failed export rejects here, so no warning follows it.
  const { withoutCard } = await pdfExportService.exportScoreCards(options)
  if (!withoutCard.length) return
  const names = withoutCard.slice(0, NAMED).map(archerName)
  // With seven archers, the title says 7 and the text names five and ends in the ellipsis; with
  // exactly five, nothing is added.
  const more = withoutCard.length > NAMED ? '…' : ''
  toastService.warning({
    title: t('pdf.scorecards.withoutCard', { count: withoutCard.length }, 'Archers without a card: {count}'),
    message: t(
      'pdf.scorecards.withoutCardNames',
      { names: names.join(', ') + more },
      '{names}. Give each a place of their own on the field, then print their target again.',
    ),
    sticky: true,
    isOfCompetition: true,
  })
}
