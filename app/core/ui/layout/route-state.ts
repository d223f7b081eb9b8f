/*
 * Turns a route state into the markup that fills main when no screen can be drawn. Loading is a
 * plain status line, while the other kinds share emptyState and differ in icon, text and way out.
 * The buttons have no listeners of their own: the shell catches their data-role on its root.
 */
import tournamentIcon from 'lucide-static/icons/calendar-days.svg?raw'
import lockIcon from 'lucide-static/icons/lock.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import type { Translator } from '../../i18n/i18n'
import { emptyState } from '../empty-state'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'

/** What stands in a screen's place while there is no screen to show. */
export type RouteState =
  { kind: 'loading' } | { kind: 'no-tournament' } | { kind: 'no-access' } | { kind: 'error'; detail: string }

export function renderRouteState(state: RouteState, { t }: Translator): Html {
  if (state.kind === 'loading') {
    return html`<section class="mw-empty"><p class="mw-waiting" role="status">${t('shell.routeLoading', 'Loading…')}</p></section>`
  }
  if (state.kind === 'no-tournament') {
    return emptyState({
      icon: icon(tournamentIcon),
      level: 1,
      title: t('shell.noTournament.title', 'No tournament selected'),
      text: t(
        'shell.noTournament.body',
        'This screen works on the selected tournament. Choose or create a tournament first.',
      ),
      action: html`<a class="mw-btn mw-btn--primary" href="#/dashboard">${t('shell.noTournament.cta', 'Choose a tournament')}</a>`,
    })
  }
  // This retry asks for the sign-in state again, through access-retry, whereas the one for errors
  // opens the screen again.
  if (state.kind === 'no-access') {
    return emptyState({
      icon: icon(lockIcon),
      level: 1,
      title: t('shell.noAccess.title', 'This screen is not open to you'),
      text: t(
        'shell.noAccess.body',
        'Ask whoever runs this installation to give your account a role, or choose another screen in the menu.',
      ),
      action: html`<button class="mw-btn mw-btn--primary" type="button" data-role="access-retry">${t('common.retry', 'Retry')}</button>`,
    })
  }
  // Only the error kind is left here, which is what lets the compiler accept state.detail. A new
  // kind needs its own branch above. An empty detail is filtered out, so no stray space follows
  // the sentence.
  return emptyState({
    icon: icon(warningIcon),
    level: 1,
    isAlert: true,
    title: t('shell.routeError.title', 'This screen could not be loaded'),
    text: [t('shell.routeError.body', 'An unexpected error occurred while opening this screen.'), state.detail]
      .filter(Boolean)
      .join(' '),
    action: html`
      <button class="mw-btn mw-btn--primary" type="button" data-role="route-retry">${t('common.retry', 'Retry')}</button>
      <a class="mw-btn mw-btn--secondary" href="#/dashboard">${t('shell.routeError.backToDashboard', 'Back to dashboard')}</a>`,
  })
}
