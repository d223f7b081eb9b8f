/*
 * Draws the panel on which one archer's scores are typed and turns keys, clicks and choices into
 * calls on the view model. renderPad gives a frame of parts marked by data-role; bindPad needs
 * that frame inside its element and redraws parts of it from vm.state, padSettings and a grid of
 * cells built afresh by gridOf. A full draw decides whether typing starts over, while drawCard
 * refreshes what a key can change. A confirmed entry passes from bindScores through unlessLost to
 * confirm, which picks the next number or asks for the next archer.
 */
import keypadIcon from 'lucide-static/icons/grid-3x3.svg?raw'
import { archerName, categoryCode } from '../../core/engine/names'
import type { Distance } from '../../core/engine/ranking/distances'
import { irmMark } from '../../core/engine/ranking/irm'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import {
  cellAt,
  endsArrows,
  numberBehind,
  type ScoreGrid,
  select,
  startEntry,
  startNumbers,
} from '../../core/ui/scores/entry'
import { bindScores } from '../../core/ui/scores/scores'
import { renderKeypad } from '../../core/ui/scores/scores.view'
import { isMoved } from './course'
import { askForMark } from './irm-dialog'
import { renderCard } from './pad-card.view'
import { type PadGrid, padGrid } from './pad-cells'
import type { Notice, ResultsViewModel } from './results.vm'
import { placeOf } from './score-texts'
import { type Mode, padSettings } from './score-typing'
import { sessionLabel } from './timeline.view'

const PICKING_MILLISECONDS = 1_000

/** Says that the archer on the pad has another place since he was called. */
function movedText({ i18n, state: { spot } }: ResultsViewModel, archer: ScoreRow | undefined): string {
  // An empty text leaves the notice line blank, which is the usual case.
  if (!archer || !isMoved(spot, archer)) return ''
  // An archer without a session, or with session 0, counts as one of session 1.
  const session = archer.QuSession || 1
  // The session is named only where it differs from the one he was called in; otherwise the new
  // place stands alone, without a separator.
  const to = [session !== spot.session && sessionLabel(session, i18n), placeOf(archer)].filter(Boolean).join(' · ')
  return i18n.t('results.pad.notice.moved', { from: spot.place || '--', to }, 'Place changed: {from} → {to}.')
}

/**
 * Sorts out the plain string notices first, so that what is left is an object with a count of
 * missing scores. Its order of tests matters: the end of the list, then the way back to those left
 * out, then a change of distance or session.
 */
function noticeText(notice: Notice, name: string, { t }: ResultsViewModel['i18n']): string {
  if (notice === 'back') return t('results.pad.notice.back', { name }, 'Back where you were typing: {name}.')
  if (notice === 'lost') return t('results.pad.notice.lost', 'Nothing was entered here.')
  if (notice === 'code') return t('results.pad.notice.code', 'That was a barcode, not a score. Nothing was entered.')
  if (notice === 'ended') return t('results.pad.notice.ended', 'Press Enter once more to call the next archer.')
  const { missing } = notice
  // Without a "to" nobody follows, so the text speaks of the end: 4 missing scores are counted
  // out, and 0 means that all are entered.
  if (!('to' in notice)) {
    return missing
      ? t('results.pad.notice.last', { n: missing }, 'That was the last archer. Scores still missing: {n}.')
      : t('results.pad.notice.allDone', 'All scores are entered.')
  }
  const { from, to } = notice
  // Asked before distances and sessions are compared, since a way back may cross either of them
  // and would otherwise be told as ordinary progress.
  if (to.isBack) return t('results.pad.notice.leftOut', { n: missing }, 'Back to those without a score: {n}.')
  const texts = { n: missing, from: from.distance, to: to.distance }
  const sessions = { n: missing, from: from.session, to: to.session }
  // Within one session the step can only be told by its distances. With another session the
  // distances go unmentioned, even if they differ too.
  if (from.session === to.session) {
    return missing
      ? t('results.pad.notice.serieOpen', texts, 'Now distance {to}. Scores still missing in distance {from}: {n}.')
      : t('results.pad.notice.serieEnd', texts, 'Distance {from} is complete. Next: distance {to}.')
  }
  return missing
    ? t('results.pad.notice.sessionOpen', sessions, 'Now session {to}. Scores still missing in session {from}: {n}.')
    : t('results.pad.notice.sessionEnd', sessions, 'Session {from} is complete. Next: session {to}.')
}

