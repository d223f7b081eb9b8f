/*
 * Draws the start list of one phase as an editable table and sends what is typed there back
 * through the view model. The render functions build the markup from a StartView and leave
 * data-key, data-role and field names in it; bindStartsTab listens on the container for exactly
 * those marks. A handler looks its row up in vm.start() at the moment of the event, so no row is
 * remembered between drawings. A changed cell passes through saveCell, and a start time goes on to
 * saveStart, which may ask up to two questions before it saves.
 */
import { PHASE } from '../../core/engine/run-archery/phases'
import type { StartRow, StartView } from '../../core/engine/run-archery/start-view'
import type { Translate } from '../../core/i18n/i18n'
import { writeDay } from '../../core/i18n/typed'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { openChoiceDialog } from '../../core/ui/modal/dialogs'
import { openDraw } from './draw-dialog'
import { confirmLoss } from './questions'
import { phaseWord, poolName } from './race-texts'
import type { RunArcheryViewModel } from './run-archery.vm'
import { readStart, shownStart, tellsDays } from './start-text'

/** Where the athlete of a later phase comes from. */
function originOf(t: Translate, { phase, format }: StartView, { fromType: p, fromRank: n }: StartRow): string {
  // A fromType other than zero names a semi-final: 1 with rank 2 reads "Semi-final 1 #2". Without
  // one, a finalist of a format with semi-finals came through by time, and the remaining cases
  // come from the qualification.
  if (p) return t('runArchery.from.semi', { p, n }, 'Semi-final {p} #{n}')
  return phase === PHASE.final && format.semi
    ? t('runArchery.from.time', { n }, 'Best time #{n}')
    : t('runArchery.from.qual', { n }, 'Qualification #{n}')
}

/**
 * Heads the table with how many of the listed rows race. With 3 of 5 in, both buttons are there
 * and entering is the secondary one; at 0 of 5 the withdraw button goes and entering becomes
 * primary; at 5 of 5 entering is disabled. Without rows there are no buttons, just the sentence
 * that says why.
 */
function renderEntries(start: StartView, vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  const m = start.rows.length
  const n = start.rows.filter(({ isIn }) => isIn).length
  const empty = start.format.team
    ? t('runArchery.entries.noTeams', 'No club has enough archers entered for a relay in this event yet.')
    : t(
        'runArchery.entries.none',
        'Nobody is entered in this event yet: register archers in the categories of the event first.',
      )
  return html`
    <div class="mw-card__header">
      <h2 class="mw-card__title">${start.format.team ? t('runArchery.entries.teams', 'Teams') : t('runArchery.entries.title', 'Athletes')}
        <span class="mw-pill">${t('runArchery.entries.count', { n, m }, '{n} of {m} racing')}</span></h2>
      ${
        vm.mayWrite &&
        m > 0 &&
        html`
          <div class="mw-row">
            ${n > 0 && html`<button class="mw-btn mw-btn--ghost" type="button" data-role="withdraw-all" data-lock-write>${t('runArchery.entries.none2', 'Withdraw everybody')}</button>`}
            <button class="mw-btn ${n ? 'mw-btn--secondary' : 'mw-btn--primary'}" type="button" data-role="enter-all" data-lock-write ${n === m && html`disabled`}>${t('runArchery.entries.all', 'Enter everybody')}</button>
          </div>`
      }
    </div>
    ${m === 0 && html`<p class="mw-list__item mw-muted">${empty}</p>`}`
}

/**
 * These names serve three times: as keys of StartRow, as names of the inputs and as the list that
 * saveCell checks an input against. A column added in renderTable has to be added here too, or its
 * edits are dropped.
 */
const FIELDS = ['bib', 'group', 'target', 'startAt'] as const
type FieldName = (typeof FIELDS)[number]

/**
 * Gives the text of a cell, both for drawing it and for saveCell to tell whether anything changed,
 * so the two must keep sharing it. A zero or missing value shows as an empty cell.
 */
function shownIn(row: StartRow, field: FieldName, { i18n, state, start }: RunArcheryViewModel) {
  if (field !== 'startAt') return String(row[field] || '')
  // Needs the start and the overview to be loaded. Whether the day is told is decided over all
  // rows: one start moved to another day puts the day in front of the other set times as well.
  return shownStart(row.startAt, tellsDays(start()!, state.overview!.tournament), i18n.getLocale())
}

