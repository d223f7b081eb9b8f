/*
 * Draws the scoring path as sessions, their distances and the targets of the open distance, and
 * lets clicks and keys move along it. The drawing comes from the view model's state: its spot says
 * which session, distance and archer are current, and its course gives the progress. The buttons
 * carry their destination in data attributes, which the handlers read back to call the view model.
 * The current place has tabindex 0, and the key handler relies on that to find the focus again
 * after a redraw.
 */
import checkIcon from 'lucide-static/icons/check.svg?raw'
import { groupBy } from '../../core/collections'
import { writePlace } from '../../core/engine/names'
import type { Distance } from '../../core/engine/ranking/distances'
import type { DistanceStatus } from '../../core/engine/results/completeness'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import type { Translator } from '../../core/i18n/i18n'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { joinStatus, type Progress, progressOf, type Session } from './course'
import type { ResultsViewModel } from './results.vm'

const statusText = (status: DistanceStatus, { t }: Translator) =>
  ({
    complete: t('results.timeline.status.done', 'Complete'),
    partial: t('results.timeline.status.partial', 'Partly entered'),
    empty: t('results.timeline.status.empty', 'Not entered'),
  })[status]

export const sessionLabel = (n: number, { t }: Translator) => t('results.timeline.session', { n }, 'Session {n}')
const progressText = ({ done, total }: Progress, { t }: Translator) =>
  t('results.timeline.progress', { done, total }, '{done} of {total}')

/**
 * A blank letter becomes a bullet, so that the button still has something to show: ' b ' gives
 * 'B'.
 */
const letterOf = ({ QuLetter }: ScoreRow) => QuLetter.trim().toUpperCase() || '•'

/** The archers of one target: a block in the colour of its progress, or each place where the pad stands. */
function renderTarget(vm: ResultsViewModel, archers: readonly ScoreRow[]): Html {
  const { i18n, state } = vm
  const { archer, distance } = state.spot
  // The group must hold at least one archer. Its first one supplies the target number for the
  // label and the keys.
  const target = archers[0]!.QuTarget
  const label = writePlace(target, '') || '--'
  // This list runs parallel to the archers: the same index gives a place its status further down.
  const statuses = archers.map((row) => state.course.statusOf(row, distance))
  const status = joinStatus(statuses)
  // A target without the current archer shrinks to one button that leads to its first archer. Its
  // tabindex of -1 keeps it out of the Tab order, so it is reached by click or arrow key.
  if (!archers.some(({ QuId }) => QuId === archer)) {
    return html`
      <button class="results-target is-${status}" type="button" tabindex="-1" data-key="target-${target}" data-archer="${archers[0]!.QuId}"
        title="${label} · ${statusText(status, i18n)}" aria-label="${label}, ${statusText(status, i18n)}">${status === 'complete' && icon(checkIcon)}</button>`
  }
  return html`
    <span class="results-target is-current is-${status}" data-key="target-${target}">
      <b>${label}</b>
      ${archers.map(
        (row, index) => html`
          <button class="results-place is-${statuses[index]}" type="button" tabindex="${row.QuId === archer ? 0 : -1}" data-key="place-${row.QuId}" data-archer="${row.QuId}"
            ${row.QuId === archer && html`aria-current="true"`} aria-label="${label}${letterOf(row)}, ${statusText(statuses[index]!, i18n)}">${letterOf(row)}</button>`,
      )}
    </span>`
}

