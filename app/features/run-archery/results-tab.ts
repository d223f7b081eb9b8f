/*
 * Draws the ranking of the race that is shown, one table for each pool, with a card below it that
 * sends the best on to the next phase. Drawing reads the race and the rights from the view model
 * and changes nothing. The click on the button goes through the view model's change, which may ask
 * before results are lost, and then moves the screen to the start list of the phase that was
 * filled. That handler reads the race anew at the click, so it does not depend on what was drawn
 * when it was bound.
 */
import { groupBy } from '../../core/collections'
import { compareText } from '../../core/engine/names'
import { PHASE, phasesOf } from '../../core/engine/run-archery/phases'
import type { RaceView, RaceViewRow } from '../../core/engine/run-archery/race-view'
import { formatTime } from '../../core/engine/run-archery/times'
import type { Translate } from '../../core/i18n/i18n'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { finalTimeFormula } from './phase-diagrams'
import { confirmLoss } from './questions'
import { isOut } from './race-list'
import { phaseWord, poolName, signedTime } from './race-texts'
import type { RunArcheryViewModel } from './run-archery.vm'

/**
 * Rank 0 means no rank and sorts last, as infinity. Two rows without a rank give infinity minus
 * infinity, which is NaN and counts as false, so the bib decides between them just as it does
 * between equal ranks.
 */
const byRank = (one: RaceViewRow, other: RaceViewRow) =>
  (one.rank || Number.POSITIVE_INFINITY) - (other.rank || Number.POSITIVE_INFINITY) || compareText(one.bib, other.bib)

/** Two times that read alike can differ in rank: then they show more digits. */
function timesOf(rows: readonly RaceViewRow[]): (row: RaceViewRow) => string {
  // Groups the rows by the text of their final time, so that a clash is found by what people read
  // and not by the number.
  const alike = groupBy(rows, ({ final }) => formatTime(final))
  return ({ final }) => {
    const text = formatTime(final)
    // Exact ties keep the short text; different times with one text all get three decimals. Where
    // 382.12 and 382.14 both read 6:22.1, they are shown in thousandths. The lookup cannot miss as
    // long as the row is one of those that were grouped.
    const isSame = alike.get(text)!.every((other) => other.final === final)
    return isSame ? text : formatTime(final, { decimals: 3 })
  }
}

/**
 * Draws one pool. A status label takes the place of the rank and blanks the final time, while
 * running time, penalties and adjustment stay visible. The adjustment is plus less minus: 10 added
 * and 4 taken off show as 6 with its sign.
 */
function renderPool(race: RaceView, pool: number, rows: readonly RaceViewRow[], t: Translate): Html {
  // The labels serve twice, as column headings and as the data-label of the cells below them, so
  // both must come from here to stay alike.
  const labels = {
    bib: t('runArchery.col.bib', 'Bib'),
    category: t('runArchery.col.category', 'Cat.'),
    club: t('runArchery.col.club', 'Club'),
    final: t('runArchery.formula.final', 'Final time'),
    running: t('runArchery.col.running', 'Running'),
    penalties: t('runArchery.col.penalties', 'Penalties'),
    adjust: t('runArchery.col.adjust', 'Adj.'),
  }
  // A team has no category: the heading and the cell are left out by the same test, or the columns
  // would shift.
  const { team } = race.format
  // Compares times within this pool alone; equal texts in another pool do not add digits here.
  const timeOf = timesOf(rows)
  const title = poolName(t, race.phase, pool)
  const qualified = {
    Q: t('runArchery.results.Q', 'Qualified by place'),
    q: t('runArchery.results.q', 'Qualified on time'),
  }
  return html`
    <section class="mw-card mw-card--flush">
      ${title && html`<header class="mw-card__header"><h2 class="mw-card__title">${title}</h2></header>`}
      <table class="mw-table race-results">
        <thead>
          <tr>
            <th scope="col" class="mw-num">${t('runArchery.col.rank', 'Rank')}</th>
            <th scope="col">${team ? t('runArchery.col.team', 'Team') : t('runArchery.col.athlete', 'Athlete')}</th>
            <th scope="col">${labels.bib}</th>
            ${!team && html`<th scope="col">${labels.category}</th>`}
            <th scope="col">${labels.club}</th>
            <th scope="col" class="mw-num">${labels.final}</th><th scope="col" class="mw-num">${labels.running}</th>
            <th scope="col" class="mw-num">${labels.penalties}</th><th scope="col" class="mw-num">${labels.adjust}</th>
          </tr>
        </thead>
        <tbody>
          ${rows.toSorted(byRank).map(
            (row) => html`
              <tr data-key="${row.key}" ${row.irm > 0 && html`class="mw-muted"`}>
                <td class="mw-num"><strong>${row.irmLabel || row.rank || '–'}</strong></td>
                <th scope="row">${row.name}
                  ${row.qualified && html`<span class="mw-pill mw-pill--success" title="${qualified[row.qualified as 'Q']}">${row.qualified}</span>`}
                  ${row.note && html`<small class="mw-muted">${row.note}</small>`}</th>
                <td data-label="${labels.bib}">${row.bib}</td>
                ${!team && html`<td data-label="${labels.category}">${row.category}</td>`}
                <td data-label="${labels.club}">${row.club}</td>
                <td class="mw-num" data-label="${labels.final}"><strong>${!row.irmLabel && timeOf(row)}</strong></td>
                <td class="mw-num" data-label="${labels.running}">${formatTime(row.running)}</td>
                <td class="mw-num" data-label="${labels.penalties}">${signedTime(row.arrowPenalty + row.loopPenalty)}</td>
                <td class="mw-num" data-label="${labels.adjust}">${signedTime(row.plus - row.minus)}</td>
              </tr>`,
          )}
        </tbody>
      </table>
    </section>`
}

