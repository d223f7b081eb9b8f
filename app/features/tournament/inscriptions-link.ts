/*
 * Draws the list item of the registration service and answers its two buttons. Both flags live in
 * the closure: render shows them as they stand, and the handlers change them and then call vm.draw
 * to bring the change on screen. Whether a token is already stored is known only after bind has
 * asked the sync service, so until then the item reads as not linked.
 */
import { onlineRegistrationOperations } from '../../core/engine/registrations/online-registrations.operations'
import { on } from '../../core/ui/dom'
import { textField } from '../../core/ui/form/fields'
import { type Html, html } from '../../core/ui/html'
import { runInscriptionsParticipantsSync } from '../../core/ui/inscriptions-sync/sync-flow'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { TournamentViewModel } from './tournament.vm'

/** Links the competition to the service on which archers register themselves, and brings them in. */
export function createInscriptionsLink(vm: TournamentViewModel) {
  const { i18n, toastService, participantsSync: syncService, tournamentId } = vm
  const { t } = i18n
  const service = 'Marwen Inscriptions'
  let isLinked = false
  let isRunning = false

  async function askForCode() {
    const isValid = await openFormDialog({
      i18n,
      title: service,
      values: { syncCode: '' },
      fields: (form) =>
        textField(form, 'syncCode', t('tournaments.inscriptions.codeLabel', 'Sync code'), {
          type: 'password',
          required: true,
          isWide: true,
          hint: t(
            'tournaments.inscriptions.codeHint',
            'The organiser makes it on Marwen Inscriptions, on the competition’s dashboard under Sync.',
          ),
          attributes: html`autocomplete="off" spellcheck="false"`,
        }),
      saveLabel: t('tournaments.inscriptions.validate', 'Validate'),
      // True is answered only once validateAndStoreToken has completed. Should that throw, save
      // answers nothing, and the success message and the linked state below stay away.
      async save({ syncCode }) {
        await syncService.validateAndStoreToken(tournamentId, syncCode)
        return true
      },
    })
    // Ends without a message or a redraw, so a competition that was linked before still shows as
    // linked.
    if (!isValid) return
    toastService.success(t('tournaments.inscriptions.validated', 'Sync code validated.'))
    isLinked = true
    vm.draw()
  }

  async function run() {
    // Set and drawn before the sync begins, so that the button shows as busy and disabled during
    // the wait. A disabled button sends no click, which keeps a second run from starting beside
    // the first.
    isRunning = true
    vm.draw()
    await runInscriptionsParticipantsSync({ i18n, toastService, syncService, tournamentId })
    isRunning = false
    vm.draw()
  }

  return {
    /** Nothing without an address of the service, or for who may not register anybody. */
    render(): Html | false {
      if (!vm.hasInscriptions || !vm.may(onlineRegistrationOperations.importOnline)) return false
      return html`
        <li class="mw-list__item">
          <span class="mw-list__text">
            <span class="mw-list__title">${service}</span>
            <span class="mw-list__note">${
              isLinked
                ? t('tournaments.inscriptions.linked', 'Linked')
                : t('tournaments.inscriptions.notLinked', 'Not linked yet')
            }</span>
          </span>
          <button class="mw-btn mw-btn--secondary" type="button" data-role="sync-code">${
            isLinked
              ? t('tournaments.inscriptions.changeCode', 'Change the code')
              : t('tournaments.inscriptions.enterCode', 'Enter the sync code')
          }</button>
          ${
            isLinked &&
            html`<button class="mw-btn mw-btn--secondary" type="button" data-role="sync-now" ${isRunning && html`disabled aria-busy="true"`}>${t('tournaments.inscriptions.sync', 'Sync now')}</button>`
          }
        </li>`
    },

    async bind(root: HTMLElement) {
      // Both listeners are bound before the await below, so the buttons answer while the stored
      // token is still being looked up.
      on(root, 'click', '[data-role=sync-code]', askForCode)
      on(root, 'click', '[data-role=sync-now]', run)
      isLinked = await syncService.hasValidatedToken(tournamentId)
      // The lookup may end after the user has left the page, and a root outside the document needs
      // no redraw.
      if (isLinked && root.isConnected) vm.draw()
    },
  }
}
