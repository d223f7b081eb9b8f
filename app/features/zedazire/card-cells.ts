import { encodeLetterFromPrint, resolveTargetFaceLetters } from '../../core/engine/scoring/arrows'
import type { DistanceCard, QualificationContext } from '../../core/engine/zedazire/qualification-cards'
import { storedInstead } from '../../core/http/save-failures'
import { failureText } from '../../core/i18n/failures'
import type { CellState, ScoreCell, ScoreGrid } from '../../core/ui/scores/entry'
import { faceKeys, printOf } from '../../core/ui/scores/face-keys'
import { arrowsIn, type CardSave, distanceOf, faceOf, isTotal, mostOf } from './cards'
import type { CardsViewModel } from './cards.vm'

/** One digit more than any score has, so that a slip shows. */
const MOST_DIGITS = 4

export type CardGrid = Pick<ScoreGrid, 'cells' | 'keys' | 'enter' | 'typing'>

function stateOf({ state, error }: CardSave): CellState {
  if (state !== 'refused') return 'saving'
  return storedInstead(error) ? 'changed' : 'refused'
}

/** All arrows of the distance, or those of the end that is shown. */
function arrowGrid(vm: CardsViewModel, card: QualificationContext, own: DistanceCard): CardGrid {
  const { t } = vm.i18n
  const { end, view } = vm.place
  const face = faceOf(vm.state.list!.faces, own)
  const saves = vm
    .saves()
    .filter(({ args: [change] }) => change.qualificationId === card.qualificationId && change.distance === own.distance)
    .reverse()
  const disabled = !vm.mayScore() || vm.typedSum(card)?.isHeld
  const cells = Array.from({ length: own.ends * own.arrowsPerEnd }, (_, index): ScoreCell => {
    const [row, column] = [Math.floor(index / own.arrowsPerEnd), index % own.arrowsPerEnd]
    const save = saves.find(({ args: [change] }) => index + 1 in arrowsIn(change))
    const refused = save?.state === 'refused' ? arrowsIn(save.args[0])[index + 1] : undefined
    return {
      ...{ row, column, value: printOf(refused ?? own.arrowString[index] ?? '') },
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
      const letter = value && encodeLetterFromPrint(value, resolveTargetFaceLetters(face))
      vm.enterArrow(row * own.arrowsPerEnd + column + 1, letter)
    },
  }
}

/** The sum of the distance, with its golds and X. */
function totalGrid(vm: CardsViewModel, card: QualificationContext, own: DistanceCard): CardGrid {
  const { t } = vm.i18n
  const { ToGolds, ToXNine } = vm.state.tournament
  const most = mostOf(own)
  const fields = [
    ['Score', t('results.right.scoreLabel', 'Score'), own.score],
    ['Gold', ToGolds.trim() || t('results.grid.gold10', '10'), own.gold],
    ['Xnine', ToXNine.trim() || t('results.grid.x', 'X'), own.xnine],
  ] as const
  const typed = vm.typed.of(card.qualificationId)
  const columnOf = (column: number) => vm.columnOf(own.distance, fields[column]![0])
  const isEntered = !card.typedTotal && (own.status !== 'empty' || isTotal(own))
  const disabled = !vm.mayScore() || vm.typedSum(card)?.isHeld
  const keep = ({ column }: ScoreCell, text: string | null) => {
    const [, , was] = fields[column]!
    if (text === null || text === (isEntered ? String(was) : ''))
      vm.typed.drop(card.qualificationId, [columnOf(column)])
    else vm.typed.set(card.qualificationId, columnOf(column), { text, was })
  }
  const question = vm.openQuestion(card)
  return {
    cells: fields.map(([kind, label, stored], column): ScoreCell => {
      const text = typed[columnOf(column)]?.text
      const isWrong = most[kind] > 0 && Number(text) > most[kind]
      return {
        ...{ row: 0, column, label, value: text ?? (isEntered ? String(stored) : '') },
        disabled,
        ...(text !== undefined && { state: isWrong ? 'wrong' : 'unsaved' }),
        note: isWrong ? t('results.pad.tooMuch', { limit: most[kind] }, 'At most {limit} here.') : question,
      }
    }),
    keys: MOST_DIGITS,
    typing: keep,
    enter: keep,
  }
}

/** What is filled of the open card. */
export function cardGrid(vm: CardsViewModel): CardGrid {
  const card = vm.card()
  if (!card) return { cells: [], keys: 0, enter() {} }
  const own = distanceOf(card, vm.place.distance)
  return vm.place.view === 'total' ? totalGrid(vm, card, own) : arrowGrid(vm, card, own)
}
