/*
 * Draws the list of events beside the open one, and holds the short texts on status and entrants
 * that go with it. The groups and their order come from groupOverview; each becomes a section
 * headed by a pill, and events without archers go into a fold at the end. Items carry their code
 * in data-event, which the click handler of the brackets screen reads to open the event.
 */
import type { BracketStatus, BracketSummary } from '../../core/engine/finals/bracket-list'
import type { Translator } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import { groupOverview } from './event-groups'
import type { FinalsViewModel } from './finals.vm'
import type { Kind } from './place'

interface StatusText {
  /**
   * The ending of the pill's class: warning becomes mw-pill--warning.
   */
  tone: string
  /** Above the events that have it. */
  group: string
  text: string
}

/**
 * Builds the texts of every status and picks one. A new status needs an entry here and also a
 * place in the ORDER of groupOverview: an event that has entrants but a status missing there would
 * be in no group and not among the empty ones either.
 */
export const statusText = (status: BracketStatus, { t }: Translator): StatusText =>
  ({
    shootoff: {
      tone: 'warning',
      group: t('finals.group.shootoff', 'Needs you'),
      text: t('finals.status.shootoff', 'Ties to settle'),
    },
    ready: {
      tone: 'accent',
      group: t('finals.group.ready', 'Ready to draw'),
      text: t('finals.status.ready', 'Ready to draw'),
    },
    running: {
      tone: 'info',
      group: t('finals.group.running', 'In progress'),
      text: t('finals.status.running', 'In progress'),
    },
    waiting: {
      tone: 'neutral',
      group: t('finals.group.waiting', 'Waiting for qualification scores'),
      text: t('finals.status.waiting', 'Waiting for scores'),
    },
    done: {
      tone: 'success',
      group: t('finals.group.done', 'Finished'),
      text: t('finals.status.done', 'Finished'),
    },
    off: {
      tone: 'neutral',
      group: t('finals.group.off', 'Without finals'),
      text: t('finals.status.off', 'No finals'),
    },
  })[status]

/** "12 archers", "5 teams". */
const countText = (n: number, team: boolean, { t }: Translator) =>
  team ? t('finals.teamsCount', { n }, '{n} {n|team|teams}') : t('finals.archersCount', { n }, '{n} {n|archer|archers}')

/** Before anybody has shot, an event has no archers or teams of its own, but some are registered for it. */
export const entrantsText = ({ entrants, registered, team }: BracketSummary, i18n: Translator) =>
  entrants ? countText(entrants, team, i18n) : countText(registered, false, i18n)

/** Beside what says that an event is finished, since that goes by its gold match. */
export const openPlacesText = (places: string, { t }: Translator) =>
  places && t('finals.openPlaces', { places }, 'places {places} still open')

function renderItem(event: BracketSummary, vm: FinalsViewModel) {
  const { code, name, team, firstPhase, numQualified, entrants, openPlaces } = event
  const { i18n } = vm
  // No more can qualify than there are: 16 places and 12 entrants give 12. Before there are
  // entrants the number of places stands alone, here 16.
  const n = entrants ? Math.min(numQualified, entrants) : numQualified
  // False for an event without finals, whose firstPhase is 0. The filter below drops it, so no
  // separator is left hanging after the count.
  const qualified = firstPhase !== 0 && i18n.t('finals.qualifiedCount', { n }, '{n} qualified')
  // The place remembers one open event for each kind, so the event's own team flag decides which
  // of the two codes to compare.
  const isOpen = vm.place().events[team ? 'teamBrackets' : 'brackets'] === code
  return html`
    <li>
      <button class="mw-list__item" type="button" data-event="${code}" ${isOpen && html`aria-current="true"`}>
        <span class="mw-list__text">
          <span class="mw-list__title">${name}</span>
          <span class="mw-list__note">${openPlacesText(openPlaces, i18n) || [entrantsText(event, i18n), qualified].filter(Boolean).join(' · ')}</span>
        </span>
      </button>
    </li>`
}

/** The events, beginning with those that need somebody. */
export function renderEventList(vm: FinalsViewModel, kind: Kind, events: readonly BracketSummary[]): Html {
  const { i18n } = vm
  const { groups, empty } = groupOverview(events)
  const list = (events: readonly BracketSummary[]) =>
    html`<ul class="mw-list">${events.map((event) => renderItem(event, vm))}</ul>`
  // Open places, where there are some, take the line of the counts in an item. The fold of empty
  // events starts open only if there is no group above it, since the list would otherwise show
  // nothing but a closed summary.
  return html`
    <nav class="mw-card mw-card--flush finals-events" aria-label="${i18n.t('finals.events', 'Events')}" data-key="${kind}">
      ${groups.map(({ status, events }) => {
        const { tone, group } = statusText(status, i18n)
        return html`
          <section data-key="${status}">
            <h2 class="finals-events__group"><span class="mw-pill mw-pill--${tone}">${group}</span></h2>
            ${list(events)}
          </section>`
      })}
      ${
        empty.length > 0 &&
        html`
          <details class="finals-events__empty" id="finals-empty" ${!groups.length && html`open data-open`}>
            <summary>${i18n.t('finals.emptyEvents', { n: empty.length }, '{n} {n|event|events} without archers')}</summary>
            ${list(empty)}
          </details>`
      }
    </nav>`
}
