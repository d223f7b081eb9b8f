import type { Board } from '../../core/engine/field/board'
import { find, on } from '../../core/ui/dom'
import { bindMoves } from '../../core/ui/moves/moves'
import { enterArea } from '../../core/ui/moves/walk'
import type { FieldViewModel } from './field.vm'
import { nameOf } from './field-texts'
import { addTarget, createFieldMenus, shiftTarget } from './menus'
import { archerOf, openArcherSelector, placeArcher, readPlace, releaseArcher } from './placing'
import { NOWHERE } from './shown'

/** Within so long, a second click makes one double click of both. */
const DOUBLE_CLICK_MILLISECONDS = 300
const LONG_PRESS_MILLISECONDS = 550

const numberIn = (thing: string, kind: 'target' | 'gap') =>
  thing.startsWith(`${kind}:`) ? Number(thing.slice(kind.length + 1)) : 0

/** What mouse, finger and keyboard do on the board and among those who wait. */
export function bindGestures(root: HTMLElement, vm: FieldViewModel) {
  const { i18n, state } = vm
  const menus = createFieldMenus(root, vm)
  let opening: ReturnType<typeof setTimeout> | undefined
  let pressing: ReturnType<typeof setTimeout> | undefined
  let isTouched = false
  /** A finger that has opened a menu still clicks when it is lifted. */
  let wasHeld = false
  /** The board when the pointer was pressed: others may change it while something is dragged. */
  let pressed: Board | undefined

  /** Whoever places archers by keyboard is led from one to the next. */
  const isByKeyboard = () => document.activeElement?.matches(':focus-visible') ?? false

  function canMove(thing: string, place: string): boolean {
    if (!vm.isOpen()) return false
    const target = numberIn(thing, 'target')
    if (target) {
      const gap = numberIn(place, 'gap')
      return gap > 0 && gap !== target && gap !== target + 1
    }
    const archer = archerOf(vm, thing)
    if (!archer || numberIn(place, 'gap')) return false
    if (place === 'dock') return archer.QuTarget > 0
    const { QuTarget, QuLetter } = readPlace(place)
    const plan = state.field.targets.find(({ number }) => number === QuTarget)?.plan
    const isFree = !state.field.board.archers.some(
      (other) => other.QuTarget === QuTarget && other.QuLetter === QuLetter,
    )
    return !(isFree && plan?.reserved.has(QuLetter)) && !(archer.QuTarget === QuTarget && archer.QuLetter === QuLetter)
  }

  function move(thing: string, place: string) {
    const target = numberIn(thing, 'target')
    if (target) return void shiftTarget(vm, target, numberIn(place, 'gap'), pressed)
    const archer = archerOf(vm, thing, pressed)
    const isNext = isByKeyboard()
    if (archer) placeArcher(vm, archer, place === 'dock' ? NOWHERE : readPlace(place), pressed)
    if (isNext) enterArea(find(root, 'dock-cards'))
  }

  /** A click on the board, which mostly is more than the choice of an archer. */
  function activate(slot: HTMLElement, { detail }: MouseEvent) {
    const { chosen } = state.moves
    const at = readPlace(slot.dataset.place!)
    if (slot.dataset.reserved) {
      if (chosen) {
        vm.toastService.warning(
          i18n.t('field.plan.reservedHint', 'This place is reserved. Free it from the target menu first.'),
        )
      }
      return true
    }
    const archer = archerOf(vm, slot.dataset.thing)
    // A finger that trembles taps twice. It takes archers away by their menu.
    const clicks = isTouched ? Math.min(detail, 1) : detail
    clearTimeout(opening)
    if (clicks > 1) {
      if (archer) releaseArcher(vm, archer)
      return true
    }
    if (archer && clicks === 1) {
      opening = setTimeout(() => openArcherSelector(vm, at), DOUBLE_CLICK_MILLISECONDS)
      return true
    }
    if (chosen) return false
    openArcherSelector(vm, at)
    return true
  }

  bindMoves(root, () => ({
    i18n,
    state: state.moves,
    nameOf(name) {
      const archer = archerOf(vm, name)
      if (archer) return nameOf(archer, i18n)
      return name === 'dock' ? i18n.t('field.unassignedArchers', 'Waiting archers') : name.replace(/^\w+:/, '')
    },
    canMove,
    move,
    redraw() {
      vm.draw()
      if (state.moves.chosen && isByKeyboard()) enterArea(find(root, 'board'), '.field-slot--free')
    },
    intercept(element, event) {
      if ((wasHeld && event.detail > 0) || !vm.isOpen()) return true
      if (element.matches('.field-slot')) return activate(element, event)
      return !element.matches('.field-archer')
    },
  }))

  on(root, 'click', '[data-insert]', ({ dataset }) => addTarget(vm, Number(dataset.insert)))
  on(root, 'click', '[data-menu]', (button) => {
    const target = state.field.targets.find(({ number }) => number === Number(button.dataset.menu))
    if (target) menus.openTarget(button, target)
  })

  function openMenu(slot: HTMLElement) {
    clearTimeout(pressing)
    wasHeld = isTouched
    const archer = archerOf(vm, slot.dataset.thing)
    if (archer) menus.openArcher(slot, archer)
  }
  // Some browsers take a long press for a right click, others for nothing.
  on<HTMLElement>(root, 'contextmenu', '.field-slot[data-thing]', (slot, event) => {
    event.preventDefault()
    openMenu(slot)
  })
  on<HTMLElement, 'pointerdown'>(root, 'pointerdown', '*', (element, { pointerType }) => {
    pressed = state.field.board
    isTouched = pointerType !== 'mouse'
    wasHeld = false
    const slot = element.closest<HTMLElement>('.field-slot[data-thing]')
    if (isTouched && slot) pressing = setTimeout(openMenu, LONG_PRESS_MILLISECONDS, slot)
  })
  root.addEventListener('keydown', () => {
    pressed = undefined
  })
  for (const end of ['pointerup', 'pointercancel']) root.addEventListener(end, () => clearTimeout(pressing))
}
