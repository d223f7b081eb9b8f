/*
 * Draws the open card as HTML and binds its buttons and keys. renderCard puts together the head,
 * the archers, the distances, the cells of the chosen view, and below them either refused saves or
 * the next action with the keypad. bindCard changes the view model on a press and then gives the
 * focus back to the scores. The two halves meet in the data attributes and class names of the
 * markup, so a name that changes in one has to change in the other.
 */
import backIcon from 'lucide-static/icons/arrow-left.svg?raw'
import previousIcon from 'lucide-static/icons/chevron-left.svg?raw'
import nextIcon from 'lucide-static/icons/chevron-right.svg?raw'
import { groupBy } from '../../core/collections'
import type { Distance } from '../../core/engine/ranking/distances'
import { arrowValue } from '../../core/engine/scoring/arrows'
import type { DistanceCard, QualificationContext } from '../../core/engine/zedazire/qualification-cards'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { lockNotice } from '../../core/ui/lock/lock-toggle'
import { distanceText } from '../../core/ui/scores/distance-text'
import { endsArrow, numberBehind, type ScoreGrid, select, startEntry, startNumbers } from '../../core/ui/scores/entry'
import { bindScores } from '../../core/ui/scores/scores'
import { renderKeypad, renderScoreCell, scoresAttributes } from '../../core/ui/scores/scores.view'
import { renderTypedSum } from '../../core/ui/scores/typed-sum'
import { heldUp, renderUnsaved } from '../../core/ui/unsaved/unsaved-list'
import { type CardGrid, cardGrid } from './card-cells'
import { distanceOf, openEnd } from './cards'
import type { CardsViewModel } from './cards.vm'
import { QUALIFICATION } from './phases'
import type { CardView } from './place'

/**
 * Ends count from 0: with three arrows an end, end 1 is slice(3, 6). An end that nobody has
 * reached gives an empty string.
 */
const endOf = ({ arrowString, arrowsPerEnd }: DistanceCard, end: number) =>
  arrowString.slice(end * arrowsPerEnd, (end + 1) * arrowsPerEnd)
/**
 * Blanks stand for missing arrows, so an end of nothing but blanks shows a dash instead of a sum.
 */
const sumOf = (arrows: string) => (arrows.trim() ? arrowValue(arrows) : '–')

/** The archers of a target, with what each has in the end that is being entered. */
function renderArchers(vm: CardsViewModel, cards: readonly QualificationContext[]): Html {
  // In the end view each button shows the sum of that end, in the other two the score of the whole
  // distance. An archer with numbers not saved yet gets "!" in place of the value, except the open
  // one, whose value stays visible; the spoken label names both.
  const { distance, end, view, card } = vm.place
  return html`
    <div class="zedazire-archers" role="group" aria-label="${vm.i18n.t('zedazire.card.archers', 'Archers on the target')}">
      ${cards.map((one) => {
        const own = distanceOf(one, distance)
        const isTyped = Object.keys(vm.typed.of(one.qualificationId)).length > 0
        const value = view === 'end' ? sumOf(endOf(own, end)) : own.status === 'empty' ? '–' : own.score
        return html`
          <button type="button" data-card="${one.qualificationId}" aria-pressed="${String(one.qualificationId === card)}" aria-label="${one.place} ${one.label}: ${value}${isTyped && `, ${vm.i18n.t('scores.unsaved', 'not saved yet')}`}" ${isTyped && html`class="has-typed"`}>
            <strong>${one.place}</strong> <span>${isTyped && one.qualificationId !== card ? '!' : value}</span>
          </button>`
      })}
    </div>`
}

function renderViews(vm: CardsViewModel): Html {
  const { t } = vm.i18n
  const views: [CardView, string][] = [
    ['end', t('zedazire.scoring.byEnd', 'End')],
    ['arrow', t('zedazire.scoring.byArrow', 'Arrow')],
    ['total', t('zedazire.scoring.byTotal', 'Total')],
  ]
  return html`
    <div class="mw-segments" role="group" aria-label="${t('results.mode.label', 'Way of entering')}">
      ${views.map(([view, label]) => html`<button type="button" data-view="${view}" aria-pressed="${String(view === vm.place.view)}">${label}</button>`)}
    </div>`
}

