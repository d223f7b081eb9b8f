/*
 * Lists all participants with a search and filters, and lets the user tick some of them and change
 * them together. The table's state and the filter live as long as the view: the inputs write to
 * them, and the table reads them again through the functions it is given. Ticked rows go to
 * openBulkDialog, and after an applied change the ticks are cleared and the participants read
 * again. When the view model reports a change, both the filters and the table are redrawn, since
 * the choices come from the participants themselves.
 */
import changeIcon from 'lucide-static/icons/pencil.svg?raw'
import { archerName, placeLabel } from '../../../core/engine/names'
import { participantOperations } from '../../../core/engine/registrations/participants.operations'
import { statusLabels } from '../../../core/engine/registrations/status-labels'
import { afterPaint, find, on, redraw } from '../../../core/ui/dom'
import { emptyState } from '../../../core/ui/empty-state'
import { type Html, html } from '../../../core/ui/html'
import { renderIcon } from '../../../core/ui/icons/icons'
import { lockedPhase } from '../../../core/ui/lock/lock-state'
import { searchField } from '../../../core/ui/search-field'
import { createTableState } from '../../../core/ui/table/rows'
import { createTable } from '../../../core/ui/table/table'
import { lastColumns, nameWithMarks } from '../archer-columns'
import { formatCategory } from '../categories'
import { type Registered, sessionLabel } from '../roster'
import { openBulkDialog } from './bulk-dialog'
import type { ParticipantsViewModel } from './participants.vm'
import type { ParticipantsView } from './view'

/** What a row must have to be listed; an empty text leaves nobody out. */
const NO_FILTER = { session: '', division: '', class: '', from: '', to: '' }
type Filter = typeof NO_FILTER

/**
 * Every condition that is set must hold. From 5 to 8 lists targets 5, 6, 7 and 8. An upper limit
 * alone also leaves out those without a target, whose 0 would otherwise pass. Text that is no
 * number, or 0, sets no limit. A session of '0' is a text that is not empty, so it does filter and
 * finds those in no session.
 */
const isListed = (filter: Filter, { QuSession, EnDivision, EnClass, QuTarget }: Registered) =>
  (!filter.session || QuSession === Number(filter.session)) &&
  (!filter.division || EnDivision === filter.division) &&
  (!filter.class || EnClass === filter.class) &&
  (!Number(filter.from) || QuTarget >= Number(filter.from)) &&
  (!Number(filter.to) || (QuTarget > 0 && QuTarget <= Number(filter.to)))

