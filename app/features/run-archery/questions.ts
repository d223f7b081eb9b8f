import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import type { RunArcheryViewModel } from './run-archery.vm'

/** Asks before results are dropped or rewritten. */
export const confirmLoss =
  ({ i18n }: RunArcheryViewModel, title: string) =>
  (n: number): Promise<boolean> =>
    openConfirmDialog({
      i18n,
      title,
      message: i18n.t(
        'runArchery.loss.message',
        { n },
        '{n} {n|result has|results have} been entered there, and would be lost or no longer fit.',
      ),
      confirmLabel: i18n.t('runArchery.loss.go', 'Go on'),
      danger: true,
    })