/**
 * A typed total belongs to the card as a whole and says nothing of its parts, so each distance
 * then shows a dash, whatever its own score is.
 */
const renderDistances = (vm: CardsViewModel, { distances, typedTotal }: QualificationContext): Html => html`
  <div class="zedazire-distances">
    ${distances.map(
      ({ name, distance, score, status, confirmed }) => html`
        <button class="mw-chip" type="button" data-distance="${distance}" aria-pressed="${String(distance === vm.place.distance)}">
          <span class="zedazire-distance">${distanceText(name, distance, vm.i18n)}</span> <strong>${status === 'empty' || typedTotal ? '–' : score}</strong>${confirmed && html` <span aria-label="${vm.i18n.t('zedazire.scoring.confirmed', 'Confirmed')}">✓</span>`}
        </button>`,
    )}
  </div>`

/** Whether somebody has typed a sum of the open distance that is not saved yet. */
const hasTypedSum = (vm: CardsViewModel, card: QualificationContext, { distance }: DistanceCard) =>
  vm.place.view === 'total' &&
  Object.keys(vm.typed.of(card.qualificationId)).some((column) => column.startsWith(`QuD${distance}`))

/** Whether all is there and only has to be confirmed. */
const isToConfirm = (vm: CardsViewModel, card: QualificationContext, own: DistanceCard) =>
  own.status === 'complete' && !own.confirmed && !card.typedTotal && vm.mayScore() && !hasTypedSum(vm, card, own)

type Drawn = Pick<ScoreGrid, 'entry' | 'cells' | 'keys'> & {
  i18n: CardsViewModel['i18n']
  /** Whether Enter would confirm what nobody has read yet, so soon after the one that has called this card. */
  isToRead: boolean
}

/**
 * Carries isToRead into the markup of all three views, so that none of them has to remember it.
 */
const cardAttributes = (grid: Drawn, label: string) =>
  html`${scoresAttributes(grid, label)} ${grid.isToRead && html`data-once`}`

/** One end as large as the phone allows, between its neighbours. */
function renderEnd(vm: CardsViewModel, grid: Drawn, own: DistanceCard): Html {
  const { t } = vm.i18n
  const { end } = vm.place
  // The neighbour's number travels in data-end, which bindCard reads. At either edge the button is
  // disabled: with three ends, the one behind end 2 would lead to 3, which is not less than
  // own.ends.
  const turn = (to: number, label: string, image: string) => html`
    <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-end="${to}" aria-label="${label}" ${(to < 0 || to >= own.ends) && html`disabled`}>${icon(image)}</button>`
  return html`
    <div class="zedazire-end__head" role="none">
      ${turn(end - 1, t('zedazire.scoring.previousEnd', 'Previous end'), previousIcon)}
      <span>${t('zedazire.scoring.endOf', { n: end + 1, all: own.ends }, 'End {n} of {all}')}</span>
      <strong class="zedazire-end__sum">${sumOf(endOf(own, end))}</strong>
      ${turn(end + 1, t('zedazire.scoring.nextEnd', 'Next end'), nextIcon)}
    </div>
    <div class="zedazire-cells" style="--arrows: ${own.arrowsPerEnd}" ${cardAttributes(grid, t('zedazire.scoring.currentEnd', 'Current end'))}>
      <div role="row">${grid.cells.map((cell) => renderScoreCell(cell, grid))}</div>
    </div>`
}

/**
 * Needs the cells of all ends, which cardGrid gives in any view but "end" and "total". The sum at
 * the side comes from the arrows of the distance and not from the cells, which may show a refused
 * value instead.
 */
const renderArrows = (vm: CardsViewModel, grid: Drawn, own: DistanceCard): Html => html`
  <div class="zedazire-cells zedazire-cells--all" style="--arrows: ${own.arrowsPerEnd}" ${cardAttributes(grid, vm.i18n.t('finals.card', 'Score card'))}>
    ${[...groupBy(grid.cells, ({ row }) => row)].map(
      ([end, cells]) => html`
        <div role="row">
          <span class="zedazire-cells__end" role="rowheader">${end + 1}</span>
          ${cells.map((cell) => renderScoreCell(cell, grid))}
          <span class="zedazire-cells__sum" role="gridcell">${sumOf(endOf(own, end))}</span>
        </div>`,
    )}
  </div>`

