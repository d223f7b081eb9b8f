/*
 * Shows the clubs in a searchable table and opens the dialog for one of them where the user may
 * change clubs. The list is read when the tab is bound, after a stored change and whenever the
 * view model reports a refresh. Both the search field and the table use one state object that
 * outlives the element, and the last list read is likewise still there when the tab is opened
 * again.
 */
import type { ParticipantClub } from '../../../core/engine/registrations/participants'
import { participantOperations } from '../../../core/engine/registrations/participants.operations'
import { find, on } from '../../../core/ui/dom'
import { emptyState } from '../../../core/ui/empty-state'
import { html } from '../../../core/ui/html'
import { renderIcon } from '../../../core/ui/icons/icons'
import { searchField } from '../../../core/ui/search-field'
import { createTableState } from '../../../core/ui/table/rows'
import { createTable } from '../../../core/ui/table/table'
import { openClub } from './club-dialog'
import type { ParticipantsViewModel } from './participants.vm'
import type { ParticipantsView } from './view'

/** The clubs of the competition, with their names and those that they belong to. */
export function clubsView(vm: ParticipantsViewModel): ParticipantsView {
  const { i18n, participantsService, saveService, tournamentId } = vm
  const { t } = i18n
  const state = createTableState()
  // Undefined means not read yet and shows the loading text; an empty array means that the
  // competition has no club. Starting with an empty array would claim the latter too early.
  let clubs: ParticipantClub[] | undefined

  // Falls back to the code both for a club that is not in the list and for one whose name is
  // empty.
  const nameOf = (code: string) => clubs?.find((club) => club.code === code)?.name || code

  return {
    id: 'clubs',
    title: t('participants.clubs.title', 'Clubs'),

    render() {
      const search = t('participants.clubs.search', 'Search clubs…')
      return html`
        <div class="mw-toolbar">
          ${searchField(search, state.query)}
        </div>
        <section class="mw-card mw-card--flush mw-fill"><div data-role="clubs" data-kept></div></section>`
    },

    bind(root) {
      // Options as a function, so that rows and the text for an empty table follow `clubs` as it
      // is at that call.
      const table = createTable<ParticipantClub>(find(root, 'clubs'), () => ({
        i18n,
        label: t('participants.clubs.title', 'Clubs'),
        state,
        rows: clubs ?? [],
        idOf: ({ id }) => id,
        columns: [
          {
            id: 'name',
            label: t('participants.clubs.name', 'Name'),
            // A club without a name goes by its code here, so the column is not blank.
            value: ({ name, code }) => name || code,
            width: 11,
          },
          { id: 'code', label: t('participants.clubs.code', 'Code'), value: ({ code }) => code, width: 6 },
          {
            id: 'nameComplete',
            label: t('participants.clubs.nameComplete', 'Full name'),
            value: ({ nameComplete }) => nameComplete,
            width: 14,
            grows: true,
            onPhone: 'hidden',
          },
          {
            id: 'parents',
            label: t('participants.clubs.parents', 'Belongs to'),
            // Empty parent codes are dropped before the names are looked up, which avoids a stray
            // comma. With parent1 "D1" named "District 1" and parent2 empty, the cell reads
            // "District 1".
            value: ({ parent1, parent2 }) => [parent1, parent2].filter(Boolean).map(nameOf).join(', '),
            width: 11,
            grows: true,
          },
          {
            id: 'archers',
            label: t('participants.clubs.archers', 'Registrations'),
            value: ({ archers }) => archers,
            numeric: true,
            width: 9,
            onPhone: 'beside-name',
          },
        ],
        open: vm.may(participantOperations.saveClub)
          ? async (club) => {
              // The list is read again only when the change is stored. The dialog answers false
              // for a change that still waits and undefined when nothing was changed, and neither
              // gives the list anything new. `clubs!` holds because there are no rows to open
              // before the first read.
              if (await openClub(vm, clubs!, club)) await read()
            }
          : undefined,
        empty: clubs
          ? emptyState({
              icon: renderIcon('archers'),
              title: t('participants.clubs.none', 'The competition has no club yet.'),
            })
          : html`<div class="mw-empty"><p class="mw-waiting" role="status">${t('common.loading', 'Loading…')}</p></div>`,
      }))

      async function read() {
        // The list from before is kept when `latest` answers null or undefined. The assignment has
        // to come before the redraw, which takes its rows from `clubs`.
        clubs = (await saveService.latest(() => participantsService.clubs(tournamentId))) ?? clubs
        table.redraw()
      }
      on(root, 'input', '[data-role=search]', ({ value }) => table.search(value))
      // Also reads again after changes made elsewhere in these tools, such as from an archer's
      // card.
      vm.onRefresh(root, read)
      return read()
    },
  }
}
