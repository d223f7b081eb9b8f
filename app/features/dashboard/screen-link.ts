import { html } from '../../core/ui/html'
import type { DashboardViewModel } from './dashboard.vm'

/** A competition is created or imported there. */
export const CREATION = '/tournament?mode=create'

/** The competition's screen is there already, but creates none yet. */
const accessTo = ({ router }: DashboardViewModel, address: string) =>
  address === CREATION ? 'missing' : router.accessTo(address)

/** The attributes of a link to a screen; without that screen the link is there, but leads nowhere. */
export const leadsTo = (vm: DashboardViewModel, address: string) =>
  accessTo(vm, address) === 'open' ? html`href="#${address}"` : html`role="link" aria-disabled="true"`

/** Says of a screen that is still to come that it is. */
export const comingSoon = (vm: DashboardViewModel, address: string) =>
  accessTo(vm, address) === 'missing' && vm.i18n.t('dashboard.comingSoon', 'Screen coming soon')