/**
 * A row that does not race shows plain text instead of an input, which also keeps it out of the
 * Enter key's way down the column. A problem marks the input and explains itself in the title, but
 * does not stop the value from being saved.
 */
function renderCell(row: StartRow, field: FieldName, label: string, vm: RunArcheryViewModel, problem?: string): Html {
  // Group and target ask for a numeric keypad. A bib may hold letters, and a start needs colons
  // and perhaps a day.
  const isNumber = field !== 'bib' && field !== 'startAt'
  const shown = shownIn(row, field, vm)
  return html`
    <td data-label="${label}">${
      row.isIn
        ? html`
          <input class="mw-input race-cell race-cell--${field}" name="${field}" value="${shown}" autocomplete="off"
            ${isNumber && html`inputmode="numeric"`} ${problem && html`aria-invalid="true" title="${problem}"`}
            aria-label="${`${label}, ${row.name || row.bib}`}" data-lock-write ${!vm.mayWrite && html`disabled`}>`
        : shown
    }</td>`
}

/**
 * Draws one choice per lap, in the order of row.runners, and numbers the laps from 1. If the
 * stored id belongs to no present member, an extra option with the value 0 stands selected; it is
 * missing once a member is chosen, so a lap can be passed to another runner here but not emptied.
 */
function renderRunners(row: StartRow, vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  return html`
    <div class="race-runners">
      ${(row.runners ?? []).map((id, index) => {
        const n = index + 1
        return html`
          <label><span>${t('runArchery.lapN', { n }, 'Lap {n}')}</span>
            <select class="mw-input" name="runner-${n}" data-lap="${n}" data-lock-write ${!vm.mayWrite && html`disabled`}>
              ${!row.members?.some((member) => member.id === id) && html`<option value="0" selected>${t('runArchery.nobody', 'Nobody chosen')}</option>`}
              ${row.members?.map((member) => html`<option value="${member.id}" ${member.id === id && html`selected`}>${member.name}</option>`)}
            </select>
          </label>`
      })}
    </div>`
}

/**
 * The qualification has a checkbox column where later phases have two columns, the race and the
 * origin. The category is left out for teams. The head further down repeats both conditions and
 * must change together with the rows, or the columns shift against their titles.
 */
function renderTable(start: StartView, vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  const { team } = start.format
  const isQualification = start.phase === PHASE.qualification
  const labels = {
    bib: t('runArchery.col.bib', 'Bib'),
    group: t('runArchery.col.group', 'Group'),
    target: t('runArchery.col.target', 'Target'),
    startAt: t('runArchery.col.startAt', 'Start'),
  }
  const [inLabel, poolLabel, fromLabel] = [
    t('runArchery.col.in', 'Races'),
    t('runArchery.col.pool', 'Race'),
    t('runArchery.col.from', 'From'),
  ]
  // Empty bibs and rows that do not race are left out, so two blank cells do not count as a
  // double.
  const bibs = start.rows.filter(({ isIn, bib }) => isIn && bib).map(({ bib }) => bib)
  // A racing row finds itself in the list, hence more than one: of 12, 12 and 15, both twelves are
  // marked with a count of 2 and the 15 is not, with 1. The call below asks for isIn first, since
  // a withdrawn row is not in the list itself.
  const isTwice = ({ bib }: StartRow) => bibs.filter((other) => other === bib).length > 1
  const [category, club] = [t('runArchery.col.category', 'Cat.'), t('runArchery.col.club', 'Club')]
  // The data-key is what rowOf climbs to from any control in the row; without it an edit finds no
  // row to belong to.
  const renderRow = (row: StartRow) => html`
    <tr data-key="${row.key}" ${!row.isIn && html`class="mw-muted"`}>
      <th scope="row">
        ${row.empty ? t('runArchery.slot.empty', 'to be decided') : row.name}
        ${row.left && html`<span class="mw-pill mw-pill--warning">${t('runArchery.left', 'no longer in this event')}</span>`}
        ${isQualification && row.isIn && team === 1 && renderRunners(row, vm)}
      </th>
      ${
        isQualification
          ? html`<td data-label="${inLabel}"><label class="mw-check"><input type="checkbox" name="isIn" ${row.isIn && html`checked`} aria-label="${`${inLabel}, ${row.name}`}" data-lock-write ${!vm.mayWrite && html`disabled`}></label></td>`
          : html`<td data-label="${poolLabel}">${poolName(t, start.phase, row.pool)}</td><td data-label="${fromLabel}">${originOf(t, start, row)}</td>`
      }
      ${renderCell(row, 'bib', labels.bib, vm, row.isIn && isTwice(row) ? t('runArchery.bibTwice', 'Two wear this bib') : undefined)}
      ${!team && html`<td data-label="${category}">${row.category}</td>`}
      <td data-label="${club}">${row.club}</td>
      ${renderCell(row, 'group', labels.group, vm)}
      ${renderCell(row, 'target', labels.target, vm)}
      ${renderCell(row, 'startAt', labels.startAt, vm)}
    </tr>`
  return html`
    <table class="mw-table race-starts">
      <thead>
        <tr>
          <th scope="col">${team ? t('runArchery.col.team', 'Team') : t('runArchery.col.athlete', 'Athlete')}</th>
          ${isQualification ? html`<th scope="col">${inLabel}</th>` : html`<th scope="col">${poolLabel}</th><th scope="col">${fromLabel}</th>`}
          <th scope="col">${labels.bib}</th>
          ${!team && html`<th scope="col">${category}</th>`}
          <th scope="col">${club}</th>
          <th scope="col">${labels.group}</th><th scope="col">${labels.target}</th><th scope="col">${labels.startAt}</th>
        </tr>
      </thead>
      <tbody>${start.rows.map(renderRow)}</tbody>
    </table>`
}

