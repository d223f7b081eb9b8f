/*
 * Builds the table of one session's archers, with their warnings, targets, categories and clubs,
 * and the actions that repair participation flags or take a registration away. The rows and badges
 * are looked up in the view model's state by functions that the table calls, not copied when it is
 * created. What vm.may allows decides whether there are row actions and whether a badge is a
 * button. The actions hand the view model and the row on to fixFlags and removeRegistration.
 */
import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { clubBadgeOperations } from '../../core/engine/club-badges/club-badges.operations'
import { phaseNamed } from '../../core/engine/locks/locks'
import { registrationOperations } from '../../core/engine/registrations/registrations.operations'
import { statusLabels } from '../../core/engine/registrations/status-labels'
import { renderClubBadgeAvatar } from '../../core/ui/club-badge/club-badge'
import { emptyState } from '../../core/ui/empty-state'
import { html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { lockedPhase } from '../../core/ui/lock/lock-state'
import { createTableState } from '../../core/ui/table/rows'
import { createTable } from '../../core/ui/table/table'
import { lastColumns, nameWithMarks } from './archer-columns'
import { categoryOf, formatCategory } from './categories'
import { fixFlags, removeRegistration } from './changes'
import type { RegistrationsViewModel } from './registrations.vm'
import { archerName, formatPlace, placeOf, type Registered, sessionLabel } from './roster'

interface SessionTable {
  /**
   * 0 is the group of those who are in no session; for them the remove action is labelled
   * Unregister.
   */
  session: number
  /** What the roster is filtered by. */
  query: string
  open: (row: Registered) => void
}

/** The archers of one session. */
export function createSessionTable(
  place: HTMLElement,
  vm: RegistrationsViewModel,
  { session, query, open }: SessionTable,
) {
  const { i18n, state, tournamentId } = vm
  const { t } = i18n
  // Made once, outside the function given to createTable: made in there, it would start again from
  // the given query at each call.
  const table = { ...createTableState(), query }
  const clubOf = ({ clubShortName, clubName }: Registered) =>
    clubShortName || clubName || t('registrations.noClub', 'No club')
  const mayEditBadges = vm.may(clubBadgeOperations.uploadClubBadge)
  const editBadge = t('registration.clubBadges.editTitle', 'Edit club badge')
  // Gives the bare avatar to users who may not edit badges and to archers without a club code,
  // since data-badge is all that tells which club a button means. With tabindex -1 the Tab key
  // does not stop at a button in every row.
  function clubBadge({ clubCode, clubName, clubShortName }: Registered) {
    // The badges are loaded after the archers, so there may be no entry for the club yet, or none
    // at all; imageUrl is undefined then.
    const club = { clubCode, clubName: clubName || clubShortName, imageUrl: state.clubBadges[clubCode]?.imageUrl }
    const avatar = renderClubBadgeAvatar(club, i18n)
    if (!mayEditBadges || !clubCode) return avatar
    return html`<button type="button" tabindex="-1" data-badge="${clubCode}"><span class="mw-visually-hidden">${editBadge}: ${club.clubName}</span>${avatar}</button>`
  }
  const hasWarning = ({ participation }: Registered) => !!participation?.warnings.length
  const statuses = statusLabels(i18n)
  const warning = t(
    'registrations.participation.warningMessage',
    'Only the first session should carry the event/finals participation flags for this division/class.',
  )

  return createTable(place, () => ({
    i18n,
    label: sessionLabel(session, i18n),
    state: table,
    rows: state.roster.find((each) => each.session === session)?.archers ?? [],
    // The registration and not the archer identifies a row: whoever shoots in two sessions has a
    // QuId for each of them.
    idOf: ({ QuId }) => QuId,
    columns: [
      {
        id: 'name',
        label: t('registrations.archer', 'Archer'),
        value: archerName,
        draw: (row) =>
          nameWithMarks(
            archerName(row) || t('registrations.unknownArcher', 'Unknown archer'),
            row.EnStatus,
            statuses,
            hasWarning(row) &&
              html`<span class="registrations-warning" title="${warning}">${icon(warningIcon, { label: warning })}</span>`,
          ),
        width: 14,
      },
      {
        id: 'place',
        label: t('registrations.mobile.target', 'Target'),
        value: (row) => formatPlace(placeOf(row)),
        // The dash is only drawn. The column's value stays empty for a row without a target, so
        // the dash never counts as a place.
        draw: (row) => html`${formatPlace(placeOf(row)) || '—'}`,
        width: 6,
        onPhone: 'beside-name',
      },
      {
        id: 'category',
        label: t('registrations.ageClass', 'Category'),
        value: (row) => formatCategory(categoryOf(row)) || t('registrations.profilePending', 'Profile pending'),
        width: 7,
      },
      {
        id: 'club',
        label: t('registrations.club', 'Club'),
        value: clubOf,
        // The cell shows the short name where there is one, so the code and the full name are
        // handed over separately to be searched.
        searched: ({ clubCode, clubName }) => `${clubCode} ${clubName}`,
        draw: (row) => html`<span class="registrations-club">${clubBadge(row)}${clubOf(row)}</span>`,
        width: 14,
        grows: true,
      },
      ...lastColumns(i18n),
    ],
    open,
    rowActions: vm.may(registrationOperations.removeArcherFromSession)
      ? (row) => {
          // Looked up each time the actions of a row are asked for, so a lock that comes or goes
          // later is taken into account. It disables both actions but does not hide them.
          const disabled = lockedPhase(tournamentId, phaseNamed('participant'))
          return [
            {
              id: 'fix',
              label: t('registrations.participation.fixTitle', 'Fix participation flags'),
              icon: warningIcon,
              hidden: !hasWarning(row),
              disabled,
              handler: () => fixFlags(vm, row),
            },
            {
              id: 'remove',
              label: session
                ? t('registrations.removeFromSession', 'Remove from session')
                : t('registrations.unregister', 'Unregister'),
              icon: binIcon,
              danger: true,
              disabled,
              handler: () => removeRegistration(vm, row),
            },
          ]
        }
      : undefined,
    empty: emptyState({
      icon: renderIcon('registrations'),
      level: 4,
      title: t(
        'registrations.emptySession',
        'Nobody is registered in this session yet. Find an archer with the search bar above (name or licence number).',
      ),
    }),
  }))
}
