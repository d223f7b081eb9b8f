import type { Translator } from '../../i18n/i18n'
import type { SaveService } from '../../services/save.service'
import { openConfirmDialog } from '../modal/dialogs'

/** What is under way gets so long. */
const PATIENCE_MILLISECONDS = 2_000

/** Saves go out under the login that made them alone, and others may take over the device: tells what still waits. */
export async function confirmLogout({ saveService, i18n }: { saveService: SaveService; i18n: Translator }) {
  const { t } = i18n
  await Promise.race([saveService.whenIdle(), new Promise((go) => setTimeout(go, PATIENCE_MILLISECONDS))])
  const waiting = saveService.list()
  if (!waiting.length) return true
  const count = waiting.length
  return openConfirmDialog({
    i18n,
    title: t('shell.logout.title', { count }, 'Not saved yet: {count}'),
    message: t(
      'shell.logout.message',
      'This is sent only while you are signed in. Stay until it is saved, or sign in again on this device later.',
    ),
    confirmLabel: t('shell.account.logout', 'Log out'),
    danger: true,
  })
}
