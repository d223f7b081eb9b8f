/*
 * Asks what is to be done with the ticked archers, shows what would become of them, and applies
 * it. Each change of a field turns the form's values into a BulkChange and sends it as a preview;
 * its answer is kept in variables that renderPreview reads at the next drawing. Saving goes
 * through only if the change is, to the letter, the one last answered, so fields edited since then
 * have to be previewed first. The new places in the preview are worked out here with
 * planBulkChange, while the counts and the people come from the service.
 */
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { ownSessionName, placeLabel } from '../../../core/engine/names'
import { type BulkChange, planBulkChange, selectArchers } from '../../../core/engine/registrations/bulk-changes'
import { OPERATIONS } from '../../../core/engine/registrations/bulk-operations'
import { isRefusal } from '../../../core/engine/registrations/participants'
import type { BulkPreview } from '../../../core/engine/registrations/participants.store'
import { PARTICIPATION_FLAG_FIELDS } from '../../../core/engine/registrations/participation-columns'
import { statusLabels } from '../../../core/engine/registrations/status-labels'
import { codedError } from '../../../core/errors'
import { failureText } from '../../../core/i18n/failures'
import { on } from '../../../core/ui/dom'
import { numberField, selectField } from '../../../core/ui/form/fields'
import type { Form } from '../../../core/ui/form/form'
import { type Html, html } from '../../../core/ui/html'
import { icon } from '../../../core/ui/icons/icons'
import { openConfirmDialog } from '../../../core/ui/modal/dialogs'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import { askTakenBack } from '../../../core/ui/scores/taken-back'
import { flagLabels } from '../flags'
import { type Registered, sessionLabel } from '../roster'
import type { ParticipantsViewModel } from './participants.vm'
import { refusalText } from './refusals'

/**
 * What the form starts with. Selects hold text, where '' means not chosen, and number fields hold
 * null when they are empty. changeOf turns an offset of null into 0, a session of '' into 0, and a
 * status, startTarget or perTarget that is missing into undefined.
 */
const NOTHING_CHOSEN = {
  op: '',
  session: '',
  status: '',
  offset: null as number | null,
  startTarget: 1 as number | null,
  perTarget: 4 as number | null,
  // "1", "0", or nothing for what stays as it is.
  indQual: '',
  indFinEvent: '',
  teamQual: '',
  teamFinEvent: '',
  mixedTeamFinEvent: '',
}
type Values = typeof NOTHING_CHOSEN

/** These take archers from where they stand; places by the ranking are for those who have shot. */
const LEAVING_PLACES = ['move-session', 'shift-targets', 'clear-targets']

/** Refusals that only say what is still to be chosen. */
const UNFINISHED = ['NOTHING_TO_DO', 'BAD_STATUS', 'BAD_SESSION']

/** The change that the fields describe; each operation reads what it needs of it. */
const changeOf = (values: Values, enIds: number[]): BulkChange => ({
  op: values.op,
  filter: { enIds },
  params: {
    flags: Object.fromEntries(
      PARTICIPATION_FLAG_FIELDS.filter((flag) => values[flag]).map((flag) => [flag, values[flag] === '1']),
    ),
    status: values.status ? Number(values.status) : undefined,
    session: Number(values.session),
    offset: values.offset ?? 0,
    startTarget: values.startTarget ?? undefined,
    perTarget: values.perTarget ?? undefined,
  },
})

