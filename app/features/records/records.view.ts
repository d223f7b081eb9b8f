/*
 * Draws the records screen and ties it to its view model. The work goes in three steps down the
 * page: import a record list, tick the lists that apply to the tournament, then look for beaten
 * records and print them. The handlers hand the input to the view model, whose changes redraw the
 * content below the lead text. Fields are therefore looked up at the time of use, and nothing here
 * keeps data of its own.
 */
import { emptyState } from '../../core/ui/empty-state'
import './records.css'
import printIcon from 'lucide-static/icons/printer.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { dayOf } from '../../core/days'
import type { RecordsDashboard } from '../../core/engine/records/records.store'
import { contentOf } from '../../core/files'
import { textIn } from '../../core/text-files'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import type { RecordsViewModel } from './records.vm'

export { createRecordsViewModel as createViewModel } from './records.vm'

/**
 * Serves as the placeholder of the text area, where it shows the columns and their order. A
 * placeholder is not part of the field's value, so it is never imported.
 */
const SAMPLE = `recordCode;recordLabel;category;categoryName;total;maxScore;tieBreaker;holderName;holderClubOrCountry;place;date;isTeam;isMixed;isPara
FR;70 m;S1HCL;Senior 1 Men Recurve;675;720;32;Camille Martin;1234567;Tours;2024-06-15;0;0;0`

/**
 * The total with the second count in brackets: 675 and 32 give "675 (32)".
 */
const scoreText = (total: number, xNine: number) => `${total} (${xNine})`
/**
 * Empty parts drop out together with their separator, so an archer without a club shows as the
 * name alone.
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')

/** A row for each item; on a phone, a card with these headings. */
const table = <Item>(
  columns: readonly (readonly [heading: string, cell: (item: Item) => string | number | Html])[],
  items: readonly Item[],
): Html => html`
  <table class="mw-table">
    <thead><tr>${columns.map(([heading]) => html`<th scope="col">${heading}</th>`)}</tr></thead>
    <tbody>${items.map((item) => html`<tr>${columns.map(([heading, cell]) => html`<td data-label="${heading}">${cell(item)}</td>`)}</tr>`)}</tbody>
  </table>`

/** Once there is a list, it folds: what is beaten comes first. */
function renderImport({ i18n, state }: RecordsViewModel): Html {
  const { t } = i18n
  // The fold is worked out anew at each drawing: with no areas it is open, and from the first
  // imported list on it starts closed.
  const fold = {
    id: 'records-import',
    title: t('records.import', '1. Import records'),
    isOpen: !state.data.areas.length,
  }
  return html`
    <section class="mw-card mw-card--fold">
      ${foldOut(
        fold,
        html`
          <p class="mw-muted">${t('records.importHelp', 'CSV (; separated) or JSON with recordCode, recordLabel, category (event code), total, tieBreaker, holderName, holderClubOrCountry, place, date. The category must be the event code of the tournament.')}</p>
          <div class="mw-stack">
            <div class="mw-fields">
              <label class="mw-field"><span class="mw-field__label">${t('records.areaName', 'Name of the record list')}</span>
                <input class="mw-input" name="areaName" maxlength="50" placeholder="${t('records.areaPlaceholder', 'e.g. French records')}"></label>
              <label class="mw-field"><span class="mw-field__label">${t('records.file', 'File')}</span>
                <input class="mw-input" type="file" name="file" accept=".csv,.json,.txt"></label>
            </div>
            <label class="mw-field"><span class="mw-field__label">${t('records.list', 'Records')}</span>
              <textarea class="mw-input" name="list" rows="6" wrap="off" placeholder="${SAMPLE}"></textarea></label>
            <div class="mw-row"><button class="mw-btn mw-btn--secondary" type="button" data-role="import">${t('records.importBtn', 'Import')}</button></div>
          </div>`,
      )}
    </section>`
}

/**
 * The boxes show what the tournament follows as of the last load, and a tick changes nothing until
 * the form is submitted. Without the right to write, the boxes are disabled and the button is
 * missing, so the table only informs.
 */
