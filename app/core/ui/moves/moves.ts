import type { Translator } from '../../i18n/i18n'
import { announce } from '../announce'
import { on } from '../dom'
import { html } from '../html'
import { followDrag } from './drag'
import { bindWalk, THINGS } from './walk'

/** What the user has chosen to move; the screen keeps it. */
export interface MoveState {
  chosen: string | null
}

interface Drags {
  canMove: (thing: string, place: string) => boolean
  move: (thing: string, place: string) => void
}

interface Moves extends Drags {
  i18n: Translator
  state: MoveState
  /** What screen readers call a thing or a place. */
  nameOf: (thingOrPlace: string) => string
  /** Draws what was chosen, or is no longer. */
  redraw: () => void
  /** Takes a click that means something else on this screen, and answers whether it did. */
  intercept?: (element: HTMLElement, event: MouseEvent) => boolean
}

export const createMoveState = (): MoveState => ({ chosen: null })

/** The attributes of something that can be moved. */
export const thingAttributes = ({ chosen }: MoveState, thing: string) =>
  html`data-thing="${thing}" aria-pressed="${String(thing === chosen)}"`

/** Lets a mouse drag what is marked `data-thing` to what is marked `data-place`. A finger drags by a `.mw-grip` alone. */
export function bindDrags(root: HTMLElement, describe: () => Drags) {
  let over: HTMLElement | undefined
  on<HTMLElement, 'pointerdown'>(root, 'pointerdown', '[data-thing]', (source, event) => {
    const isByGrip = (event.target as Element).closest('.mw-grip')
    if (event.button !== 0 || (event.pointerType === 'touch' && !isByGrip)) return
    const thing = source.dataset.thing!
    followDrag(event, {
      source,
      over(place) {
        const isPossible = place !== undefined && describe().canMove(thing, place.dataset.place!)
        if (over !== place) over?.classList.remove('is-over')
        over = place
        place?.classList.toggle('is-over', isPossible)
        return isPossible
      },
      drop: (place) => describe().move(thing, place.dataset.place!),
    })
  })
  root.addEventListener('dragstart', (event) => event.preventDefault())
}

/**
 * Lets people move things to places: by dragging, or by choosing first the thing and then the place, with mouse, finger or
 * keyboard. The screen marks both; one button may be a place and the thing that stands there:
 *
 *   <div class="mw-frame" data-moves tabindex="0" role="group" aria-label="…">
 *     <button type="button" tabindex="-1" data-place="3B" ${thingAttributes(vm.moves, '12')}>LACROIX Léa</button>
 *     <button type="button" tabindex="-1" data-place="3C"></button>
 *   </div>
 *
 *   bindMoves(root, () => ({ i18n, state: vm.moves, nameOf, canMove, move, redraw }))
 *
 * Tab enters the area once, and arrows lead to what lies next. A finger scrolls and taps; it drags by a `.mw-grip`.
 */
export function bindMoves(root: HTMLElement, describe: () => Moves) {
  function choose(thing: string | null) {
    const { state, redraw, i18n, nameOf } = describe()
    state.chosen = thing
    redraw()
    if (thing) {
      announce(
        i18n.t('moves.chosen', { thing: nameOf(thing) }, '{thing} is chosen. Choose its place, or press Escape.'),
      )
    }
  }

  function move(thing: string, place: string) {
    const moves = describe()
    const names = { thing: moves.nameOf(thing), place: moves.nameOf(place) }
    moves.state.chosen = null
    moves.move(thing, place)
    moves.redraw()
    announce(moves.i18n.t('moves.moved', names, '{thing} is now here: {place}.'))
  }

  on<HTMLElement, 'click'>(root, 'click', THINGS, (element, event) => {
    const { state, canMove, i18n, nameOf, intercept } = describe()
    if (intercept?.(element, event)) return
    const thing = element.closest<HTMLElement>('[data-thing]')?.dataset.thing
    const place = element.closest<HTMLElement>('[data-place]')?.dataset.place
    const { chosen } = state
    if (chosen && chosen !== thing && place !== undefined && canMove(chosen, place)) move(chosen, place)
    else if (thing !== undefined) choose(thing === chosen ? null : thing)
    else if (chosen) announce(i18n.t('moves.refused', { thing: nameOf(chosen) }, '{thing} cannot go there.'))
  })

  bindDrags(root, () => ({ canMove: describe().canMove, move }))
  bindWalk(root)
  on<HTMLElement, 'keydown'>(root, 'keydown', '[data-moves]', (_area, event) => {
    if (event.key !== 'Escape' || !describe().state.chosen) return
    choose(null)
    event.preventDefault()
  })
}
