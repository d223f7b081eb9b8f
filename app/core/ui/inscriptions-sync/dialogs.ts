/*
 * Builds the two dialogs of the online registrations' sync: one asks how to settle conflicts, the
 * other lists the entries that need a look. Both turn their data into lines of a title and notes,
 * draw them with the same list, and hand that to `ask` as the body. The texts pass through `html`
 * as plain strings and are escaped there.
 */
import type { OnlineConflict, OnlineRefusal, OnlineState } from '../../engine/registrations/online-registrations'
import type { Translator } from '../../i18n/i18n'
import { html } from '../html'
import { ask } from '../modal/dialogs'

/**
 * The shape that both dialogs reduce their data to, so that `list` needs to know neither conflicts
 * nor refusals.
 */
interface Line {
  title: string
  notes: readonly string[]
}

/**
 * Nested arrays of markup can stand in the template as they are, since `html` joins them; an
 * archer without notes simply gets a title.
 */
const list = (lines: readonly Line[]) => html`
  <ul class="mw-list">
    ${lines.map(
      ({ title, notes }) => html`
        <li class="mw-list__item">
          <span class="mw-list__text">
            <span class="mw-list__title">${title}</span>
            ${notes.map((note) => html`<span class="mw-list__note">${note}</span>`)}
          </span>
        </li>`,
    )}
  </ul>`

/**
 * Leaves out whichever part is empty: a name and a licence give 'Name · 123', a licence alone
 * gives '123', and with neither a dash keeps the line from being blank.
 */
const titleOf = ({ name, licenseNumber }: OnlineRefusal | OnlineConflict) =>
  [name, licenseNumber].filter(Boolean).join(' · ') || '–'

/** Of one state, what the other has differently. */
function describe(state: OnlineState, other: OnlineState, { t }: Translator) {
  // Division and class are compared and shown as one, so a change in either shows both, such as 'R
  // S1W' against 'C S1W'.
  const categoryOf = ({ divisionCode, classCode }: OnlineState) => `${divisionCode} ${classCode}`
  // Each entry is false where both states agree and drops out below. With session 1 here, session
  // 2 online and all else equal, the one call gives 'Session 1' and the other, with the arguments
  // swapped, 'Session 2'.
  return [
    state.session !== other.session && t('registrations.sessionLabel', { n: state.session }, 'Session {n}'),
    categoryOf(state) !== categoryOf(other) && categoryOf(state),
    state.isOpposed !== other.isOpposed &&
      (state.isOpposed
        ? t('inscriptionsSync.conflicts.opposed', 'opposes the publication of results')
        : t('inscriptionsSync.conflicts.notOpposed', 'does not oppose the publication of results')),
  ]
    .filter(Boolean)
    .join(', ')
}

/** Shows who is registered otherwise than the service says, and asks which of both holds; null when the user gives up. */
export async function openInscriptionsSyncConflictsModal({
  conflicts,
  i18n,
}: {
  /**
   * These are the ones to be shown; the answer holds for all of them together, not for single
   * archers.
   */
  conflicts: readonly OnlineConflict[]
  i18n: Translator
}): Promise<'apply' | 'skip' | null> {
  const { t } = i18n
  const lines = conflicts.map((conflict) => {
    const { here, online } = conflict
    return {
      title: titleOf(conflict),
      notes: [
        t('inscriptionsSync.conflicts.here', { state: describe(here, online, i18n) }, 'Here: {state}'),
        t('inscriptionsSync.conflicts.online', { state: describe(online, here, i18n) }, 'Online: {state}'),
      ],
    }
  })
  // The value of `data-mw-modal-close` on each button is what the check below expects as the
  // reason, so the two must change together.
  const reason = await ask({
    i18n,
    title: t('inscriptionsSync.conflicts.title', 'Sync conflicts'),
    message: t(
      'inscriptionsSync.conflicts.description',
      'These archers are registered here otherwise than on Marwen Inscriptions. Apply what is said there?',
    ),
    body: list(lines),
    action: html`
      <button class="mw-btn mw-btn--secondary" type="button" data-mw-modal-close="skip">${t('inscriptionsSync.conflicts.skip', 'Import new entries only')}</button>
      <button class="mw-btn mw-btn--primary" type="button" data-mw-modal-close="apply">${t('inscriptionsSync.conflicts.apply', 'Apply all changes')}</button>`,
    initialFocus: '[role=dialog]',
  })
  // Any other way out of the dialog becomes null, which the sync takes as giving up, unlike
  // 'skip', with which it goes on to the new entries.
  return reason === 'apply' || reason === 'skip' ? reason : null
}

/** Shows who did not come in, came in without the place, or may not be meant to be registered, and why. */
export const openLeftOut = (refusals: readonly OnlineRefusal[], i18n: Translator) =>
  ask({
    i18n,
    title: i18n.t('inscriptionsSync.leftOut.title', 'To look after by hand'),
    body: list(
      refusals.map((refusal) => ({
        title: titleOf(refusal),
        notes: [i18n.t(refusal.reason, refusal.params ?? {}, refusal.reason)],
      })),
    ),
    cancelLabel: i18n.t('common.close', 'Close'),
    initialFocus: '[role=dialog]',
  })
