/*
 * Lists the scores that are not stored yet: values typed for an archer and then left, and saves
 * that are held up. The typed ones are gathered per archer and distance, leaving out what is still
 * on the pad, and each becomes a list item with its reason. The buttons of an item carry the
 * archer with the distance or the columns in data attributes, from which the click handlers return
 * to the entry or discard it.
 */
import { groupBy } from '../../core/collections'
import type { Distance } from '../../core/engine/ranking/distances'
import { on } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import type { ScoreColumn } from '../../core/ui/scores/typed-scores'
import { heldUp, renderUnsaved } from '../../core/ui/unsaved/unsaved-list'
import type { ResultsViewModel } from './results.vm'
import { describeChange } from './score-texts'
import { padSettings } from './score-typing'

/** There the list would cover the score that is being typed: it is one line until somebody unfolds it. */
const phone = matchMedia('(width <= 640px)')

/** The distance that a column belongs to, 0 for the total. */
const distanceOf = (column: string) => Number(column.match(/^QuD(\d)/)?.[1] ?? 0)

/** What was typed of an archer's distance, or of his total, before somebody went elsewhere. */
function leftTyped(vm: ResultsViewModel) {
  const { spot } = vm.state
  const onPad = vm.typing.columnsAt(vm.state.spot)
  return vm.typed.archers().flatMap((id) => {
    const archer = vm.book.row(id)
    // An archer who has typed values but no row in the book is skipped, as there is no name or
    // limit to show for him.
    if (!archer) return []
    const numbers = vm.typed.of(id)
    // For the current archer, the columns now on the pad are still being typed and do not count as
    // left. For other archers, every typed column counts.
    const columns = (Object.keys(numbers) as ScoreColumn[]).filter(
      (column) => id !== spot.archer || !onPad.includes(column),
    )
    // One archer can give several items: a column that starts with QuD2 and one without such a
    // start make two, for distances 2 and 0. If no column remains, there is no item.
    return [...groupBy(columns, distanceOf)].map(([distance, columns]) => ({ archer, distance, columns, numbers }))
  })
}

/** What was typed but is not stored, each with its archer and the reason. */
export function renderUnsavedScores(vm: ResultsViewModel): Html {
  const { i18n, labels } = vm
  const { t } = i18n
  const typed = leftTyped(vm)
  const saves = heldUp(vm.book.saves())
  if (!typed.length && !saves.length) return html``
  // This counts items, not columns: three columns typed in one distance add 1.
  const n = typed.length + saves.length
  const fold = {
    id: 'results-unsaved',
    title: t('results.unsaved.count', { n }, '{n} not saved'),
    isOpen: !phone.matches,
  }
  return foldOut(
    fold,
    html`
      ${saves.length > 0 && renderUnsaved(saves, i18n)}
      <ul class="mw-list unsaved">
        ${typed.map(({ archer, distance, columns, numbers }) => {
          const wrong = columns.find((column) => vm.typing.isWrong(archer, column))
          const values = Object.fromEntries(columns.map((column) => [column, numbers[column]!.text || null]))
          return html`
            <li class="mw-list__item" data-key="typed-${archer.QuId}-${distance}">
              <div class="mw-list__text">
                <span class="mw-list__title">${vm.typing.nameOf(archer)} · ${describeChange({ QuId: archer.QuId, ...values }, archer, labels, i18n)}</span>
                <span class="mw-list__note">${
                  wrong
                    ? t('results.pad.tooMuch', { limit: vm.typing.limitOf(archer, wrong) }, 'At most {limit} here.')
                    : t('results.unsaved.typed', 'Typed, but not confirmed with Enter')
                }</span>
              </div>
              <div class="mw-row">
                <button class="mw-btn mw-btn--secondary" type="button" data-return="${archer.QuId}" data-to="${distance}">${t('results.unsaved.return', 'Go back to it')}</button>
                <button class="mw-btn mw-btn--ghost" type="button" data-discard="${archer.QuId}" data-columns="${columns.join(' ')}">${t('shell.unsaved.discard', 'Discard')}</button>
              </div>
            </li>`
        })}
      </ul>`,
  )
}

export function bindUnsavedScores(root: HTMLElement, vm: ResultsViewModel, focusPad: () => void) {
  on(root, 'click', '[data-retry]', ({ dataset }) => vm.saveService.retry(dataset.retry))
  on(root, 'click', '[data-drop]', ({ dataset }) => vm.saveService.drop(dataset.drop))
  on(root, 'click', '[data-return]', ({ dataset }) => {
    const distance = Number(dataset.to)
    // Distance 0 stands for the total, so it switches the pad to that mode. As it is no distance
    // to open, the current one is then kept. The mode is set first, so that it already applies
    // when the archer is opened.
    padSettings.mode = distance ? 'serie' : 'total'
    vm.openArcher(Number(dataset.return), (distance || vm.state.spot.distance) as Distance)
    focusPad()
  })
  on(root, 'click', '[data-discard]', ({ dataset }) => {
    // The columns come back from the space-separated list written by the Discard button. What was
    // typed in the archer's other distances stays.
    vm.dropTyped(Number(dataset.discard), dataset.columns!.split(' ') as ScoreColumn[])
    focusPad()
  })
}
