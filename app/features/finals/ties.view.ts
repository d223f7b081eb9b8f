/*
 * Draws what is left to decide before the bracket: a section for each pending tie with a row for
 * each of the tied, the button for the draw, and the list of those qualified. Rows stand in the
 * order of `draft.order`, while the place shown in them comes from `placing`, so the two can
 * differ as long as arrows are missing. Whether a row reads qualified, eliminated or undecided
 * follows from that place, the window of the bracket and the draft. Nothing here handles input;
 * the controls carry names and data attributes to be found by.
 */
import arrowDownIcon from 'lucide-static/icons/arrow-down.svg?raw'
import arrowUpIcon from 'lucide-static/icons/arrow-up.svg?raw'
import { windowOf } from '../../core/engine/finals/bracket'
import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import { displayName, originOf } from '../../core/engine/finals/entrant-names'
import type { BracketEntrant } from '../../core/engine/finals/entrants'
import type { PendingTie } from '../../core/engine/finals/seeding'
import type { Translator } from '../../core/i18n/i18n'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { FinalsViewModel } from './finals.vm'
import { isOpen, placing, type TieDraft, writeArrows } from './tie-drafts'

/**
 * Within this file the name hides the browser's own `Window`; here it holds the first and last
 * place that go into the bracket.
 */
type Window = ReturnType<typeof windowOf>

/** Whose score it is: "Riom · 652 pts", "A. MARTIN, B. DURAND · 1,940 pts". */
const originText = (entrant: BracketEntrant, { t }: Translator) =>
  [originOf(entrant), t('finals.qualScore', { score: entrant.score }, '{score} pts')].filter(Boolean).join(' · ')

/** How many of the tied places lie within the bracket. */
export const placesIn = ({ rank, ids }: PendingTie, { first, last }: Window) =>
  Math.max(0, Math.min(last, rank + ids.length - 1) - Math.max(first, rank) + 1)

/**
 * Picks among three cases: a tie that only orders the bracket, one where all of the tied get in,
 * and one where some stay out. Each has a separate text for teams.
 */
function titleOf(tie: PendingTie, window: Window, team: boolean, { t }: Translator): string {
  const n = tie.ids.length
  // With three tied at place 8 and a bracket of places 1 to 8, `k` is min(8, 10) - max(1, 8) + 1 =
  // 1; with places 1 to 16 it is 3.
  const text = { rank: tie.rank, n, k: placesIn(tie, window) }
  if (!tie.shootOff) {
    return team
      ? t('finals.tie.seedTeam', text, 'Exact tie at place {rank} ({n} teams): decide the order for the bracket')
      : t('finals.tie.seed', text, 'Exact tie at place {rank} ({n} archers): decide the order for the bracket')
  }
  // All of them get in, so this shoot-off is not about entry but about who skips a round.
  if (text.k === n) {
    return team
      ? t('finals.tie.skipTeam', text, 'Tie at place {rank}: {n} teams for a place that skips a round — shoot-off')
      : t('finals.tie.skip', text, 'Tie at place {rank}: {n} archers for a place that skips a round — shoot-off')
  }
  return team
    ? t('finals.tie.cutTeam', text, 'Tie at place {rank}: {n} teams for {k} place(s) in the bracket — shoot-off')
    : t('finals.tie.cut', text, 'Tie at place {rank}: {n} archers for {k} place(s) in the bracket — shoot-off')
}

function helpOf({ shootOff }: PendingTie, team: boolean, { t }: Translator): string {
  if (!shootOff) {
    return team
      ? t(
          'finals.tie.seedHelpTeam',
          'Settle it with shoot-off arrows or a coin toss: enter the arrows, or move teams up and down.',
        )
      : t(
          'finals.tie.seedHelp',
          'Settle it with a shoot-off arrow or a coin toss: enter the arrows, or move archers up and down.',
        )
  }
  return team
    ? t(
        'finals.tie.cutHelpTeam',
        'Each team shoots one arrow an archer; type their values and the order sorts itself. Tick “closest” if both are equal.',
      )
    : t(
        'finals.tie.cutHelp',
        'Each archer shoots one arrow; type its value and the order sorts itself. Tick “closest” if two arrows are equal.',
      )
}

/**
 * Draws one of the tied with his place, state, arrows and buttons. `vm.entrant` has to know each
 * id of the tie, as its answer is used unchecked.
 */