function renderDistance(vm: ResultsViewModel, session: Session, distance: Distance): Html {
  const { i18n, state } = vm
  const { spot, course } = state
  const isOpen = spot.session === session.session && spot.distance === distance
  const progress = progressOf(course, session, distance)
  // A distance with nothing to enter stays at 0 instead of dividing by zero. With 5 of 12 done,
  // 41.67 is rounded to 42.
  const percentage = progress.total ? Math.round((100 * progress.done) / progress.total) : 0
  const label = vm.labels.distance(distance)
  // Negative target numbers share the group of 0. A closed distance gets an empty map, as its
  // targets are not drawn.
  const targets = isOpen ? groupBy(session.archers, ({ QuTarget }) => Math.max(0, QuTarget)) : new Map()
  // The name takes tabindex 0 just when the open distance has no archers, since there is then no
  // place button to receive the focus.
  return html`
    <div class="results-serie ${isOpen && 'is-open'}" data-key="serie-${session.session}-${distance}" style="--done: ${percentage}%">
      <button class="results-serie__name" type="button" tabindex="${isOpen && !session.archers.length ? 0 : -1}" data-serie="${distance}" data-session="${session.session}" aria-current="${String(isOpen)}"
        title="${progressText(progress, i18n)}">${label} <small>${progress.done}/${progress.total}</small></button>
      ${isOpen && html`<div class="results-targets">${[...targets.values()].map((archers) => renderTarget(vm, archers))}</div>`}
    </div>`
}

/** Every session, its distances, and the targets of the one that is being scored, in the colours of their progress. */
export function renderTimeline(vm: ResultsViewModel): Html {
  const { i18n, state } = vm
  const { spot, course } = state
  // When the spot names no session of the course, this is undefined, and the hidden line asks for
  // a session to be selected.
  const open = course.sessions.find(({ session }) => session === spot.session)
  const position = open && [sessionLabel(spot.session, i18n), vm.labels.distance(spot.distance)].join(' / ')
  return html`
    <p class="mw-visually-hidden">${position ?? i18n.t('results.timeline.navigation', 'Navigation')}: ${
      open
        ? progressText(progressOf(course, open, spot.distance), i18n)
        : i18n.t('results.timeline.selectSession', 'Select a session to expand the scoring path.')
    }</p>
    ${course.sessions.map(
      (session) => html`
        <div class="results-session ${session === open && 'is-open'}" data-key="session-${session.session}">
          <span class="results-session__name">${sessionLabel(session.session, i18n)}</span>
          <div class="results-series">${course.distances.map((distance) => renderDistance(vm, session, distance))}</div>
        </div>`,
    )}`
}

/**
 * Each step returns a wanted index without checking its range; the key handler deals with an index
 * outside the list.
 */
const STEPS: Record<string, (index: number, last: number) => number> = {
  ArrowLeft: (index) => index - 1,
  ArrowRight: (index) => index + 1,
  Home: () => 0,
  End: (_index, last) => last,
}

/** Lets the bar choose a distance or an archer: by a click, after which the pad has the focus, or by keys, which stay. */
export function bindTimeline(
  bar: HTMLElement,
  vm: ResultsViewModel,
  { focusPad, draw }: Record<'focusPad' | 'draw', () => void>,
) {
  function choose({ dataset }: HTMLElement) {
    const { serie, session, archer } = dataset
    // Places and targets have data-archer, names of distances have data-serie and data-session, so
    // the archer is tested first.
    if (archer) vm.openArcher(Number(archer))
    else vm.openDistance(Number(session), Number(serie) as Distance)
  }
  on<HTMLElement>(bar, 'click', 'button', (button) => {
    choose(button)
    focusPad()
  })
  on<HTMLElement, 'keydown'>(bar, 'keydown', 'button', (button, event) => {
    // The name of the open distance is left out. Otherwise, stepping left from its first place
    // would choose the distance that is already open, instead of the one before it.
    const buttons = [...bar.querySelectorAll<HTMLElement>('button:not(.is-open > .results-serie__name)')]
    const index = buttons.indexOf(button)
    // Any other key keeps the index, and a step past either end finds no button: with 5 buttons,
    // ArrowRight on index 4 asks for index 5. Both cases return before preventDefault, so the
    // browser still handles the key.
    const next = buttons[STEPS[event.key]?.(index, buttons.length - 1) ?? index]
    if (!next || next === button) return
    event.preventDefault()
    choose(next)
    // The redraw has to come between the choice and the focus, because it moves tabindex 0 to the
    // newly chosen place.
    draw()
    bar.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true })
  })
}
