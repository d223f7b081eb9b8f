/*
 * Draws the bar above the board and reacts to what is clicked in it. renderControlBar gives the
 * frame with empty places, which the draw function of createControlBar fills from the current
 * state. Clicks are caught at the root, so they still work after the contents have been replaced.
 * Session, display and butts go through methods of the view model; the filter is set directly in
 * the shared state, followed by vm.draw. Figures and states come from countField, so the bar
 * counts in the same way as the menu.
 */
import viewIcon from 'lucide-static/icons/layout-list.svg?raw'
import statesIcon from 'lucide-static/icons/list-filter.svg?raw'
import printIcon from 'lucide-static/icons/printer.svg?raw'
import facesIcon from 'lucide-static/icons/target.svg?raw'
import closeIcon from 'lucide-static/icons/x.svg?raw'
import { phaseNamed } from '../../core/engine/locks/locks'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { lockToggleMarkup } from '../../core/ui/lock/lock-toggle'
import { pageHeader } from '../../core/ui/page-header'
import { bindScreenControls } from '../../core/ui/screen-controls/screen-controls'
import type { FieldView, FieldViewModel } from './field.vm'
import { STATE_TONES, sessionLabel, sessionName, stateLabel } from './field-texts'
import { printTargetPlan } from './printed-plan'
import { countField } from './shown'

/**
 * Typed by FieldView, so a new view without a label does not compile. The order here is also the
 * order of the chips.
 */
const viewLabels = ({ i18n: { t } }: FieldViewModel): Record<FieldView, string> => ({
  list: t('field.view.list', 'List'),
  grid: t('field.view.grid', 'Grid'),
  'shooting-line': t('field.view.line', 'Line'),
})

/**
 * Describes the lock for the participant phase. It is fixed for whoever may not set locks.
 */
export const lockOf = (vm: FieldViewModel) => ({
  i18n: vm.i18n,
  tournamentId: vm.tournamentId,
  phase: phaseNamed('participant'),
  isFixed: !vm.may(tournamentOperations.setLock),
})

/** A button that opens a popover, with the roles under which their contents are drawn. */
const popover = (role: string, title: string, button: Html, isHovered = false) => html`
  <div class="msc-popover-wrap ${isHovered && 'msc-popover-wrap--hover'}">
    ${button}
    <div class="msc-popover" role="dialog" aria-label="${title}" hidden>
      <p class="msc-popover__title">${title}</p>
      <div class="mw-stack" data-role="${role}"></div>
    </div>
  </div>`

/**
 * Only the parts that stay the same are filled in here; session, view, filter, figures and the
 * attention dot wait for draw. Whether the button for the faces exists is settled now, by the
 * board at hand, and draw does not revisit it.
 */
export function renderControlBar(vm: FieldViewModel): Html {
  const { t } = vm.i18n
  const [stats, faces] = [t('field.stats.title', 'Targets'), t('field.plan.faces.title', 'Face summary')]
  const print = t('field.plan.print', 'Print the target plan')
  return html`
    <div class="mw-screen-controls field-bar">
      ${pageHeader({
        title: t('field.title', 'Field of play'),
        help: {
          label: t('field.help.aria', 'Help with the field of play'),
          title: t('field.help.title', 'How to place archers'),
          text: t(
            'field.help.text',
            'Drag an archer to a place, or choose first the archer and then the place. A click on a free place offers those who wait. Drag a target by its number to move it. Right-click an archer, or hold a finger on his name, for more.',
          ),
        },
        actions: html`
          <span data-role="filter"></span>
          ${popover('sessions', t('field.sessions', 'Sessions'), html`<button class="mw-btn mw-btn--secondary field-bar__session" type="button" aria-expanded="false" data-role="session"></button>`)}
          ${popover('views', t('field.view.title', 'Display'), html`<button class="mw-btn mw-btn--secondary field-bar__view" type="button" aria-expanded="false">${icon(viewIcon)}<span class="mw-visually-hidden">${t('field.viewMode', 'Display')}:</span><span data-role="view"></span></button>`)}
          ${popover('stats', stats, html`<button class="mw-btn mw-btn--secondary mw-btn--icon" type="button" aria-expanded="false" aria-label="${stats}" title="${stats}">${icon(statesIcon)}<span data-role="attention"></span></button>`, true)}
          ${!vm.state.field.board.isOnCourse && html`<button class="mw-btn mw-btn--secondary mw-btn--icon" type="button" data-role="faces" aria-label="${faces}" title="${faces}">${icon(facesIcon)}</button>`}
          <button class="mw-btn mw-btn--secondary mw-btn--icon" type="button" data-role="print" aria-label="${print}" title="${print}">${icon(printIcon)}</button>
`,
        lock: lockToggleMarkup({ ...lockOf(vm), compact: true }),
      })}
    </div>`
}

/**
 * The order of a session serves as its key: it goes into the data attribute and decides which chip
 * is pressed. The name is added only where there is one.
 */
const renderSessions = ({ state: { field }, i18n }: FieldViewModel) => html`
  <div class="msc-chip-group">
    ${field.board.sessions.map((session) => {
      const { order } = session
      const name = sessionName(session, i18n)
      return html`
        <button class="mw-chip" type="button" data-session="${order}" aria-pressed="${String(order === field.session.order)}">${sessionLabel(order, i18n)}${name && html` <span class="mw-muted">${name}</span>`}</button>`
    })}
  </div>`

/**
 * The box for the butts is missing on a course, where the board does not show them either.
 */
