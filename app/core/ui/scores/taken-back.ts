import { codedError, isCoded } from '../../errors'
import type { I18n } from '../../i18n/i18n'
import { recordOf } from '../../records'
import { openConfirmDialog } from '../modal/dialogs'
import type { ToastService } from '../toast/toast.service'

/** Tells whoever saved a change that the ranking of brackets that were drawn is another one since. */
export function tellTakenBack(names: readonly string[], { t }: Pick<I18n, 't'>, toastService: ToastService) {
  if (!names.length) return
  toastService.warning({
    title: t('results.takenBack.title', 'Bracket taken back'),
    message: t(
      'results.takenBack.text',
      { names: names.join(', ') },
      'The ranking has changed. Draw again, with the shoot-offs: {names}.',
    ),
    sticky: true,
    isOfCompetition: true,
    about: names,
  })
}

/** Takes that notice back as far as a bracket is drawn again. */
export function tellDrawn(name: string, i18n: Pick<I18n, 't'>, toastService: ToastService) {
  const { active, queued } = toastService.getState()
  for (const { id, about = [] } of [...active, ...queued].filter(({ about }) => about?.includes(name))) {
    toastService.dismiss(id)
    tellTakenBack(
      about.filter((other) => other !== name),
      i18n,
      toastService,
    )
  }
}

interface Asking {
  i18n: I18n
  toastService: ToastService
  /** What shows a refusal. Once it has left the page, nobody is asked: the list has the refusal. */
  shownIn?: Element
}

/**
 * Makes a change whose operation knows `takenBack`: where it would take drawn brackets back, its user is asked first, by
 * their names, and `save` runs again with those that he gives up. Where he keeps them, this fails as `DROPPED`, with
 * their names in `stored.takenBack`.
 */
export async function askTakenBack<Answer>(
  { i18n, toastService, shownIn }: Asking,
  save: (takenBack: string[]) => Promise<Answer>,
): Promise<Answer> {
  const { t } = i18n
  let known: string[] = []
  for (;;) {
    try {
      const answer = await save(known)
      tellTakenBack(known, i18n, toastService)
      return answer
    } catch (error) {
      if (!isCoded(error, 'BRACKETS_TAKEN_BACK') || shownIn?.isConnected === false) throw error
      const names = recordOf(error.stored).takenBack as string[]
      known = [...new Set([...known, ...names])]
      const isGivenUp = await openConfirmDialog({
        i18n,
        title: t('results.takenBack.ask', 'The bracket will be taken back'),
        message: t(
          'results.takenBack.loss',
          { names: names.join(', ') },
          'Already drawn: {names}. With this change, the matches and printed cards become void, and after the next draw, archers may shoot on other targets.',
        ),
        confirmLabel: t('results.takenBack.confirm', 'Change anyway'),
        danger: true,
        isCareful: true,
      })
      if (!isGivenUp) throw codedError('DROPPED', 'errors.DROPPED', { stored: { takenBack: known } })
    }
  }
}