function renderHead(vm: ResultsViewModel, archer: ScoreRow): Html {
  const { QuIrmType, QuNotes, CoName, CoCode } = archer
  // The club's code stands in for a missing name, and empty parts are dropped so that no lone
  // separator is shown.
  const notes = [categoryCode(archer), CoName || CoCode].filter(Boolean)
  return html`
    <div class="results-pad__who">
      <h2 class="results-pad__name">${archerName(archer)}</h2>
      <p class="results-pad__notes">${notes.join(' · ')}</p>
    </div>
    ${QuIrmType > 0 && html`<span class="mw-pill mw-pill--danger" title="${QuNotes}">${irmMark(QuIrmType) || QuIrmType}</span>`}
    <p class="results-pad__total">${vm.i18n.t('results.grid.total', 'Total')} <strong>${vm.typing.shownText(archer, 'QuScore') || '—'}</strong></p>`
}

/**
 * The pressed button follows padSettings.mode, so the bar has to be drawn again after the mode
 * changes.
 */
function renderModes({ i18n: { t } }: ResultsViewModel): Html {
  const modes: [Mode, string][] = [
    ['serie', t('results.mode.bySerie', 'By distance')],
    ['total', t('results.mode.total', 'Total')],
    ['arrow', t('results.mode.byArrow', 'By arrow')],
  ]
  return html`
    <div class="mw-segments" role="group" aria-label="${t('results.mode.label', 'Way of entering')}">
      ${modes.map(([mode, label]) => html`<button type="button" data-mode="${mode}" aria-pressed="${String(mode === padSettings.mode)}">${label}</button>`)}
    </div>`
}

/**
 * A chip for each distance of the course, with its sum or a dash. The number in data-distance is
 * what the click handler in bindPad hands to the view model.
 */
const renderDistances = (vm: ResultsViewModel, archer: ScoreRow): Html => html`
  <div class="mw-row results-pad__distances">
    ${vm.state.course.distances.map(
      (distance) => html`
        <button class="mw-chip" type="button" data-distance="${distance}" aria-pressed="${String(distance === vm.state.spot.distance)}">
          ${vm.labels.distance(distance, archer)} <strong>${vm.typing.shownText(archer, `QuD${distance}Score`) || '—'}</strong>
        </button>`,
    )}
  </div>`

/** The frame of the pad, in which its parts are drawn one by one. */
export const renderPad = ({ i18n: { t } }: ResultsViewModel): Html => html`
  <div class="results-pad__frame">
    <header class="results-pad__head" data-role="pad-head">
      <label class="results-badge" title="${t('results.actions.changeTarget', 'Change target')}">
        <span data-role="badge"></span>
        <select data-role="picker" aria-label="${t('results.pad.targetPickerLabel', 'Change the current target')}"></select>
      </label>
      <div class="results-pad__identity" data-role="identity"></div>
      <div class="results-pad__placement" data-role="placement"></div>
    </header>
    <div class="results-pad__body">
      <div class="mw-toolbar" data-role="pad-bar"></div>
      <div class="mw-stack" data-role="card"></div>
      <p class="results-notice" role="status" data-role="notice"></p>
    </div>
    <div class="results-unsaved" data-role="unsaved"></div>
    <div class="results-moves" data-role="moves"></div>
    <div class="results-keypad" data-role="keypad"></div>
  </div>`

