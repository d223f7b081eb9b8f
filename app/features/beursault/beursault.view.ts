/*
 * Draws a table with one line per archer and one column per zone, and drives typing in it. The
 * page first renders without lines; bind then fills them in through draw, which runs again when
 * filters, locks or data change. Counts live in the view model as drafts, while this code tracks
 * the shown archers, the selected cell and the line being typed. Moving to another line, or out of
 * the table, hands the draft to vm.save, and the state column shows what became of it.
 */
import { licenceOf, ownSessionName } from '../../core/engine/names'
import { emptyState } from '../../core/ui/empty-state'
import { renderIcon } from '../../core/ui/icons/icons'
import './beursault.css'
import type { BeursaultArcher } from '../../core/engine/beursault/beursault.store'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw, whileShown } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { createItems, setChildren } from '../../core/ui/items'
import { type ScoreCell, select, startEntry } from '../../core/ui/scores/entry'
import { bindScores } from '../../core/ui/scores/scores'
import { renderKeypad, renderScoreCell, scoresAttributes } from '../../core/ui/scores/scores.view'
import { heldUp, renderUnsaved } from '../../core/ui/unsaved/unsaved-list'
import { type BeursaultViewModel, createBeursaultViewModel } from './beursault.vm'

export const createViewModel = createBeursaultViewModel

const DIGITS = 2

/** The zones from the centre outwards. */
const zonesOf = ({ state: { top } }: BeursaultViewModel) => Array.from({ length: top }, (_, index) => top - index)

/**
 * The fields start from the kept choice, so it survives a new rendering. A session with a name of
 * its own reads like "1 · Morning", another one just "Session 1".
 */
function renderFilter({ i18n: { t }, state, kept }: BeursaultViewModel): Html {
  const field = (name: 'from' | 'to', label: string) => html`
    <label class="mw-field">
      <span class="mw-field__label">${label}</span>
      <input class="mw-input beursault-target" name="${name}" inputmode="numeric" autocomplete="off" value="${kept[name]}">
    </label>`
  return html`
    <div class="mw-row">
      <label class="mw-field">
        <span class="mw-field__label">${t('beursault.session', 'Session')}</span>
        <select class="mw-input" name="session">
          ${state.sessions.map(({ SesOrder, SesName }) => {
            const label = t('beursault.sessionN', { n: SesOrder }, 'Session {n}')
            const name = ownSessionName(SesOrder, SesName, label)
            return html`<option value="${SesOrder}" ${SesOrder === kept.session && html`selected`}>${name ? `${SesOrder} · ${name}` : label}</option>`
          })}
        </select>
      </label>
      ${field('from', t('beursault.from', 'From target'))}
      ${field('to', t('beursault.to', 'To target'))}
    </div>`
}

export function render(vm: BeursaultViewModel): Html {
  const { i18n, state } = vm
  const { t } = i18n
  const cardsAddress = vm.cardsAddress()
  const page = {
    title: t('beursault.title', 'Beursault entry'),
    lead: t(
      'beursault.lead',
      { max: state.maxArrows },
      'For each archer, the number of arrows in each zone. Honours (arrows in the scoring zones, at most {max}), chapelets (arrows in the two upper zones) and points follow; each line is saved when you leave it.',
    ),
    actions: html`
      ${state.isBeursault && cardsAddress && html`<a class="mw-btn mw-btn--secondary" href="${cardsAddress}" data-role="cards">${t('beursault.printCards', 'Score cards')}</a>`}
      <a class="mw-btn mw-btn--secondary" href="#/results">${t('beursault.back', 'Back to the results')}</a>`,
  }
  // Rows, filter and keypad are left out here, which is why bind has to stop on the same condition
  // before it looks for them.
  if (!state.isBeursault) {
    return competitionPage(
      vm,
      page,
      emptyState({
        icon: renderIcon('results'),
        title: t('beursault.notBeursault', 'This screen is for Beursault and Bouquet tournaments.'),
      }),
    )
  }
  const zones = zonesOf(vm)
  const heads = [
    ...zones.map((n) => t('beursault.zone', { n }, '{n} pts')),
    t('beursault.honours', 'Honours'),
    t('beursault.chapelets', 'Chapelets'),
    t('beursault.points', 'Points'),
  ]
  return competitionPage(
    vm,
    { ...page, phase: 'qualification', look: 'mw-page--full beursault' },
    html`
      ${renderFilter(vm)}
      <div class="beursault-unsaved" data-role="unsaved"></div>
      <div class="mw-entry mw-fill">
      <section class="mw-card mw-card--flush mw-fill">
        <div class="mw-frame mw-frame--cards">
          <table class="mw-scores beursault-lines" style="--scores: ${zones.length}" ${scoresAttributes(vm, t('beursault.title', 'Beursault entry'))}>
            <thead role="rowgroup">
              <tr role="row">
                <th role="columnheader">${t('beursault.archer', 'Archer')}</th>
                ${heads.map((head) => html`<th role="columnheader">${head}</th>`)}
                <th role="columnheader"><span class="mw-visually-hidden">${t('beursault.state', 'State')}</span></th>
              </tr>
            </thead>
            <tbody role="rowgroup" data-role="lines" data-kept></tbody>
          </table>
          <div data-role="nobody"></div>
        </div>
      </section>
      ${renderKeypad(i18n, DIGITS)}
      </div>`,
  )
}

