/*
 * Turns an archer's scores into the cells that the pad shows, and passes what is typed in them on
 * to the typing of the view model. The mode picks one of two grids: fields for sums, or a cell for
 * each arrow of the distance. Both lay pending saves over the stored values, so that a refused
 * entry stays visible with its reason. A grid is a picture of the moment it was built, and has to
 * be built again after a change.
 */
import { hasDistanceScores } from '../../core/engine/results/score-card'
import type { ArrowsChange, ScoreChange } from '../../core/engine/results/score-change'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import { encodeLetterFromPrint, resolveTargetFaceLetters } from '../../core/engine/scoring/arrows'
import { cardLayout } from '../../core/engine/scoring/distance-rules'
import { storedInstead } from '../../core/http/save-failures'
import type { CellState, ScoreCell, ScoreGrid } from '../../core/ui/scores/entry'
import { faceKeys, printOf } from '../../core/ui/scores/face-keys'
import type { ScoreColumn } from '../../core/ui/scores/typed-scores'
import { refusalText } from '../../core/ui/unsaved/unsaved-list'
import type { ResultsViewModel } from './results.vm'
import { faceOf, isOfArrows, type ScoreSave } from './score-book'
import { padSettings } from './score-typing'

/** One digit more than any score has, so that a slip shows. */
const MOST_DIGITS = 5

/** What the pad fills: its fields in one row, or a row for each end. */
export type PadGrid = Pick<ScoreGrid, 'cells' | 'keys' | 'enter' | 'typing'>

/**
 * A save that is not refused counts as under way. Among the refused ones, those where something
 * else has been stored instead get a state of their own.
 */
function stateOf({ state, error }: ScoreSave): CellState {
  if (state !== 'refused') return 'saving'
  return storedInstead(error) ? 'changed' : 'refused'
}

const noteOf = (save: ScoreSave | undefined, vm: ResultsViewModel) =>
  save?.state === 'refused' ? refusalText(save.error, vm.i18n) : undefined

/** The fields of the pad, by what they hold. */
export function columnLabel(column: ScoreColumn, { labels, i18n: { t } }: ResultsViewModel) {
  if (column.endsWith('Gold')) return labels.gold
  if (column.endsWith('Xnine')) return labels.xnine
  return column === 'QuScore'
    ? t('results.right.totalScoreLabel', 'Total score')
    : t('results.right.scoreLabel', 'Score')
}

function numberGrid(vm: ResultsViewModel, archer: ScoreRow): PadGrid {
  const { t } = vm.i18n
  const columns = vm.typing.columnsAt(vm.state.spot)
  const numbers = vm.typed.of(archer.QuId)
  // Their sum would replace a total that is typed beside them.
  const isSummed = padSettings.mode === 'total' && hasDistanceScores(archer)
  const disabled = vm.isReadOnly() || isSummed || vm.typing.isHeld(vm.state.spot)
  const question = vm.typing.openQuestion(vm.state.spot)
  const cells = columns.map((column, index): ScoreCell => {
    // The latest save that touches this column wins; earlier ones are outdated by it.
    const save = vm.savesOf(archer.QuId).findLast(({ args: [, change] }) => column in change)
    // What is being typed goes before a refused value, and that before the stored one. A refused 0
    // becomes the text 0 and a refused null an empty text; neither falls through to the stored
    // value, since only null and undefined do. The state follows a similar order: wrong, unsaved,
    // then that of the save.
    const typed = numbers[column]
    const limit = vm.typing.limitOf(archer, column)
    const isWrong = vm.typing.isWrong(archer, column)
    // Taken back or 0, it stands there, too.
    const refused = save?.state === 'refused' ? String((save.args[1] as ScoreChange)[column] ?? '') : undefined
    return {
      row: 0,
      column: index,
      value: typed?.text ?? refused ?? vm.typing.shownText(archer, column),
      label: columnLabel(column, vm),
      disabled,
      state: isWrong ? 'wrong' : typed ? 'unsaved' : save && stateOf(save),
      note: isWrong ? t('results.pad.tooMuch', { limit }, 'At most {limit} here.') : (question ?? noteOf(save, vm)),
    }
  })
  // One function serves as enter and as typing, so a number reaches the view model in the same way
  // through both. The index of the cell leads back to its column name.
  const type = ({ column }: ScoreCell, text: string | null) => vm.typing.type(archer, columns[column]!, text)
  return { keys: MOST_DIGITS, cells, enter: type, typing: type }
}

function arrowGrid(vm: ResultsViewModel, archer: ScoreRow): PadGrid {
  const { t } = vm.i18n
  const { distance } = vm.state.spot
  const { ends, arrows } = cardLayout(vm.rules.distance_info, archer, distance)
  const face = faceOf(vm.rules, archer, distance)
  const letters = resolveTargetFaceLetters(face)
  const shot = archer[`QuD${distance}Arrowstring`]
  // Only arrow changes of this distance matter here. They are turned round so that find meets the
  // newest first; filter has made a new array, so the order of the list it came from is not
  // touched.
  const saves = vm
    .savesOf(archer.QuId)
    .filter(({ args: [, change] }) => isOfArrows(change) && change.serie === distance)
    .reverse()
  const disabled = vm.isReadOnly() || vm.typing.isHeld(vm.state.spot)
  const cells = Array.from({ length: ends * arrows }, (_, index): ScoreCell => {
    // Rows and columns count from 0, places from 1. With three arrows an end, index 4 is row 1,
    // column 1 and place 5. Changes are keyed by the place, the stored string by the index.
    const [row, column, place] = [Math.floor(index / arrows), index % arrows, index + 1]
    const save = saves.find(({ args: [, change] }) => isOfArrows(change) && place in change.arrows!)
    const refused = save?.state === 'refused' ? (save.args[1] as ArrowsChange).arrows![place] : undefined
    return {
      row,
      column,
      value: printOf(refused ?? shot[index] ?? ''),
      label: t('results.grid.arrow', { end: row + 1, arrow: column + 1 }, 'End {end}, arrow {arrow}'),
      disabled,
      state: save && stateOf(save),
      note: noteOf(save, vm),
    }
  })
  return {
    keys: faceKeys(face),
    cells,
    enter({ row, column }, value) {
      // An empty value is passed on as it is, without looking for a letter.
      const letter = value && encodeLetterFromPrint(value, letters)
      // The reverse of the count above: row 1, column 1 with three arrows gives 1 * 3 + 1 + 1 = 5.
      vm.typing.enterArrow(archer, distance, row * arrows + column + 1, letter)
      // The cell just filled is left out, because the cells still show the state before this entry
      // and it may be empty there. Clearing an arrow does not report a full end.
      const isOpen = (cell: ScoreCell) => cell.row === row && cell.column !== column && !cell.value
      if (value && !cells.some(isOpen)) vm.typing.endIsFull()
    },
  }
}

/** What the pad fills for an archer in its mode. */
export const padGrid = (vm: ResultsViewModel, archer: ScoreRow): PadGrid =>
  padSettings.mode === 'arrow' ? arrowGrid(vm, archer) : numberGrid(vm, archer)