function renderLists({ areas, monitored }: RecordsDashboard, { i18n, mayWrite }: RecordsViewModel): Html {
  const { t } = i18n
  // A set of codes makes the test per row a plain lookup, whatever the number of lists.
  const followed = new Set(monitored.map(({ code }) => code))
  // The submit handler collects the boxes by name="code" and sends their values, so both
  // attributes belong to that handler as well. The list's name is hidden from sight because it has
  // its own column, but a screen reader needs it to announce the box.
  const tick = ({ code, name }: RecordsDashboard['areas'][number]) => html`
    <label class="mw-check"><input type="checkbox" name="code" value="${code}" ${followed.has(code) && html`checked`} data-lock-write ${!mayWrite && html`disabled`}><span>${code}</span><span class="mw-visually-hidden">${name}</span></label>`
  return html`
    <section class="mw-card mw-card--flush">
      <header class="mw-card__header"><h2 class="mw-card__title">${t('records.areas', '2. Records for this tournament')}</h2></header>
      ${
        areas.length
          ? html`
            <form data-role="lists">
              ${table(
                [
                  [t('records.code', 'Code'), tick],
                  [t('records.name', 'List'), ({ name }) => name],
                  [t('records.inCatalog', 'Records'), ({ catalogCount }) => catalogCount],
                  [t('records.inTournament', 'In this tournament'), ({ tournamentCount }) => tournamentCount],
                ],
                areas,
              )}
              ${mayWrite && html`<div class="records-action"><button class="mw-btn mw-btn--secondary" data-lock-write>${t('records.activate', 'Use the ticked lists (copy the records as of today)')}</button></div>`}
            </form>`
          : emptyState({
              icon: renderIcon('results'),
              level: 3,
              title: t('records.noAreas', 'No record list yet: import one above.'),
            })
      }
    </section>`
}

/**
 * Shows the beaten records above the full list, and leaves their table out when there are none.
 * The warning appears only for somebody who may write and while the results are held back. In the
 * full list the category's code stands in for a missing name, and a date that dayOf cannot give
 * leaves the cell empty.
 */
function renderCurrent({ records, broken }: RecordsDashboard, { i18n, mayWrite, isHeldBack }: RecordsViewModel): Html {
  const { t } = i18n
  // Both tables share these two headings, so they are translated once.
  const [code, event] = [t('records.code', 'Code'), t('records.category', 'Event')]
  // Without records there is nothing to compare or to print, so the same attribute disables both
  // buttons.
  const isEmpty = !records.length && html`disabled`
  return html`
    <section class="mw-card mw-card--flush">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${t('records.current', '3. Records and records beaten')}</h2>
        <div class="mw-row">
          ${mayWrite && html`<button class="mw-btn mw-btn--primary" type="button" data-role="check" data-lock-write ${isEmpty}>${t('records.check', 'Look for beaten records')}</button>`}
          <button class="mw-btn mw-btn--secondary" type="button" data-role="print" ${isEmpty}>${icon(printIcon)}${t('records.print', 'Print')}</button>
        </div>
      </header>
      ${mayWrite && isHeldBack() && html`<p class="mw-alert mw-alert--warning records-notice">${icon(warningIcon)}${t('records.notStored', 'These are right by the latest scores. Ianseo’s own reports still show the ones before, until the tournament data is unlocked.')}</p>`}
      ${
        broken.length > 0 &&
        html`
          <h3 class="records-action">${t('records.broken', { n: broken.length }, 'Beaten in this tournament ({n})')}</h3>
          ${table(
            [
              [code, (claim) => claim.code],
              [event, ({ category }) => category],
              [t('records.archer', 'Archer'), ({ name, club }) => joined(name, club)],
              [t('records.new', 'New'), ({ score, xNine }) => scoreText(score, xNine)],
              [t('records.old', 'Previous'), ({ previous, previousX }) => scoreText(previous, previousX)],
            ],
            broken,
          )}
          <h3 class="records-action">${t('records.title', 'Records')}</h3>`
      }
      ${
        records.length
          ? table(
              [
                [code, (record) => record.code],
                [event, ({ categoryName, category }) => categoryName || category],
                [t('records.label', 'Record'), ({ label }) => label],
                [t('records.total', 'Score'), ({ total, xNine }) => scoreText(total, xNine)],
                [t('records.holder', 'Holder'), (record) => joined(record.holderName, record.holderClubOrCountry)],
                [t('records.date', 'Date'), ({ date }) => dayOf(date) ?? ''],
              ],
              records,
            )
          : emptyState({
              icon: renderIcon('results'),
              level: 3,
              title: t('records.noRecords', 'No record used in this tournament yet.'),
            })
      }
    </section>`
}

