import { storedName } from '../engine/names'
import type { Services } from '../ui/services'
import type { PdfOptions } from './pdf-context'

/** How many archers a notice names. */
const NAMED = 5

/** Shows the score cards of a session, and tells for whom there is none. */
export async function printScoreCards(
  { pdfExportService, toastService, i18n: { t } }: Pick<Services, 'pdfExportService' | 'toastService' | 'i18n'>,
  options: PdfOptions,
) {
  const { withoutCard } = await pdfExportService.exportScoreCards(options)
  if (!withoutCard.length) return
  const names = withoutCard.slice(0, NAMED).map(({ EnFirstName, EnName }) => storedName(EnFirstName, EnName))
  const more = withoutCard.length > NAMED ? '…' : ''
  toastService.warning({
    title: t('pdf.scorecards.withoutCard', { count: withoutCard.length }, 'Archers without a card: {count}'),
    message: t(
      'pdf.scorecards.withoutCardNames',
      { names: names.join(', ') + more },
      '{names}. Give each a place of their own on the field, then print their target again.',
    ),
    sticky: true,
  })
}