/** Changes of many: filter, tick, and say what becomes of them. */
export function bulkView(vm: ParticipantsViewModel): ParticipantsView {
  const { i18n, lock } = vm
  const { t } = i18n
  const state = createTableState()
  // A copy, because the inputs write into it; NO_FILTER has to stay empty.
  const filter = { ...NO_FILTER }
  const statuses = statusLabels(i18n)

  function renderFilters(): Html {
    const people = vm.participants()
    // Builds a select from the values that occur among the participants, so nothing is offered
    // that nobody has. Numbers are taken for sessions and labelled as such. The current choice is
    // marked again, as the redrawing would otherwise lose it.
    const select = (name: keyof Filter, all: string, read: (one: Registered) => string | number) => {
      // Compared with '' and not merely tested for being truthy: session 0 has to remain as the
      // choice "No session".
      const values = [...new Set(people.map(read))].filter((value) => value !== '')
      // With numeric set, session 2 comes before session 10, which plain text order would turn
      // round.
      const { compare } = new Intl.Collator('fr', { numeric: true })
      return html`
        <select class="mw-input" data-filter="${name}" name="${name}" aria-label="${all}">
          <option value="">${all}</option>
          ${values
            .sort((a, b) => compare(String(a), String(b)))
            .map(
              (value) =>
                html`<option value="${value}" ${String(value) === filter[name] && html`selected`}>${typeof value === 'number' ? sessionLabel(value, i18n) : value}</option>`,
            )}
        </select>`
    }
    const target = (name: 'from' | 'to', label: string) =>
      html`<input class="mw-input" data-filter="${name}" name="${name}" inputmode="numeric" autocomplete="off" maxlength="4" value="${filter[name]}" placeholder="${label}" aria-label="${label}">`
    return html`
      ${select('session', t('registrations.allSessions', 'All sessions'), ({ QuSession }) => QuSession)}
      ${select('division', t('participants.allDivisions', 'All divisions'), ({ EnDivision }) => EnDivision)}
      ${select('class', t('participants.allClasses', 'All classes'), ({ EnClass }) => EnClass)}
      ${target('from', t('participants.targetFrom', 'From target'))}
      ${target('to', t('participants.targetTo', 'To target'))}`
  }

  return {
    id: 'bulk',
    title: t('participants.bulk.title', 'Bulk changes'),

    render() {
      const search = t('registrations.filterPlaceholder', 'Filter registered archers…')
      return html`
        <div class="mw-toolbar">
          ${searchField(search, state.query)}
          <div class="participants-filters" data-role="filters">${renderFilters()}</div>
        </div>
        <section class="mw-card mw-card--flush mw-fill"><div data-role="people" data-kept></div></section>`
    },

    bind(root) {
      const table = createTable<Registered>(find(root, 'people'), () => ({
        i18n,
        label: t('registrations.registeredArchers', 'Registered archers'),
        state,
        rows: vm.participants(),
        // The ticks are kept by entry, which is also what openBulkDialog sends.
        idOf: ({ EnId }) => EnId,
        // The filter object is the same throughout and changed in place, so this reads what the
        // inputs last wrote.
        isListed: (one) => isListed(filter, one),
        columns: [
          {
            id: 'name',
            label: t('registrations.archer', 'Archer'),
            value: archerName,
            draw: (one) => nameWithMarks(archerName(one), one.EnStatus, statuses),
            width: 14,
          },
          {
            id: 'session',
            label: t('participants.session', 'Session'),
            value: ({ QuSession }) => sessionLabel(QuSession, i18n),
            width: 8,
          },
          {
            id: 'place',
            label: t('registrations.mobile.target', 'Target'),
            value: placeLabel,
            // The dash is for the eye only; the column's value stays empty without a place.
            draw: (one) => html`${placeLabel(one) || '—'}`,
            width: 6,
            onPhone: 'beside-name',
          },
          {
            id: 'category',
            label: t('registrations.ageClass', 'Category'),
            value: ({ EnAgeClass, EnClass, EnDivision }) =>
              formatCategory({ ageClassCode: EnAgeClass, classCode: EnClass, divisionCode: EnDivision }),
            width: 7,
          },
          {
            id: 'club',
            label: t('registrations.club', 'Club'),
            // Falls back on the full name and then on the bare code, so a club known only by its
            // code is still shown.
            value: ({ clubShortName, clubName, clubCode }) => clubShortName || clubName || clubCode,
            width: 12,
            grows: true,
          },
          ...lastColumns(i18n),
        ],
        open: vm.open,
        actions: vm.may(participantOperations.bulk)
          ? (ticked) => [
              {
                id: 'change',
                label: t('participants.bulk.change', 'Change…'),
                icon: changeIcon,
                disabled: lockedPhase(lock.tournamentId, lock.phase),
                async handler() {
                  // After a cancelled dialog the ticks stay, so the user can open it again for the
                  // same archers.
                  if (!(await openBulkDialog(vm, ticked))) return
                  // Cleared before the reading, so the rows that come back are not ticked for the
                  // next change.
                  state.selected.clear()
                  await vm.refresh()
                },
              },
            ]
          : undefined,
        empty: emptyState({
          icon: renderIcon('registrations'),
          title: t('participants.nobody', 'Nobody is registered yet.'),
          action: html`<a class="mw-btn mw-btn--primary" href="#/registrations">${t('registrations.title', 'Registrations')}</a>`,
        }),
      }))

      // The search field and the filters share this one way to the table: they first store what
      // was typed, then let it list its rows again with the current query.
      const filterLater = afterPaint(() => table.search(state.query))
      on(root, 'input', '[data-role=search]', ({ value }) => {
        state.query = value
        filterLater()
      })
      on(root, 'input', '[data-filter]', ({ dataset, value }) => {
        // data-filter carries the key of the filter, so one listener serves the selects and the
        // target inputs alike.
        filter[dataset.filter as keyof Filter] = value.trim()
        filterLater()
      })
      vm.onChange(root, () => {
        // A change can bring in a session, division or class that was not there before, so the
        // choices are built anew along with the rows.
        redraw(find(root, 'filters'), renderFilters())
        table.redraw()
      })
    },
  }
}