function renderRow(vm: FinalsViewModel, detail: BracketDetail, tie: PendingTie, draft: TieDraft, id: number): Html {
  const { i18n } = vm
  const { t } = i18n
  const { first, last } = windowOf(detail.event)
  const entrant = vm.entrant(id)!
  // The place comes from the arrows so far, not from the row: with a list of 1, 2, 3 and arrows
  // for 2 and 3 only, the first row belongs to 1 and shows place 10 of a tie at 8.
  const index = placing(draft).indexOf(id)
  const place = tie.rank + index
  // Both bounds belong to the window, and a place before `first` is as much outside as one after
  // `last`.
  const isIn = first <= place && place <= last
  const places = placesIn(tie, { first, last })
  // Where all of them get in, nobody has to shoot for that.
  const isUndecided = places < tie.ids.length && isOpen(draft, id, places)
  // Either the attribute or false, shared by the input, the tick box and both move buttons, so
  // that a user without the right sees the row but cannot change it.
  const fixed = !vm.may(vm.operations().shootOff) && html`disabled`
  const name = displayName(entrant)
  const [example, most] = detail.team
    ? [t('finals.tie.arrowsExample', 'e.g. 10 9 8'), 16]
    : [t('finals.tie.arrowShort', 'Arrow'), 3]
  // At either end the button is off whatever the rights are, since `move` would find no neighbour
  // there.
  const moveButton = (by: -1 | 1, label: string, isEnd: boolean) => html`
    <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-move="${by}" data-lock-write aria-label="${label}: ${name}" title="${label}"
      ${isEnd ? html`disabled` : fixed}>${icon(by < 0 ? arrowUpIcon : arrowDownIcon)}</button>`
  // Text that could not be read goes back into the field as typed and marks it invalid; otherwise
  // the stored letters are written out as labels, such as 10 9 8 for LJI.
  return html`
    <li class="finals-tied ${!isIn && !isUndecided && 'is-out'}" data-key="${id}" data-tied="${id}" data-tie="${tie.rank}">
      <strong class="mw-num">${place}</strong>
      <span class="mw-list__text">
        <span class="mw-list__title">${name}</span>
        <span class="mw-list__note">${originText(entrant, i18n)}</span>
      </span>
      ${
        isUndecided
          ? html`<span class="mw-pill">${t('finals.tbd', 'to be decided')}</span>`
          : html`<span class="mw-pill ${isIn ? 'mw-pill--success' : 'mw-pill--warning'}">${isIn ? t('finals.tie.in', 'qualified') : t('finals.tie.out', 'eliminated')}</span>`
      }
      <input class="mw-input finals-tied__arrows" name="arrows-${id}" value="${draft.unread[id] || writeArrows(draft.arrows[id] ?? '', detail.keypad)}" ${draft.unread[id] && html`aria-invalid="true"`} maxlength="${most}" autocomplete="off" autocapitalize="characters"
        data-lock-write aria-label="${t('finals.tie.arrow', 'Shoot-off arrow')}: ${name}" placeholder="${example}" ${fixed}>
      <label class="mw-check">
        <input type="checkbox" name="closest-${id}" data-role="closest" data-lock-write ${draft.closest.includes(id) && html`checked`} ${fixed}>
        ${t('finals.closest', 'closest')}<span class="mw-visually-hidden">: ${name}</span>
      </label>
      <span class="finals-tied__moves">
        ${moveButton(-1, t('finals.moveUp', 'Move up'), index === 0)}
        ${moveButton(1, t('finals.moveDown', 'Move down'), index === draft.order.length - 1)}
      </span>
    </li>`
}

function renderQualified(detail: BracketDetail, i18n: Translator): Html {
  const { t } = i18n
  const { first, last } = windowOf(detail.event)
  // Goes by the rank of each entrant and does not look at the drafts, so an order decided above is
  // not reflected by this filter.
  const qualified = detail.entrants.filter(({ rank }) => first <= rank && rank <= last)
  const n = qualified.length
  const title = detail.team
    ? t('finals.qualifiedListTeam', { n }, 'Qualified teams ({n})')
    : t('finals.qualifiedList', { n }, 'Qualified archers ({n})')
  return foldOut(
    { id: 'finals-qualified', title },
    html`
      <ol class="mw-list finals-ranking">
        ${qualified.map(
          (entrant) => html`
            <li class="mw-list__item" data-key="${entrant.id}">
              <strong class="mw-num">${entrant.rank}</strong>
              <span class="mw-list__text">
                <span class="mw-list__title">${displayName(entrant)}</span>
                <span class="mw-list__note">${originText(entrant, i18n)}</span>
              </span>
            </li>`,
        )}
      </ol>`,
  )
}

/** What is left to decide before the bracket can be drawn. */
export function renderTies(vm: FinalsViewModel, detail: BracketDetail): Html {
  const { i18n } = vm
  const { t } = i18n
  const ties = vm.ties()
  const window = windowOf(detail.event)
  // Leads to a warning only: archers who have not finished neither hide the draw button nor
  // disable it.
  const shooting = detail.unfinished.length
  return html`
    <div class="mw-stack finals-ties">
      <p>${
        ties.length
          ? t('finals.ties.lead', { n: ties.length }, '{n} tie(s) to settle before the bracket can be drawn.')
          : t('finals.ties.none', 'No tie to settle: the bracket can be drawn from the qualification ranking.')
      }</p>
      ${ties.map(
        ([tie, draft]) => html`
          <section class="finals-tie ${tie.shootOff && 'is-cut'}" data-key="${tie.rank}">
            <h3>${titleOf(tie, window, detail.team, i18n)}</h3>
            <p class="mw-muted">${helpOf(tie, detail.team, i18n)}</p>
            <ol>${draft.order.map((id) => renderRow(vm, detail, tie, draft, id))}</ol>
          </section>`,
      )}
      <div class="mw-row">
        ${vm.may(vm.operations().shootOff) && html`<button class="mw-btn mw-btn--primary" type="button" data-role="draw" data-lock-write>${t('finals.draw', 'Draw the bracket')}</button>`}
        ${shooting > 0 && html`<span class="mw-pill mw-pill--warning">${t('finals.stillShooting', { n: shooting }, '{n} {n|archer has|archers have} not finished the qualification')}</span>`}
      </div>
      ${renderQualified(detail, i18n)}
    </div>`
}
