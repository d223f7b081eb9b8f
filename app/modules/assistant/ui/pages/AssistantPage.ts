/*
 * Draws the checklist from the view model's state and binds its controls. The render functions
 * only read the state, and buildHtml puts their parts together: progress, phase tabs, timeline and
 * two foldouts. Controls carry an item, phase, event or action in their data attributes; the
 * listeners in mountAssistantPage read these and call the view model. Markup and listeners must
 * therefore agree on the attribute names.
 */
import type { ModuleBridgeContext } from '../../../../core/modules/bridge/module-bridge'
import { confirmClearing, figuresTable, mountPage, type PagePlace } from '../../../../core/modules/module-kit'
import { on } from '../../../../core/ui/dom'
import { foldOut } from '../../../../core/ui/fold-out'
import { type Html, html } from '../../../../core/ui/html'
import { pageHeader } from '../../../../core/ui/page-header'
import type { AssistantViewModel } from '../../application/assistant.vm'
import type { EvaluatedItem } from '../../domain/checklist'

/** The screens where tasks are done, by what does them. */
const LINKS: Record<string, string> = {
  'prints-adapter': '#/prints?doc=scorecards',
  'export-ffta': '#/tournament?view=exports',
  records: '#/records',
}

/**
 * Box and button show the status differently: the box is checked for 'done', 'auto' and 'na'
 * alike, the button is pressed for 'na' alone.
 */
function renderItem(item: EvaluatedItem, { state }: AssistantViewModel, { t }: ModuleBridgeContext): Html {
  // The default lets an item without a linkModuleId index LINKS all the same; it finds nothing
  // there, and no link is drawn.
  const { id, status, isAutomatic, isDone, warningKey, linkModuleId = '' } = item
  const title = t(`assistant.${item.titleKey}`)
  const isSkipped = status === 'na'
  // A condition that does not hold leaves false in the list, which is filtered out before joining.
  // In the timing, the first J gives way to the translated letter: with the fallback 'J-30'
  // becomes 'D-30', while 'H-2' and 'Live' stay as they are.
  const notes = [
    isSkipped && t('assistant.status.na', 'Not needed'),
    isAutomatic && t('assistant.status.auto', 'Seen by Marwen'),
    item.priority === 'optional' && t('assistant.priority.optional', 'Optional'),
    item.timing.replace('J', t('assistant.timing.day', 'D')),
  ]
  // The box is disabled for an automatic item, as unticking would only remove a choice and the
  // check would tick it again. For a skipped item the button below is the way back.
  return html`
    <li class="assistant-item" data-status="${status}">
      <label class="mw-check assistant-item__tick">
        <input type="checkbox" data-item="${id}" aria-label="${title}" ${isDone && html`checked`} ${(isAutomatic || isSkipped || !state.competition) && html`disabled`}>
      </label>
      ${foldOut(
        { id: `assistant-${id}`, title, note: notes.filter(Boolean).join(' · ') },
        html`
          <p>${t(`assistant.${item.descriptionKey}`)}</p>
          ${warningKey && html`<p class="mw-alert mw-alert--warning">${t(`assistant.${warningKey}`)}</p>`}
          <p class="mw-muted">${t(`assistant.${item.tooltipKey}`)}</p>
          <div class="mw-row">
            ${LINKS[linkModuleId] && html`<a class="mw-btn mw-btn--secondary" href="${LINKS[linkModuleId]}">${t('assistant.actions.goto', 'Go there')}</a>`}
            <button class="mw-btn mw-btn--ghost" type="button" data-skip="${id}" aria-pressed="${String(isSkipped)}" ${!state.competition && html`disabled`}>${isSkipped ? t('assistant.actions.todo', 'Needed after all') : t('assistant.actions.na', 'Not needed here')}</button>
          </div>`,
      )}
      ${warningKey && html`<p class="mw-alert mw-alert--warning assistant-item__printed">${t(`assistant.${warningKey}`)}</p>`}
    </li>`
}

/**
 * The view model returns all three phases even when a tab selects one, so those without items are
 * dropped here.
 */
const renderTimeline = (vm: AssistantViewModel, app: ModuleBridgeContext): Html[] =>
  vm
    .getTimeline()
    .filter(({ items }) => items.length)
    .map(
      ({ id, items }) => html`
        <section class="mw-card mw-card--flush">
          <header class="mw-card__header">
            <h2 class="mw-card__title">${app.t(`assistant.phases.${id}`)}</h2>
            <span class="mw-muted">${items.filter(({ isDone }) => isDone).length} / ${items.length}</span>
          </header>
          <ul class="assistant-items">${items.map((item) => renderItem(item, vm, app))}</ul>
        </section>`,
    )

function renderProgress({ state }: AssistantViewModel, { t }: ModuleBridgeContext): Html {
  // These figures cover the whole checklist, whichever phase is selected.
  const { done, total, remainingMandatory } = state.summary
  const label = t('assistant.summary.total', { done, total }, '{done} of {total} done')
  return html`
    <div class="mw-work">
      <span>${label}</span>
      <span class="mw-muted">${t('assistant.summary.remaining', { count: remainingMandatory }, '{count} must still be done')}</span>
      <progress class="mw-progress" value="${done}" max="${total}" aria-label="${label}"></progress>
    </div>`
}

/**
 * Pairs the end of a label's text key with the field of the metrics that it names.
 */
const FIGURES = [
  ['entries', 'entryCount'],
  ['assigned', 'assignedEntryCount'],
  ['scores', 'scoredEntryCount'],
  ['ranked', 'rankedEntryCount'],
  ['judge', 'responsibleJudgeCount'],
] as const

