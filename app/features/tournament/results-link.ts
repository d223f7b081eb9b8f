/*
 * Renders the list entry through which a tournament's results are published online, and handles
 * its buttons. A publication token held in the closure decides what is drawn: it is read once on
 * binding, or obtained through a dialog that publishes with it straight away. Each change of state
 * is followed by a redraw of the view model, which is how it becomes visible. Once there is a
 * token, the state of the online places is read too and shown as notices below the entry.
 */
import type { OnlinePlace, OnlineState } from '../../core/engine/publication/online-places'
import { publicationOperations } from '../../core/engine/publication/publication.operations'
import { on } from '../../core/ui/dom'
import { textField } from '../../core/ui/form/fields'
import { type Html, html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { onlineNotice } from '../../core/ui/online-places'
import { openOnlineDocuments } from './online-documents'
import type { TournamentViewModel } from './tournament.vm'

/** Puts the results into the online catalogue, with the documents that it shows beside them. */
export function createResultsLink(vm: TournamentViewModel) {
  const { i18n, toastService, resultsSync, tournamentId } = vm
  const { t } = i18n
  /** Undefined until it is read: a button that turns into another one would be pressed for it. */
  let token: string | undefined
  // True while publishing again; it disables the button, so a second click cannot start a parallel
  // run.
  let isRunning = false
  // Empty until first read, so a place without a known state simply has no notice.
  let online: Partial<Record<OnlinePlace, OnlineState>> = {}

  async function readOnline() {
    online = await vm.publication.readOnline(tournamentId)
    vm.draw()
  }

  function renderNotice(place: OnlinePlace) {
    const notice = online[place] && onlineNotice(place, online[place], i18n)
    return notice && html`<li class="mw-list__item">${notice}</li>`
  }

  // Shared by the first publication and later ones. It lets errors through, because the two
  // callers deal with them differently: the dialog must not go on to store the token, while the
  // button shows a message.
  async function publish(withToken: string) {
    const { eventsCount, participantsCount } = await resultsSync.syncTournament({ tournamentId, token: withToken })
    const counts = { participants: participantsCount, events: eventsCount }
    toastService.success(
      eventsCount
        ? t('tournaments.results.synced', counts, '{participants} participant(s) published across {events} event(s).')
        : t('tournaments.results.nothingToPublish', 'No qualified participant to publish yet.'),
    )
  }

  // The error is caught here, so the button is released and the online state read again after a
  // failure as well as after a success.
  async function publishAgain() {
    isRunning = true
    vm.draw()
    try {
      // The button exists only while there is a token, hence the assertion.
      await publish(token!)
    } catch (error) {
      toastService.error(error as Error)
    }
    isRunning = false
    vm.draw()
    await readOnline()
  }

  /** The catalogue tells a right token from a wrong one by what is published with it. */
  async function askForToken() {
    const stored = await openFormDialog({
      i18n,
      title: t('tournament.links.results', 'Online results'),
      values: { token: '' },
      fields: (form) =>
        textField(form, 'token', t('tournaments.form.resultsSyncToken', 'Publication token'), {
          type: 'password',
          required: true,
          isWide: true,
          hint: t(
            'tournaments.results.tokenHint',
            { address: resultsSync.getBaseUrl() },
            'The organiser makes it at {address}. With it, the results go online at once.',
          ),
          attributes: html`autocomplete="off" spellcheck="false"`,
        }),
      saveLabel: t('tournaments.results.sync', 'Publish the results'),
      // The order matters: publishing comes first and throws on failure, so a token that was
      // refused is never stored.
      async save(typed) {
        await publish(typed.token)
        await resultsSync.storeToken(tournamentId, typed.token)
        return typed.token.trim()
      },
    })
    // Without a saved token, the one in use so far stays in place.
    if (!stored) return
    token = stored
    vm.draw()
  }

  return {
    /** Nothing without an address of the catalogue, or for who may not publish. */
    render(): Html | false {
      if (!resultsSync.isConfigured() || !vm.may(publicationOperations.readPublished)) return false
      const button = (role: string, label: string, state: Html | false = false) =>
        html`<button class="mw-btn mw-btn--secondary" type="button" data-role="${role}" ${state}>${label}</button>`
      // Tells three states apart: undefined shows no button, an empty token offers the setup, and
      // any other shows the three actions and the notices.
      return html`
        <li class="mw-list__item">
          <span class="mw-list__text">
            <span class="mw-list__title">${t('tournament.links.results', 'Online results')}</span>
            <span class="mw-list__note">${
              token
                ? t('tournaments.inscriptions.linked', 'Linked')
                : t('tournament.links.resultsDetail', { address: resultsSync.getBaseUrl() }, 'Publish on {address}')
            }</span>
          </span>
          ${
            token
              ? html`
                  <span class="mw-row">
                    ${button('results-publish', t('tournaments.results.sync', 'Publish the results'), isRunning && html`disabled aria-busy="true"`)}
                    ${button('results-documents', t('tournaments.resultsDocs.title', 'Online documents'))}
                    ${button('results-token', t('tournaments.results.changeToken', 'Change the token'))}
                  </span>`
              : token === '' && button('results-token', t('tournament.links.configure', 'Set up'))
          }
        </li>
        ${token && (['results', 'book'] as const).map(renderNotice)}`
    },

    // The listeners sit on the root because the buttons are not drawn yet when this runs, and they
    // are set before the first wait.
    async bind(root: HTMLElement) {
      on(root, 'click', '[data-role=results-token]', askForToken)
      on(root, 'click', '[data-role=results-publish]', publishAgain)
      on(root, 'click', '[data-role=results-documents]', async () => {
        await openOnlineDocuments(vm, token!)
        await readOnline()
      })
      token = await resultsSync.getStoredToken(tournamentId)
      // The entry may have left the page while the token was being read; then there is nothing to
      // draw or to ask for.
      if (!root.isConnected) return
      vm.draw()
      if (token) await readOnline()
    },
  }
}
