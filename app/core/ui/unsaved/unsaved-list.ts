/*
 * Lists the saves that have not gone through, with the reason for each, the values that stand
 * against each other, and buttons to send or drop it. The renderers only build markup from a list
 * of saves; the buttons carry the id of their save in data attributes. The dialog opened at the
 * end listens for those attributes, hands the id to the save service, and draws itself anew
 * whenever the service reports a change. Whether a button says retry or overwrite depends on
 * whether the error brings a stored value along.
 */
import type { EnteredSide } from '../../engine/finals/match-entry'
import { bitKey, phaseNamed } from '../../engine/locks/locks'
import { conflictsOf } from '../../engine/operations/changes'
import { isCoded } from '../../errors'
import { storedInstead } from '../../http/save-failures'
import { failureText } from '../../i18n/failures'
import type { Translator } from '../../i18n/i18n'
import type { Save } from '../../services/save'
import { isOutdated, type SaveService } from '../../services/save.service'
import { on, redraw } from '../dom'
import { type Html, html } from '../html'
import { lockPhaseLabel } from '../lock/lock-toggle'
import { enteredText } from '../match/entered-text'
import { createModalController, createModalRoot } from '../modal/modal'
import { printOf } from '../scores/face-keys'

/** An image is as good as none in a list. */
const isText = (value: unknown) =>
  ['string', 'number', 'boolean'].includes(typeof value) && !String(value).startsWith('data:')

/**
 * Why a change was refused. What was locked then may be open by now, and only waits for its user, who sends it by the
 * button `retry`.
 */
export function refusalText(error: unknown, i18n: Translator, retry = i18n.t('common.retry', 'Retry')): string {
  // Only a lock gets its own wording here, as it can be named by phase; other errors take the
  // common failure text.
  if (!isCoded(error, 'LOCKED')) return failureText(error, i18n)
  const { t } = i18n
  const phase = lockPhaseLabel(phaseNamed(bitKey(error.lockBit ?? 0)), i18n)
  return t('shell.unsaved.locked', { phase, retry }, 'Refused by a lock: {phase}. Once open, press “{retry}”.')
}

type Wording = (value: unknown) => unknown

/**
 * Saves whose conflicts are compared by the sides of a match, which hold objects and need
 * enteredText before anybody can read them.
 */
const MATCH_SAVES = ['enterMatch', 'writeMatchScore', 'saveMatchScore']

/** What stands there now beside what the user entered, as far as both can be read. */
function readConflicts({ name, args, error }: Save) {
  // Pairs each argument with what the error says is stored now, giving a path and both values per
  // difference.
  const conflicts = conflictsOf(args, storedInstead(error))
  if (!MATCH_SAVES.includes(name)) {
    // An own value of undefined stays in: it marks something stored that the user never sent, such
    // as a typed sum, and renderConflicts tells that case by it.
    return conflicts.filter(({ stored, own }) => isText(stored) && (isText(own) || own === undefined))
  }
  // Only entries under `sides` can be read as entered text; differences elsewhere in a match are
  // left out.
  return conflicts
    .filter(({ path }) => path[0] === 'sides')
    .map(({ path, stored, own }) => ({
      path,
      stored: enteredText(stored as EnteredSide[]),
      own: enteredText(own as EnteredSide[]),
    }))
}

function renderConflicts(save: Save, { t }: Translator, wordsOf?: Wording) {
  // Arrows are stored as letters.
  const hasArrows = ['setArrowString', 'writeQualificationScore'].includes(save.name)
  // Only strings are taken for arrow letters. A number such as a total of 245 is shown as it is,
  // even in a save that has arrows.
  const printed: Wording = (value) => (hasArrows && typeof value === 'string' ? printOf(value) : value)
  // A screen's own wording goes before the printed arrows, and a value that comes out empty is
  // shown as a dash.
  const shown = (value: unknown) => String((wordsOf ?? printed)(value) || '—')
  // The path ['arrows', '1'] gives the kind `arrows` and the place 1, which names the arrow in the
  // note; a path of one part gets an empty place.
  return readConflicts(save).map(({ path: [kind, place = ''], stored, own }) => {
    // Arrows that come late would leave of a whole card what they make up.
    const isTypedSum = hasArrows && own === undefined && Number(stored) > 0
    const text = isTypedSum
      ? t(
          'shell.unsaved.typedSum',
          { stored: shown(stored), save: t('shell.unsaved.overwrite', 'Save mine') },
          'Now: {stored}, typed as a sum. “{save}” replaces it by the arrows alone.',
        )
      : t('shell.unsaved.conflict', { stored: shown(stored), own: shown(own) }, 'Now: {stored} · Yours: {own}')
    // Arrows of several ends may have waited together.
    const arrow = hasArrows && kind === 'arrows' && t('shell.unsaved.arrow', { n: place }, 'Arrow {n} of the distance')
    // For anything but arrows `arrow` is false, and the template prints neither it nor the dot
    // after it.
    return html`<span class="mw-list__note">${arrow && `${arrow} · `}${text}</span>`
  })
}

