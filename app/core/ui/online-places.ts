/*
 * Words the notices about published pages that need publishing again: a warning or a quieter line,
 * or false when there is nothing to say.
 */
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import type { OnlinePlace, OnlineState } from '../engine/publication/online-places'
import type { I18n } from '../i18n/i18n'
import { type Html, html } from './html'
import { icon } from './icons/icons'

/**
 * The record type demands a text for every place, so a new one cannot be forgotten.
 */
export const onlinePlaceTexts = ({ t }: Pick<I18n, 't'>): Record<OnlinePlace, string> => ({
  live: t('publication.place.live', 'Live page'),
  results: t('tournament.links.results', 'Online results'),
  book: t('tournaments.resultsDocs.bookTitle', 'Results book'),
})

/** Says what is wrong with something that is online: whom it names, though they oppose that, else that it is old. */
export function onlineNotice(place: OnlinePlace, state: OnlineState, i18n: Pick<I18n, 't'>): Html | false {
  const { t } = i18n
  const said = { place: onlinePlaceTexts(i18n)[place], names: state.named.join(', ') }
  // Names outweigh age: a place that is outdated and still names two people gets only the warning,
  // with both names joined by a comma.
  if (state.named.length) {
    return html`
      <p class="mw-alert mw-alert--warning" role="status" data-key="${place}">
        ${icon(warningIcon)}${t('publication.stillNamed', said, '{place}: still named there against their will: {names}. Publish again.')}
      </p>`
  }
  // Both notices carry the place as `data-key`, by which `patch.ts` knows an element again.
  const changed = t('publication.outdated', said, '{place}: the results have changed since. Publish again.')
  return state.isOutdated && html`<p class="mw-muted" role="status" data-key="${place}">${changed}</p>`
}
