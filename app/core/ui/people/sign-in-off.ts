/*
 * Builds the notice that stands in for a rights screen while sign-in is off, with a link to the
 * settings for those who may open them.
 */
import type { Translate } from '../../i18n/i18n'
import { emptyState } from '../empty-state'
import { html } from '../html'
import { renderIcon } from '../icons/icons'
import type { Services } from '../services'

/** In place of a screen that gives people rights: nobody could use them now. */
export const signInOff = (t: Translate, { accessTo }: Pick<Services['router'], 'accessTo'>) => {
  // Kept without the "#", because the router is asked about the same address that the link then
  // leads to.
  const address = '/settings?section=ianseoAuth'
  return emptyState({
    icon: renderIcon('account'),
    title: t('team.signInOff.title', 'Sign-in is off, so that everybody may do everything'),
    text: t('team.signInOff.text', 'Nobody can sign in, and roles change nothing. Turn sign-in on first.'),
    action:
      accessTo(address) === 'open' &&
      html`<a class="mw-btn mw-btn--primary" href="#${address}">${t('team.signInOff.open', 'Open the settings')}</a>`,
  })
}
