/*
 * Builds the menus of targets and of placed archers and carries out what is chosen in them. An
 * opener first fills the item list and label that both menus share, then shows the one menu; the
 * handlers run later, with the target or archer as it stood when the list was filled. Target
 * handlers read the board before they ask the user anything, work out their change from that same
 * board and hand it to vm.change with the target's name. Archer handlers go on to the dialogs and
 * placements of placing, while reservations go through vm.reserve.
 */
import moveIcon from 'lucide-static/icons/arrow-right-left.svg?raw'
import addIcon from 'lucide-static/icons/between-horizontal-start.svg?raw'
import reserveIcon from 'lucide-static/icons/lock.svg?raw'
import freeIcon from 'lucide-static/icons/lock-open.svg?raw'
import replaceIcon from 'lucide-static/icons/replace.svg?raw'
import deleteIcon from 'lucide-static/icons/trash-2.svg?raw'
import clearIcon from 'lucide-static/icons/user-round-x.svg?raw'
import type { BoardArcher } from '../../core/engine/field/board'
import { placeLabel } from '../../core/engine/names'
import type { ActionEntry } from '../../core/ui/actions-menu/action-items'
import { createMenu } from '../../core/ui/actions-menu/menu'
import { numberField } from '../../core/ui/form/fields'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { placeBeside } from '../../core/ui/placement'
import { deleteTarget, emptyTarget, insertTarget, moveTarget } from './changes'
import type { FieldViewModel } from './field.vm'
import { dataLocked } from './field-texts'
import { openArcherSelector, openMoveDialog, unplaceArcher } from './placing'
import type { ShownTarget } from './shown'

const targetName = ({ i18n: { t } }: FieldViewModel, target: number) => `${t('field.plan.target', 'Target')} ${target}`

/** Puts an empty target there. Whoever has shot moves on only once the user has agreed. */
export async function addTarget(vm: FieldViewModel, at: number) {
  const { i18n, state } = vm
  const { board } = state.field
  // Worked out before the question, because its moves tell who would have to shift. The same
  // change is sent afterwards, so what the user agreed to is what happens.
  const change = insertTarget(board, at)
  // The ids serve the lookup below, and the set counts an archer once in the message, however many
  // moves name him.
  const moving = new Set(change.moves.map(({ QuId }) => QuId))
  // If nobody who moves has shot, the first half is true and no dialog opens. With archers 4 and 5
  // moving, a shot of archer 2 does not matter, but one of archer 5 does.
  const isConfirmed =
    !board.archers.some(({ QuId, isShot }) => isShot && moving.has(QuId)) ||
    (await openConfirmDialog({
      i18n,
      message: i18n.t(
        'field.confirm.addTarget',
        { count: moving.size },
        'The archers behind it ({count}) move on by one target, with their scores.',
      ),
      confirmLabel: i18n.t('field.addTargetHere', 'Add target here'),
    }))
  if (isConfirmed) await vm.change(change, targetName(vm, at))
}

/**
 * Gap n lies before target n, so the gaps from and from + 1 both leave the target where it is. A
 * drag passes the board seen when the pointer went down; where that is undefined, as after a key
 * press, the default takes the current one.
 */
export const shiftTarget = (vm: FieldViewModel, from: number, gap: number, board = vm.state.field.board) =>
  vm.change({ moves: moveTarget(board, from, gap) }, targetName(vm, from))

async function askToClear(vm: FieldViewModel, { number, archers }: ShownTarget) {
  const { i18n, state } = vm
  const { board } = state.field
  const message = i18n.t('field.confirm.clearTarget', { target: number }, 'Remove all archers from target {target}?')
  // A target without archers ends here without a question, as there is nothing to remove.
  if (!archers.length || !(await openConfirmDialog({ i18n, message }))) return
  await vm.change({ moves: emptyTarget(board, number) }, targetName(vm, number))
}

async function askToDelete(vm: FieldViewModel, { number, archers }: ShownTarget) {
  const { i18n, state } = vm
  const { board } = state.field
  const { t } = i18n
  const isConfirmed = await openConfirmDialog({
    i18n,
    title: t('field.targetActions.delete', 'Delete target'),
    message: archers.length
      ? t(
          'field.confirm.deleteNonEmptyTarget',
          { target: number, count: archers.length },
          'Target {target} has {count} assigned archer(s). Move them to the waiting dock and delete?',
        )
      : t('field.confirm.deleteEmptyTarget', { target: number }, 'Delete empty target {target}?'),
    confirmLabel: t('common.delete', 'Delete'),
    danger: archers.length > 0,
  })
  // The board is the one read before the dialog, so the deletion matches the number of archers the
  // user was told.
  if (isConfirmed) await vm.change(deleteTarget(board, number), targetName(vm, number))
}