/**
 * Undefined after the last phase of the format, which is how renderAdvance knows that nobody can
 * go further.
 */
const nextPhase = ({ phase, format }: RaceView) => phasesOf(format)[phasesOf(format).indexOf(phase) + 1]

/**
 * Explains the rule by where people come from first: out of the semi-finals the next phase is not
 * looked at. From the qualification it depends on whether the format goes to semi-finals or
 * straight to finals.
 */
function advanceText(t: Translate, { phase, format }: RaceView, next: number): string {
  if (phase === PHASE.semi) {
    return t(
      'runArchery.advance.fromSemi',
      'The best of each semi-final (Q) then the best times (q) go to final A, the next ones to final B.',
    )
  }
  return next === PHASE.semi
    ? t(
        'runArchery.advance.toSemi',
        { n: format.semi },
        'The best {n} of the qualification go to the semi-finals, spread in serpentine. Ties are drawn by lot.',
      )
    : t('runArchery.advance.toFinal', 'Ranks 1 to 10 go to final A, 11 to 20 to final B. Ties are drawn by lot.')
}

/**
 * Gives false, and so no card, after the last phase or for somebody who may not write. The button
 * stays disabled until at least one filled row has a time or a status.
 */
function renderAdvance(race: RaceView, vm: RunArcheryViewModel): Html | false {
  const { t } = vm.i18n
  const next = nextPhase(race)
  if (next === undefined || !vm.mayWrite) return false
  const p = phaseWord(t, next)
  const isBegun = race.rows.some((row) => !row.empty && !isOut(row))
  return html`
    <section class="mw-card">
      <h2 class="mw-card__title">${t('runArchery.advance.title', { p }, 'Next phase: {p}')}</h2>
      <p>${advanceText(t, race, next)} ${t('runArchery.advance.out', 'DNF, DNS and DSQ do not go on.')}</p>
      <div class="mw-row"><button class="mw-btn mw-btn--primary" type="button" data-role="advance" data-lock-write ${!isBegun && html`disabled`}>${t('runArchery.advance.go', { p }, 'Send the qualified athletes to the {p}')}</button></div>
    </section>`
}

/** The ranking of a phase, race by race, and the way to the next one. */
export function renderResultsTab(race: RaceView, vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  // Empty places in the draw are neither ranked nor counted.
  const rows = race.rows.filter(({ empty }) => !empty)
  const m = rows.length
  // Counts those who are no longer running: with 12 rows of which 3 are still out, the card reads
  // "9 of 12 finished or out".
  const n = rows.filter((row) => !isOut(row)).length
  // Pools come in the order of their numbers, whatever order the rows have.
  const pools = [...groupBy(rows, ({ pool }) => pool)].toSorted(([one], [other]) => one - other)
  return html`
    <section class="mw-card">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${t('runArchery.results.progress', { n, m }, '{n} of {m} finished or out')}</h2>
        <button class="mw-btn mw-btn--secondary" type="button" data-print="results">${t('runArchery.print.results', 'Print the results')}</button>
      </header>
      ${finalTimeFormula(t)}
    </section>
    ${pools.map(([pool, runners]) => renderPool(race, pool, runners, t))}
    ${renderAdvance(race, vm)}`
}

/**
 * Listens on the container and not on the button, because the content is drawn again after changes
 * and a listener on the button would go with it.
 */
export function bindResultsTab(container: HTMLElement, vm: RunArcheryViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  on(container, 'click', '[data-role=advance]', async () => {
    const race = vm.race()!
    // There is a next phase here, since the button is not drawn without one.
    const p = phaseWord(t, nextPhase(race)!)
    const title = t('runArchery.advance.title', { p }, 'Next phase: {p}')
    // Those still out have no time to be ranked by, so they are named before the others are sent
    // without them.
    const left = race.rows.filter((row) => !row.empty && isOut(row))
    const names = left.map(({ bib, name }) => [bib, name].filter(Boolean).join(' ')).join(', ')
    // Nobody left out means no question; otherwise the dialog must be confirmed.
    const isMeant =
      !left.length ||
      (await openConfirmDialog({
        i18n,
        title,
        message: t('runArchery.advance.without', { names }, 'Without a time or a status, and so left out: {names}'),
        confirmLabel: t('runArchery.advance.anyway', 'Send the others'),
        isCareful: true,
      }))
    if (!isMeant) return
    // A second question can follow from confirmLoss, when sending would cost results that are
    // already entered.
    const sent = await vm.change((id, known) => vm.service.advance(...id, known), confirmLoss(vm, title))
    // No answer means that the second question was declined, so the screen stays where it is.
    if (!sent) return
    toastService.success(t('runArchery.advance.done', { n: sent.sent, p }, '{n} sent to the {p}.'))
    // The selection is emptied because it belongs to the phase that is being left.
    await vm.choose({ phase: sent.next, tab: 'start', selected: '' })
  })
}
