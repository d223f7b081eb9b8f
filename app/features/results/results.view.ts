/*
 * Puts the results screen together: timeline, live ranking and pad, with the ways between them.
 * render gives the markup with empty parts, and bind must run on that markup to fill them and
 * attach the events. A change in the view model draws the pad at once and the rest after the next
 * paint, so typing does not wait for the ranking. The module remembers the last view model bound,
 * because its arrows have to be saved before another takes over.
 */
import './results.css'
import chevronIcon from 'lucide-static/icons/chevron-down.svg?raw'
import typeIcon from 'lucide-static/icons/pencil.svg?raw'
import tieIcon from 'lucide-static/icons/scale.svg?raw'
import type { TiedEvent } from '../../core/engine/results/pending-ties'
import { createFeatureActionsMenu } from '../../core/ui/actions-menu/actions-menu'
import { takeAction } from '../../core/ui/address-action'
import { competitionPage } from '../../core/ui/competition-page'
import { afterPaint, find, on, redraw, whileShown } from '../../core/ui/dom'
import { helpTooltipMarkup } from '../../core/ui/help-tooltip/help-tooltip'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { isScoreKey } from '../../core/ui/scores/keys'
import { exportedResults } from './exported-results'
import { openFederationExport } from './federation-dialog'
import { bindPad, renderPad } from './pad.view'
import { bindPlacement } from './pad-placement'
import { printCards, printedResults } from './printed-results'
import { createRankingList, ranking } from './ranking.view'
import { createResultsViewModel, type ResultsViewModel } from './results.vm'
import { placeOf } from './score-texts'
import { bindTimeline, renderTimeline } from './timeline.view'
import { bindUnsavedScores, renderUnsavedScores } from './unsaved-scores'

export const createViewModel = createResultsViewModel

/** The brackets that cannot be drawn before somebody settles a tie. */
function renderTies(ties: readonly TiedEvent[], { t }: ResultsViewModel['i18n']): Html {
  // The number chooses title, colour and pill together: none gives a tick, one the singular, more
  // the plural. The list and the link to the finals appear only if something waits.
  const n = ties.length
  const title =
    n > 1
      ? t('results.tie.bracketMany', { n }, '{n} brackets wait for a tie to be settled')
      : n
        ? t('results.tie.bracketOne', { n }, '{n} bracket waits for a tie to be settled')
        : t('results.tie.bracketNone', 'No tie holds up a bracket')
  return html`
    <details class="results-ties ${n ? 'is-waiting' : 'is-clear'}">
      <summary>${icon(tieIcon)}<span>${title}</span><span class="mw-pill ${n ? 'mw-pill--warning' : 'mw-pill--success'}">${n || '✓'}</span>${icon(chevronIcon)}</summary>
      <p>${t('results.tie.bracketHelp', 'Archers with the same score share a place in the qualification. Where only one of them gets into the bracket, a shoot-off decides.')}</p>
      ${
        n > 0 &&
        html`
          <ul>${ties.map(({ name, team }) => html`<li>${name}${team && ` · ${t('results.tie.teamEvent', 'Team')}`}</li>`)}</ul>
          <a class="mw-btn mw-btn--primary" href="#/finals">${t('results.tie.openFinals', 'Open the finals')}</a>`
      }
    </details>`
}

/**
 * Leaves ties, categories, timeline and the size buttons empty, as bind draws them. The roles used
 * here and inside renderPad are looked up there by name, so a renamed role has to change in both
 * places.
 */
export function render(vm: ResultsViewModel): Html {
  const { t } = vm.i18n
  const help = {
    label: t('results.ranking.help.aria', 'Help on the live ranking'),
    title: t('results.ranking.help.title', 'Live ranking'),
    text: t(
      'results.ranking.help.text',
      'It follows each score at once. Archers who shoot a category again stand apart, without a place.',
    ),
  }
  return competitionPage(
    vm,
    { title: t('results.screen.title', 'Results'), phase: 'qualification', look: 'mw-page--full results' },
    html`
      <nav class="results-timeline" data-role="timeline" data-behind-pad aria-label="${t('results.timeline.ariaLabel', 'Results navigation timeline')}"></nav>
      <div class="results-panes mw-fill">
        <section class="mw-card mw-card--flush results-ranking" data-behind-pad aria-labelledby="results-ranking">
          <div class="mw-card__header">
            <h2 class="mw-card__title" id="results-ranking">${t('results.center.liveRankings', 'Live ranking')}</h2>
            ${helpTooltipMarkup(help)}
            <div class="mw-segments" role="group" data-role="ranking-size"></div>
          </div>
          <div class="mw-frame mw-frame--cards">
            <div data-role="ties"></div>
            <div data-role="categories" data-kept></div>
          </div>
          <p class="results-ranking__hint">${t('results.right.cardHint', 'Touch an archer to score it.')}</p>
        </section>
        <section class="mw-card results-pad" data-role="pad" aria-label="${t('results.pad.label', 'Score entry')}">${renderPad(vm)}</section>
      </div>
      <div class="results-backdrop" data-role="pad-backdrop"></div>
      <button class="mw-btn mw-btn--primary results-open" type="button" data-role="open-pad" data-behind-pad aria-haspopup="dialog" aria-expanded="false" title="${t('results.actions.scoreArcher', 'Score this archer')}"></button>`,
  )
}

/** What does something of its own with digits and letters. */
const TAKES_KEYS = '[data-scores], select, textarea, input:not([type=checkbox])'

