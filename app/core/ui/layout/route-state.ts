import tournamentIcon from 'lucide-static/icons/calendar-days.svg?raw'
import lockIcon from 'lucide-static/icons/lock.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import type { Translator } from '../../i18n/i18n'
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
    return html`
      <section class="mw-empty">
        ${icon(tournamentIcon)}
        <h1 class="mw-empty__title">${t('shell.noTournament.title', 'No tournament selected')}</h1>
        <p class="mw-empty__text">${t('shell.noTournament.body', 'This screen works on the selected tournament. Choose or create a tournament first.')}</p>
        <a class="mw-btn mw-btn--primary" href="#/dashboard">${t('shell.noTournament.cta', 'Choose a tournament')}</a>
      </section>`
  }
  if (state.kind === 'no-access') {
    return html`
      <section class="mw-empty">
        ${icon(lockIcon)}
        <h1 class="mw-empty__title">${t('shell.noAccess.title', 'This screen is not open to you')}</h1>
        <p class="mw-empty__text">${t('shell.noAccess.body', 'Ask whoever runs this installation to give your account a role, or choose another screen in the menu.')}</p>
        <button class="mw-btn mw-btn--primary" type="button" data-role="access-retry">${t('common.retry', 'Retry')}</button>
      </section>`
  }
  return html`
    <section class="mw-empty" role="alert">
      ${icon(warningIcon)}
      <h1 class="mw-empty__title">${t('shell.routeError.title', 'This screen could not be loaded')}</h1>
      <p class="mw-empty__text">${t('shell.routeError.body', 'An unexpected error occurred while opening this screen.')}</p>
      ${state.detail && html`<p class="mw-empty__text">${state.detail}</p>`}
      <div class="mw-row">
        <button class="mw-btn mw-btn--primary" type="button" data-role="route-retry">${t('common.retry', 'Retry')}</button>
        <a class="mw-btn mw-btn--secondary" href="#/dashboard">${t('shell.routeError.backToDashboard', 'Back to dashboard')}</a>
      </div>
    </section>`
}