export function bind(container: HTMLElement, vm: BeursaultViewModel) {
  if (!vm.state.isBeursault) return
  const { i18n, entry, kept } = vm
  const { t } = i18n
  // Column and zone are tied by position in this array: with a top of 4, column 0 holds zone 4 and
  // column 3 holds zone 1. Cells, headings and typing all rely on that order.
  const zones = zonesOf(vm)
  const zoneLabel = (n: number) => t('beursault.zone', { n }, '{n} pts')
  const items = createItems<number>('tr')
  let shown = vm.archers()

  // A zone without a count gives an empty cell, while a typed 0 is shown as 0. The difference
  // matters to saveWholeLine and to the choice of the first cell.
  function cellsOf(archer: BeursaultArcher, row: number): ScoreCell[] {
    const counts = vm.zonesOf(archer)
    return zones.map((zone, column) => ({
      row,
      column,
      value: String(counts[zone] ?? ''),
      label: t('beursault.zoneAria', { n: zone, name: archer.listedName }, '{n}-point arrows of {name}'),
      disabled: vm.isReadOnly(),
    }))
  }
  // A null text means that the number being typed is given up, so the view model puts back the
  // draft from before it.
  const type = ({ row, column }: ScoreCell, text: string | null) =>
    text === null ? vm.takeBack() : vm.type(shown[row]!, zones[column]!, text)
  // Built anew at each call, because the shown archers, their counts and the write lock can all
  // have changed since the last one.
  const grid = () => ({ i18n, entry, keys: DIGITS, cells: shown.flatMap(cellsOf), enter: type })

  /** The line in which somebody types: it is saved once he is elsewhere. */
  let line: BeursaultArcher | undefined

  // The order of the checks decides: a line stored since opening says so first, an untouched one
  // only reports totals that disagree, and a draft gets a button unless it is valid and still
  // being typed.
  function renderState(archer: BeursaultArcher, isValid: boolean): Html {
    const { id, consistent } = archer
    if (vm.stored.has(id)) return html`<span class="beursault-saved">${t('beursault.saved', 'Saved')}</span>`
    if (!vm.isTyped(archer)) {
      return html`${!consistent && html`<span class="beursault-wrong">${t('beursault.inconsistent', 'Totals do not add up: enter the counts again')}</span>`}`
    }
    // The page may have gone away under a line that is right.
    if (isValid && line?.id === id) return html``
    const label = isValid ? t('common.save', 'Save') : t('beursault.force', 'Save anyway')
    return html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-force="${id}" data-lock-write>${label}</button>`
  }

  function renderLine(archer: BeursaultArcher, row: number): Html {
    const { honours, points, gold, xnine, valid } = vm.scoreOf(archer)
    const notes = [licenceOf(archer.licence), archer.club, archer.listedCategory].filter(Boolean).join(' · ')
    const drawn = { i18n, entry, keys: DIGITS }
    // Sums stay a dash until some zone has a count, so a line not yet entered does not look like a
    // score of 0.
    const isShot = Object.keys(vm.zonesOf(archer)).length > 0
    const sum = (label: string, value: number, isWrong = false) => html`
      <td class="beursault-sum ${isWrong && 'beursault-wrong'}" role="gridcell" data-label="${label}">${isShot ? value : '—'}</td>`
    return html`
      <th class="${(archer.status > 1 || archer.irm > 0) && 'mw-muted'}" role="rowheader" scope="row">
        <strong>${archer.target}</strong> ${archer.listedName}<small>${notes}</small>
      </th>
      ${cellsOf(archer, row).map(
        (cell, index) => html`
          <td role="none" data-label="${zoneLabel(zones[index]!)}">${renderScoreCell(cell, drawn)}</td>`,
      )}
      ${sum(t('beursault.honours', 'Honours'), honours, !valid)}
      ${sum(t('beursault.chapelets', 'Chapelets'), gold + xnine)}
      ${sum(t('beursault.points', 'Points'), points)}
      <td class="beursault-state" role="gridcell">${renderState(archer, valid)}</td>`
  }

  // Selection is held by row number, so the archer's id must be read before the list is replaced.
  // If somebody is inserted above row 2, the same archer is found at row 3 and the selection moves
  // along; if he is no longer shown, nothing stays selected.
  function draw() {
    // Others come and go above the line that is being typed.
    const current = entry.at && shown[entry.at.row]?.id
    shown = vm.archers()
    if (entry.at) {
      const row = shown.findIndex(({ id }) => id === current)
      entry.at = row < 0 ? null : { ...entry.at, row }
    }
    // Lines are keyed by archer id, not by row, so a line belongs to its archer when the order
    // changes.
    setChildren(find(container, 'lines'), items.draw(shown.map((archer, row) => [archer.id, renderLine(archer, row)])))
    redraw(
      find(container, 'nobody'),
      html`${!shown.length && emptyState({ icon: renderIcon('field'), title: t('beursault.empty', 'No archer on these targets.') })}`,
    )
    const held = heldUp(vm.saves())
    redraw(find(container, 'unsaved'), html`${held.length > 0 && renderUnsaved(held, i18n)}`)
  }

  // Going from cell to cell within one line saves nothing, since the id stays the same. vm.save
  // itself skips a line without a draft and one that is invalid, so leaving such a line is
  // harmless and its draft remains.
  function leaveLine(next?: BeursaultArcher) {
    if (line && line.id !== next?.id) vm.save(line)
    line = next
  }

  /** To the first zone of the next archer; behind the last one nowhere, so that a further number replaces none. */
  function nextLine(row: number) {
    if (shown[row + 1]) select(grid(), { row: row + 1, column: 0 })
    else entry.at = null
  }
  /** Goes on zone by zone: whoever types a card again follows it to its end, as on a line that was empty. */
  function goOn() {
    const { at } = entry
    if (!at) return
    if (at.column + 1 < zones.length) select(grid(), { row: at.row, column: at.column + 1 })
    else nextLine(at.row)
  }
  const scores = bindScores(container, () => ({
    ...grid(),
    typing: type,
    confirm: goOn,
    // Settling comes first: once no number is being typed, the next one records its own state to
    // go back to. The line is left before the rows are drawn, so that their state column already
    // reflects the save.
    redraw(rows) {
      if (entry.typed === null) vm.settle()
      leaveLine(entry.at ? shown[entry.at.row] : undefined)
      for (const row of rows) {
        const archer = row === undefined ? undefined : shown[row]
        if (archer) items.redraw(archer.id, renderLine(archer, row!))
      }
    },
  }))
  // When the whole window loses focus, the element remains the document's active one, and the line
  // stays open.
  on<HTMLElement>(container, 'focusout', '[data-scores]', (element) => {
    // Another window may only have come in front.
    if (element !== document.activeElement) leaveLine()
  })
  /** What is half typed waits for its user: saved now, the rest of it would count as 0. */
  function saveWholeLine() {
    // Asks whether each zone has a count, not whether it is above zero: with four zones, 5, 0, 3,
    // 0 is complete, but 5, 0, 3 is still waiting.
    if (line && zones.every((zone) => zone in vm.zonesOf(line!))) leaveLine()
  }
  vm.saveService.onLeaving(container, saveWholeLine)
  whileShown(container, document, 'visibilitychange', saveWholeLine)
  // Whether cells can be typed in is worked out while drawing, so a changed lock needs a new
  // drawing to show.
  whileShown(container, window, 'mw:locks-changed', draw)

  on<HTMLAnchorElement>(container, 'click', '[data-role=cards]', (link) => {
    // With the session and the targets that are chosen by now.
    link.href = vm.cardsAddress()!
  })
  // Reached both by a valid line that was never left properly and by one whose honours exceed the
  // limit; the true passed to vm.save lets the second through.
  on(container, 'click', '[data-force]', ({ dataset }) => {
    const row = shown.findIndex(({ id }) => id === Number(dataset.force))
    if (row < 0) return
    vm.save(shown[row]!, true)
    // The button goes with what it asked, and the keyboard goes on behind it.
    nextLine(row)
    // Set directly rather than through leaveLine, as the save has already been made. Behind the
    // last archer no cell is selected and no line is open.
    line = entry.at ? shown[entry.at.row] : undefined
    draw()
    scores.focus()
  })
  on(container, 'click', '[data-retry]', ({ dataset }) => vm.saveService.retry(dataset.retry))
  on(container, 'click', '[data-drop]', ({ dataset }) => vm.saveService.drop(dataset.drop))
  // vm.archers reads these kept values, so drawing is enough to apply them. An empty field sets no
  // bound on its side.
  on(container, 'input', '[name=from], [name=to]', ({ name, value }) => {
    kept[name as 'from' | 'to'] = value
    draw()
  })
  on<HTMLSelectElement>(container, 'change', '[name=session]', ({ value }) => {
    kept.session = Number(value)
    draw()
  })

  // Drafts can outlast the screen, so entry begins at the empty cells of lines already started.
  // With counts only in the first two of four zones, the third and fourth are offered; without
  // such gaps, the whole grid is.
  const begun = grid().cells.filter(({ row, value }) => !value && vm.isTyped(shown[row]!))
  startEntry({ entry, cells: begun.length ? begun : grid().cells })
  // Comes after startEntry, because each line is rendered with the entry's current selection.
  draw()
  vm.onChange(container, draw)
  vm.follow(container)
  scores.focus()
}
