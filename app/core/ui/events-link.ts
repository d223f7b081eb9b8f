import type { Translator } from '../i18n/i18n'
import { type Html, html } from './html'

/** Leads to where a competition gets its events. */
export const eventsLink = ({ t }: Translator): Html =>
  html`<a class="mw-btn mw-btn--primary" href="#/tournament?view=rules">${t('tournament.addEvents', 'Add events')}</a>`
