import { codedError, isCoded } from '../../errors'
import type { I18n } from '../../i18n/i18n'
import { recordOf } from '../../records'
import { openConfirmDialog } from '../modal/dialogs'

/**
 * Makes a change whose operation knows `shot`: before it shortens what archers have shot already, its user is asked, and
 * `save` runs again with their number. Where he leaves all as it is, this fails as `DROPPED`.
 */
export async function askAlreadyShot<Answer>(i18n: I18n, save: (shot: number) => Promise<Answer>): Promise<Answer> {
  const { t } = i18n
  for (let shot = 0; ; ) {
    try {
      return await save(shot)
    } catch (error) {
      if (!isCoded(error, 'ALREADY_SHOT')) throw error
      shot = Number(recordOf(error.stored).shot)
      const isMeant = await openConfirmDialog({
        i18n,
        title: t('results.alreadyShot.ask', 'Archers have already shot there'),
        message: t(
          'results.alreadyShot.stays',
          { shot },
          'Number of archers: {shot}. What they have shot stays on their cards, and goes on counting.',
        ),
        confirmLabel: t('results.takenBack.confirm', 'Change anyway'),
        isCareful: true,
      })
      if (!isMeant) throw codedError('DROPPED', 'errors.DROPPED')
    }
  }
}
