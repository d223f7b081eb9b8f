/*
 * Turns the state of syncing into a tone and a few words, and decides whether they are shown at
 * all. The checks run in order and the first that holds wins. A stopped or working sync answers at
 * once; otherwise an inner choice picks the words, to which the count of waiting items is added.
 */
import type { Translate } from '../../i18n/i18n'
import type { SyncStatus } from '../../repositories/linked/sync-coordinator'

export type Tone = 'busy' | 'error' | 'offline' | 'pending' | 'ok'

/** How things stand with the web, in a few words. */
export function describeSync(status: SyncStatus, t: Translate): { tone: Tone; label: string } {
  const { busy, refused, lastError, online, pending, isStopped } = status
  const said = (tone: Tone, label: string) => ({ tone, label })
  if (isStopped) return said('error', t('sync.indicator.stopped', 'Marwen has stopped'))
  if (busy === 'sending') return said('busy', t('sync.indicator.sending', 'Sending…'))
  if (busy === 'refreshing') return said('busy', t('sync.indicator.refreshing', 'Updating…'))
  const waiting = pending > 0 ? ` · ${t('sync.indicator.pending', { count: pending }, '{count} waiting')}` : ''
  const state = () => {
    if (refused) return said('error', t('sync.indicator.conflicts', { count: refused }, '{count} to decide'))
    // An older web is kept apart from other errors, and is named only once the link is neither
    // removed, offline nor still being checked.
    const isOlder = lastError?.code === 'WEB_IS_OLDER'
    if (lastError && !isOlder) return said('error', t('sync.indicator.refused', 'Sending is blocked'))
    if (online === 'revoked') return said('error', t('sync.indicator.revoked', 'Link to the web removed'))
    if (online === false) return said('offline', t('sync.indicator.offline', 'Offline'))
    if (online === null) return said('busy', t('sync.indicator.checking', 'Connecting to the web…'))
    if (isOlder) return said('pending', t('sync.indicator.older', 'Web out of date'))
    return said(pending ? 'pending' : 'ok', t('sync.indicator.online', 'Connected to the web'))
  }
  // With online false and 3 pending, the label becomes "Offline · 3 waiting".
  const { tone, label } = state()
  return said(tone, label + waiting)
}

/** A computer that has nothing to do with the web, and owes it nothing, shows nothing of it. */
export const isShown = ({ linked, pending, refused }: SyncStatus) => linked || pending + refused > 0