async function askWhereTo(vm: FieldViewModel, { number }: ShownTarget) {
  const { i18n, state } = vm
  const { t } = i18n
  const { board, session } = state.field
  const { firstTarget, targets } = session
  // Both ends count: 10 targets from number 5 on end at 14, not 15.
  const last = firstTarget + targets - 1
  const label = t('field.targetActions.movePrompt', { min: firstTarget, max: last }, 'New position ({min}-{max})')
  const position = await openFormDialog({
    i18n,
    title: t('field.targetActions.moveTitle', { target: number }, 'Move target {target}'),
    values: { position: number as number | null },
    fields: (form) => numberField(form, 'position', label, { min: firstTarget, max: last }),
    saveLabel: t('field.targetActions.move', 'Move target'),
    // A cleared field answers the target's own number, which the check below takes for no move.
    save: ({ position }) => position ?? number,
  })
  // Turns a position into a gap. Target 3 gets to position 5 through gap 6, since the targets
  // behind it close up once it has left; gap 5 would make it number 4. Going down needs no
  // correction: target 5 gets to position 3 through gap 3.
  if (position && position !== number) await shiftTarget(vm, number, position > number ? position + 1 : position, board)
}

function targetItems(vm: FieldViewModel, target: ShownTarget): ActionEntry[] {
  const { t } = vm.i18n
  const { number, archers, plan } = target
  const places = vm.state.field.letters.flatMap((letter): ActionEntry[] => {
    const reservation = plan.reserved.get(letter)
    // Places with an archer on them, or reserved for the reason 'double', get no entry: they can
    // be neither blocked nor freed from this menu.
    if (reservation?.reason === 'double' || archers.some(({ QuLetter }) => QuLetter === letter)) return []
    const position = `${number}${letter}`
    const label = reservation
      ? t('field.plan.unblock', { position }, 'Free place {position}')
      : t('field.plan.block', { position }, 'Block place {position}')
    // Tells the two requests apart: blocking sends a label for the place, freeing sends undefined.
    const reserved = reservation ? undefined : t('field.plan.reserved', 'Reserved')
    return [
      {
        id: `place-${letter}`,
        label,
        icon: reservation ? freeIcon : reserveIcon,
        handler: () => vm.reserve({ target: number, letter, label: reserved }, label),
      },
    ]
  })
  // While the targets may not be resized, adding and deleting stay visible but disabled, gathered
  // in a section whose label comes from dataLocked. Deleting is also disabled for the last
  // remaining target.
  const isFixed = !vm.canResize()
  const resizing: ActionEntry[] = [
    {
      id: 'add',
      icon: addIcon,
      label: t('field.targetActions.addAfter', 'Add target after'),
      disabled: isFixed,
      handler: () => addTarget(vm, number + 1),
    },
    {
      id: 'delete',
      icon: deleteIcon,
      danger: true,
      label: t('field.targetActions.delete', 'Delete target'),
      disabled: isFixed || vm.state.field.targets.length === 1,
      handler: () => askToDelete(vm, target),
    },
  ]
  return [
    ...places,
    { type: 'separator' },
    {
      id: 'clear',
      icon: clearIcon,
      label: t('field.targetActions.clear', 'Remove all archers'),
      handler: () => askToClear(vm, target),
    },
    {
      id: 'move',
      icon: moveIcon,
      label: t('field.targetActions.move', 'Move target'),
      handler: () => askWhereTo(vm, target),
    },
    ...(isFixed ? [{ type: 'section' as const, label: dataLocked(vm.i18n), children: resizing }] : resizing),
  ]
}

const archerItems = (vm: FieldViewModel, archer: BoardArcher): ActionEntry[] => {
  const { t } = vm.i18n
  return [
    {
      id: 'replace',
      icon: replaceIcon,
      label: t('field.archerCardActions.replace', 'Replace with another archer'),
      // The archer himself serves as the place, as he carries QuTarget and QuLetter.
      handler: () => openArcherSelector(vm, archer),
    },
    {
      id: 'move',
      icon: moveIcon,
      label: t('field.archerCardActions.move', 'Move to another position'),
      handler: () => openMoveDialog(vm, archer),
    },
    {
      id: 'unassign',
      icon: clearIcon,
      label: t('field.archerCardActions.unassign', 'Remove from this target'),
      handler: () => unplaceArcher(vm, archer),
    },
  ]
}

/** The menus of targets and of archers on them, of which one is open at most. */
export function createFieldMenus(host: HTMLElement, vm: FieldViewModel) {
  // Shared by both openers and read by the menu through functions. They must be set before the
  // menu is shown, or it would offer the entries of whatever was opened before.
  let items: ActionEntry[] = []
  let label = ''
  const menu = createMenu(host, {
    getItems: () => items,
    label: () => label,
    place: (menu, button) => placeBeside(menu, button, 'right'),
  })
  return {
    openTarget(button: HTMLElement, target: ShownTarget) {
      if (!vm.isOpen()) return
      items = targetItems(vm, target)
      label = targetName(vm, target.number)
      menu.toggle(button)
    },
    openArcher(slot: HTMLElement, archer: BoardArcher) {
      if (!vm.isOpen()) return
      items = archerItems(vm, archer)
      label = placeLabel(archer)
      // Opens rather than toggles, because one long press can arrive twice, from the timer and
      // from the contextmenu event, and the second call must not close the menu again.
      menu.open(slot)
    },
  }
}
