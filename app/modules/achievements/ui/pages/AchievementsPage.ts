/*
 * Draws the achievements page and ties its buttons to the view model. buildHtml makes the whole
 * page from the present state: a card for each subject in the chosen category, then the noted
 * events and the counted figures in parts that fold out. Clicks are matched by data attributes,
 * which the markup and the listeners must name alike. The actions change the store and not the
 * page itself.
 */
import lockIcon from 'lucide-static/icons/lock.svg?raw'
import trophyIcon from 'lucide-static/icons/trophy.svg?raw'
import { groupBy } from '../../../../core/collections'
import type { ModuleBridgeContext } from '../../../../core/modules/bridge/module-bridge'
import { confirmClearing, figuresTable, mountPage, type PagePlace } from '../../../../core/modules/module-kit'
import { on } from '../../../../core/ui/dom'
import { foldOut } from '../../../../core/ui/fold-out'
import { type Html, html } from '../../../../core/ui/html'
import { icon } from '../../../../core/ui/icons/icons'
import { pageHeader } from '../../../../core/ui/page-header'
import { tabPanel, tabs } from '../../../../core/ui/tabs'
import type { AchievementsViewModel } from '../../application/achievements.vm'
import type { EvaluatedAchievement } from '../../domain/achievements'
import type { Metric } from '../../domain/metrics'

/**
 * How many of the noted events are listed; the older ones are kept and still count.
 */
const LOGGED_EVENTS = 8

/**
 * The label is the last part of the key of a text, the metric the figure shown beside it. The
 * table keeps this order.
 */
const METRICS: readonly [label: string, metric: Metric][] = [
  ['tournaments', 'tournamentCount'],
  ['annual2026', 'tournamentCount2026'],
  ['entries', 'totalEntryCount'],
  ['maxEntries', 'maxEntriesInTournament'],
  ['assigned', 'assignedEntryCount'],
  ['scored', 'scoredEntryCount'],
  ['ranked', 'rankedEntryCount'],
  ['sessions', 'maxSessionCount'],
  ['divisions', 'maxDivisionCount'],
  ['clubs', 'maxClubCount'],
]

/** What is done for it, with all its levels. */
function renderSubject(levels: EvaluatedAchievement[], { t }: ModuleBridgeContext): Html {
  // The first level not yet reached sets the text and progress of the card; once all are reached,
  // the last one does. With 12 competitions and levels at 1, 10 and 25, the card shows 12 / 25. It
  // relies on the levels rising and on there being at least one.
  const next = levels.find(({ unlocked }) => !unlocked) ?? levels.at(-1)!
  const title = t(`achievements.${next.titleKey}`)
  return html`
    <li class="mw-card achievement">
      <h2>${title}</h2>
      <p class="achievement__levels">
        ${levels.map(({ level, unlocked, target }) => {
          const name = t(`achievements.levels.${level}`)
          const label = unlocked
            ? t('achievements.status.unlocked', { level: name }, '{level}: reached')
            : t('achievements.status.locked', { level: name, target }, '{level}: takes {target}')
          return html`<span data-level="${unlocked && level}" title="${label}">${icon(unlocked ? trophyIcon : lockIcon, { label })}</span>`
        })}
      </p>
      <p class="mw-muted">${t(`achievements.${next.descriptionKey}`)}</p>
      <span class="mw-num">${next.current} / ${next.target}</span>
      <progress class="mw-progress" value="${next.progress}" max="100" aria-label="${title}"></progress>
    </li>`
}

/**
 * Before the first count there are no metrics, so the figures show as 0.
 */
const renderFigures = ({ state }: AchievementsViewModel, { t }: ModuleBridgeContext): Html => html`
  <p class="mw-muted">${t('achievements.sections.scanHelp', 'Counted in the selected competition; of the others, only their number.')}</p>
  ${figuresTable(METRICS.map(([label, metric]) => [t(`achievements.metrics.${label}`), state.metrics[metric] ?? 0]))}`

