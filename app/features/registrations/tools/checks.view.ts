/*
 * Lists what is wrong in the registrations as a table that can be narrowed to one kind of check,
 * with a button that corrects the finals counts together. Findings come from two sources: the
 * entries held by the view model, and a comparison with the licence base that is fetched
 * separately and may arrive later or fail. `draw` rebuilds the findings from both and then redraws
 * summary and table, so event handlers change the shared variables first and call it afterwards.
 * Those variables belong to the view and not to its element, so they outlast a change of tab.
 */
import checkedIcon from 'lucide-static/icons/circle-check.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { participantOperations } from '../../../core/engine/registrations/participants.operations'
import { checkRegistrations } from '../../../core/engine/registrations/registration-checks'
import { isCoded } from '../../../core/errors'
import { failureText } from '../../../core/i18n/failures'
import { find, on, redraw } from '../../../core/ui/dom'
import { emptyState } from '../../../core/ui/empty-state'
import { type Html, html } from '../../../core/ui/html'
import { icon } from '../../../core/ui/icons/icons'
import { askTakenBack } from '../../../core/ui/scores/taken-back'
import { createTableState } from '../../../core/ui/table/rows'
import { createTable } from '../../../core/ui/table/table'
import { CHECKS, type Check, type Discrepancies, type Finding, findingsOf } from './findings'
import type { ParticipantsViewModel } from './participants.vm'
import type { ParticipantsView } from './view'

