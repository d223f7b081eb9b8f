import { type Html, html } from '../html'
import { loadLocks, lockedPhase } from './lock-state'

const SCOPE = '[data-lock-scope]'

/**
 * The attributes of an area that one phase protects, or several. While one of them is locked, `lockNotice` shows there,
 * and all controls marked `data-lock-write` are disabled:
 *
 *     html`<section ${lockScope(tournamentId, 6)}>${lockNotice(toggle)} … <button data-lock-write>…</button></section>`
 */
export const lockScope = (tournamentId: number, ...phases: number[]): Html =>
  html`data-lock-scope="${phases.join(' ')}" data-lock-tournament="${tournamentId}"`

function isLocked(scope: HTMLElement | null): boolean {
  if (!scope) return false
  const { lockScope, lockTournament } = scope.dataset
  return lockScope!.split(' ').some((phase) => lockedPhase(Number(lockTournament), Number(phase)))
}

/**
 * Shows in an element which of its areas are locked. Whatever draws anew calls it before its content gets to its
 * `place` on the page, so that no control is open for a moment.
 */
export function applyLocks(content: Element, place = content) {
  const isInLocked = (element: Element) =>
    isLocked(element.closest<HTMLElement>(SCOPE) ?? place.closest<HTMLElement>(SCOPE))

  for (const { dataset } of content.querySelectorAll<HTMLElement>('[data-lock-tournament]')) {
    loadLocks(Number(dataset.lockTournament))
  }
  for (const notice of content.querySelectorAll<HTMLElement>('.mw-lock-notice')) notice.hidden = !isInLocked(notice)
  for (const control of content.querySelectorAll<HTMLButtonElement>('[data-lock-write]')) {
    if (!isInLocked(control)) {
      if ('lockDisabled' in control.dataset) control.disabled = false
      delete control.dataset.lockDisabled
    } else if (!control.disabled) {
      control.disabled = true
      control.dataset.lockDisabled = ''
    }
  }
}