/**
 * The visible label is hidden from screen readers because the cell carries the same text as its
 * own label.
 */
const renderTotal = (vm: CardsViewModel, grid: Drawn): Html => html`
  <div class="zedazire-total" ${cardAttributes(grid, vm.i18n.t('zedazire.scoring.byTotal', 'Total'))}>
    <div role="row">
      ${grid.cells.map(
        (cell) => html`
          <div role="none"><span class="mw-field__label" aria-hidden="true">${cell.label}</span>${renderScoreCell(cell, grid)}</div>`,
      )}
    </div>
  </div>`

/** The one thing to do next. */
function renderAction(vm: CardsViewModel, card: QualificationContext, own: DistanceCard): Html {
  // The cases go from the most urgent down: a typed sum to save, a full distance to confirm,
  // another spot to fill, and only when no spot is left another distance or the closing words.
  // goOn presses whatever button comes out of this, so the order also decides what Enter does.
  const { t } = vm.i18n
  const { end } = vm.place
  // The role is the key under which bindCard finds the work. Roles other than "next" and "begin"
  // are marked as writing.
  const button = (role: string, label: string, isMain = true) => html`
    <button class="mw-btn ${isMain ? 'mw-btn--primary' : 'mw-btn--secondary'}" type="button" data-action="${role}" data-once ${!['next', 'begin'].includes(role) && html`data-lock-write`}>${label}</button>`
  const confirm = t('zedazire.scoring.confirm', { score: own.score }, 'Confirm {score} {score|point|points}')
  if (hasTypedSum(vm, card, own)) return button('save-total', t('zedazire.scoring.saveTotal', 'Save and confirm'))
  if (isToConfirm(vm, card, own)) return button('confirm', confirm)
  const next = vm.nextSpot()
  // One complete card is enough to call the distance over, so that archers who never shot do not
  // keep the others from going on.
  const isOver = vm.all().some((one) => distanceOf(one, own.distance).status === 'complete')
  // Nowhere to go, yet not finished: the button stays in its place but cannot be pressed. An
  // archer without any arrow gets past this once somebody else is complete.
  if (!next && (own.status === 'partial' || !isOver)) {
    return html`<button class="mw-btn mw-btn--secondary" type="button" disabled>${confirm}</button>`
  }
  // On an empty card the step to the next distance is drawn as the lesser button, since its archer
  // may still have arrows to enter here.
  if (!next) {
    const following = vm.nextDistance()
    if (following) {
      const distance = distanceText(distanceOf(card, following).name, following, vm.i18n)
      return button(
        'begin',
        t('zedazire.scoring.beginDistance', { distance }, 'Go on with {distance}'),
        own.status !== 'empty',
      )
    }
    return html`<p class="mw-alert mw-alert--success zedazire-done">${t('zedazire.scoring.distanceDone', 'This distance is complete.')}</p>`
  }
  // Blanks do not count: "K " with two arrows an end has length 1 and is not full. Going on is
  // possible even then, but the button is drawn as the lesser one.
  const isEndFull = endOf(own, end).replaceAll(' ', '').length === own.arrowsPerEnd
  // The label follows the end, not the archer: from the last archer at end 0 to the first at end 1
  // it reads "Next end", though the card changes as well.
  const label =
    next.end === end ? t('zedazire.scoring.nextArcher', 'Next archer') : t('zedazire.scoring.nextEnd', 'Next end')
  return button('next', label, isEndFull || own.status === 'complete')
}

function renderHead({ i18n, tournamentId }: CardsViewModel, card: QualificationContext): Html {
  const { t } = i18n
  // Empty parts are dropped before joining, so a card without a category shows no dangling dot.
  return html`
    <header class="zedazire-card__head">
      <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="back" aria-label="${t('common.back', 'Back')}">${icon(backIcon)}</button>
      <div class="zedazire-card__who">
        <h2>${card.listedName}</h2>
        <p class="mw-muted">${[card.place, card.category].filter(Boolean).join(' · ')}</p>
      </div>
      <p class="zedazire-card__total">${t('zedazire.scoring.total', 'Total')} <strong>${card.score}</strong></p>
    </header>
    ${lockNotice({ i18n, tournamentId, phase: QUALIFICATION, isFixed: true })}`
}

