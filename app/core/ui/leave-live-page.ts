import { type LiveLink, stateOf, webAddress } from '../engine/publication/live-link'
import { failureText } from '../i18n/failures'
import type { LiveService } from '../services/live.service'
import { type ConfirmOptions, openConfirmDialog } from './modal/dialogs'
import type { ToastService } from './toast/toast.service'

interface Page {
  tournamentId: number
  /** The competition's present code. */
  code: string
  link: LiveLink
  liveService: Pick<LiveService, 'updateVisibility' | 'store'>
  toastService: Pick<ToastService, 'info'>
}

/** Nobody waits longer to delete something. */
const PATIENCE_MILLISECONDS = 15_000

/**
 * Asks before a competition loses its live page, whose secret goes along: what everybody sees there can be changed no
 * more. Takes it back to its preview first where the user wants that, and never unasked, since another computer may have
 * the same competition.
 */
export async function confirmLeaving(page: Page, question: ConfirmOptions) {
  const { tournamentId, code, link, liveService, toastService } = page
  const { i18n, message } = question
  const { t } = i18n
  const { isLinked, hasCodeMismatch } = stateOf(link, code)
  // A copy of a competition has the link to a page that is not its own.
  if (!isLinked || hasCodeMismatch || link.Visibility === 'preview') return openConfirmDialog(question)

  const address = webAddress(link.PublicUrl) || link.PublicEventCode || link.LiveInstanceId
  const option = {
    label: t('live.leave.option', 'First take the page back to “Preview”, where only those with its link see it'),
    isChosen: false,
  }
  const stays = t(
    'live.leave.stays',
    { address },
    'Its public page {address} stays as it is, and can no longer be changed from here.',
  )
  const isMeant = await openConfirmDialog({
    ...question,
    message: [message, stays].filter(Boolean).join(' '),
    ...(link.PublishSecret && { option }),
  })
  if (!isMeant || !option.isChosen) return isMeant

  const options = { label: t('nav.live', 'Live') }
  toastService.info(t('live.leave.asking', 'Asking the live service to take the page back…'))
  try {
    const change = await liveService.updateVisibility(tournamentId, link, 'preview', options, PATIENCE_MILLISECONDS)
    // The competition is gone in a moment, and nothing may be stored of it then.
    await liveService.store(tournamentId, link, change, options)
    return true
  } catch (error) {
    const { title, confirmLabel, danger } = question
    return openConfirmDialog({
      i18n,
      title,
      confirmLabel,
      danger,
      isCareful: true,
      message: t(
        'live.leave.failed',
        { address, reason: failureText(error, i18n) },
        '{reason} The page {address} may stay public as it is, and nobody can change it from here afterwards. Go on all the same?',
      ),
    })
  }
}