function renderActions({ id, state, error }: Save, { t }: Translator) {
  // What merely waits goes out by itself.
  if (state !== 'refused') return
  // Sending an outdated save again cannot help, so it gets no retry button and can only be
  // dropped.
  const isFinal = isOutdated({ error })
  // Compared with undefined and not by truth, so that a stored null or 0 still counts as a
  // conflict.
  const isConflict = storedInstead(error) !== undefined
  const [retry, drop] = isConflict
    ? [t('shell.unsaved.overwrite', 'Save mine'), t('shell.unsaved.keepOther', 'Keep the other')]
    : [t('common.retry', 'Retry'), t('shell.unsaved.discard', 'Discard')]
  // The labels differ, the actions do not: “Save mine” is a retry and “Keep the other” a drop,
  // told apart by the data attribute that openUnsavedList listens for.
  return html`
    <div class="mw-row">
      ${!isFinal && html`<button class="mw-btn mw-btn--secondary" type="button" data-retry="${id}">${retry}</button>`}
      <button class="mw-btn mw-btn--ghost" type="button" data-drop="${id}">${drop}</button>
    </div>`
}

/** Of the saves of a screen, those that its user hears of: the refused ones, and while nobody answers all others. */
export function heldUp<Kind extends Pick<Save, 'state' | 'error'>>(saves: readonly Kind[]): Kind[] {
  // A waiting save that already has an error was tried without success. One such save brings up
  // the whole list: of a failed and an untried one both are returned, while two untried ones give
  // an empty list.
  const isStuck = saves.some(({ state, error }) => state === 'waiting' && error)
  return saves.filter(({ state }) => state === 'refused' || isStuck)
}

/**
 * The changes that are not stored yet, each with its reason and what its user can do about it. `wordsOf` says a stored
 * value as its screen does.
 */
export const renderUnsaved = (saves: readonly Save[], i18n: Translator, wordsOf?: Wording): Html => html`
  <ul class="mw-list unsaved">
    ${saves.map(
      (save) => html`
        <li class="mw-list__item" data-key="${save.id}">
          <div class="mw-list__text">
            <span class="mw-list__title">${save.label}</span>
            <span class="mw-list__note ${save.state === 'refused' && 'is-refused'}">${
              save.state === 'refused'
                ? refusalText(save.error, i18n)
                : i18n.t('shell.unsaved.waiting', 'Waits to be sent')
            }</span>
            ${renderConflicts(save, i18n, wordsOf)}
          </div>
          ${renderActions(save, i18n)}
        </li>`,
    )}
  </ul>`

function renderDialog(saves: readonly Save[], i18n: Translator): Html {
  const { t } = i18n
  const isWaiting = saves.some(({ state }) => state !== 'refused')
  // Conflicts and outdated saves do not count towards “Retry all”: a conflict wants a decision of
  // its own, since sending it overwrites what somebody else stored. With one plain refusal and two
  // conflicts the button stays away.
  const refused = saves.filter((save) => save.state === 'refused' && !storedInstead(save.error) && !isOutdated(save))
  return html`
    <div class="mw-modal__overlay" data-mw-modal-overlay></div>
    <div class="mw-modal__dialog" role="dialog" aria-modal="true" aria-labelledby="unsaved-title" tabindex="-1">
      <div class="mw-modal__header">
        <h2 class="mw-modal__title" id="unsaved-title">${t('shell.unsaved.title', 'Unsaved changes')}</h2>
        <button class="mw-modal__close" type="button" data-mw-modal-close="dismiss" aria-label="${t('common.close', 'Close')}">×</button>
      </div>
      <div class="mw-modal__body">
        ${isWaiting && html`<p>${t('shell.unsaved.waitingNote', 'Marwen does not answer at the moment. What waits goes out by itself: keep this window open.')}</p>`}
        ${saves.length ? renderUnsaved(saves, i18n) : html`<p role="status">${t('shell.unsaved.none', 'Nothing is left to save.')}</p>`}
      </div>
      <div class="mw-modal__footer">
        ${refused.length > 1 && html`<button class="mw-btn mw-btn--secondary" type="button" data-retry>${t('shell.unsaved.retryAll', 'Retry all')}</button>`}
        <button class="mw-btn mw-btn--primary" type="button" data-mw-modal-close="done">${t('common.close', 'Close')}</button>
      </div>
    </div>`
}

export function openUnsavedList({ saveService, i18n }: { saveService: SaveService; i18n: Translator }) {
  const modal = createModalRoot('unsaved-dialog')
  document.body.append(modal)
  const controller = createModalController(modal, {
    initialFocus: '[data-mw-modal-close=done]',
    // Each opening builds a root of its own, so closing takes it out of the page again.
    onClose: () => modal.remove(),
  })
  function draw() {
    redraw(modal, renderDialog(saveService.list(), i18n))
    // Drawing anew may remove the very button that was pressed, so the focus has to be settled
    // again after each redraw.
    controller.refreshFocus()
  }
  // “Retry all” has an empty data-retry. The empty string becomes undefined here, so that it is
  // not taken for the id of a save.
  on<HTMLElement>(modal, 'click', '[data-retry]', ({ dataset }) => saveService.retry(dataset.retry || undefined))
  on<HTMLElement>(modal, 'click', '[data-drop]', ({ dataset }) => saveService.drop(dataset.drop))
  saveService.onChange(modal, draw)
  // The content has to be there before the dialog opens, as the initial focus goes to a button
  // that this call draws.
  draw()
  controller.open()
}