/** A Beursault counts honours, for which only its own screen asks. */
function renderBeursault(vm: CardsViewModel, card: QualificationContext): Html {
  const { t } = vm.i18n
  // parseInt keeps the leading number of the place, so "12B" gives 12. A place that does not begin
  // with a number gives NaN, which becomes an empty target in the link.
  const target = Number.parseInt(card.place, 10) || ''
  return html`
    ${renderHead(vm, card)}
    <div class="zedazire-card__body">
      ${
        vm.mayOpenBeursault()
          ? html`<a class="mw-btn mw-btn--primary" href="#/beursault?session=${card.session}&target=${target}">${t('results.actions.beursault', 'Beursault entry (honours per zone)')}</a>`
          : html`<p class="mw-alert mw-alert--warning">${t('zedazire.scoring.noBeursault', 'A Beursault is entered by its honours per zone. The organiser can give you the right to do that.')}</p>`
      }
    </div>`
}

/** The open card: who shoots, how far he is, and the keys under the thumb. */
export function renderCard(vm: CardsViewModel, card: QualificationContext): Html {
  // Stands before all else because this card has no cells or keypad. focus() in bindCard therefore
  // looks for the scores before it uses them.
  if (vm.isBeursault()) return renderBeursault(vm, card)
  const { i18n, entry } = vm
  const { t } = i18n
  const cards = vm.all()
  const { view } = vm.place
  const own = distanceOf(card, vm.place.distance)
  // An open question and a distance that only waits to be confirmed both need a look before Enter
  // may agree to them.
  const isToRead = Boolean(vm.openQuestion(card)) || isToConfirm(vm, card, own)
  const grid: Drawn = { ...cardGrid(vm), entry, i18n, isToRead }
  // Narrowed to the archer but not to the distance: a save of another distance still shows on this
  // card.
  const saves = heldUp(vm.saves()).filter(({ args: [change] }) => change.qualificationId === card.qualificationId)
  // Whoever has to choose between two scores does that before he types on, and sees both.
  const refused = saves.filter(({ state }) => state === 'refused')
  const waiting = saves.filter(({ state }) => state !== 'refused')
  // Without ends or arrows there are no cells to draw, so the two arrow views show a hint and no
  // keypad. The total can still be typed.
  const hasLayout = own.ends * own.arrowsPerEnd > 0
  const sum = vm.typedSum(card)
  // Refused saves take the place of both the action and the keypad, so neither is there until they
  // are dealt with. A held sum removes the keypad alone, just as it disables the cells.
  return html`
    ${renderHead(vm, card)}
    ${cards.length > 1 && renderArchers(vm, cards)}
    <div class="zedazire-card__ways">${renderDistances(vm, card)}${renderViews(vm)}</div>
    <div class="zedazire-card__body">
      ${sum && renderTypedSum(sum, i18n, vm.mayScore())}
      ${
        view === 'total'
          ? renderTotal(vm, grid)
          : hasLayout
            ? view === 'end'
              ? renderEnd(vm, grid, own)
              : renderArrows(vm, grid, own)
            : html`<p class="mw-muted">${t('results.pad.noLayout', 'The schedule does not say how many arrows this distance has.')}</p>`
      }
      ${waiting.length > 0 && renderUnsaved(waiting, i18n)}
    </div>
    <div class="zedazire-card__keys">
      ${
        refused.length
          ? renderUnsaved(refused, i18n)
          : html`
              ${renderAction(vm, card, own)}
              ${vm.mayScore() && !sum?.isHeld && (view === 'total' || hasLayout) && renderKeypad(i18n, grid.keys)}`
      }
    </div>`
}

