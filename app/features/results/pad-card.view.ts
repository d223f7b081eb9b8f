/*
 * Draws the part of the pad that takes the scores of one archer at the distance of the current
 * spot. The cells come ready from the pad grid, and the typing mode decides their form: one row of
 * fields for sums, or one row for each end of arrows. Sums of the ends and of the distance are
 * read from the archer's row, not from the cells, so they follow what the row holds.
 */
import { groupBy } from '../../core/collections'
import { hasDistanceScores } from '../../core/engine/results/score-card'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import { arrowValue } from '../../core/engine/scoring/arrows'
import { type Html, html } from '../../core/ui/html'
import type { ScoreGrid } from '../../core/ui/scores/entry'
import { renderScoreCell, scoresAttributes } from '../../core/ui/scores/scores.view'
import { renderTypedSum } from '../../core/ui/scores/typed-sum'
import type { PadGrid } from './pad-cells'
import type { ResultsViewModel } from './results.vm'
import { countText } from './score-texts'
import { padSettings } from './score-typing'

/**
 * The grid's cells and keys with the entry state and the texts, as much as the functions that draw
 * cells need here.
 */
type Drawn = Pick<ScoreGrid, 'entry' | 'cells' | 'keys'> & { i18n: ResultsViewModel['i18n'] }

const renderFields = (grid: Drawn): Html => html`
  <div class="results-fields" role="row">
    ${grid.cells.map(
      (cell) => html`
        <div class="results-field" role="none"><span class="mw-field__label" aria-hidden="true">${cell.label}</span>${renderScoreCell(cell, grid)}</div>`,
    )}
  </div>`

/** The ends, each with its sum; those that nobody is typing in take less room. */
function renderEnds(grid: Drawn, shot: string): Html {
  const { t } = grid.i18n
  // Cells are grouped by row, and the arrows of an end are cut from the string by the number of
  // its cells. With three cells, end 1 takes positions 3 to 5 and is shown as E2. This holds as
  // long as all ends have the same number of arrows. An end of blanks gets a dash instead of a sum
  // of 0.
  const ends = groupBy(grid.cells, ({ row }) => row)
  return html`${[...ends].map(([end, cells]) => {
    const arrows = shot.slice(end * cells.length, (end + 1) * cells.length)
    return html`
      <div class="results-end ${end === grid.entry.at?.row && 'is-current'}" role="row">
        <span class="results-end__name" role="rowheader">${t('results.grid.endShort', { n: end + 1 }, 'E{n}')}</span>
        ${cells.map((cell) => renderScoreCell(cell, grid))}
        <span class="results-end__sum" role="gridcell">${arrows.trim() ? arrowValue(arrows) : '–'}</span>
      </div>`
  })}`
}

/** What the pad fills: fields for sums, the ends of a card, or at a Beursault the way to its own screen. */
export function renderCard(vm: ResultsViewModel, archer: ScoreRow, grid: PadGrid): Html {
  const { i18n, entry, state } = vm
  const { t } = i18n
  // This has to come first: a Beursault has its own screen, and nothing of the grid is drawn for
  // it.
  if (vm.isBeursault) {
    return html`
      <a class="mw-btn mw-btn--primary" href="#/beursault">${t('results.actions.beursault', 'Beursault entry (honours per zone)')}</a>`
  }
  const drawn = { ...grid, entry, i18n }
  const { spot } = state
  const { distance } = spot
  const sum = vm.typing.typedSumAt(spot)
  const typedSum = sum && renderTypedSum(sum, i18n, !vm.isReadOnly())
  const label =
    padSettings.mode === 'total'
      ? t('results.right.totalScoreLabel', 'Total score')
      : vm.labels.distance(distance, archer)
  // Covers both modes for sums. The remark about the total appears in the total mode when the
  // archer has scores by distance, the case in which the grid also disables the fields.
  if (padSettings.mode !== 'arrow') {
    return html`
      ${typedSum}
      <div ${scoresAttributes(drawn, label)} ${vm.typing.openQuestion(spot) && html`data-once`}>${renderFields(drawn)}</div>
      ${padSettings.mode === 'total' && hasDistanceScores(archer) && html`<p class="mw-muted">${t('results.pad.summed', 'The total is the sum of the distances.')}</p>`}
      <label class="mw-check"><input type="checkbox" name="tie-breaks" ${padSettings.hasTieBreaks && html`checked`}>${t('results.right.showTieBreakFields', 'Show the tie-break fields')}</label>`
  }
  // A layout without ends or arrows gives no cells. The hint takes the place of an empty card.
  // Past this point the cells of row 0 tell the style how many arrows stand side by side.
  if (!grid.cells.length) {
    return html`
      <p class="mw-muted">${t('results.pad.noLayout', 'The schedule does not say how many arrows this distance has.')}</p>`
  }
  return html`
    ${typedSum}
    <div class="results-ends" style="--arrows: ${grid.cells.filter(({ row }) => !row).length}" ${scoresAttributes(drawn, label)}>
      ${renderEnds(drawn, archer[`QuD${distance}Arrowstring`])}
    </div>
    <p class="results-sum">
      ${vm.labels.distance(distance, archer)} <strong>${archer[`QuD${distance}Score`]}</strong>
      <span>${countText(vm.labels.gold, archer[`QuD${distance}Gold`], i18n)}</span> <span>${countText(vm.labels.xnine, archer[`QuD${distance}Xnine`], i18n)}</span>
    </p>`
}
