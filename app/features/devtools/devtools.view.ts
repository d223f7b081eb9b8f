/*
 * Shows the health status of the app and a fresh database check as text on one page. The view
 * model gathers both from services each time it is created, and render only formats them: the
 * check through formatConsistencyReport, the status as indented JSON.
 */
import './devtools.css'
import type { ScreenContext } from '../../core/ui/feature'
import { html } from '../../core/ui/html'
import { pageHeader } from '../../core/ui/page-header'
import type { ServiceLocator } from '../../core/ui/services'
import { formatConsistencyReport } from './consistency-report'

/** What runs and how its database is, for whoever helps. */
export async function createDevtoolsViewModel(locator: ServiceLocator) {
  // The two calls run one after the other: the check starts once the status is known, and a
  // failure of either rejects the whole view model.
  const status = await locator.get('shellHealthService').getStatus()
  return { status, consistency: await locator.get('dbConsistencyService').runCheck() }
}
export const createViewModel = createDevtoolsViewModel

type ViewModel = Awaited<ReturnType<typeof createDevtoolsViewModel>>

/**
 * The tabindex lets a keyboard user focus the long text blocks and scroll them.
 */
export const render = ({ status, consistency }: ViewModel, { i18n: { t } }: ScreenContext) => html`
  <div class="mw-page devtools">
    ${pageHeader({ title: t('nav.devtools', 'DevTools') })}
    <section class="mw-card">
      <h2 class="mw-card__title">${t('devtools.consistency.title', 'Database consistency')}</h2>
      <pre tabindex="0">${formatConsistencyReport(consistency)}</pre>
    </section>
    <section class="mw-card">
      <pre tabindex="0">${JSON.stringify(status, null, 2)}</pre>
    </section>
  </div>`
