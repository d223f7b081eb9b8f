/*
 * Renders what is still pending as counters, a list and a button to the scan tab, and turns clicks
 * on that list into calls of the view model. The mixed list is split by contextType: qualification
 * cards are grouped into one button per session and target, while matches get one button each. The
 * buttons carry their keys in data attributes that bindLive reads back, so both sides must agree
 * on those names. Until the live state is there, the waiting view stands in.
 */
import doneIcon from 'lucide-static/icons/circle-check.svg?raw'
import scanIcon from 'lucide-static/icons/scan-line.svg?raw'
import { groupBy } from '../../core/collections'
import type { MatchDuel } from '../../core/engine/zedazire/match-duels'
import type { LiveCard } from '../../core/engine/zedazire/qualification-cards'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { matchDetail, matchRound, matchTitle } from './match.view'
import { renderWaiting } from './waiting.view'
import type { ZedazireViewModel } from './zedazire.vm'

type Item = LiveCard | MatchDuel

const isMatch = (item: Item): item is MatchDuel => item.contextType === 'match'

/** A place such as 10012B is on target 12 of its session. */
const targetOf = ({ target }: LiveCard) => Number.parseInt(target.slice(1), 10) || 0

/**
 * The session belongs in the key: 10012A and 10012B of session 1 both give 1/12, while target 12
 * of session 2 stays a group of its own.
 */
const spotOf = (card: LiveCard) => `${card.session}/${targetOf(card)}`

/** The cards on whole targets: where a long list ends within one, its last target waits with the others. */
function onWholeTargets(cards: readonly LiveCard[], pending: number): readonly LiveCard[] {
  // On an empty list the callback never runs, so the missing last card is not read.
  const whole = cards.filter((card) => spotOf(card) !== spotOf(cards.at(-1)!))
  // With as many cards as are pending, the list is complete and stays whole. Where all cards are
  // on one target, holding it back would leave nothing, so they are shown even if that target is
  // incomplete.
  return cards.length < pending && whole.length ? whole : cards
}

/**
 * The first card of a group speaks for the session and target that the group shares. A target
 * without a readable number is 0 and gets a dash as its badge.
 */
function renderTargets(cards: readonly LiveCard[], { i18n: { t } }: ZedazireViewModel): Html {
  const targets = groupBy(cards, spotOf)
  return html`${[...targets.values()].map((archers) => {
    const [{ session }] = archers as [LiveCard]
    const target = targetOf(archers[0]!)
    return html`
      <li>
        <button class="mw-list__item" type="button" data-session="${session}" data-target="${target}">
          <strong class="zedazire-badge">${target || '–'}</strong>
          <span class="mw-list__text">
            <span class="mw-list__title">${archers.map(({ listedName }) => listedName).join(', ')}</span>
            <span class="mw-list__note">${t('zedazire.live.session', { n: session }, 'Session {n}')}</span>
          </span>
        </button>
      </li>`
  })}`
}

const renderMatch = (match: MatchDuel, { i18n }: ZedazireViewModel): Html => html`
  <li>
    <button class="mw-list__item" type="button" data-live="${match.id}">
      <span class="mw-list__text">
        <span class="mw-list__title">${matchDetail(match, i18n)}</span>
        <span class="mw-list__note">${[matchRound(match, i18n), matchTitle(match, i18n)].join(' · ')}</span>
      </span>
    </button>
  </li>`

/** What is still to be scored, and the way there. */
export function renderLive(vm: ZedazireViewModel): Html {
  const { t } = vm.i18n
  const { live } = vm.state
  if (!live) return renderWaiting(vm)
  const { summary, needsScoring } = live
  const items = needsScoring as readonly Item[]
  const matches = items.filter(isMatch)
  const cards = onWholeTargets(
    items.filter((item): item is LiveCard => !isMatch(item)),
    summary.qualificationPending,
  )
  // Counted from what is shown, not from what was received, so the cards that onWholeTargets holds
  // back are part of the remainder.
  const left = summary.pending - cards.length - matches.length
  const counter = (label: string, count: number) => html`<div><dt>${label}</dt><dd>${count}</dd></div>`
  return html`
    <dl class="zedazire-counters">
      ${counter(t('zedazire.live.pending', 'Pending'), summary.pending)}
      ${counter(t('zedazire.live.qualificationsShort', 'Qualif.'), summary.qualificationPending)}
      ${counter(t('zedazire.live.matches', 'Matches'), summary.matchPending)}
    </dl>
    ${
      items.length
        ? html`
            <section class="mw-card mw-card--flush">
              <div class="mw-card__header"><h2 class="mw-card__title">${t('zedazire.live.title', 'Needs scoring before next phase')}</h2></div>
              <ul class="mw-list">
                ${renderTargets(cards, vm)}
                ${matches.map((match) => renderMatch(match, vm))}
              </ul>
              ${left > 0 && html`<p class="mw-muted zedazire-more">${t('zedazire.live.more', { n: left }, 'And {n} more')}</p>`}
            </section>`
        : html`
            <section class="mw-card zedazire-clear">
              ${icon(doneIcon)}
              <div><h2 class="mw-card__title">${t('zedazire.live.allCompleted', 'All scoring completed')}</h2><p>${t('zedazire.live.allCompletedHint', 'Great job!')}</p></div>
            </section>`
    }
    <button class="mw-card zedazire-cta" type="button" data-tab="scan">
      ${icon(scanIcon)}
      <span><strong>${t('zedazire.live.scanCta', 'Scan a QR code or barcode')}</strong><br>${t('zedazire.live.scanCtaHint', 'to open a scoring sheet')}</span>
    </button>`
}

export function bindLive(panel: HTMLElement, vm: ZedazireViewModel) {
  // Dataset values are strings: the session is turned into a number, the target stays text.
  on(panel, 'click', '[data-target]', ({ dataset }) =>
    vm.showList('qualification', { session: Number(dataset.session), targetNo: dataset.target }),
  )
  on(panel, 'click', '[data-live]', ({ dataset }) => {
    // Looked up when clicked, by the id that renderMatch wrote. Its button is only rendered where
    // live is set, hence the assertion.
    const match = (vm.state.live!.needsScoring as Item[]).find(({ id }) => id === dataset.live) as MatchDuel
    vm.showMatch(match)
  })
}