const renderViews = (vm: FieldViewModel) => html`
  <div class="msc-chip-group field-bar__views">
    ${Object.entries(viewLabels(vm)).map(
      ([view, label]) =>
        html`<button class="mw-chip" type="button" data-view="${view}" aria-pressed="${String(view === vm.state.view)}">${label}</button>`,
    )}
  </div>
  ${!vm.state.field.board.isOnCourse && html`<label class="mw-check"><input type="checkbox" data-role="butts" ${vm.state.showButts && html`checked`}>${vm.i18n.t('field.plan.showButts', 'Show the faces on the butts')}</label>`}`

/**
 * States without any target keep their button, marked as empty, so the list does not shift while
 * archers are being placed. The warnings and errors share one figure: 3 warnings and 1 error read
 * "3/1".
 */
function renderStats({ state: { field, filter }, i18n }: FieldViewModel) {
  const { t } = i18n
  const counts = countField(field)
  const figures = [
    [t('field.stats.targets', 'Targets'), counts.targets],
    [t('field.stats.assigned', 'Assigned'), counts.placed],
    [t('field.stats.unassigned', 'Unassigned'), counts.waiting],
    [t('field.stats.issues', 'Warnings/Errors'), `${counts.warnings}/${counts.errors}`],
    [t('field.plan.stats.wheelchairs', 'Wheelchairs'), counts.wheelchairs],
    [t('field.plan.stats.reserved', 'Reserved places'), counts.reserved],
  ]
  return html`
    <dl class="field-figures">${figures.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
    <p class="msc-popover__title">${t('field.plan.stateFilter', 'Target states · filter')}</p>
    <div class="field-states">
      ${counts.states.map(
        ({ state, count }) => html`
          <button class="field-state is-${STATE_TONES[state]} ${!count && 'is-none'}" type="button" data-state="${state}" aria-pressed="${String(state === filter)}"><i></i>${stateLabel(state, i18n)} <span>${count}</span></button>`,
      )}
    </div>`
}

function renderFilter({ state: { field, filter }, i18n }: FieldViewModel) {
  // Returns empty markup rather than nothing, so that redraw has something with which to replace
  // the former chip.
  if (!filter) return html``
  const label = stateLabel(filter, i18n)
  // Counts the same condition by which the board leaves targets undimmed, so the number matches
  // what stands out. It can drop to 0 while the filter stays on, and the chip then still allows
  // clearing it.
  const count = field.targets.filter(({ plan }) => plan.state === filter).length
  return html`
    <button class="mw-chip field-state is-${STATE_TONES[filter]}" type="button" data-role="clear-filter" title="${i18n.t('field.plan.clearFilter', { state: label }, 'Clear the filter {state}')}"><i></i>${label} · ${count}${icon(closeIcon)}</button>`
}

/** Sessions, display, figures and what else stands above the board. */
export function createControlBar(root: HTMLElement, vm: FieldViewModel, { openFaces }: { openFaces: () => void }) {
  // The root has to hold the board as well as the bar, since a click on a state looks for a target
  // in it.
  const { state, i18n } = vm

  // Redraws the contents of each place and leaves the buttons around them alone. The frame from
  // renderControlBar must already be in the root, as the places are found by their role.
  function draw() {
    const { session, targets } = state.field
    const name = sessionName(session, i18n)
    redraw(
      find(root, 'session'),
      html`${sessionLabel(session.order, i18n)}${name && html`<span class="mw-muted field-bar__name">${name}</span>`}`,
    )
    redraw(find(root, 'sessions'), renderSessions(vm))
    redraw(find(root, 'view'), html`${viewLabels(vm)[state.view]}`)
    redraw(find(root, 'views'), renderViews(vm))
    redraw(find(root, 'stats'), renderStats(vm))
    redraw(find(root, 'filter'), renderFilter(vm))
    // Anything but "ok" counts, so a mere warning lights the dot just as an error does.
    const needsAttention = targets.some(({ plan }) => plan.severity !== 'ok')
    redraw(
      find(root, 'attention'),
      html`${needsAttention && html`<i class="msc-badge-dot msc-badge-dot--danger"></i>`}`,
    )
  }

  bindScreenControls(root)
  // Asynchronous, so that the page tells the user of a failure.
  on(root, 'click', '[data-session]', async ({ dataset }) => vm.openSession(Number(dataset.session)))
  // The class belongs to the selector because the board carries data-view too. Without it, a click
  // inside the board could be taken for a choice of display.
  on(root, 'click', '.mw-chip[data-view]', ({ dataset }) => vm.showAs(dataset.view as FieldView))
  on(root, 'change', '[data-role=butts]', ({ checked }) => vm.showButts(checked))
  // A second click on the same state takes the filter away. With "warning" active, for instance,
  // clicking that state gives null and clicking another one switches over.
  on(root, 'click', '[data-state]', ({ dataset }) => {
    state.filter = dataset.state === state.filter ? null : (dataset.state as typeof state.filter)
    // Must come before the search for a target, because it is the board's draw that sets the
    // dimmed class. Searching first would find a target of the former filter.
    vm.draw()
    // One of a hundred may be far away.
    root.querySelector('.field-targets > li:not(.is-dimmed) > .field-target')?.scrollIntoView({ block: 'nearest' })
  })
  // The chip lies outside the popover, so the filter can be cleared without opening the figures.
  on(root, 'click', '[data-role=clear-filter]', () => {
    state.filter = null
    vm.draw()
  })
  on(root, 'click', '[data-role=faces]', openFaces)
  on(root, 'click', '[data-role=print]', async () => printTargetPlan(vm, true))
  return { draw }
}
