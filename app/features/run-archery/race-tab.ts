/*
 * Shows the race as a list beside the form of one athlete, and takes in what the range and the
 * timing report. The view holds the search, the selected athlete, the time field to return to and
 * the last import; the handlers change it, save through the view model and draw again. The work
 * runs in a circle: a bib and Enter open an athlete, a time and Enter store it, and the focus goes
 * back to the search. A time that cannot be right is not saved but kept in vm.refused with its
 * reason, until it is retyped or taken as it is.
 */
import type { RaceView, RaceViewRow } from '../../core/engine/run-archery/race-view'
import { drawAfterPress, on } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { searchField } from '../../core/ui/search-field'
import { renderAthlete } from './athlete-panel'
import { foundRows, isOut, renderRaceList } from './race-list'
import { readTime, shownTime, TIME_FIELDS, type TimeField } from './race-times'
import type { RunArcheryViewModel } from './run-archery.vm'

/**
 * Offers a text area for pasted times and reports on the last import. The section stays unfolded
 * once there is a result, because the report is inside it.
 */
function renderImport(vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  const { imported } = vm.view
  const unread = imported?.errors.length ?? 0
  return foldOut(
    { id: 'timing-sheet', title: t('runArchery.import.title', 'Paste a timing sheet'), isOpen: imported !== undefined },
    html`
      <p class="mw-muted">${t('runArchery.import.hint', 'One athlete per line: bib, running time, then lap times if you have them (copied from a spreadsheet or a timing system). Example: 105;6:22.1')}</p>
      <textarea class="mw-input" rows="4" data-role="sheet" placeholder="${'105;6:22.1\n112\t6:13.4'}" aria-label="${t('runArchery.import.title', 'Paste a timing sheet')}" data-lock-write></textarea>
      <div class="mw-row"><button class="mw-btn mw-btn--secondary" type="button" data-role="import" data-lock-write>${t('runArchery.import.go', 'Import the times')}</button></div>
      ${
        imported &&
        html`<p role="status">${t('runArchery.import.done', { n: imported.imported, m: unread }, '{n} {n|time|times} imported, {m} {m|line|lines} not recognised')}${unread > 0 && `: ${imported.errors.join(' · ')}`}</p>`
      }`,
  )
}

/** What the range and the timing report of each athlete. */
export function renderRaceTab(race: RaceView, vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  // Places without an athlete count neither for the list nor for the number still out.
  const rows = race.rows.filter(({ empty }) => !empty)
  if (!rows.length) {
    return html`<section class="mw-card mw-empty"><p class="mw-empty__text">${t('runArchery.race.empty', 'Nobody in this phase yet.')}</p></section>`
  }
  const { search, selected, onlyOut } = vm.view
  // Whom the search hides takes no typing: it would be meant for somebody else.
  const open = search ? undefined : rows.find(({ key }) => key === selected)
  // Counts over the whole race, so the number does not shrink while somebody searches.
  const n = rows.filter(isOut).length
  return html`
    <div class="race-entry ${open && 'has-athlete'}">
      <div class="race-entry__list">
        <div class="mw-row race-search" data-role="bib">
          ${searchField(t('runArchery.race.search', 'Bib or name'), search)}
          <label class="mw-check"><input type="checkbox" name="onlyOut" ${onlyOut && html`checked`}>${t('runArchery.race.stillOut', { n }, '{n} still out')}</label>
        </div>
        <div class="mw-card mw-card--flush mw-list race-list" aria-label="${t('runArchery.race.list', 'Athletes')}">${renderRaceList(race, vm)}</div>
      </div>
      ${
        open
          ? renderAthlete(open, race, vm)
          : html`<section class="mw-card mw-empty race-none"><p class="mw-empty__text">${t('runArchery.race.open', 'Type a bib and press Enter, then the time and Enter again.')}</p></section>`
      }
    </div>
    <div class="mw-row">
      <button class="mw-btn mw-btn--secondary" type="button" data-print="spotters">${t('runArchery.print.spotters', 'Spotters’ reports')}</button>
      <button class="mw-btn mw-btn--secondary" type="button" data-print="loops">${t('runArchery.print.loops', 'Penalty loop report')}</button>
      <button class="mw-btn mw-btn--secondary" type="button" data-print="delays">${t('runArchery.print.delays', 'Range delays report')}</button>
    </div>
    ${vm.mayWrite && renderImport(vm)}`
}

/**
 * Connects the markup of the list, the athlete's form and the import to the view model. Fields are
 * looked up at each use and not kept, since a drawing may have replaced them.
 */
