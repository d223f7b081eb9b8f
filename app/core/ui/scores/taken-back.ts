import type { I18n } from '../../i18n/i18n'
import type { ToastService } from '../toast/toast.service'

/** Tells whoever saved a score that it has changed the ranking of brackets that were drawn. */
export function tellTakenBack(names: readonly string[], { t }: Pick<I18n, 't'>, toastService: ToastService) {
  if (!names.length) return
  toastService.warning({
    title: t('results.takenBack.title', 'Bracket taken back'),
    message: t(
      'results.takenBack.text',
      { names: names.join(', ') },
      'This score has changed the ranking. Draw again, with the shoot-offs: {names}.',
    ),
    sticky: true,
  })
}
