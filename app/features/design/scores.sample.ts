/*
 * Draws a score table for 500 sample archers with a keypad, and simulates a store that answers
 * late. Cells are plain objects shared by the rows, the flat list and the entry, so a value
 * written by save shows up wherever the row is drawn next. Entering a value calls save, which
 * marks the cell and later settles its state and redraws its row.
 */
import { sum } from '../../core/collections'
import { find } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { createItems, setChildren } from '../../core/ui/items'
import { RING_KEYS, type ScoreCell, startEntry } from '../../core/ui/scores/entry'
import { bindScores } from '../../core/ui/scores/scores'
import { renderKeypad, renderScoreCell, scoresAttributes } from '../../core/ui/scores/scores.view'
import { createArchers } from './archers'
import type { DesignViewModel } from './design.vm'

const ARROWS = 6

const numbers = Array.from({ length: ARROWS }, (_, arrow) => arrow + 1)
/**
 * X counts 10, while M and an empty cell give NaN or 0 and so count 0.
 */
const pointsOf = (value: string) => (value === 'X' ? 10 : Number(value) || 0)

export const render = ({ i18n, entry }: DesignViewModel) => html`
  <div class="mw-entry mw-fill">
    <section class="mw-card mw-card--flush mw-fill">
      <div class="mw-frame mw-frame--cards">
        <table class="mw-scores" style="--scores: ${ARROWS}" ${scoresAttributes({ entry }, i18n.t('design.sample.end', 'First end'))}>
          <thead role="rowgroup">
            <tr role="row">
              <th role="columnheader">${i18n.t('design.sample.archer', 'Archer')}</th>
              ${numbers.map((number) => html`<th role="columnheader">${number}</th>`)}
              <th class="mw-num" role="columnheader">${i18n.t('design.sample.sum', 'Sum')}</th>
            </tr>
          </thead>
          <tbody role="rowgroup" data-role="rows" data-kept></tbody>
        </table>
      </div>
    </section>
    ${renderKeypad(i18n, RING_KEYS)}
  </div>`

export function bind(root: HTMLElement, { i18n, entry }: DesignViewModel) {
  const archers = createArchers(500)
  const rows = archers.map(({ name }, row) =>
    numbers.map((number): ScoreCell => ({ row, column: number, value: '', label: `${name}, ${number}` })),
  )
  // Flattening copies references only; the flat list and the rows hold the same cell objects.
  const cells = rows.flat()
  const items = createItems<number>('tr')
  const grid = { i18n, entry, keys: RING_KEYS, cells }

  const renderRow = (row: number) => html`
    <th role="rowheader" scope="row">${archers[row]!.target} ${archers[row]!.name}</th>
    ${rows[row]!.map((cell) => html`<td role="none">${renderScoreCell(cell, grid)}</td>`)}
    <td class="mw-num" role="gridcell">${sum(rows[row]!.map(({ value }) => pointsOf(value)))}</td>`

  // Row 0 is a valid row, hence the test against undefined and not for truthiness.
  const redraw = (changed: Iterable<number | undefined>) => {
    for (const row of changed) if (row !== undefined) items.redraw(row, renderRow(row))
  }

  /** Answers like a store on a slow network, which refuses a few values. */
  function save(cell: ScoreCell, value: string) {
    // Clears the note of an earlier refusal along with setting the new value.
    Object.assign(cell, { value, state: 'saving', note: undefined })
    setTimeout(
      () => {
        // A cell that has been given another value meanwhile ignores this answer; the timer of the
        // newer value settles it.
        if (cell.value !== value) return
        cell.state = undefined
        // Rows count from 0, so the third arrow is refused in rows 1, 5, 9 and so on. The entered
        // value stays in the cell.
        if (cell.column === 3 && cell.row % 4 === 1) {
          cell.state = 'refused'
          cell.note = i18n.t(
            'design.sample.lockedScore',
            'The scores are locked. Open the padlock, then enter it again.',
          )
        }
        if (cell.column === 5 && cell.row % 4 === 2) {
          cell.state = 'changed'
          cell.note = i18n.t('design.sample.changedScore', 'A phone has entered 8 here.')
        }
        // The delay depends on the column: column 5 answers after 200 ms, column 4 after 1400 ms,
        // so answers can arrive out of order.
        redraw([cell.row])
      },
      200 + 300 * (cell.column % 5),
    )
  }

  // The entry gets its cells before the first draw, because each cell is rendered with the grid
  // that holds this entry.
  startEntry({ entry, cells })
  setChildren(find(root, 'rows'), items.draw(rows.map((_cells, row) => [row, renderRow(row)])))
  // Focus lets keys work at once, without a click first.
  bindScores(root, () => ({ ...grid, redraw, enter: save })).focus()
}