/**
 * The metrics are empty until the first scan, so each figure shows 0 until then. While one is
 * running, the disabled button keeps a click from starting another.
 */
const renderFigures = ({ state }: AssistantViewModel, { t }: ModuleBridgeContext): Html => html`
  <p class="mw-muted">${t('assistant.sections.scanHelp', 'Marwen ticks some tasks by these figures.')}</p>
  ${figuresTable(FIGURES.map(([label, name]) => [t(`assistant.metrics.${label}`), state.metrics[name] ?? 0]))}
  <div><button class="mw-btn mw-btn--secondary" type="button" data-action="scan" ${state.isLoading && html`aria-busy="true" disabled`}>${t('assistant.actions.scan', 'Count again')}</button></div>`

/**
 * A type that has been noted disables its button, so a second click cannot add it again. Clearing
 * all ticks empties the events and frees the button.
 */
const renderEvents = ({ demoEvents, state }: AssistantViewModel, { t }: ModuleBridgeContext): Html => html`
  <p class="mw-muted">${t('assistant.sections.eventsHelp', 'Press what has been done, and its task is ticked.')}</p>
  <div class="mw-row">
    ${demoEvents.map((type) => {
      const isNoted = state.events.some((event) => event.type === type)
      return html`<button class="mw-btn mw-btn--secondary" type="button" data-event="${type}" ${isNoted && html`disabled`}>${t(`assistant.events.${type}`)}</button>`
    })}
  </div>`

export function buildHtml(vm: AssistantViewModel, app: ModuleBridgeContext): Html {
  const { t } = app
  // Without a competition the tasks can still be read, but their boxes and skip buttons are
  // disabled. A hint takes the place of the progress, and events, figures and the reset button are
  // left out.
  const { competition, error, selectedPhase } = vm.state
  return html`
    <div class="mw-page assistant">
      ${pageHeader({
        title: t('assistant.title', 'Checklist'),
        lead: competition !== null && html`${competition.name}`,
        actions: html`<button class="mw-btn mw-btn--secondary" type="button" data-action="print">${t('assistant.actions.print', 'Print')}</button>`,
      })}
      ${error && html`<p class="mw-alert mw-alert--danger" role="alert">${error}</p>`}
      ${
        competition
          ? renderProgress(vm, app)
          : html`<p class="mw-alert mw-alert--info">${t('assistant.noCompetition', 'Choose a competition first: each has ticks of its own.')}</p>`
      }
      <div class="mw-segments" role="group" aria-label="${t('assistant.sections.timeline', 'When')}">
        ${vm.getPhaseTabs().map((phase) => html`<button type="button" data-phase="${phase}" aria-pressed="${String(phase === selectedPhase)}">${t(`assistant.phases.${phase}`)}</button>`)}
      </div>
      ${renderTimeline(vm, app)}
      ${
        competition &&
        html`
          <div class="assistant-more">
            ${foldOut({ id: 'assistant-events', title: t('assistant.sections.events', 'Done elsewhere') }, renderEvents(vm, app))}
            ${foldOut({ id: 'assistant-figures', title: t('assistant.sections.scan', 'What Marwen sees') }, renderFigures(vm, app))}
          </div>
          <footer class="mw-row assistant-more">
            <p class="mw-muted">${t('assistant.kept', 'The ticks stay in this browser: nobody else on the team sees them.')}</p>
            <button class="mw-btn mw-btn--ghost" type="button" data-action="reset">${t('assistant.actions.reset', 'Clear all ticks')}</button>
          </footer>`
      }
    </div>`
}

export const mountAssistantPage = (place: PagePlace<AssistantViewModel>) =>
  mountPage(place, 'assistant', buildHtml, (vm, options) => {
    const { root, app } = place
    const { t } = app
    // Each data-action in the markup needs an entry here, since the listener calls it without
    // looking whether there is one.
    const actions: Record<string, () => unknown> = {
      scan: vm.scanDatabase,
      // Inside the arrow function, print is the browser's own and not this property, so it does
      // not call itself.
      print: () => print(),
      async reset() {
        // Clearing also overwrites the stored ticks, which nothing here can bring back, so the
        // question has to come first.
        const isConfirmed = await confirmClearing(
          app,
          t('assistant.actions.reset', 'Clear all ticks'),
          t('assistant.clearQuestion', 'The checklist of this competition begins anew.'),
        )
        if (isConfirmed) vm.resetChecklist()
      },
    }
    // What an action returns is dropped, promises included, so no click waits for a scan or a
    // reset to end.
    const listen = (selector: string, act: (data: DOMStringMap) => unknown) =>
      on<HTMLElement>(root, 'click', selector, ({ dataset }) => void act(dataset), options)
    listen('[data-action]', ({ action }) => actions[action!]!())
    listen('[data-phase]', ({ phase }) => vm.selectPhase(phase))
    listen('[data-event]', ({ event }) => vm.addEvent(event!))
    on<HTMLElement>(
      root,
      'click',
      '[data-skip]',
      ({ dataset, ariaPressed }) => vm.setStatus(dataset.skip!, ariaPressed === 'true' ? 'todo' : 'na'),
      options,
    )
    // At the change event, checked already holds the new value, so it can be taken over as it is.
    on(
      root,
      'change',
      '[data-item]',
      ({ dataset, checked }) => vm.setStatus(dataset.item!, checked ? 'done' : 'todo'),
      options,
    )
    // There is no scannedAt until a scan has succeeded, so a new view model counts at once, and
    // one that already has figures does not count again. Nothing waits for it here.
    if (!vm.state.metrics.scannedAt) vm.scanDatabase()
  })
