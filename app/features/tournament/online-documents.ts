/*
 * Runs the dialog for the documents that stand online beside a tournament's results: it lists
 * them, adds a link or a file, publishes the results book and deletes. Each of these goes through
 * `run`, which locks the buttons, waits for the answer and redraws the list from it, so what is on
 * screen comes from the catalogue and not from local edits. The steps share the problem line,
 * which is cleared at the start of each run, and `former`, the ids of older books that
 * `renderDocument` marks with a pill.
 */
import fileIcon from 'lucide-static/icons/file-text.svg?raw'
import linkIcon from 'lucide-static/icons/link.svg?raw'
import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import { webAddress } from '../../core/engine/publication/live-link'
import { failureText } from '../../core/i18n/failures'
import type { I18n } from '../../core/i18n/i18n'
import { type OnlineDocument, RESULTS_DOCUMENT_MAX_BYTES } from '../../core/services/results-sync.service'
import { find, on, redraw } from '../../core/ui/dom'
import { textField } from '../../core/ui/form/fields'
import { fieldErrors } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { ask } from '../../core/ui/modal/dialogs'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { TournamentViewModel } from './tournament.vm'

const MEGABYTE = 1024 * 1024

/**
 * An unknown size gives an empty text, which `renderDocument` filters out of its note.
 */
function sizeText(bytes: number | undefined, { t, getLocale }: I18n) {
  if (bytes === undefined) return ''
  // Both limits are the same, so the digits are fixed: exactly two megabytes read 2.0 and not 2.
  const number = (value: number, digits: number) =>
    new Intl.NumberFormat(getLocale(), { minimumFractionDigits: digits, maximumFractionDigits: digits }).format(value)
  // At least 1 is shown, so that a file of 300 bytes, about 0.29 KB, does not read as 0 KB. 10,240
  // bytes give 10 KB.
  if (bytes < MEGABYTE) return `${number(Math.max(1, bytes / 1024), 0)} ${t('tournaments.resultsDocs.kb', 'KB')}`
  return `${number(bytes / MEGABYTE, 1)} ${t('tournaments.resultsDocs.mb', 'MB')}`
}

function renderDocument(document: OnlineDocument, isFormer: boolean, i18n: I18n): Html {
  const { id, kind, title, url, fileName, sizeBytes } = document
  const isLink = kind === 'link'
  // The button has only an icon, so its label names the document; otherwise all the delete buttons
  // would sound alike.
  const label = `${i18n.t('tournaments.resultsDocs.delete', 'Delete')}: ${title}`
  return html`
    <li class="mw-list__item" data-key="${id}">
      ${icon(isLink ? linkIcon : fileIcon)}
      <span class="mw-list__text">
        <span class="mw-list__title">${title}</span>
        <span class="mw-list__note">${(isLink ? [url] : [fileName, sizeText(sizeBytes, i18n)]).filter(Boolean).join(' · ')}</span>
      </span>
      ${isFormer && html`<span class="mw-pill mw-pill--warning">${i18n.t('tournaments.resultsDocs.former', 'Former version')}</span>`}
      <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-delete="${id}" aria-label="${label}" title="${label}">${icon(binIcon)}</button>
    </li>`
}

const tooLarge = (i18n: I18n) => i18n.t('tournaments.resultsDocs.tooLarge', 'The file is larger than 5 MB.')

/** Asks for a link or a file, which goes online at once. */
function addDocument({ i18n, resultsSync }: TournamentViewModel, token: string) {
  const { t } = i18n
  return openFormDialog({
    i18n,
    title: t('tournaments.resultsDocs.addTitle', 'Put a document online'),
    values: { title: '', url: '', files: [] as File[] },
    // Neither the file nor the link is marked as required, because one of them is enough; `save`
    // checks that.
    fields: (form) => html`
      ${textField(form, 'title', t('tournaments.resultsDocs.name', 'Title'), {
        required: true,
        isWide: true,
        attributes: html`maxlength="200" placeholder="${t('tournaments.resultsDocs.namePlaceholder', 'Title (e.g. Access map)')}"`,
      })}
      <label class="mw-field">
        <span class="mw-field__label">${t('tournaments.resultsDocs.file', 'File, of 5 MB at most')}</span>
        <input class="mw-input" type="file" name="files" accept=".pdf,.png,.jpg,.jpeg,.webp,.csv,.txt,.xlsx,.xls,.docx,.doc">
      </label>
      ${textField(form, 'url', t('tournaments.resultsDocs.url', 'Or a link'), {
        type: 'url',
        isWide: true,
        attributes: html`placeholder="https://"`,
      })}`,
    saveLabel: t('tournaments.resultsDocs.add', 'Add'),
    // A chosen file goes before a link: with both filled in, the link is not looked at. Without a
    // file the list is empty and `file` is undefined.
    async save({ title, url, files: [file] }) {
      if (!file && !url) {
        throw fieldErrors({ url: t('tournaments.resultsDocs.missingContent', 'Choose a file or enter a link.') })
      }
      if (!file) {
        const message = t('tournaments.resultsDocs.noWebAddress', 'A link begins with https:// or http://.')
        if (!webAddress(url)) throw fieldErrors({ url: message })
        return resultsSync.addLink(token, { title, url })
      }
      // Checked before the content is read, so that a file that is too large is never loaded into
      // memory. One of exactly the limit passes.
      if (file.size > RESULTS_DOCUMENT_MAX_BYTES) throw new Error(tooLarge(i18n))
      const bytes = new Uint8Array(await file.arrayBuffer())
      // The browser leaves the type empty for a file that it does not recognise; the general
      // binary type then stands in.
      return resultsSync.addFile(token, {
        title,
        bytes,
        fileName: file.name,
        mimeType: file.type || 'application/octet-stream',
      })
    },
  })
}