export function bindRaceTab(container: HTMLElement, vm: RunArcheryViewModel) {
  const { i18n, toastService, view } = vm
  const { t } = i18n
  const searchInput = () => container.querySelector<HTMLInputElement>('.race-search [data-role=search]')
  const timeInput = (field: TimeField) => container.querySelector<HTMLInputElement>(`.race-timing [name=${field}]`)
  // Finds the athlete through the nearest data-athlete in the current race, so the row is as fresh
  // as the race. It gives undefined when that athlete or the race is no longer there.
  const rowOf = (element: Element) =>
    vm.race()?.rows.find(({ key }) => key === element.closest<HTMLElement>('[data-athlete]')?.dataset.athlete)

  function open(key: string) {
    // The search has to be emptied along with the choice, because renderRaceTab opens nobody while
    // there is a search text.
    Object.assign(view, { selected: key, search: '' })
    // A text that is being typed would stay for the next bib.
    const search = searchInput()
    if (search) search.value = ''
    vm.draw()
    // Looked up after the drawing, which is what puts the athlete's fields on the page. Where the
    // remembered field does not exist for this athlete, the running time takes its place.
    const field = timeInput(view.timeField) ?? timeInput('running')
    // Opening the keyboard over the rest would hide the range's buttons on a phone.
    if (field && !field.disabled && matchMedia('(hover: hover)').matches) {
      field.focus()
      // With the old time selected, typing replaces it.
      field.select()
    }
  }
  function close() {
    view.selected = ''
    vm.draw()
  }

  on(container, 'input', '.race-search [data-role=search]', ({ value }) => {
    view.search = value
    vm.draw()
  })
  // Enter opens the one athlete who fits; with none or several it says so and leaves the search as
  // it is.
  on(container, 'keydown', '.race-search [data-role=search]', (input, event) => {
    if (event.key !== 'Enter' || !input.value.trim()) return
    event.preventDefault()
    const race = vm.race()!
    const typed = input.value.trim().toLowerCase()
    // A bib that matches in full goes first, and this test ignores the "still out" filter.
    const worn = race.rows.filter(({ empty, bib }) => !empty && bib.trim().toLowerCase() === typed)
    // Digits alone must be a whole bib: 10 does not open 105, even if nobody else begins with 10,
    // as a time would then go to the wrong athlete. Other text falls back on the list's own
    // filter.
    const found = worn.length || /^\d+$/.test(typed) ? worn : foundRows(race, view)
    if (found.length === 1) return open(found[0]!.key)
    toastService.warning(
      found.length
        ? t('runArchery.race.several', { n: found.length }, '{n} athletes fit: choose one in the list')
        : t('runArchery.race.noBib', { bib: input.value.trim() }, 'Nobody here wears bib {bib}'),
    )
    // Leaves the text selected, so the next bib overwrites it.
    input.select()
  })
  on(container, 'change', '[name=onlyOut]', ({ checked }) => {
    view.onlyOut = checked
    vm.draw()
  })
  on(container, 'click', '[data-runner]', ({ dataset }) => open(dataset.runner!))
  on(container, 'click', '[data-role=close-athlete]', close)

  /** One stray key empties a field, so a stored time goes only when that is meant. */
  async function removeTime(row: RaceViewRow, field: TimeField) {
    const time = shownTime(row, field)
    const isMeant = await openConfirmDialog({
      i18n,
      title: [row.bib, row.name].filter(Boolean).join(' · '),
      message: t('runArchery.race.removeTime', { time }, 'Remove the time {time}?'),
      confirmLabel: t('runArchery.race.remove', 'Remove'),
      danger: true,
    })
    // A finish is stored as a running time, so removing it clears the running time. The other
    // fields are stored under their own names.
    const stored = field === 'finish' ? 'running' : field
    if (isMeant) vm.saveAthlete(row, { [stored]: 0 }, { [stored]: row[stored] })
  }

  /** Stores a time that can be one; any other stays in its field with the reason. */
  function saveTime(input: HTMLInputElement, field: TimeField): boolean {
    const row = rowOf(input)
    // Without a row there is nothing to save, and Enter may move on.
    if (!row) return true
    const id = vm.fieldId(row, field)
    const text = input.value.trim()
    // What a field says moves the buttons below, one of which may have taken the focus from it.
    if (vm.refused.delete(id)) drawAfterPress(container, vm.draw)
    // This comparison comes after the old refusal has been dropped, so typing the stored time
    // again is enough to clear the complaint.
    const shown = shownTime(row, field)
    if (text === shown) return true
    // An emptied field gets its time back before the question is asked; if the answer is no, the
    // page already shows what is stored. The false keeps Enter from moving on to the next bib.
    if (!text) {
      input.value = shown
      drawAfterPress(container, () => removeTime(row, field))
      return false
    }
    const { seconds = 0, problem } = readTime(t, row, vm.race()!.format, field, text)
    if (problem) {
      // The seconds are kept beside the text, so that the take-time button can store them as they
      // were read. Zero seconds are kept as undefined.
      vm.refused.set(id, { text, problem, seconds: seconds || undefined })
      drawAfterPress(container, vm.draw)
      return false
    }
    storeTime(row, field, seconds)
    return true
  }
  function storeTime(row: RaceViewRow, field: TimeField, seconds: number) {
    // The next athlete opens on the finish if that was just used; a lap time leads back to the
    // running time.
    view.timeField = field === 'finish' ? 'finish' : 'running'
    // The seconds of a finish are saved as running time, and the former start goes along with the
    // former running time in the last argument. The other fields are saved only when their number
    // differs.
    if (field === 'finish') vm.saveAthlete(row, { running: seconds }, { running: row.running, startAt: row.startAt })
    else if (seconds !== row[field]) vm.saveAthlete(row, { [field]: seconds }, { [field]: row[field] })
  }
  for (const field of TIME_FIELDS) {
    const selector = `.race-timing [name=${field}]`
    on(container, 'change', selector, (input) => saveTime(input, field))
    // Enter saves like leaving the field does, but also moves on. After a refusal the text stays
    // selected for correction.
    on(container, 'keydown', selector, (input, event) => {
      if (event.key !== 'Enter') return
      event.preventDefault()
      if (!saveTime(input, field)) return input.select()
      // On to whoever comes in next.
      vm.draw()
      searchInput()?.focus()
    })
  }
  // Stores a refused time after all. The seconds must be read before the refusal is deleted, since
  // they are kept nowhere else.
  on<HTMLButtonElement>(container, 'click', '[data-role=take-time]', (button) => {
    const row = rowOf(button)!
    const field = button.value as TimeField
    const id = vm.fieldId(row, field)
    const { seconds = 0 } = vm.refused.get(id) ?? {}
    vm.refused.delete(id)
    storeTime(row, field, seconds)
    vm.draw()
    searchInput()?.focus()
  })
  // A phone's keyboard of digits has no colon; the field keeps its focus.
  on<HTMLElement>(container, 'pointerdown', '[data-role=colon]', (button, event) => {
    // Pressing the button would otherwise take the focus from the field.
    event.preventDefault()
    const input = button.parentElement!.querySelector('input')!
    input.focus()
    // Replaces the selection, or inserts at the caret, and leaves the caret behind the colon: 622
    // with the caret after the 6 becomes 6:22.
    input.setRangeText(':', input.selectionStart ?? 0, input.selectionEnd ?? 0, 'end')
  })

  on<HTMLButtonElement>(container, 'click', '[data-shoot]', (button) => {
    const row = rowOf(button)
    const lap = Number(button.dataset.lap)
    // Laps are matched by their number; one without a report counts as all zeros.
    const stored = row?.laps.find((one) => one.lap === lap)
    if (!row) return
    const { arrows, hits, loopsDone } = stored ?? { arrows: 0, hits: 0, loopsDone: 0 }
    const value = Number(button.value)
    const field = button.dataset.shoot as 'arrows' | 'hits' | 'loopsDone'
    // With 4 arrows in the format, a first press on 3 hits saves 4 arrows and 3 hits. Once the lap
    // holds a number, a press changes its own field alone.
    const isFirst = arrows + hits + loopsDone === 0
    // Who shoots at all shoots every arrow, unless the report says otherwise.
    const all = isFirst && field !== 'arrows' ? { arrows: vm.race()!.format.arrows } : {}
    // The last argument gives the earlier values of the fields being changed, so arrows are listed
    // there when they are filled in as well.
    vm.saveLap(
      row,
      lap,
      { ...all, [field]: value },
      { ...(isFirst && { arrows }), [field]: { arrows, hits, loopsDone }[field] },
    )
  })
  on(container, 'click', '[data-irm]', (button) => {
    const row = rowOf(button)
    if (row) vm.saveAthlete(row, { irm: Number(button.dataset.irm) }, { irm: row.irm })
  })
  on(container, 'change', '.race-athlete [name=note]', (input) => {
    const row = rowOf(input)
    // A note that differs only by spaces around it is not saved again.
    if (row && input.value.trim() !== row.note) vm.saveAthlete(row, { note: input.value.trim() }, { note: row.note })
  })

  on(container, 'click', '[data-role=import]', async () => {
    const sheet = container.querySelector<HTMLTextAreaElement>('[data-role=sheet]')!
    if (!sheet.value.trim()) return sheet.focus()
    // The second function answers yes without asking, so this import opens no dialog. The result
    // goes into the view, where renderImport finds its counts and the lines not recognised.
    view.imported = await vm.change(
      (id) => vm.service.importTimes(...id, { text: sheet.value }),
      async () => true,
    )
    // Reached once the change has ended; if it throws, the pasted text is still there to try
    // again.
    sheet.value = ''
    vm.draw()
  })
}
