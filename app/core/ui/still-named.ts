/*
 * Writes the warning that a published place still names people against their will, and supplies
 * the names of those places in the user's language.
 */
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import type { OnlinePlace } from '../engine/publication/online-places'
import type { I18n } from '../i18n/i18n'
import { type Html, html } from './html'
import { icon } from './icons/icons'

/**
 * The Record type demands a text for each OnlinePlace, so a new place does not compile until it
 * has one here.
 */
export const onlinePlaceTexts = ({ t }: Pick<I18n, 't'>): Record<OnlinePlace, string> => ({
  live: t('publication.place.live', 'Live page'),
  results: t('tournament.links.results', 'Online results'),
  book: t('tournaments.resultsDocs.bookTitle', 'Results book'),
})

/** Says whom something that is online names, though they oppose that. */
export function stillNamed(place: OnlinePlace, names: readonly string[], i18n: Pick<I18n, 't'>): Html | false {
  // Without names the result is false instead of markup, so it can go straight into a template.
  const said = { place: onlinePlaceTexts(i18n)[place], names: names.join(', ') }
  return (
    names.length > 0 &&
    html`
      <p class="mw-alert mw-alert--warning" role="status" data-key="${place}">
        ${icon(warningIcon)}${i18n.t('publication.stillNamed', said, '{place}: still named there against their will: {names}. Publish again.')}
      </p>`
  )
}
