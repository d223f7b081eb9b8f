import type { Translator } from '../../i18n/i18n'
import { openConfirmDialog } from '../modal/dialogs'
import { startRecovery } from './asked-recovery'

/** Tells the desktop's user that his file is damaged, and leads him to the copies unless he wants to go on. */
export async function offerRecovery(i18n: Translator) {
  const { t } = i18n
  const isAccepted = await openConfirmDialog({
    i18n,
    title: t('errors.DATABASE_DAMAGED', 'The file with your competitions is damaged'),
    message: t(
      'recovery.offer',
      'Some of your competitions may be incomplete, and what you enter now may be lost. There are copies from before.',
    ),
    confirmLabel: t('recovery.offer.accept', 'Choose a copy'),
    isCareful: true,
    cancelLabel: t('recovery.offer.later', 'Later'),
  })
  if (isAccepted) startRecovery()
}
