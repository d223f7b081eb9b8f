/*
 * Draws the finals tab as up to three blocks of match cards: matches on the field, the next ones
 * and those just finished. The matches come ready sorted into these groups from vm.reading(), and
 * each card is built from two sides drawn alike. The text on how a match was won is shared with
 * the archer tab.
 */
import type { BoardMatch } from '../../core/engine/day/announcer'
import type { MatchSide } from '../../core/engine/day/bracket-matches'
import { phaseName } from '../../core/engine/finals/round-names'
import { irmMark } from '../../core/engine/ranking/irm'
import type { Translate } from '../../core/i18n/i18n'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { renderIcon } from '../../core/ui/icons/icons'
import type { SpeakerViewModel } from './speaker.vm'

/** What an announcer has to know besides the points. */
export function howWon({ won, a, b }: BoardMatch, t: Translate) {
  if (won === 'walkover') return t('speaker.walkover', 'Walkover')
  // A tiebreak on either side counts only once the match is won. The empty text otherwise tells
  // callers to show nothing.
  return won && (a.tiebreak || b.tiebreak) ? t('finals.bracket.shootoff', 'Shoot-off') : ''
}

/**
 * A side without an archer, its id not above 0, gets no score, and a missing name becomes a dash.
 */
const renderSide = ({ id, name, club, score, win, irm }: MatchSide): Html => html`
  <div class="speaker-side ${win && 'is-winner'}">
    <span class="mw-list__text"><span class="mw-list__title">${name || '—'}</span><span class="mw-list__note">${club}</span></span>
    ${id > 0 && html`<span class="speaker-score">${irmMark(irm) || score}</span>`}
  </div>`

function renderMatch(match: BoardMatch, t: Translate): Html {
  const { event, target, time, a, b } = match
  // Either part may be missing: target 5 without a time gives 'Target 5', with no separator.
  const where = [target && t('speaker.target', { n: target }, 'Target {n}'), time].filter(Boolean).join(' · ')
  const how = howWon(match, t)
  return html`
    <article class="mw-card speaker-match">
      <header>
        <h3>${event} · ${phaseName(match, t)}</h3>
        <span class="mw-muted">${where}</span>
        ${how && html`<span class="mw-pill">${how}</span>`}
      </header>
      ${renderSide(a)}${renderSide(b)}
    </article>`
}

export function renderFinalsTab(vm: SpeakerViewModel): Html {
  const { t } = vm.i18n
  const { live, upcoming, finished } = vm.reading().finals
  const blocks: [title: string, look: string, matches: readonly BoardMatch[]][] = [
    [t('speaker.live', 'On the field now'), 'is-live', live],
    [t('speaker.next', 'Next matches'), '', upcoming],
    [t('speaker.done', 'Just finished'), '', finished],
  ]
  // Empty blocks lose their heading too; only when all three are empty does the placeholder
  // replace the tab.
  const filled = blocks.filter(([, , matches]) => matches.length)
  if (!filled.length) {
    return emptyState({ icon: renderIcon('finals'), title: t('speaker.noFinals', 'No finals match yet.') })
  }
  return html`${filled.map(
    ([title, look, matches]) => html`
      <section class="speaker-block ${look}">
        <h2>${title}</h2>
        <div class="speaker-matches">${matches.map((match) => renderMatch(match, t))}</div>
      </section>`,
  )}`
}
