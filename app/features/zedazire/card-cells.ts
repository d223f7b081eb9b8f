/*
 * Turns the open card into the cells and keys of a score grid, either arrow by arrow or as the sum
 * of one distance. cardGrid picks the way by the view that is shown, and both ways read the view
 * model anew at each call. What is entered goes back to the view model, as a numbered arrow or as
 * the text of a column.
 */
import { encodeLetterFromPrint, resolveTargetFaceLetters } from '../../core/engine/scoring/arrows'
import type { DistanceCard, QualificationContext } from '../../core/engine/zedazire/qualification-cards'
import { storedInstead } from '../../core/http/save-failures'
import { failureText } from '../../core/i18n/failures'
import type { CellState, ScoreCell, ScoreGrid } from '../../core/ui/scores/entry'
import { faceKeys, printOf } from '../../core/ui/scores/face-keys'
import { arrowsIn, type CardSave, distanceOf, faceOf } from './cards'
import type { CardsViewModel } from './cards.vm'

/** One digit more than any score has, so that a slip shows. */
const MOST_DIGITS = 4

export type CardGrid = Pick<ScoreGrid, 'cells' | 'keys' | 'enter' | 'typing'>

/**
 * Whatever is not refused counts as still being saved. Among refusals, storedInstead() tells
 * "changed" from a plain "refused".
 */
function stateOf({ state, error }: CardSave): CellState {
  if (state !== 'refused') return 'saving'
  return storedInstead(error) ? 'changed' : 'refused'
}

/** All arrows of the distance, or those of the end that is shown. */
function arrowGrid(vm: CardsViewModel, card: QualificationContext, own: DistanceCard): CardGrid {
  const { t } = vm.i18n
  const { end, view } = vm.place
  const face = faceOf(vm.state.list!.faces, own)
  // Reversed, so that where two saves hold the same arrow, the later one in the list is found
  // first.
  const saves = vm
    .saves()
    .filter(({ args: [change] }) => change.qualificationId === card.qualificationId && change.distance === own.distance)
    .reverse()
  const disabled = !vm.mayScore() || vm.typedSum(card)?.isHeld
  const cells = Array.from({ length: own.ends * own.arrowsPerEnd }, (_, index): ScoreCell => {
    // With three arrows an end, index 4 is row 1, column 1. enter() turns that back into 1 * 3 + 1
    // + 1 = 5, the same place as index + 1, since places count from 1.
    const [row, column] = [Math.floor(index / own.arrowsPerEnd), index % own.arrowsPerEnd]
    const save = saves.find(({ args: [change] }) => index + 1 in arrowsIn(change))
    // A refused arrow stays in its cell in place of the stored one. An empty string passes the ??
    // below, so a refused clearing shows an empty cell.
    const refused = save?.state === 'refused' ? arrowsIn(save.args[0])[index + 1] : undefined
    return {
      row,
      column,
      value: printOf(refused ?? own.arrowString[index] ?? ''),
      label: t('results.grid.arrow', { end: row + 1, arrow: column + 1 }, 'End {end}, arrow {arrow}'),
      disabled,
      state: save && stateOf(save),
      note: save?.state === 'refused' ? failureText(save.error, vm.i18n) : undefined,
    }
  })
  return {
    cells: view === 'end' ? cells.filter(({ row }) => row === end) : cells,
    keys: faceKeys(face),
    enter({ row, column }, value) {
      // An empty or null value skips the encoding and is handed on as it is.
      const letter = value && encodeLetterFromPrint(value, resolveTargetFaceLetters(face))
      vm.enterArrow(row * own.arrowsPerEnd + column + 1, letter)
    },
  }
}

/** The sum of the distance, with its golds and X. */
function totalGrid(vm: CardsViewModel, card: QualificationContext): CardGrid {
  const { t } = vm.i18n
  const { ToGolds, ToXNine } = vm.state.tournament
  const labels = [
    t('results.right.scoreLabel', 'Score'),
    ToGolds.trim() || t('results.grid.gold10', '10'),
    ToXNine.trim() || t('results.grid.x', 'X'),
  ]
  const { sum, columns } = vm.sumOf(card)
  const typed = vm.typed.of(card.qualificationId)
  const disabled = !vm.mayScore() || vm.typedSum(card)?.isHeld
  const question = vm.openQuestion(card)
  const type = ({ column }: ScoreCell, text: string | null) => vm.sums.type(sum, columns[column]!, text)
  return {
    cells: columns.map((name, column): ScoreCell => {
      const isWrong = vm.sums.isWrong(sum, name)
      const limit = vm.sums.limitOf(sum, name)
      // The later spread wins: a typed number that is also too high is "wrong", not "unsaved", and
      // its limit takes the note before any open question.
      return {
        row: 0,
        column,
        label: labels[column]!,
        value: vm.sums.textOf(sum, name),
        disabled,
        ...(typed[name] && { state: 'unsaved' }),
        ...(isWrong && { state: 'wrong' }),
        note: isWrong ? t('results.pad.tooMuch', { limit }, 'At most {limit} here.') : question,
      }
    }),
    keys: MOST_DIGITS,
    typing: type,
    enter: type,
  }
}

/** What is filled of the open card. */
export function cardGrid(vm: CardsViewModel): CardGrid {
  const card = vm.card()
  // Without an open card the grid is empty and entering does nothing, so callers need no check of
  // their own.
  if (!card) return { cells: [], keys: 0, enter() {} }
  const own = distanceOf(card, vm.place.distance)
  return vm.place.view === 'total' ? totalGrid(vm, card) : arrowGrid(vm, card, own)
}