/**
 * The part that is drawn again after a change. The title and the lead text stay outside, as they
 * do not depend on the data.
 */
const renderContent = (vm: RecordsViewModel): Html => html`
  ${renderImport(vm)}
  ${renderLists(vm.state.data, vm)}
  ${renderCurrent(vm.state.data, vm)}`

/**
 * The element with data-role="content" is the one that bind looks up and draws into, so it has to
 * stay around renderContent.
 */
export function render(vm: RecordsViewModel): Html {
  const { t } = vm.i18n
  return competitionPage(
    vm,
    { title: t('records.title', 'Records'), phase: 'tournamentData', look: 'mw-page--wide records' },
    html`
      <p class="mw-muted">${t('records.lead', 'Import the records (federation, region, club…), choose the ones that apply to this tournament, then see which ones are beaten. Stored in Ianseo’s record tables, so its reports show them too.')}</p>
      <div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

export function bind(container: HTMLElement, vm: RecordsViewModel) {
  // Found once and kept, which works because a redraw replaces what is inside this element and not
  // the element itself.
  const content = find(container, 'content')
  // Searches at each call, because a redraw may have put other elements in place of the earlier
  // ones. The exclamation mark relies on renderImport drawing the named fields every time, so a
  // name changed there must be changed in the callers too.
  const field = <Field extends HTMLElement = HTMLInputElement>(name: string) =>
    content.querySelector<Field>(`[name=${name}]`)!

  on(container, 'change', '[name=file]', async ({ files }) => {
    // Closing the file dialog without a choice can leave the list empty, and then the text stays
    // as it is. A chosen file is only put into the text area, where it can be read and edited, and
    // nothing is sent before the import button is pressed.
    const [file] = files!
    if (file) field<HTMLTextAreaElement>('list').value = textIn((await contentOf(file)).bytes)
  })
  on(container, 'click', '[data-role=import]', async () => {
    const list = field<HTMLTextAreaElement>('list')
    // Kept for the comparison after the wait. If a line is added while the import runs, the field
    // no longer equals what was sent and is not emptied. After a failed import the text stays as
    // well, ready for another try.
    const sent = list.value
    const isDone = await vm.importList(sent, field('areaName').value)
    // What was typed meanwhile stays.
    if (!isDone || list.value !== sent) return
    list.value = ''
    // An empty string is the only value a script may give a file field. The reset also lets the
    // same file be chosen again, which would otherwise cause no change event.
    field('file').value = ''
  })
  on(container, 'submit', '[data-role=lists]', (_form, event) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // The whole selection is sent and not the difference from before, so a list whose tick was
    // removed is simply absent. With nothing ticked, activate gets an empty array.
    const ticked = content.querySelectorAll<HTMLInputElement>('[name=code]:checked')
    return vm.activate([...ticked].map(({ value }) => value))
  })
  on(container, 'click', '[data-role=check]', () => vm.check())
  // Printing goes straight to the service with the tournament's id, so it does not depend on what
  // is drawn here.
  on(container, 'click', '[data-role=print]', () => vm.printsService.printRecords(vm.tournamentId))

  // The handlers above are bound to the container and choose by selector, so they need no new
  // binding after a redraw.
  vm.onChange(container, () => redraw(content, renderContent(vm)))
  vm.follow(container)
}