/** Lets the cards be filled, and leads elsewhere by a code that is read meanwhile. */
export function bindCard(panel: HTMLElement, vm: CardsViewModel, scan: (code: string) => void) {
  const { entry } = vm
  // Built anew at each use, because the place, the saves and the typed numbers change between two
  // presses.
  const gridOf = (): CardGrid => cardGrid(vm)
  let begun = ''

  /**
   * Begins to type where the first arrow is missing, whenever another card, distance or end is shown; answers whether it
   * has just begun.
   */
  function begin(): boolean {
    const { card, distance, end, view } = vm.place
    const { cells } = gridOf()
    const isClosed = cells.every(({ disabled }) => disabled)
    // The end counts in the end view alone, so elsewhere a change of end does not move the
    // selection. isClosed is part of the key so that typing begins again once the same cells open
    // up. An empty grid counts as closed, since every() is true of no cells.
    const spot = [card, distance, view, view === 'end' && end, isClosed].join()
    // Same spot as before: a redraw after an arrow must not throw the selection back to the start.
    if (spot === begun) return false
    begun = spot
    if (view === 'total') startNumbers({ entry, cells })
    else startEntry({ entry, cells })
    return true
  }

  const scores = bindScores(panel, () => ({ ...gridOf(), i18n: vm.i18n, entry, redraw: vm.draw, confirm: goOn, scan }))
  const focus = () => {
    if (panel.querySelector('[data-scores]')) scores.focus()
  }

  /** Behind each number of a sum, or arrow of an end, comes the next one: none of them lands on another archer's card. */
  function goOn(isTyped: boolean) {
    const grid = { ...gridOf(), entry }
    // In a sum, Enter walks through its numbers and reaches the button after the last. Among
    // arrows, endsArrow() decides whether the press is already used up.
    const isSum = vm.place.view === 'total'
    const behind = isSum ? numberBehind(grid) : undefined
    if (behind) return select(grid, behind)
    if (!isSum && endsArrow(grid, isTyped)) return
    // The first button directly below the keys is the one of renderAction. Pressing it, instead of
    // calling its work, keeps a disabled button without effect; where only the closing words
    // stand, nothing happens.
    const action = panel.querySelector<HTMLElement>('.zedazire-card__keys > .mw-btn')
    action?.click()
  }
  const act = (selector: string, work: (button: HTMLElement) => void) =>
    on<HTMLElement>(panel, 'click', selector, (button) => {
      work(button)
      // Comes after the work, which may redraw the panel and take the pressed button, and the
      // focus with it, away.
      focus()
    })

  act('[data-card]', ({ dataset }) => vm.openCard(Number(dataset.card)))
  act('[data-distance]', ({ dataset }) => {
    const distance = Number(dataset.distance) as Distance
    // Opens the distance at its first end that lacks an arrow. openEnd answers undefined for a
    // complete one, which then opens at end 0.
    vm.turn({ distance, end: openEnd(distanceOf(vm.card()!, distance)) ?? 0 })
  })
  act('[data-view]', ({ dataset }) => vm.turn({ view: dataset.view as CardView }))
  act('[data-end]', ({ dataset }) => vm.turn({ end: Number(dataset.end) }))
  act('[data-role=replace-typed]', vm.replaceTypedSum)
  // The keys are the roles that renderAction writes into data-action. A role without an entry here
  // throws when its button is pressed.
  const actions: Record<string, () => void> = {
    next: () => vm.next(),
    begin() {
      vm.begin(vm.nextDistance())
      vm.draw()
    },
    // Confirms first, because next() may open another card.
    confirm() {
      vm.confirm()
      vm.next()
    },
    'save-total'() {
      // The card is left only if saveTotal() says yes; otherwise the same card stays open with its
      // typed numbers.
      scores.settle()
      if (vm.saveTotal()) vm.next()
      // Shows what is wrong, or was asked.
      else scores.settle()
    },
  }
  // One listener for all: what the button has called makes another one of it, which would hear the same press.
  act('[data-action]', ({ dataset }) => actions[dataset.action!]!())
  // Bound without act, so that the focus is not moved to the scores after a retry or a drop.
  on(panel, 'click', '[data-retry]', ({ dataset }) => vm.saveService.retry(dataset.retry))
  on(panel, 'click', '[data-drop]', ({ dataset }) => vm.saveService.drop(dataset.drop))
  return { begin, focus }
}
