import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import type { Services } from '../../core/ui/services'

/** What every call of the save service gets along. */
interface SaveOptions {
  label: string
  shownIn: Element
}

interface Competition {
  name: () => string
  /** What is odd about its schedule. */
  checks: () => string[]
}

/** How the screen saves through the page's queue, and what it tells the user of that. */
export function createSaving(
  { i18n, toastService, saveService }: Pick<Services, 'i18n' | 'toastService' | 'saveService'>,
  { name, checks }: Competition,
) {
  const { t } = i18n
  let knownChecks = checks()

  /**
   * Answers whether the change is stored. While nobody answers it waits, and is sent later by itself; a refusal fails,
   * for `shownIn` to show.
   */
  function storedOrWaiting(shownIn: Element, save: (options: SaveOptions) => Promise<void>): Promise<boolean> {
    const saving = save({ label: name(), shownIn }).then(() => true)
    // One save goes after the other.
    const isWaiting = () => saveService.list().some(({ state, error }) => state === 'waiting' && error)
    const waiting = new Promise<false>((answer) => saveService.onChange(shownIn, () => isWaiting() && answer(false)))
    return Promise.race([saving, waiting])
  }

  /** Why changes wait, and until when. */
  const waitingText = () =>
    saveService.list().some(({ error }) => isCoded(error, 'AUTH_REQUIRED'))
      ? t(
          'tournaments.feedback.signedOut',
          'Your session has ended. Your changes are kept, and saved as soon as you have signed in again.',
        )
      : t(
          'tournaments.feedback.waiting',
          'Marwen does not answer. Your changes are kept, and saved as soon as it does.',
        )

  /** Tells what became of a save. */
  function tellSaved(isStored: boolean) {
    if (!isStored) {
      toastService.info(waitingText())
      return
    }
    toastService.success(t('tournaments.feedback.saved', 'Tournament changes saved.'))
    tellChecks()
  }

  /** Tells what a change has made odd about the schedule. */
  function tellChecks() {
    const found = checks()
    if (found.length && found.join() !== knownChecks.join()) {
      const count = { n: found.length }
      const title = t('tournaments.feedback.checkWarnings', count, '{n} schedule check(s) need attention.')
      toastService.warning(title, found.join(' '))
    }
    knownChecks = found
  }

  /** Tells how a save goes that no dialog stands for, and offers to try it again when it fails. */
  async function announce(save: () => Promise<boolean>) {
    const saving = toastService.info(t('tournaments.feedback.saving', 'Saving tournament changes...'), { sticky: true })
    try {
      tellSaved(await save())
    } catch (error) {
      const action = { label: t('common.retry', 'Retry'), run: () => announce(save) }
      toastService.error(failureText(error, i18n), { action })
    } finally {
      if (saving) toastService.dismiss(saving)
    }
  }

  return { storedOrWaiting, tellSaved, tellChecks, announce }
}