/** Shows what the catalogue has beside the results, and changes it there. */
export async function openOnlineDocuments(vm: TournamentViewModel, token: string) {
  const { i18n, resultsSync, printsService, tournamentId } = vm
  const { t } = i18n

  // Handed to `resultsSync.publishBook` as a function. A book over the limit throws here, before
  // anything is returned for upload, and the message ends up in the problem line.
  async function makeBook() {
    const { bytes, filename, ...book } = await printsService.publishedFile('results-book', { tournamentId })
    if (bytes.length > RESULTS_DOCUMENT_MAX_BYTES) throw new Error(tooLarge(i18n))
    const title = t('tournaments.resultsDocs.bookTitle', 'Results book')
    return { ...book, title, fileName: filename, bytes: new Uint8Array(bytes) }
  }

  await ask(
    {
      i18n,
      title: t('tournaments.resultsDocs.title', 'Online documents'),
      className: 'online-documents',
      cancelLabel: t('common.close', 'Close'),
      body: html`
        <p class="mw-muted">${t('tournaments.resultsDocs.hint', { address: resultsSync.getBaseUrl() }, 'Everybody who opens the competition at {address} finds them there.')}</p>
        <ul class="mw-list" data-role="documents" aria-live="polite"></ul>
        <p class="mw-field__error" data-role="problem" role="alert"></p>`,
      action: html`
        <button class="mw-btn mw-btn--secondary" type="button" data-role="book">${t('tournaments.resultsDocs.publishBook', 'Publish the results book (PDF)')}</button>
        <button class="mw-btn mw-btn--primary" type="button" data-role="add">${t('tournaments.resultsDocs.add', 'Add')}</button>`,
      initialFocus: '[data-role=add]',
    },
    (modal) => {
      const [list, problem] = [find(modal, 'documents'), find(modal, 'problem')]
      /** The books that the catalogue has kept beside the new one. */
      let former: readonly string[] = []

      /** Of two answers at once, an older list could come last. */
      function allowChanges(areAllowed: boolean) {
        // Looked up on each call, since the list may have been redrawn between locking and
        // unlocking and then has other delete buttons.
        const buttons = modal.querySelectorAll<HTMLButtonElement>('[data-role=book], [data-role=add], [data-delete]')
        for (const button of buttons) button.disabled = !areAllowed
      }

      function show(documents: readonly OnlineDocument[]) {
        const empty = t('tournaments.resultsDocs.empty', 'No document published yet.')
        // `former` holds texts, so each id is turned into one before it is looked for.
        redraw(
          list,
          html`${documents.length ? documents.map((each) => renderDocument(each, former.includes(String(each.id)), i18n)) : html`<li class="mw-list__item mw-muted">${empty}</li>`}`,
        )
      }

      /** Shows the documents that the catalogue answers; what is not answered leaves the list as it is. */
      async function run(work: () => Promise<readonly OnlineDocument[] | null>, pressed?: HTMLElement) {
        // Cleared before the work and not after it, because `publishBook` may write a message of
        // its own here that has to stay.
        problem.textContent = ''
        allowChanges(false)
        if (pressed) pressed.ariaBusy = 'true'
        try {
          const documents = await work()
          if (documents) show(documents)
        } catch (error) {
          // A failure ends here as text, so the callers need not wait for `run` or catch anything.
          // The lines below then run in both cases and release the buttons.
          problem.textContent = failureText(error, i18n)
        }
        if (pressed) pressed.ariaBusy = null
        allowChanges(true)
      }

      // No button is passed, so none is shown as busy while the user fills in the form.
      on<HTMLElement>(modal, 'click', '[data-role=add]', () => run(() => addDocument(vm, token)))
      async function publishBook() {
        const { documents, ...answer } = await resultsSync.publishBook(tournamentId, token, makeBook)
        // Has to be set before the documents are returned: `run` draws them right afterwards, and
        // the pills depend on it.
        former = answer.former
        if (former.length) {
          problem.textContent = t(
            'tournaments.resultsDocs.formerStays',
            { reason: failureText(answer.problem, i18n) },
            'The new results book is online. The former one, which may name people who oppose that, is still there: {reason}',
          )
        }
        return documents
      }

      on<HTMLElement>(modal, 'click', '[data-role=book]', (button) => run(publishBook, button))
      on<HTMLElement>(modal, 'click', '[data-delete]', (button) =>
        run(() => resultsSync.deleteDocument(tournamentId, token, button.dataset.delete!), button),
      )
      // The first listing. It is not awaited, and until it has answered, the buttons stay locked.
      run(() => resultsSync.listDocuments(token))
    },
  )
}
