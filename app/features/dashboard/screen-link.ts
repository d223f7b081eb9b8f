import { html } from '../../core/ui/html'
import type { DashboardViewModel } from './dashboard.vm'

/** A competition is created or imported there. */
export const CREATION = '/tournament?mode=create'

/** The attributes of a link to a screen; without that screen the link is there, but leads nowhere. */
export const leadsTo = ({ router }: DashboardViewModel, address: string) =>
  router.accessTo(address) === 'open' ? html`href="#${address}"` : html`role="link" aria-disabled="true"`

/** Says of a screen that is still to come that it is. */
export const comingSoon = ({ router, i18n }: DashboardViewModel, address: string) =>
  router.accessTo(address) === 'missing' && i18n.t('dashboard.comingSoon', 'Screen coming soon')
