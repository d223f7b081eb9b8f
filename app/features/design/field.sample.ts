/*
 * Draws a grid of shooting places and lets archers be moved from one to another. The markup holds
 * an empty table body, which stays so until binding fills it. The archers' own `target` strings
 * are the one record of who stands where: a move changes them, and each redraw works the whole
 * grid out from them again.
 */
import { find } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { createItems, setChildren } from '../../core/ui/items'
import { bindMoves, createMoveState, thingAttributes } from '../../core/ui/moves/moves'
import { createArchers } from './archers'
import type { DesignViewModel } from './design.vm'

const TARGETS = 25
const LINES = 5
const LETTERS = ['A', 'B', 'C', 'D']

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

export const render = ({ i18n: { t } }: DesignViewModel) => html`
  <section class="mw-card mw-card--flush mw-fill">
    <div class="mw-frame design-field" data-moves tabindex="0" role="group" aria-label="${t('design.pages.field', 'Field')}">
      <table>
        <thead class="mw-frame__top">
          <tr>
            <th class="mw-frame__side">${t('design.sample.line', 'Line')}</th>
            ${upTo(TARGETS).map((target) => html`<th scope="col">${target}</th>`)}
          </tr>
        </thead>
        <tbody data-role="places" data-kept></tbody>
      </table>
    </div>
  </section>`

export function bind(root: HTMLElement, { i18n }: DesignViewModel) {
  // Filtered once, before the lookups below are made, so a withdrawn archer is neither drawn nor
  // found at a place.
  const archers = createArchers(500).filter(({ state }) => state !== 'withdrawn')
  const moves = createMoveState()
  const rows = createItems<string>('tr')

  const archerAt = (place: string) => archers.find(({ target }) => target === place)
  const archerOf = (thing: string) => archers.find(({ id }) => String(id) === thing)!

  function renderPlace(place: string) {
    const archer = archerAt(place)
    if (!archer)
      return html`<button class="mw-place" type="button" tabindex="-1" data-place="${place}" aria-label="${place}"></button>`
    return html`
      <button class="mw-place" type="button" tabindex="-1" data-place="${place}" ${thingAttributes(moves, String(archer.id))} aria-label="${place}, ${archer.name}">
        <span class="design-field__name">${archer.name}</span><span class="mw-grip"></span>
      </button>`
  }

  function redraw() {
    const drawn = upTo(LINES).flatMap((line) =>
      LETTERS.map((letter) => {
        const places = upTo(TARGETS).map((target) => `${(line - 1) * TARGETS + target}${letter}`)
        const content = html`
          <th class="mw-frame__side" scope="row">${line} ${letter}</th>
          ${places.map((place) => html`<td>${renderPlace(place)}</td>`)}`
        return [`${line}${letter}`, content] as const
      }),
    )
    setChildren(find(root, 'places'), rows.draw(drawn))
  }

  redraw()
  bindMoves(root, () => ({
    i18n,
    state: moves,
    // The `!` in `archerOf` quiets only the type checker, so an id that finds nobody comes back as
    // its own name.
    nameOf: (name) => archerOf(name)?.name ?? name,
    canMove: (thing, place) => archerOf(thing).target !== place,
    move(thing, place) {
      // Both are looked up before either target is written. The one who stood there takes the
      // place left free, so no two share one.
      const [archer, other] = [archerOf(thing), archerAt(place)]
      if (other) other.target = archer.target
      archer.target = place
    },
    redraw,
  }))
}