/** What is wrong with the registrations, and what the licence base says otherwise. */
export function checksView(vm: ParticipantsViewModel): ParticipantsView {
  const { i18n, participantsService, saveService, toastService, tournamentId } = vm
  const { t } = i18n
  const state = createTableState()
  // The kind that the table is narrowed to; the empty string stands for no filter and is also what
  // the "All" chip carries.
  let chosen: Check | '' = ''
  // Undefined until the first comparison has arrived. Until then the table already lists what the
  // entries alone reveal.
  let licences: Discrepancies | undefined
  let problem = ''
  let findings: Finding[] = []
  let isCorrecting = false

  const labels: Record<Check, string> = {
    finals: t('participants.checks.finals', 'Finals counted wrongly'),
    doubled: t('participants.checks.doubled', 'Twice in a session'),
    crowded: t('participants.checks.crowded', 'Place given twice'),
    incomplete: t('participants.checks.incomplete', 'Category incomplete'),
    unplaced: t('participants.checks.unplaced', 'Without a place'),
    differs: t('participants.checks.differs', 'Differs from the licence'),
    unknown: t('participants.checks.unknown', 'Unknown licence'),
  }

  // A failure takes precedence over an earlier result: `licences` is kept when a later comparison
  // fails, so the table can still list licence findings below the error text.
  function renderLicences(): Html {
    if (problem) return html`<p class="mw-field__error" role="alert">${problem}</p>`
    if (!licences)
      return html`<p class="mw-waiting" role="status">${t('participants.checks.comparing', 'Comparing with the licence base…')}</p>`
    const { checked, baseSize } = licences
    const { format } = new Intl.NumberFormat(i18n.getLocale())
    // The text about an empty base needs both an empty base and somebody to compare. With 120
    // checked and a base of 0 it appears; with 0 checked and a base of 0 the ordinary sentence
    // with its two zeros is shown.
    return html`
      <p class="mw-muted" role="status">${
        baseSize || !checked
          ? t(
              'participants.checks.compared',
              { checked: format(checked), size: format(baseSize) },
              '{checked} {checked|archer|archers} compared with the {size} licences of the licence base.',
            )
          : t('participants.checks.noBase', 'The licence base is empty, so nobody was compared with it.')
      }</p>`
  }

  function renderSummary(): Html {
    const { finals } = checkRegistrations(vm.entries())
    // Counted over the unfiltered findings, so the numbers stay the same whichever chip is
    // pressed. Three doubled and two unplaced give the chips All 5, 3 and 2; a kind with no
    // finding gets no chip.
    const counts = CHECKS.map((check) => ({ check, count: findings.filter((one) => one.check === check).length }))
    const chip = (check: Check | '', label: string, count: number) => html`
      <button class="mw-chip" type="button" data-check="${check}" aria-pressed="${String(check === chosen)}">${label} <span class="mw-muted">${count}</span></button>`
    return html`
      ${renderLicences()}
      ${
        finals.length > 0 &&
        html`
          <div class="mw-alert mw-alert--warning participants-finals">
            ${icon(warningIcon)}
            <p>${t('participants.checks.finalsRule', 'Who shoots a category in several sessions counts for the individual finals once, by the first of them.')}</p>
            ${vm.may(participantOperations.setFinals) && html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="correct" data-lock-write ${isCorrecting && html`aria-busy="true"`}>${t('participants.checks.correct', { n: finals.length }, 'Correct all ({n})')}</button>`}
          </div>`
      }
      ${
        findings.length > 0 &&
        html`
          <div class="mw-row" role="group" aria-label="${t('registrations.filters.label', 'Filters')}">
            ${chip('', t('participants.checks.all', 'All'), findings.length)}
            ${counts.map(({ check, count }) => count > 0 && chip(check, labels[check], count))}
          </div>`
      }`
  }

  return {
    id: 'checks',
    title: t('participants.checks.title', 'Checks'),

    // Only the two empty holders; `bind` fills them, the summary through `renderSummary` and the
    // other through the table.
    render: () => html`
      <div class="mw-stack" data-role="summary"></div>
      <section class="mw-card mw-card--flush mw-fill"><div data-role="findings" data-kept></div></section>`,

    bind(root) {
      // The options are a function because `findings` and `chosen` are reassigned later: a call
      // reads their current values, where a plain object would keep the first array.
      const table = createTable<Finding>(find(root, 'findings'), () => ({
        i18n,
        label: t('participants.checks.title', 'Checks'),
        state,
        rows: findings,
        idOf: ({ id }) => id,
        isListed: ({ check }) => !chosen || check === chosen,
        columns: [
          { id: 'name', label: t('registrations.archer', 'Archer'), value: ({ name }) => name, width: 10 },
          {
            id: 'check',
            label: t('participants.checks.what', 'To check'),
            value: ({ check }) => labels[check],
            width: 9.5,
          },
          {
            id: 'entered',
            label: t('participants.checks.entered', 'Entered'),
            value: ({ entered }) => entered,
            width: 13,
            grows: true,
          },
          {
            id: 'expected',
            label: t('participants.checks.expected', 'Should be'),
            value: ({ expected }) => expected,
            width: 11,
            grows: true,
          },
        ],
        open: vm.open,
        empty: emptyState({ icon: icon(checkedIcon), title: t('participants.checks.none', 'Nothing to correct.') }),
      }))

      // The findings must be renewed first, since the filter, the summary and the table rows all
      // read them.
      function draw() {
        findings = findingsOf(vm.entries(), licences, i18n)
        // When the last finding of the chosen kind is gone, its chip goes as well. Falling back to
        // no filter keeps the user from facing an empty table with no pressed chip to explain it.
        if (!findings.some(({ check }) => check === chosen)) chosen = ''
        redraw(find(root, 'summary'), renderSummary())
        table.redraw()
      }

      async function compare() {
        try {
          // Where `latest` answers null or undefined, the comparison from before stays in place.
          licences = (await saveService.latest(() => participantsService.discrepancies(tournamentId))) ?? licences
          problem = ''
        } catch (error) {
          // The failure is kept as text for the summary instead of being thrown on, because
          // `compare` is started below without anybody awaiting it.
          problem = failureText(error, i18n)
        }
        draw()
      }

      // Listens on the root, as the chips are rendered anew with each draw.
      on(root, 'click', '[data-check]', ({ dataset }) => {
        chosen = dataset.check as Check | ''
        draw()
      })
      on(root, 'click', '[data-role=correct]', async () => {
        // A second click while the first correction is under way does nothing; the flag is set
        // before the draw so that the button shows as busy.
        if (isCorrecting) return
        // Worked out again at the click, so what is sent follows the entries as they are now and
        // not as they were when the button was drawn.
        const { finals: changes } = checkRegistrations(vm.entries())
        isCorrecting = true
        draw()
        try {
          await askTakenBack(vm, (takenBack) => participantsService.setFinals(tournamentId, { changes, takenBack }))
          toastService.success(t('participants.checks.corrected', 'The individual finals are corrected.'))
        } catch (error) {
          // A change with the code DROPPED ends without a message; other failures are told.
          if (!isCoded(error, 'DROPPED')) toastService.error(failureText(error, i18n))
        }
        // Cleared before the refresh, which leads to new draws that must show the button as ready
        // again. The refresh runs after a failure too, so the list then rests on freshly read
        // entries.
        isCorrecting = false
        await vm.refresh()
      })
      // Draws before comparing, so the checks that need no licence base appear at once beside the
      // waiting text. Later, changed entries or roster cause a plain draw, while a refresh after a
      // change made here also compares anew.
      draw()
      vm.onChange(root, draw)
      vm.onRefresh(root, compare)
      compare()
    },
  }
}