/** Who races, and when each of them starts. */
export function renderStartsTab(start: StartView, vm: RunArcheryViewModel): Html {
  // Drawing and printing are offered as soon as somebody races. The entries header belongs to the
  // qualification, and with it the buttons that enter or withdraw everybody.
  const { t } = vm.i18n
  const isQualification = start.phase === PHASE.qualification
  const p = phaseWord(t, start.phase)
  return html`
    ${
      start.rows.some(({ isIn }) => isIn) &&
      html`
        <div class="mw-row">
          ${vm.mayWrite && html`<button class="mw-btn mw-btn--primary" type="button" data-role="draw" data-lock-write>${isQualification ? t('runArchery.draw.open', 'Draw the start list') : t('runArchery.draw.openPhase', { p }, 'Set the times of the {p}')}</button>`}
          <button class="mw-btn mw-btn--secondary" type="button" data-print="start">${t('runArchery.print.start', 'Print the start list')}</button>
        </div>`
    }
    <section class="mw-card mw-card--flush">
      ${isQualification && renderEntries(start, vm)}
      ${start.rows.length > 0 && renderTable(start, vm)}
    </section>`
}

export function bindStartsTab(container: HTMLElement, vm: RunArcheryViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  // Undefined when the start is gone or no row has the key any more. saveCell stops quietly then;
  // the checkbox and the lap choices rely on finding a row.
  const rowOf = (element: Element) =>
    vm.start()?.rows.find(({ key }) => key === element.closest<HTMLElement>('[data-key]')?.dataset.key)

  // One checkbox and the two buttons for everybody share this path; they differ in the keys they
  // pass and in isIn.
  const enter = (keys: string[], isIn: boolean) =>
    vm.change(
      ([id, team, event], known) => vm.service.setParticipants(id, team, event, { keys, isIn, ...known }),
      confirmLoss(vm, t('runArchery.entries.withdraw', 'Withdraw from the event')),
    )
  const allKeys = () => vm.start()!.rows.map(({ key }) => key)

  /** A start that was wrong concerns all who left together; where times stand, what was measured stays. */
  async function saveStart(row: StartRow, startAt: string) {
    // Those who left together race, share a start that is set and are in the same group. The row
    // counts itself: four archers of group 2 with one start give 4, a lone starter gives 1, and a
    // row without a start gives 0. Below 2 there is nothing to ask.
    const together = vm
      .start()!
      .rows.filter((other) => other.isIn && row.startAt && other.startAt === row.startAt && other.group === row.group)
    const n = together.length
    const rows =
      n < 2
        ? [row]
        : await openChoiceDialog({
            i18n,
            title: t('runArchery.start.whose', 'Whose start changes?'),
            choices: [
              { label: t('runArchery.start.all', { n }, 'All {n} who started together'), value: together },
              { label: row.name, value: [row] },
            ],
          })
    // The question was closed without an answer. Drawing again takes the typed text out of the
    // cell, as nothing was saved.
    if (!rows) return vm.draw()
    const isTimed = rows.some(({ hasResult }) => hasResult)
    // False when no result stands yet, without asking. Otherwise the answer decides: if a start
    // moves one minute later, keeping the clock at the line makes the time run one minute shorter,
    // and keeping the running time moves the finish instead.
    const keepFinish =
      isTimed &&
      (await openChoiceDialog({
        i18n,
        title: t('runArchery.start.measured', 'What was measured?'),
        message: t(
          'runArchery.start.measuredHelp',
          'Times stand there already. What was measured stays, the other follows the new start.',
        ),
        choices: [
          { label: t('runArchery.start.measuredRunning', 'How long they ran'), value: false },
          { label: t('runArchery.start.measuredClock', 'The clock at the line'), value: true },
        ],
      }))
    // False is a real answer here, so only null means that the question was closed.
    if (keepFinish === null) return vm.draw()
    // Each row hands over its own former start beside the new one.
    for (const one of rows) vm.saveEntry(one, { startAt }, { startAt: one.startAt }, keepFinish)
  }

  function saveCell(input: HTMLInputElement) {
    const row = rowOf(input)
    const field = FIELDS.find((name) => name === input.name)
    // Leaving a cell as it was drawn saves nothing; blanks around the text do not count as a
    // change.
    if (!row || !field || input.value.trim() === shownIn(row, field, vm)) return
    const text = input.value.trim()
    if (field === 'startAt') {
      const locale = i18n.getLocale()
      // A time typed without a day stays on the day the row has, or takes the day on which the
      // phase starts if the row has no start yet.
      const day = (row.startAt || vm.settingsOf(vm.start()!).start).slice(0, 10)
      const start = readStart(text, day, locale)
      // An empty cell clears the start, and must be told from unreadable text, for which readStart
      // gives undefined as well. "904" becomes 09:04:00, while "24:10" falls through to the
      // message and stays in the cell to be corrected.
      if (!text || start) return saveStart(row, start ?? '')
      const another = writeDay(day, locale)
      return toastService.error(
        t(
          'runArchery.badClock',
          { day: another },
          'A start is written 09:04 or 09:04:30, and on another day {day} 09:04',
        ),
      )
    }
    // Group and target take digits alone; anything else is put back to the former value without a
    // message. An empty text passes and is saved as 0, which shows as an empty cell again.
    if (field !== 'bib' && !/^\d*$/.test(text)) {
      input.value = shownIn(row, field, vm)
      return
    }
    // The bib stays text, so a leading zero survives. The last argument carries the value the row
    // had before.
    vm.saveEntry(row, { [field]: field === 'bib' ? text : Number(text) }, { [field]: row[field] })
  }

  on(container, 'change', '.race-cell', saveCell)
  // A column is typed downwards, as it stands on paper; each number takes the place of the former one.
  on(container, 'focusin', '.race-cell', (input) => input.select())
  // Enter goes down the column and Shift+Enter up. Moving the focus makes the browser fire the
  // change event of the cell just left, and that saves it.
  on(container, 'keydown', '.race-cell', (input, event) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    const column = [...container.querySelectorAll<HTMLInputElement>(`.race-cell[name=${input.name}]`)]
    // Past either end there is no such cell, index -1 included, and the input loses the focus, so
    // its change is saved too.
    const next = column[column.indexOf(input) + (event.shiftKey ? -1 : 1)]
    if (next) next.focus()
    else input.blur()
  })
  on(container, 'change', '.race-starts [name=isIn]', (box) => enter([rowOf(box)!.key], box.checked))
  on<HTMLSelectElement>(container, 'change', '.race-runners select', (select) => {
    const row = rowOf(select)!
    const lap = Number(select.dataset.lap)
    // Laps count from 1 and runners from 0: lap 2 replaces runners[1].
    const was = { runner: { lap, id: row.runners![lap - 1]! } }
    vm.saveEntry(row, { runner: { lap, id: Number(select.value) } }, was)
  })
  on(container, 'click', '[data-role=enter-all]', () => enter(allKeys(), true))
  on(container, 'click', '[data-role=withdraw-all]', () => enter(allKeys(), false))
  on(container, 'click', '[data-role=draw]', () => openDraw(vm, vm.start()!))
}