/** Lets the pad work on the current archer. */
export function bindPad(pad: HTMLElement, vm: ResultsViewModel) {
  const { i18n, entry, state } = vm
  const { t } = i18n
  // Without an archer, and in a Beursault, the grid is empty but still usable: no cells, no keys
  // and an enter that does nothing, so callers need no case of their own. Passing undefined has
  // the same effect as passing nothing: the current archer is looked up.
  const gridOf = (archer = vm.current()) =>
    archer && !vm.isBeursault ? padGrid(vm, archer) : { cells: [], keys: 0, enter() {} }

  // The markup last drawn for each role. A part that is changed past show() goes unnoticed here
  // and is not put right until its own markup differs.
  const drawn = new Map<string, string>()
  /** Draws a part of the pad, unless it shows just that: few of them change with each key. */
  function show(role: string, content: Html) {
    // Compared as text, because the content is built anew at each call. Skipping an equal part
    // also leaves its elements in place, and with them the focus or an open list.
    const markup = content.toString()
    if (drawn.get(role) !== markup) redraw(find(pad, role), content)
    drawn.set(role, markup)
  }

  /** What changes with each key: the card, and the sums above it. */
  function drawCard() {
    // Two cases have no archer: the spot still names one who can no longer be found, or it names
    // nobody at all. Each gets its own text.
    const archer = vm.current()
    show(
      'identity',
      archer
        ? renderHead(vm, archer)
        : html`<p class="mw-muted">${
            state.spot.archer
              ? t('results.pad.gone', 'This archer has been taken out of the competition.')
              : t('results.pad.nobody', 'Nobody shoots in this session yet.')
          }</p>`,
    )
    show('pad-bar', renderBar(archer))
    show(
      'card',
      html`
        ${!vm.mayWrite && html`<p class="mw-muted">${t('results.pad.readOnly', 'You can see the scores, but not change them.')}</p>`}
        ${vm.mayWrite && vm.isReadOnly() && html`<p class="mw-muted">${t('locks.toggle.lockedReadOnly', 'Locked - read only')}</p>`}
        ${archer && renderCard(vm, archer, gridOf(archer))}`,
    )
    // Without an archer the name is empty, since a notice may still have to be shown then.
    const name = archer ? vm.typing.nameOf(archer) : ''
    // Behind further arrows, it is no longer true.
    const notice = state.notice === 'ended' && entry.hasTyped ? undefined : state.notice
    // A notice goes before the remark on a changed place, so the remark appears once the notice is
    // gone.
    show('notice', html`${notice ? noticeText(notice, name, i18n) : movedText(vm, archer)}`)
  }

  /** Everybody of the session, behind the target of the archer on the pad. */
  function drawPicker() {
    const options = vm.sessionArchers().map(
      (archer) => html`
        <option value="${archer.QuId}">${placeOf(archer)} — ${archerName(archer)}</option>`,
    )
    show('picker', html`${options}`)
    // The markup says nothing of who is chosen, so the value is set after the options exist, and
    // also when show() has skipped an unchanged list. Without this the list would stay on the
    // former archer after a move by button.
    find<HTMLSelectElement>(pad, 'picker').value = String(state.spot.archer)
  }

  // Hidden means drawn as nothing, so switching the keypad on draws it again with the keys of the
  // current grid.
  function drawKeypad(keys: ScoreGrid['keys']) {
    show('keypad', padSettings.hasKeypad && !vm.isBeursault ? renderKeypad(i18n, keys) : html``)
  }

  // Entering a total concerns no single distance, so the chips are left out in that mode. A
  // Beursault has neither modes, chips nor keypad and keeps the button for the mark alone.
  function renderBar(archer: ScoreRow | undefined): Html {
    return html`
      ${!vm.isBeursault && renderModes(vm)}
      ${archer && padSettings.mode !== 'total' && !vm.isBeursault && renderDistances(vm, archer)}
      <div class="mw-toolbar__end">
        <button class="mw-btn mw-btn--secondary" type="button" data-role="irm" data-lock-write ${!vm.mayWrite && html`disabled`}>${t('results.actions.irm', 'IRM')}</button>
        ${
          !vm.isBeursault &&
          html`
            <button class="mw-btn mw-btn--secondary mw-btn--icon" type="button" data-role="toggle-keypad" aria-expanded="${String(padSettings.hasKeypad)}"
              aria-label="${t('scores.keypad', 'Keypad')}" title="${t('scores.keypad', 'Keypad')}">${icon(keypadIcon)}</button>`
        }
      </div>`
  }

  function renderMoves(): Html {
    const archers = vm.sessionArchers()
    // findIndex gives -1 for somebody who is not in the list, so the counter shows 0: the third of
    // 28 reads "3 / 28", an unknown one "0 / 28".
    const current = archers.findIndex(({ QuId }) => QuId === state.spot.archer) + 1
    return html`
      <button class="mw-btn mw-btn--secondary" type="button" data-role="previous">${t('results.actions.previous', 'Previous')}</button>
      <span class="results-moves__place">${t('results.right.archerCounter', { current, total: archers.length }, '{current} / {total}')}</span>
      <button class="mw-btn mw-btn--primary" type="button" data-role="next" data-once>${t('results.actions.next', 'Next')}</button>`
  }

  /** Whether somebody has typed on a card that takes nothing. */
  let isLost = false

  /** Where the typing began: elsewhere it begins anew. */
  let begun = ''
  // Draws everything and finds out on the way whether typing has to start over. It may be called
  // at any time: as long as archer, distance, mode and cells stay the same, what is being typed is
  // left alone.
  function draw() {
    const archer = vm.current()
    const grid = gridOf(archer)
    // An empty grid counts as closed as well, because every() holds for no cells.
    const isClosed = grid.cells.every(({ disabled }) => disabled)
    // Archer 17 at distance 1 with three open cells gives "17 1 serie 3 false". If the card is
    // locked meanwhile, the end turns to "true", and typing begins anew.
    const spot = [state.spot.archer, state.spot.distance, padSettings.mode, grid.cells.length, isClosed].join(' ')
    if (spot !== begun) {
      begin(grid)
      isLost = false
    }
    // Set after begin(), which takes an empty string as the sign of the first drawing.
    begun = spot
    show('badge', html`${archer ? placeOf(archer) : '--'}`)
    show('moves', renderMoves())
    drawKeypad(grid.keys)
    drawCard()
    drawPicker()
  }

  /** A screen that is opened anew goes on in the same field. */
  function begin({ cells }: PadGrid) {
    // True during the first draw() alone. Later calls come from another archer, distance, mode or
    // set of cells, where the old field means nothing.
    const isStillOpen = !begun
    if (padSettings.mode !== 'arrow') return startNumbers({ entry, cells }, isStillOpen)
    // By arrow, the field of the entry is kept if it still exists and takes input; otherwise the
    // entry starts afresh.
    const former = isStillOpen ? cellAt({ cells, entry }) : undefined
    if (!former || former.disabled) startEntry({ entry, cells })
  }

  /**
   * Goes from a number to the one behind it, and else saves and calls the next archer. Whoever looks at his paper types
   * every card in the same way, also where a colleague has filled it already.
   */
  function confirm() {
    // Built at the moment of confirming, so that it holds the values just typed and not those of
    // the last drawing.
    const grid = { ...gridOf(), entry }
    // By arrow there is no number behind, so confirming goes straight to the next archer.
    const behind = padSettings.mode === 'arrow' ? undefined : numberBehind(grid)
    if (!behind) return vm.next()
    // An empty number would be saved as 0, and what does not fit together yet may do so behind the last one.
    const isWhole = grid.cells.every(({ value }) => value) && !vm.typing.isOvertaken(state.spot)
    // Saves on the way only if every cell has a value, the view model does not report the spot as
    // overtaken, and no question is open. With three cells and the last one empty, confirming the
    // first merely selects the second.
    if (isWhole && !vm.typing.questionAbout(state.spot)) vm.typing.saveTyped(state.spot)
    select(grid, behind)
  }

  function tell(notice: Notice) {
    // The notice is stored before drawing, because drawCard reads it from the state.
    vm.tellNotice(notice)
    draw()
  }

  /** Keeps whoever has typed in vain where he is: his next number would be another archer's. */
  function unlessLost(goOn: () => void) {
    if (!isLost) return goOn()
    // Cleared before the notice is shown, so the first attempt stays and the second one goes on. A
    // draw() at another spot clears it too.
    isLost = false
    tell('lost')
  }

  // Handed over as a function, so cells, mode and callbacks are those of the moment at which it is
  // called. The redraw it gets is drawCard, not draw, which keeps badge, list and keypad out of
  // the work for a key.
  const scores = bindScores(pad, () => ({
    ...gridOf(),
    i18n,
    entry,
    redraw: drawCard,
    confirm(isTyped) {
      // By arrow, a confirmation that endsArrows recognises merely tells that the card has ended
      // and leaves the archer in place; the next archer takes another Enter. Anything else goes on
      // at once, unless it was typed in vain.
      if (padSettings.mode !== 'arrow' || !endsArrows({ ...gridOf(), entry }, isTyped)) return unlessLost(confirm)
      tell('ended')
    },
    lose() {
      // Typing is in vain only where no cell takes input. One open cell is enough to keep the flag
      // down.
      isLost = gridOf().cells.every(({ disabled }) => disabled)
    },
    ...(padSettings.mode === 'arrow' ? { scan: () => tell('code') } : { turn: (by) => unlessLost(() => vm.turn(by)) }),
  }))
  const { focus } = scores

  on(pad, 'click', '[data-mode]', ({ dataset }) => {
    vm.setMode(dataset.mode as Mode)
    focus()
  })
  on(pad, 'click', '[data-distance]', ({ dataset }) => {
    // The attribute is text, while the chips compare the distance strictly with a number.
    vm.setDistance(Number(dataset.distance) as Distance)
    focus()
  })
  on(pad, 'click', '[data-role=replace-typed]', () => {
    vm.typing.replaceTypedSum(state.spot)
    draw()
    focus()
  })
  on(pad, 'change', '[name=tie-breaks]', ({ checked }) => {
    // This setting is written without the view model, so the handler draws by itself.
    padSettings.hasTieBreaks = checked
    draw()
    focus()
  })
  on(pad, 'click', '[data-role=toggle-keypad]', () => {
    padSettings.hasKeypad = !padSettings.hasKeypad
    draw()
    focus()
  })
  // "04C" is typed key by key, and each of them already chooses somebody: the pad takes over once no other follows.
  let picking: ReturnType<typeof setTimeout> | undefined
  let isPickedByKey = false
  function focusOnceQuiet() {
    clearTimeout(picking)
    // Each call replaces the timer before it. Keys at 0, 300 and 600 milliseconds move the focus
    // at 1600, once; a choice by pointer moves it as soon as the running event is over.
    picking = setTimeout(focus, isPickedByKey ? PICKING_MILLISECONDS : 0)
  }
  on<HTMLElement, 'keydown'>(pad, 'keydown', '[data-role=picker]', (_picker, { key }) => {
    // Enter ends the search by key, so a waiting timer is started again with no delay.
    isPickedByKey = key !== 'Enter'
    // Nothing waits before a first choice, so keys that merely pass through the list do not take
    // the focus away from it.
    if (picking) focusOnceQuiet()
  })
  on(pad, 'pointerdown', '[data-role=picker]', () => {
    isPickedByKey = false
  })
  on(pad, 'focusout', '[data-role=picker]', () => {
    // Whoever leaves the list by himself must not be pulled back to the pad by a timer that is
    // still running. Clearing the variable also lets the next visit start without one.
    clearTimeout(picking)
    picking = undefined
  })
  on<HTMLSelectElement>(pad, 'change', '[data-role=picker]', ({ value }) => {
    vm.openArcher(Number(value))
    focusOnceQuiet()
  })
  on(pad, 'click', '[data-role=previous]', () => {
    vm.previous()
    focus()
  })
  on(pad, 'click', '[data-role=next]', () => {
    // Kept for a comparison by identity further down: the same object means that nobody else was
    // called. This needs every move to put a new spot object into the state.
    const { spot } = state
    // Settles what is being typed before confirm() judges it. The button calls confirm() directly,
    // so typing in vain does not hold it back as it does for Enter.
    scores.settle()
    confirm()
    // Whoever stays sees where, and what cannot be right.
    if (state.spot === spot) scores.settle()
    focus()
  })
  on(pad, 'click', '[data-role=irm]', async () => {
    const archer = vm.current()
    // Without an archer no dialog opens. A dismissed dialog gives no mark either, so nothing is
    // saved, and the pad still gets the focus back.
    const mark = archer && (await askForMark(i18n, archer))
    if (mark) vm.saveMark(mark.value, mark.note)
    focus()
  })

  // Hears whatever of these events bubbles up from within the pad, also from parts that are drawn
  // later.
  for (const name of ['keydown', 'click', 'change']) pad.addEventListener(name, vm.keepPlace)

  // takeKey lets the screen pass on a key that was pressed outside the pad.
  return {
    draw,
    focus,
    takeKey: scores.takeKey,
  }
}
