/*
 * Draws the strip of archers who have no place, in two parts that are redrawn on their own: a head
 * with summary, buttons and search field, and the cards below it. The frame is rendered once and
 * empty; createDock then puts its listeners on the page's root and returns a draw that fills both
 * parts from vm.state. Size, search text and chosen archer live in that state, so a listener
 * changes it first and draws afterwards. Markup and search text of a card are remembered per
 * archer object, which spares building them again on each keystroke.
 */
import collapseIcon from 'lucide-static/icons/chevron-down.svg?raw'
import expandIcon from 'lucide-static/icons/chevron-up.svg?raw'
import shuffleIcon from 'lucide-static/icons/shuffle.svg?raw'
import type { BoardArcher } from '../../core/engine/field/board'
import { categoryCode, licenceOf, placeLabel } from '../../core/engine/names'
import { normalizeSearchText, searchFor } from '../../core/search'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { createItems, setChildren } from '../../core/ui/items'
import { searchField } from '../../core/ui/search-field'
import { faceIcon } from '../../core/ui/target-face/face'
import type { DockSize, FieldViewModel } from './field.vm'
import { distanceLabel, nameOf } from './field-texts'
import { countField, type ShownField } from './shown'
import { wheelchairMark } from './target-card'

/**
 * Head, list and note start empty. createDock finds them by their data-role, so a role renamed
 * here has to be renamed there too.
 */
export const renderDock = ({ i18n: { t } }: FieldViewModel) => html`
  <section class="field-dock" data-role="dock" data-place="dock" aria-label="${t('field.unassignedArchers', 'Waiting archers')}">
    <header class="field-dock__head" data-role="dock-head"></header>
    <div class="field-dock__cards" data-role="dock-cards" data-moves tabindex="0" role="group" aria-label="${t('field.unassignedArchers', 'Waiting archers')}">
      <ul data-role="waiting" data-kept></ul>
      <p class="mw-muted" data-role="nobody"></p>
    </div>
  </section>`

/** Who waits, with all that decides about his place. */
export function renderWaiting(
  archer: BoardArcher,
  { faceOf, board }: ShownField,
  { i18n }: Pick<FieldViewModel, 'i18n'>,
): Html {
  const { t } = i18n
  const face = faceOf(archer)
  const { clubCode, clubName, EnCode, EvDistance } = archer
  // A label here means that he has been given a place which the session does not have, such as 40A
  // where the targets run from 21 to 25. He waits, and the pill says which place was lost.
  const lost = placeLabel(archer)
  // Empty parts are dropped before joining, so no stray dots appear: without a face and with the
  // distance "70", the last text is just "70 m". On a course the face icon is left out, but the
  // label of the face stays.
  return html`
    <span class="field-archer__name">${nameOf(archer, i18n)}</span>
    ${lost && html`<span class="mw-pill mw-pill--warning" title="${t('field.lostPlace', 'The session has no such place')}">${lost}</span>`}
    ${wheelchairMark(archer, i18n)}
    ${archer.EnDoubleSpace === 1 && html`<span class="field-mark" title="${t('field.plan.doubleSpace', 'Double place')}">×2</span>`}
    <span class="field-archer__about"><b>${categoryCode(archer)}</b> ${[clubCode, clubName, licenceOf(EnCode)].filter(Boolean).join(' · ')}</span>
    ${(face || EvDistance) && html`<span class="field-archer__face">${!board.isOnCourse && faceIcon(face, { size: 13 })}${[face?.label, distanceLabel(EvDistance)].filter(Boolean).join(' · ')}</span>`}`
}

/**
 * The card shows licenceOf(EnCode), while the search runs over EnCode as it is stored.
 */
const searchedText = ({ EnFirstName, EnName, EnCode, clubCode, clubName, EnDivision, EnClass }: BoardArcher) =>
  normalizeSearchText([EnFirstName, EnName, EnCode, clubCode, clubName, EnDivision, EnClass].join(' '))

