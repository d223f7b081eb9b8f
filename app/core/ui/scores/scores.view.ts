import eraseIcon from 'lucide-static/icons/delete.svg?raw'
import type { Translator } from '../../i18n/i18n'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import type { CellState, Place, ScoreCell, ScoreEntry, ScoreGrid, ScoreKey } from './entry'

type Drawn = Pick<ScoreGrid, 'entry' | 'keys'> & { i18n: Translator }

export const cellId = ({ name }: ScoreEntry, { row, column }: Place) => `${name}-${row}-${column}`

const stateNames: Record<CellState, (i18n: Translator) => string> = {
  unsaved: ({ t }) => t('scores.unsaved', 'not saved yet'),
  wrong: ({ t }) => t('scores.wrong', 'cannot be right'),
  saving: ({ t }) => t('scores.saving', 'being saved'),
  refused: ({ t }) => t('scores.refused', 'not saved'),
  changed: ({ t }) => t('scores.changed', 'changed by somebody else'),
}

/** The colour that a value has on the target; numbers have none. */
export const ringClass = (value: string, keys: ScoreGrid['keys']) => {
  // A doubtful one has its star.
  const key = typeof keys === 'number' ? undefined : keys.find(({ label }) => label === value.replace('*', ''))
  return key ? `r-${key.ring}` : ''
}

/** The attributes of the element around the cells, which has the focus for all of them. */
export const scoresAttributes = ({ entry }: Pick<Drawn, 'entry'>, label: string) =>
  html`role="grid" tabindex="0" data-scores aria-label="${label}" ${entry.at && html`aria-activedescendant="${cellId(entry, entry.at)}"`}`

/** One cell, to stand inside a `<td>` or any other row of the grid. */
export function renderScoreCell(cell: ScoreCell, { entry, keys, i18n }: Drawn): Html {
  const isCurrent = cell.row === entry.at?.row && cell.column === entry.at.column
  const typed = isCurrent ? entry.typed : null
  const name = [cell.label, cell.value || i18n.t('scores.empty', 'empty'), cell.state && stateNames[cell.state](i18n)]
  return html`<span class="mw-score ${ringClass(cell.value, keys)}${typed !== null && ' is-typed'}" role="gridcell" id="${cellId(entry, cell)}"
    aria-label="${name.filter(Boolean).join(', ')}" ${isCurrent && html`aria-selected="true"`} ${cell.state && html`data-state="${cell.state}"`}
    ${cell.note && html`data-note="${cell.note}"`} ${cell.disabled && html`aria-disabled="true"`}>${typed ?? cell.value}</span>`
}

/** Keys as large as a thumb, which type into the current cell without the phone's own keyboard. */
export function renderKeypad(i18n: Translator, keys: ScoreGrid['keys']): Html {
  const shown: readonly Partial<ScoreKey>[] =
    typeof keys === 'number' ? [...'1234567890'].map((label) => ({ label })) : keys
  return html`
    <div class="mw-keypad${typeof keys === 'number' && ' mw-keypad--digits'}" role="group" aria-label="${i18n.t('scores.keypad', 'Keypad')}">
      ${shown.map(({ label, ring }) => html`<button class="mw-keypad__key ${ring && `r-${ring}`}" type="button" tabindex="-1" data-score-key="${label}" data-lock-write>${label}</button>`)}
      <button class="mw-keypad__key mw-keypad__erase" type="button" tabindex="-1" data-score-key="" data-lock-write aria-label="${i18n.t('common.delete', 'Delete')}">${icon(eraseIcon)}</button>
    </div>`
}