/** Changes those who are ticked, once the user has seen what becomes of them; answers whether he did. */
export async function openBulkDialog(vm: ParticipantsViewModel, ticked: readonly Registered[]): Promise<boolean> {
  // The store takes an empty list for everybody.
  if (!ticked.length) return false
  const { i18n, participantsService, saveService, toastService, tournamentId, state } = vm
  const { t } = i18n
  // Entries and not registrations are sent, and the order is that of the ticks; the list is fixed
  // for as long as the dialog is open.
  const enIds = ticked.map(({ EnId }) => EnId)
  const n = enIds.length
  /** The changes that were last asked about and answered, and what would become of the latter. */
  let asked = ''
  // Differs from asked while an answer is on its way or after a failure. Saving compares with this
  // one, so a question that was merely sent does not count as read.
  let answered = ''
  let preview: BulkPreview | undefined
  let problem = ''
  // Does nothing until the dialog calls listen and puts its own redraw here.
  let draw = () => {}

  // Fetches the preview for the present values. It does not throw when the call fails: the reason
  // goes into problem, which renderPreview shows in place of the table.
  async function ask(values: Values) {
    // Of the flags, '' is dropped but '0' is kept, being a text that is not empty: indQual '1' and
    // teamQual '0' with the rest unchosen give indQual true and teamQual false, and nothing for
    // the others.
    const change = changeOf(values, enIds)
    // As text, two changes can be compared in one step; changeOf builds its keys in a fixed order,
    // so equal values give equal texts.
    const question = JSON.stringify(change)
    if (question === asked || !values.op) return
    asked = question
    try {
      const answer = await saveService.latest(() =>
        participantsService.bulk(tournamentId, { ...change, preview: true }),
      )
      // Another question was asked in the meantime, so this answer belongs to values that are no
      // longer in the form.
      if (question !== asked) return
      preview = answer as BulkPreview | undefined
      answered = question
      problem = ''
    } catch (error) {
      if (question !== asked) return
      // Forgets the failed question, or the same values could not be asked about again.
      asked = ''
      problem = failureText(error, i18n)
    }
    draw()
  }

  /** Where everybody would stand, by entry. */
  function placesAfter(change: BulkChange): Map<number, string> {
    // Planned against all participants and not just the ticked ones, as selectArchers picks them
    // out by the filter of the change.
    const competition = { registrations: vm.participants(), sessions: state.targets }
    try {
      const changed = planBulkChange(competition, selectArchers(competition, change.filter), change)
      // Somebody moved to session 2 without a target reads "Session 2 · —". Whoever is not in the
      // map is shown as staying.
      return new Map(
        changed.map((one) => [one.EnId, `${sessionLabel(one.QuSession, i18n)} · ${placeLabel(one) || '—'}`]),
      )
    } catch (error) {
      // A change that is refused moves nobody. Any other error is a real failure and is passed on.
      if (isRefusal(error)) return new Map()
      throw error
    }
  }

  function renderPreview(values: Values): Html {
    if (problem) return html`<p class="mw-field__error" role="alert">${problem}</p>`
    if (!values.op) return html``
    if (!preview) return html`<p class="mw-waiting" role="status">${t('common.loading', 'Loading…')}</p>`
    // people can be shorter than count, which the last line makes up for: with a count of 40 and
    // 25 people listed it says that there are 15 more.
    const { changes, error, detail, people, count } = preview
    // Participation and status leave places alone, and a refused change moves nobody; the column
    // with the new places is left out for these.
    const isMove = !error && !['participation', 'status'].includes(values.op)
    const after = isMove ? placesAfter(changeOf(values, enIds)) : new Map<number, string>()
    const now = t('participants.bulk.now', 'Now')
    const then = t('participants.bulk.then', 'Then')
    // A refusal takes the place of the count. Those in UNFINISHED are shown as muted text and not
    // as a warning, because the user has merely not finished choosing.
    const outcome = error
      ? refusalText(error, detail, i18n)
      : t('participants.bulk.changes', { changes, count }, 'Archers who will change: {changes} of {count}')
    return html`
      ${
        error && !UNFINISHED.includes(error)
          ? html`<div class="mw-alert mw-alert--warning" role="status">${icon(warningIcon)}<p>${outcome}</p></div>`
          : html`<p class="${error && 'mw-muted'}" role="status">${outcome}</p>`
      }
      <table class="mw-table participants-preview">
        <thead>
          <tr>
            <th scope="col">${t('registrations.archer', 'Archer')}</th>
            <th scope="col">${now}</th>
            ${isMove && html`<th scope="col">${then}</th>`}
          </tr>
        </thead>
        <tbody>
          ${people.map(
            ({ enId, name, category, session, target }) => html`
              <tr>
                <th scope="row">${name}<span class="mw-muted"> ${category}</span></th>
                <td data-label="${now}">${sessionLabel(session, i18n)} · ${target || '—'}</td>
                ${isMove && html`<td data-label="${then}">${after.get(enId) ?? t('participants.bulk.stays', 'Stays')}</td>`}
              </tr>`,
          )}
        </tbody>
      </table>
      ${count > people.length && html`<p class="mw-muted">${t('participants.bulk.more', { n: count - people.length }, 'And {n} more.')}</p>`}`
  }

  const askToMove = (shot: number) =>
    openConfirmDialog({
      i18n,
      title: t('results.alreadyShot.ask', 'Archers have already shot there'),
      message: t(
        'participants.bulk.shotPlaces',
        { shot },
        'Number of archers: {shot}. Their scores go with them, but printed score cards have the old places.',
      ),
      confirmLabel: t('results.takenBack.confirm', 'Change anyway'),
      danger: true,
    })

  const choose = { value: '', label: t('participants.bulk.choose', 'Choose…') }
  // Session 0 is left out, as it stands for having no session. The numbers become text because the
  // form's selects hold text.
  const sessions = state.roster
    .filter(({ session }) => session)
    .map(({ session, name }) => ({
      value: String(session),
      label: [sessionLabel(session, i18n), ownSessionName(session, name, sessionLabel(session, i18n))]
        .filter(Boolean)
        .join(' · '),
    }))
  const operations = {
    participation: t('participants.bulk.participation', 'Change what they count for'),
    'move-session': t('participants.bulk.moveSession', 'Move to another session'),
    'shift-targets': t('participants.bulk.shiftTargets', 'Shift by some targets'),
    'clear-targets': t('participants.bulk.clearTargets', 'Take their places away'),
    'targets-from-ranking': t('participants.bulk.targetsFromRanking', 'Place by the qualification ranking'),
    status: t('participants.bulk.status', 'Set the status'),
  }

  // The fields that each operation needs beyond the choice of the operation itself. Clear-targets
  // needs none and has no entry, which is why the call below is optional.
  const fieldsByOperation: Record<string, (form: Form<Values>) => Html> = {
    participation: (form) => html`
      <div class="mw-fields participants-flags">
        ${PARTICIPATION_FLAG_FIELDS.map((flag) =>
          selectField(form, flag, flagLabels(i18n)[flag], {
            choices: [
              { value: '', label: t('participants.bulk.unchanged', 'Leave as it is') },
              { value: '1', label: t('common.yes', 'Yes') },
              { value: '0', label: t('common.no', 'No') },
            ],
          }),
        )}
      </div>`,
    'move-session': (form) =>
      selectField(form, 'session', t('participants.session', 'Session'), {
        choices: [choose, ...sessions],
        hint: t('participants.bulk.losePlace', 'Whoever moves gives up the place on the target.'),
      }),
    'shift-targets': (form) =>
      numberField(form, 'offset', t('participants.bulk.offset', 'By how many targets'), {
        hint: t('participants.bulk.offsetHint', '5 moves from target 1 to 6, -5 moves back.'),
      }),
    'targets-from-ranking': (form) => html`
      <div class="mw-fields participants-flags">
        ${numberField(form, 'startTarget', t('participants.bulk.startTarget', 'First target'), { min: 1 })}
        ${numberField(form, 'perTarget', t('participants.bulk.perTarget', 'Archers on a target'), { min: 1, max: 8 })}
      </div>
      ${selectField(form, 'session', t('participants.session', 'Session'), {
        choices: [
          { value: '', label: t('participants.bulk.ownSession', 'Everybody stays in his session') },
          ...sessions,
        ],
      })}`,
    // A value of '0' would still reach the service as 0, since changeOf only takes the empty text
    // for nothing chosen.
    status: (form) =>
      selectField(form, 'status', t('registrations.ianseo.status', 'Status'), {
        choices: [choose, ...Object.entries(statusLabels(i18n)).map(([value, label]) => ({ value, label }))],
      }),
  }

  const done = await openFormDialog<Values, { changes: number }>({
    i18n,
    isDrawer: true,
    lock: vm.lock,
    title: t('participants.bulk.dialog', { n }, 'Change archers ({n})'),
    values: { ...NOTHING_CHOSEN },
    fields: (form) => html`
      ${selectField(form, 'op', t('participants.bulk.operation', 'What to do'), {
        choices: [choose, ...OPERATIONS.map((op) => ({ value: op, label: operations[op] }))],
        required: true,
      })}
      ${fieldsByOperation[form.values.op]?.(form)}
      ${renderPreview(form.values)}`,
    listen(dialog, redraw) {
      draw = redraw
      // The preview follows each key.
      on(dialog, 'input', '[data-kind=number]', (field) => field.dispatchEvent(new Event('change', { bubbles: true })))
    },
    change(name, values) {
      // Otherwise the outcome of the former operation would stand under the name of the new one
      // while the new preview is fetched.
      if (name === 'op') preview = undefined
      ask(values)
    },
    saveLabel: t('participants.bulk.apply', 'Apply'),
    async save(values) {
      const change = changeOf(values, enIds)
      // The values differ from what was last answered, for example because the preview failed or
      // is still on its way. It is asked for now, and the save is stopped in any case so that the
      // user can read it before applying.
      if (JSON.stringify(change) !== answered) {
        await ask(values)
        throw new Error(t('participants.bulk.readFirst', 'Read what will change, then apply it.'))
      }
      // Counts the ticked archers who have a score, and only for operations that take them from
      // their places. With 12 ticked and 3 of them scored the user is asked about 3; with none
      // scored there is no question.
      const shot = LEAVING_PLACES.includes(values.op) ? ticked.filter(({ QuScore }) => QuScore).length : 0
      // A no ends the save here, before anything is sent.
      if (shot && !(await askToMove(shot))) throw codedError('DROPPED', 'errors.DROPPED')
      try {
        // The same change as in the preview, now without the preview flag and with whatever
        // askTakenBack hands over.
        return await askTakenBack(vm, (takenBack) => participantsService.bulk(tournamentId, { ...change, takenBack }))
      } catch (error) {
        // A refusal is put into the user's language, with its details; other errors go on
        // unchanged.
        throw isRefusal(error) ? new Error(refusalText(error.code, error.details, i18n)) : error
      }
    },
  })
  if (done) toastService.success(t('participants.bulk.done', { n: done.changes }, 'Archers changed: {n}'))
  // True only if the change was applied, so that the caller knows whether to read the participants
  // again.
  return !!done
}
