/*
 * Opens two dialogs for club badges: one fetches those of a whole session, the other changes the
 * badge of a single club. In the second, a badge can be fetched again, uploaded or removed, and
 * each way ends in the same message and a reload of the badges in the view model. The chosen file
 * is previewed through an object URL that lives as long as the dialog needs it.
 */
import { contentOf } from '../../core/files'
import { renderClubBadgeAvatar } from '../../core/ui/club-badge/club-badge'
import { on } from '../../core/ui/dom'
import { dropZone } from '../../core/ui/form/drop-zone'
import { checkField } from '../../core/ui/form/fields'
import { html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { RegistrationsViewModel } from './registrations.vm'

/** Fetches the badges of the clubs that shoot in a session, or in any for 0. */
export async function openClubBadgeSync(vm: RegistrationsViewModel, sessionId: number) {
  const { i18n, toastService, clubBadges, tournamentId } = vm
  const { t } = i18n
  const answer = await openFormDialog({
    i18n,
    title: t('registration.clubBadges.title', 'Sync club badges'),
    values: { force: false },
    fields: (form) => html`
      <p>${t('registration.clubBadges.description', 'Marwen will download missing club badges for registered archers.')}</p>
      ${checkField(form, 'force', t('registration.clubBadges.replaceExisting', 'Replace existing badges'))}`,
    saveLabel: t('registration.actions.syncClubBadges', 'Sync club badges'),
    save: ({ force }) => clubBadges.syncClubBadges({ tournamentId, sessionId, force }),
  })
  // Without an answer nothing was fetched, so there is nothing to count or reload.
  if (!answer) return
  const { downloaded, existing, failed } = answer.summary
  const told = t(
    'registration.clubBadges.syncSuccess',
    { downloaded, existing, failed },
    '{downloaded} downloaded, {existing} existing, {failed} failed.',
  )
  // One failure is enough for a warning: 5 downloaded and 1 failed warns, with all three counts in
  // the text.
  if (failed) toastService.warning(told)
  else toastService.success(told)
  await vm.loadClubBadges()
}

/** Replaces or removes the badge of one club. */
export async function openClubBadge(
  vm: RegistrationsViewModel,
  { clubCode, clubName }: Record<'clubCode' | 'clubName', string>,
) {
  const { i18n, toastService, clubBadges, tournamentId } = vm
  const { t } = i18n
  // Read once on opening, and undefined for a club without an entry, hence the optional access
  // below.
  const badge = vm.state.clubBadges[clubCode]
  const club = { tournamentId, clubCode }
  /** The address of the file that is chosen. */
  let preview = ''
  let isFetching = false

  async function fetchLogo(draw: () => void, close: () => void) {
    isFetching = true
    draw()
    // A rejected call becomes a status like any other, so the busy mark is taken off and the error
    // shown on one path.
    const { status } = await clubBadges.syncOneClubBadge(club).catch(() => ({ status: 'failed' }))
    isFetching = false
    draw()
    if (status !== 'downloaded') {
      return toastService.error(t('registration.clubBadges.syncError', 'Club badge sync failed.'))
    }
    // Fetching does not go through the form's save, so the dialog has to be closed here. After a
    // failure it stays open for another try or an upload.
    close()
    tellSaved()
  }

  // Returns the reload, so that save and remove can wait until the new badges are there.
  function tellSaved() {
    toastService.success(t('registration.clubBadges.saved', 'Club badge updated.'))
    return vm.loadClubBadges()
  }

  await openFormDialog({
    i18n,
    title: t('registration.clubBadges.editTitle', 'Edit club badge'),
    values: { file: [] as File[] },
    // The chosen file goes before the stored badge, so the user sees what would be uploaded.
    fields: () => html`
      <div class="registrations-badge">
        ${renderClubBadgeAvatar({ clubCode, clubName, imageUrl: preview || badge?.imageUrl }, i18n)}
        <span class="mw-list__text"><strong>${clubName || clubCode}</strong><span class="mw-muted">${clubCode}</span></span>
        ${vm.hasClubLogos && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="fetch" ${isFetching && html`aria-busy="true"`}>${t('registration.clubBadges.redownload', 'Re-download')}</button>`}
      </div>
      ${dropZone({
        name: 'file',
        label: t('registration.clubBadges.upload', 'Upload image'),
        accept: '.jpg,.jpeg,.png,.svg,image/jpeg,image/png,image/svg+xml',
      })}`,
    change(_name, { file: [file] }) {
      // An object URL keeps its file in memory until it is revoked, so the former one is released
      // before the next is made. When the file is taken out again, the stored badge shows.
      URL.revokeObjectURL(preview)
      preview = file ? URL.createObjectURL(file) : ''
    },
    listen(dialog, draw, close) {
      // Listens on the dialog, not on the button, which is part of the fields that draw renders
      // again.
      on(dialog, 'click', '[data-role=fetch]', () => fetchLogo(draw, close))
    },
    async save({ file: [file] }) {
      // Saving without a file uploads nothing and reports nothing.
      if (!file) return
      await clubBadges.uploadClubBadge({ ...club, file: await contentOf(file) })
      await tellSaved()
    },
    remove: badge?.hasBadge
      ? {
          title: t('registration.clubBadges.remove', 'Remove'),
          message: t(
            'registration.clubBadges.removeMessage',
            { club: clubName || clubCode },
            'The badge of {club} goes from all lists and documents of this competition.',
          ),
          async run() {
            await clubBadges.deleteClubBadge(clubCode, { tournamentId })
            await tellSaved()
          },
        }
      : undefined,
  })
  // Releases the last preview, whichever way the dialog ended.
  URL.revokeObjectURL(preview)
}
