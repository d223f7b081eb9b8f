import { hearOnce } from '../ui/second-press'

/** Stands beside the page, and needs nothing of it. */
const RECOVERY_PAGE = 'recovery/index.html'

/** Opens the viewer of recovery kits, which needs neither the application nor its database. */
export function openRecoveryPage() {
  const host = window.desktopAPI?.backup
  if (host) return host.openRecoveryApp()
  hearOnce()
  window.open(RECOVERY_PAGE, '_blank', 'noopener')
  return Promise.resolve({ ok: true as const })
}