/** Those who have no place yet. All stand in the page, where the browser's own search finds them. */
export function createDock(root: HTMLElement, vm: FieldViewModel, { assignAll }: { assignAll: () => void }) {
  const { state, i18n } = vm
  const { t } = i18n
  const items = createItems<number>('li')
  let drawn = new WeakMap<BoardArcher, { content: Html; text: string }>()
  let shownWith: unknown

  function drawHead() {
    const { field, moves, dock, query } = state
    // QuId is a number and moves.chosen a string or null, hence the conversion. With null nobody
    // matches, and the summary falls back to the counts.
    const chosen = field.board.archers.find(({ QuId }) => String(QuId) === moves.chosen)
    const { waiting, free, completion } = countField(field)
    // With 20 places, one archer placed and three waiting, completion is 0.05, and the text reads
    // "Waiting: 3 - Remaining slots: 19 - Completion: 5%".
    const summary = chosen
      ? t('field.dock.selectedSummary', { name: nameOf(chosen, i18n) }, 'Selected: {name}. Choose target position.')
      : t(
          'field.dock.summary',
          { waiting, remaining: free, completion: Math.round(100 * completion) },
          'Waiting: {waiting} - Remaining slots: {remaining} - Completion: {completion}%',
        )
    // The size changes by one step at a time: collapsed offers only compact, expanded offers only
    // compact, and compact offers both neighbours.
    const size = (to: DockSize, glyph: string, label: string) => html`
      <button class="mw-btn mw-btn--ghost mw-btn--icon mw-btn--small" type="button" data-size="${to}" aria-label="${label}" title="${label}">${icon(glyph)}</button>`
    redraw(
      find(root, 'dock-head'),
      html`
        <h2 class="field-dock__title">${t('field.unassignedArchers', 'Waiting archers')} <span class="mw-pill field-dock__count">${waiting}</span></h2>
        <p class="field-dock__summary ${chosen && 'is-chosen'}">${summary}</p>
        ${
          chosen
            ? html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="cancel">${t('common.cancel', 'Cancel')}</button>`
            : waiting > 0 &&
              vm.isOpen() &&
              html`<button class="mw-btn mw-btn--secondary mw-btn--small field-dock__auto" type="button" data-role="assign-all" data-once>${icon(shuffleIcon)}<span>${t('field.dock.autoAssign', 'Place everyone automatically')}</span></button>`
        }
        ${dock !== 'collapsed' && searchField(t('field.searchWaitingArchers', 'Search waiting archers'), query, t('field.searchArchers', 'Search archers'))}
        <div class="field-dock__sizes">
          ${dock !== 'collapsed' && size(dock === 'expanded' ? 'compact' : 'collapsed', collapseIcon, dock === 'expanded' ? t('field.dock.compact', 'Compact waiting dock') : t('field.dock.collapse', 'Collapse waiting dock'))}
          ${dock !== 'expanded' && size(dock === 'collapsed' ? 'compact' : 'expanded', expandIcon, dock === 'collapsed' ? t('field.dock.compact', 'Compact waiting dock') : t('field.dock.expand', 'Expand waiting dock'))}
        </div>`,
    )
  }

  function drawCards() {
    const { field, moves, query } = state
    // A card also shows the face, which comes from faceOf and not from the archer object. Once
    // that function is another one, remembered cards may be out of date although their archers are
    // the same objects, so they are all dropped.
    if (shownWith !== field.faceOf) drawn = new WeakMap()
    shownWith = field.faceOf
    const known = field.waiting.map((archer) => {
      const card = drawn.get(archer) ?? {
        text: searchedText(archer),
        content: html`<button class="field-archer" type="button" tabindex="-1" data-thing="${archer.QuId}">${renderWaiting(archer, field, vm)}</button>`,
      }
      drawn.set(archer, card)
      return { ...card, id: archer.QuId }
    })
    // Takes everybody who waits, not just those found, so that an element's index is also its
    // index in known. The filter below relies on that.
    const elements = items.draw(known.map(({ id, content }) => [id, content]))
    const isMeant = searchFor(query)
    const found = elements.filter((_element, index) => isMeant(known[index]!.text))
    setChildren(find(root, 'waiting'), found)
    for (const element of found) {
      const card = element.firstElementChild as HTMLElement
      // The choice is set on the element and kept out of the remembered markup; otherwise choosing
      // somebody would leave outdated cards in the map.
      card.ariaPressed = String(card.dataset.thing === moves.chosen)
    }
    // Counts the elements before the search: if somebody waits but none matches, the first text is
    // meant; if nobody waits at all, the second.
    const nobody = elements.length
      ? t('field.archerSelector.empty', 'No available archer')
      : t('field.noUnassignedArcher', 'No unassigned archer')
    redraw(find(root, 'nobody'), html`${!found.length && nobody}`)
  }

  function draw() {
    find(root, 'dock').dataset.size = state.dock
    drawHead()
    drawCards()
  }

  // Redraws the cards alone, since the search field being typed in belongs to the head.
  on(root, 'input', '[data-role=dock] [data-role=search]', ({ value }) => {
    state.query = value
    drawCards()
  })
  // The selector needs "button", because draw() sets data-size on the dock section as well, and a
  // click elsewhere in the dock could match that.
  on(root, 'click', 'button[data-size]', ({ dataset }) => {
    state.dock = dataset.size as DockSize
    draw()
  })
  // Goes through the view model, as the choice also shows outside the dock, for example in the
  // page's is-choosing class.
  on(root, 'click', '[data-role=cancel]', () => {
    state.moves.chosen = null
    vm.draw()
  })
  on(root, 'click', '[data-role=assign-all]', assignAll)
  return { draw }
}
