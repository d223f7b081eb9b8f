/*
 * Draws one place from a few variables that its functions share: the sound copies found so far,
 * the one chosen, and whether a search or a restore is running. A press or an answer from the host
 * changes these variables and calls draw, which shows either the list or the question about the
 * chosen copy. A copy goes from the list to the question, then to the host, and a successful
 * restore reloads the page.
 */
import type { BackupEntry } from '../../backup/manifest'
import { failureText } from '../../i18n/failures'
import type { I18n } from '../../i18n/i18n'
import { backupReason, formatBackupDate } from '../backups/backup-labels'
import { on, redraw } from '../dom'
import { notice } from '../gate/gate'
import { type Html, html } from '../html'

/**
 * Lists the copies of this computer's competitions that are sound, the newest first, and takes the user back to the one
 * that he chooses. The host finds and examines them without a database.
 */
export async function offerSoundCopies(place: HTMLElement, i18n: I18n) {
  const { t } = i18n
  const host = window.desktopAPI!.backup
  const sound: BackupEntry[] = []
  let isSearching = true
  let isRestoring = false
  /** The copy that was chosen, until its user has confirmed it. */
  let chosen: BackupEntry | undefined
  // Whatever was thrown last, by the search or by a restore. It is compared with undefined, since
  // a thrown value may be falsy.
  let problem: unknown

  const dateOf = ({ createdAt }: BackupEntry) => formatBackupDate(createdAt, i18n.getLocale())

  const renderCopy = (copy: BackupEntry) => html`
    <li>
      <span>${dateOf(copy)}<br><small class="gate__note">${backupReason(copy.reason, i18n)}</small></span>
      <button class="gate__button" type="button" data-copy="${copy.id}" ${isRestoring && html`disabled`}>${t('recovery.copies.restore', 'Restore')}</button>
    </li>`

  const renderQuestion = (copy: BackupEntry) => html`
    <div class="gate__notice gate__notice--warning" role="alertdialog" aria-label="${t('recovery.copies.restore', 'Restore')}">
      ${t('recovery.copies.question', { date: dateOf(copy) }, 'All tournaments on this computer go back to {date}. The present file is kept beside them.')}
      <div class="gate__actions">
        <button class="gate__button gate__button--primary" type="button" data-role="confirm" ${isRestoring && html`disabled aria-busy="true"`}>${t('recovery.copies.restore', 'Restore')}</button>
        <button class="gate__button" type="button" data-role="cancel" ${isRestoring && html`disabled`}>${t('common.cancel', 'Cancel')}</button>
      </div>
    </div>`

  function render(): Html {
    // The question takes the place of the whole list, so no second copy can be chosen while it
    // stands.
    if (chosen) return renderQuestion(chosen)
    return html`
      ${sound.length > 0 && html`<ul class="gate__list">${sound.map(renderCopy)}</ul>`}
      ${isSearching && html`<p class="gate__note" role="status">${t('recovery.copies.searching', 'Looking for sound copies…')}</p>`}
      ${!isSearching && !sound.length && html`<p class="gate__note">${t('recovery.copies.none', 'There is no sound copy on this computer.')}</p>`}`
  }
  const draw = () =>
    redraw(place, html`${render()}${problem !== undefined && notice('danger', failureText(problem, i18n))}`)

  // Called without a copy, it goes back to the list. The pressed button is gone after drawing, so
  // the focus moves on: to the confirm button of the question, or to the first copy of the list.
  function choose(copy?: BackupEntry) {
    chosen = copy
    problem = undefined
    draw()
    place.querySelector<HTMLElement>('[data-role=confirm], [data-copy]')?.focus()
  }

  // The chosen copy stays chosen after a failure, so the question remains with the error below it
  // and can be confirmed again.
  async function restore({ id, tournamentCode }: BackupEntry) {
    isRestoring = true
    draw()
    try {
      await host.restore({ backupId: id, tournamentCode })
      // isRestoring stays true here: the buttons remain disabled until the page has gone.
      location.reload()
    } catch (error) {
      problem = error
      isRestoring = false
      draw()
    }
  }

  // Added once to the place itself and before the first drawing, so they also serve buttons that
  // later drawings bring.
  on<HTMLElement>(place, 'click', '[data-copy]', ({ dataset }) => choose(sound.find(({ id }) => id === dataset.copy)))
  on(place, 'click', '[data-role=cancel]', () => choose())
  on(place, 'click', '[data-role=confirm]', () => restore(chosen!))

  draw()
  try {
    // One copy after the other, in the host's order, so that sound keeps that order and each find
    // can be shown at once.
    for (const copy of await host.list()) {
      const { ok } = await host.validate({ backupId: copy.id, tournamentCode: copy.tournamentCode })
      if (ok) sound.push(copy)
      // While the question stands, the list is out of sight: new finds wait for a later drawing.
      if (!chosen) draw()
    }
  } catch (error) {
    // A failure ends the search, but copies found before it stay on offer.
    problem = error
  }
  isSearching = false
  draw()
}