function renderEvents({ state, demoEvents }: AchievementsViewModel, { t, runtime }: ModuleBridgeContext): Html {
  const time = new Intl.DateTimeFormat(runtime.language, { dateStyle: 'medium', timeStyle: 'short' })
  // The events are kept oldest first, so the last eight are cut off and turned round: of ten
  // events, the tenth comes first and the third last. The slice is a copy, so reversing it leaves
  // the state alone.
  const latest = state.events.slice(-LOGGED_EVENTS).reverse()
  return html`
    <p class="mw-muted">${t('achievements.sections.eventsHelp', 'Marwen does not see these by itself: press what has happened. It stays in this browser.')}</p>
    <div class="mw-row">
      ${demoEvents.map((type) => html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-event="${type}">${t(`achievements.events.${type}`)}</button>`)}
    </div>
    ${
      latest.length
        ? html`
          <ul class="mw-list achievement-events">
            ${latest.map(
              ({ type, occurredAt }) => html`
                <li class="mw-list__item">
                  <span class="mw-list__text">${t(`achievements.events.${type}`)}</span>
                  <span class="mw-muted">${occurredAt ? time.format(Date.parse(occurredAt)) : '—'}</span>
                </li>`,
            )}
          </ul>
          <div><button class="mw-btn mw-btn--ghost" type="button" data-action="reset">${t('achievements.actions.resetEvents', 'Clear the events')}</button></div>`
        : html`<p class="mw-muted">${t('achievements.events.empty', 'Nothing noted yet.')}</p>`
    }`
}

export function buildHtml(vm: AchievementsViewModel, app: ModuleBridgeContext): Html {
  const { t } = app
  // The summary covers all achievements, whichever category is selected.
  const { error, isLoading, summary, selectedCategory, events } = vm.state
  const { unlocked, total } = summary
  // Levels of one subject share their titleKey, so grouping by it gives one card with up to three
  // levels. The groups keep the order of the catalogue.
  const subjects = [...groupBy(vm.getVisibleAchievements(), ({ titleKey }) => titleKey).values()]
  return html`
    <div class="mw-page achievements">
      ${pageHeader({
        title: t('achievements.title', 'Achievements'),
        lead: html`${t('achievements.summary.unlocked', { unlocked, total }, '{unlocked} of {total} reached')}`,
        actions: html`<button class="mw-btn mw-btn--secondary" type="button" data-action="scan" ${isLoading && html`aria-busy="true" disabled`}>${t('achievements.actions.scan', 'Count again')}</button>`,
      })}
      ${error && html`<p class="mw-alert mw-alert--danger" role="alert">${error}</p>`}
      <div class="mw-stack">
        ${tabs({
          id: 'achievements',
          label: t('achievements.sections.checklist', 'Kinds of achievements'),
          tabs: vm.getCategoriesList().map((id) => ({ id, label: t(`achievements.categories.${id}`) })),
          selected: selectedCategory,
        })}
        ${tabPanel('achievements', selectedCategory, html`<ul class="mw-grid">${subjects.map((levels) => renderSubject(levels, app))}</ul>`)}
      </div>
      <div>
        ${foldOut({ id: 'achievements-events', title: t('achievements.sections.events', 'What has happened'), note: String(events.length || '') }, renderEvents(vm, app))}
        ${foldOut({ id: 'achievements-figures', title: t('achievements.sections.scan', 'What was counted') }, renderFigures(vm, app))}
      </div>
    </div>`
}

/**
 * Hands buildHtml to mountPage for the drawing and ties the actions in the callback, which gets
 * the view model and the options for listeners.
 */
export const mountAchievementsPage = (place: PagePlace<AchievementsViewModel>) =>
  mountPage(place, 'achievements', buildHtml, (vm, options) => {
    const { root, app } = place
    const { t } = app
    // Passes the data attributes of the matched element to the action. The result is dropped, so
    // an action has to deal with its own failures.
    const listen = (selector: string, act: (data: DOMStringMap) => unknown) =>
      on<HTMLElement>(root, 'click', selector, ({ dataset }) => void act(dataset), options)
    listen('[data-action=scan]', vm.scanDatabase)
    // The attribute holds the type of the event, the same text that the catalogue matches.
    listen('[data-event]', ({ event }) => vm.addEvent(event!))
    // The id of a tab is the category itself, or all.
    listen('[data-tab]', ({ tab }) => vm.selectCategory(tab))
    // Clearing cannot be undone and locks achievements again, so it waits for a yes; any other
    // answer leaves the events as they are.
    listen('[data-action=reset]', async () => {
      const isConfirmed = await confirmClearing(
        app,
        t('achievements.actions.resetEvents', 'Clear the events'),
        t('achievements.events.clearQuestion', 'Achievements that come from these events are locked again.'),
      )
      if (isConfirmed) vm.resetEvents()
    })
    // Only the events are kept in storage, so a new store has no figures and a first count starts
    // by itself. Once scannedAt is set, mounting again with the same store does not count anew;
    // the button does.
    if (!vm.state.metrics.scannedAt) vm.scanDatabase()
  })