/** Who was typing on the screen before, which may be opened anew at any time. */
let former: ResultsViewModel | undefined

export function bind(container: HTMLElement, vm: ResultsViewModel) {
  // Comes first, while the former view model is still known; after the next line its unsaved
  // arrows could no longer be reached from here.
  former?.saveArrows()
  former = vm
  const screen = container.querySelector<HTMLElement>('.results')!
  const place = (role: string) => find(container, role)
  const pad = bindPad(place('pad'), vm)
  // Needs pad.focus and therefore follows bindPad.
  const placement = bindPlacement(screen, place('pad'), { i18n: vm.i18n, focus: pad.focus })
  const drawRanking = createRankingList(place('categories'), vm)

  const drawTimeline = () => redraw(place('timeline'), renderTimeline(vm))

  function scrollTimeline() {
    const bar = place('timeline')
    const current = bar.querySelector<HTMLElement>('.is-current')
    // Brings the current entry to the middle: at offset 900 with a width of 100, in a bar 400
    // wide, the bar scrolls to 900 + (100 - 400) / 2 = 750. Near the start the result is negative,
    // which the browser takes as 0.
    if (current) bar.scrollLeft = current.offsetLeft + (current.offsetWidth - bar.offsetWidth) / 2
  }

  function drawRankingSize() {
    const { t } = vm.i18n
    const choice = (isTop: boolean, label: string) =>
      html`<button type="button" data-top="${String(isTop)}" aria-pressed="${String(isTop === ranking.isTop)}">${label}</button>`
    // Drawn apart from draw(), since these buttons change with nothing but a click on them.
    redraw(
      place('ranking-size'),
      html`${choice(true, t('results.ranking.top3', 'Top 3'))}${choice(false, t('results.ranking.all', 'All'))}`,
    )
  }

  function drawRest() {
    // This also runs after a paint, by which time the screen may have been replaced.
    if (!screen.isConnected) return
    drawTimeline()
    redraw(place('unsaved'), renderUnsavedScores(vm))
    redraw(place('ties'), renderTies(vm.state.ties, vm.i18n))
    drawRanking()
    // Follows the drawing of the timeline, because the place of the current entry is measured on
    // the new elements.
    scrollTimeline()
  }

  const drawRestLater = afterPaint(drawRest)

  function draw() {
    pad.draw()
    // Nobody may be current, in which case the button shows its icon alone.
    redraw(place('open-pad'), html`${icon(typeIcon)}${vm.current() && placeOf(vm.current()!)}`)
    drawRestLater()
  }

  bindTimeline(place('timeline'), vm, { focusPad: pad.focus, draw: drawTimeline })
  bindUnsavedScores(place('unsaved'), vm, pad.focus)
  on(place('categories'), 'click', '[data-archer]', ({ dataset }) => {
    // The archer is chosen before the pad opens and takes the focus, so that typing goes to him.
    vm.openArcher(Number(dataset.archer))
    placement.open()
    pad.focus()
  })
  on(place('ranking-size'), 'click', '[data-top]', ({ dataset }) => {
    ranking.isTop = dataset.top === 'true'
    drawRankingSize()
    // Draws the ranking directly, as the view model knows nothing of this choice.
    drawRanking()
  })
  // A lock decides whether the cards take input, which changes the pad without any change of
  // scores.
  whileShown(screen, window, 'mw:locks-changed', draw)
  // Whoever has tabbed elsewhere types on.
  whileShown<KeyboardEvent>(screen, document, 'keydown', (event) => {
    const target = event.target as HTMLElement
    // A key already dealt with is not typed a second time, and fields that use keys themselves
    // keep them. A checkbox does not count as such a field, so after ticking one the next digit
    // goes to the pad.
    const isFree = container.contains(target) && !event.defaultPrevented && !target.closest(TAKES_KEYS)
    // With Ctrl, Meta or Alt held down, the key is a shortcut for the browser or the system and is
    // left to it.
    if (isFree && isScoreKey(event) && !event.ctrlKey && !event.metaKey && !event.altKey) pad.takeKey(event)
  })
  // saveArrows is passed on without its object here and below, so it must not depend on "this".
  vm.saveService.onLeaving(screen, vm.saveArrows)
  // A phone may never show it again.
  whileShown(screen, document, 'visibilitychange', vm.saveArrows)

  drawRankingSize()
  draw()
  // Fills the rest at once for the first showing, instead of leaving it empty until the delayed
  // drawing that draw() has just ordered.
  drawRest()
  // Later changes arrive here, which is why handlers that go through the view model need no draw
  // of their own.
  vm.onChange(screen, draw)
  vm.follow(screen)
  pad.focus()

  createFeatureActionsMenu({
    i18n: vm.i18n,
    // A function, so that labels with the session number and the hidden entry are worked out when
    // the menu asks for them.
    getItems: () => [
      {
        id: 'beursault-entry',
        label: vm.i18n.t('results.actions.beursault', 'Beursault entry (honours per zone)'),
        hidden: !vm.isBeursault,
        handler: () => {
          location.hash = '#/beursault'
        },
      },
      printedResults(vm),
      exportedResults(vm),
    ],
  })
  // What an address can ask the screen to do on opening. It runs last, when everything is drawn
  // and bound.
  const actions: Record<string, () => unknown> = {
    'export-scoresheets': () => printCards(vm),
    'export-ffta': () => openFederationExport(vm),
  }
  // A name that is not in the table, or none at all, finds no function and does nothing.
  actions[takeAction()]?.()
}
