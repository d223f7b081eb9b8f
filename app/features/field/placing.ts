/*
 * Changes where archers stand, directly or after asking the user. The dialogs list archers or
 * places, turn the picked id back into an archer or a place, and end in placeArcher, which sends
 * the moves to vm.change. Taking somebody off his target is the same path with NOWHERE as the
 * goal. Dialogs keep the board from the time they opened, whereas the way back after a release
 * looks at the current one.
 */
import type { BoardArcher, Place } from '../../core/engine/field/board'
import { categoryCode, placeLabel } from '../../core/engine/names'
import { html } from '../../core/ui/html'
import { place } from './changes'
import { renderWaiting } from './dock'
import type { FieldViewModel } from './field.vm'
import { nameOf } from './field-texts'
import { openPickDialog } from './pick-dialog'
import { NOWHERE } from './shown'

const WAY_BACK_MILLISECONDS = 15_000

/** The place that a slot names: 12B. */
export const readPlace = (text: string): Place => ({ QuTarget: Number.parseInt(text, 10), QuLetter: text.slice(-1) })

/**
 * Compares ids as text, since they come from data attributes and picked entries. An undefined id
 * finds nobody, so callers may pass a slot without an archer.
 */
export const archerOf = (
  { state: { field } }: FieldViewModel,
  id: string | undefined,
  board = field.board,
): BoardArcher | undefined => board.archers.find(({ QuId }) => String(QuId) === id)

/**
 * Gives an archer a place, or lets him wait. Dialogs and drags hand over the board on which their user has decided: if
 * somebody else has changed it since, the store refuses.
 */
export function placeArcher(vm: FieldViewModel, archer: BoardArcher, to: Place, board = vm.state.field.board) {
  // A place without a label is described as waiting in the text that goes with the change.
  const where = placeLabel(to) || vm.i18n.t('field.waiting', 'waiting')
  return vm.change({ moves: place(board, archer, to) }, `${nameOf(archer, vm.i18n)}: ${where}`)
}

export const unplaceArcher = (vm: FieldViewModel, archer: BoardArcher) => placeArcher(vm, archer, NOWHERE)

/** Lets an archer wait whom a double click has taken off his target, and offers the way back: some do that by habit. */
export function releaseArcher(vm: FieldViewModel, archer: BoardArcher) {
  const { t } = vm.i18n
  // Noted before he is taken off, because the message and its button need the old place
  // afterwards.
  const at = { QuTarget: archer.QuTarget, QuLetter: archer.QuLetter }
  const isThere = ({ QuTarget, QuLetter }: Place) => QuTarget === at.QuTarget && QuLetter === at.QuLetter
  unplaceArcher(vm, archer)
  vm.toastService.info(t('field.released', { name: nameOf(archer, vm.i18n) }, '{name} waits for a place now.'), {
    duration: WAY_BACK_MILLISECONDS,
    isOfCompetition: true,
    action: {
      label: t('field.putBack', { place: placeLabel(at) }, 'Back to {place}'),
      run() {
        // The button may be pressed seconds later, so the archer is looked up afresh. If he has
        // left the board or has a place again, nothing happens.
        const standing = archerOf(vm, String(archer.QuId))
        if (!standing || standing.QuTarget) return
        // Somebody else may stand there by now.
        if (vm.state.field.board.archers.some(isThere)) return openMoveDialog(vm, standing)
        return placeArcher(vm, standing, at)
      },
    },
  })
}

/** Offers those who wait for one place. Whoever stands there gives it up, once the user has agreed. */
export async function openArcherSelector(vm: FieldViewModel, at: Place) {
  const { i18n, state } = vm
  const { t } = i18n
  const { field, moves } = state
  const occupant = field.targets
    .find(({ number }) => number === at.QuTarget)
    ?.archers.find(({ QuLetter }) => QuLetter === at.QuLetter)
  const isChosen = ({ QuId }: BoardArcher) => String(QuId) === moves.chosen
  // Puts the archer already chosen on the page first: with 3, 7 and 9 waiting and 7 chosen, the
  // list reads 7, 3, 9.
  const waiting = [...field.waiting.filter(isChosen), ...field.waiting.filter((archer) => !isChosen(archer))]
  const name = occupant && nameOf(occupant, i18n)
  const replacing = waiting.length
    ? t(
        'field.archerSelector.replaceSubtitle',
        { name },
        'This slot contains {name}. Confirm replacement before choosing another archer.',
      )
    : t(
        'field.archerSelector.nobodyWaits',
        { name },
        'Nobody waits for a place. To move {name}, hold a finger on the name, or right-click it.',
      )
  // Consent is asked for when the place is taken and somebody waits. If nobody waits there is
  // nothing to agree to, and the message explains how to move the occupant instead.
  const picked = await openPickDialog({
    i18n,
    title: t('field.archerSelector.title', { position: placeLabel(at) }, 'Assign {position}'),
    message: occupant ? replacing : t('field.archerSelector.subtitle', 'Choose an available archer for this slot.'),
    search: t('field.searchArchers', 'Search archers'),
    nothing: t('field.archerSelector.empty', 'No available archer'),
    consent: occupant && waiting.length > 0 && t('field.archerSelector.replaceCurrent', 'Replace current archer'),
    items: waiting.map((archer) => ({
      id: String(archer.QuId),
      text: [nameOf(archer, i18n), archer.EnCode, archer.clubCode, archer.clubName, categoryCode(archer)].join(' '),
      content: renderWaiting(archer, field, vm),
    })),
  })
  const archer = waiting.find(({ QuId }) => String(QuId) === picked)
  // A dialog closed without a choice answers null, which matches no id, so the chosen archer stays
  // chosen.
  if (!archer) return
  moves.chosen = null
  await placeArcher(vm, archer, at, field.board)
}

/** Asks where an archer on the board is to go instead. */
export async function openMoveDialog(vm: FieldViewModel, archer: BoardArcher) {
  const { i18n, state } = vm
  const { t } = i18n
  // The board is kept along with the targets shown, so the move is judged against what the user
  // saw in the dialog.
  const { targets, letters, board } = state.field
  const empty = t('field.moveArcher.empty', 'Empty')
  // One entry for each letter of each target, taken or not: two targets with the letters A to D
  // give eight.
  const places = targets.flatMap(({ number, archers }) =>
    letters.map((letter) => {
      const there = archers.filter(({ QuLetter }) => QuLetter === letter)
      // His own place is listed for orientation but disabled, as moving there would change
      // nothing.
      const isOwn = there.some(({ QuId }) => QuId === archer.QuId)
      const text = isOwn ? t('field.moveArcher.current', 'Current position') : there[0] ? nameOf(there[0], i18n) : empty
      // The id is written the way readPlace takes it apart: 12B becomes target 12 and letter B.
      return { id: `${number}${letter}`, text, disabled: isOwn }
    }),
  )
  const picked = await openPickDialog({
    i18n,
    title: t('field.moveArcher.title', { name: nameOf(archer, i18n) }, 'Move {name} to...'),
    message: t(
      'field.moveArcher.subtitle',
      'Choosing an occupied position sends its current archer back to the waiting dock.',
    ),
    search: t('field.moveArcher.searchPlaceholder', 'Search by position or archer name'),
    nothing: t('field.moveArcher.noMatch', 'No matching position'),
    items: places.map(({ id, text, disabled }) => ({
      id,
      text: `${id} ${text}`,
      disabled,
      content: html`<strong class="field-pick__place">${id}</strong><span class="${text === empty && 'mw-muted'}">${text}</span>`,
    })),
  })
  if (picked) await placeArcher(vm, archer, readPlace(picked), board)
}
