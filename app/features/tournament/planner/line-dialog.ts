/*
 * Lets the user type, save or remove one line of the programme in a form dialog. The line becomes
 * form values in which an end time takes the place of the stored duration, and each change in the
 * form may shift that end. On saving, the values are compared with those first shown, and only the
 * differences go to the plan, which merges them with what is stored. Choosing the kind "session"
 * saves nothing here: the typed values become a session draft, the form is left, and the session
 * dialog opens after it.
 */
import { lengthsOf } from '../../../core/db/schema/columns'
import { Scheduler } from '../../../core/db/schema/competition'
import type { SessionDraft } from '../../../core/engine/sessions/session-drafts'
import {
  endOfLine,
  isInfoLine,
  type ProgramLine,
  updateProgramLineEndTime,
} from '../../../core/engine/tournaments/programme-lines'
import type { Translate } from '../../../core/i18n/i18n'
import { addProgramMinutes } from '../../../core/times'
import { dayField, selectField, textField, timeField } from '../../../core/ui/form/fields'
import type { Form } from '../../../core/ui/form/form'
import { html } from '../../../core/ui/html'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import type { TournamentViewModel } from '../tournament.vm'
import { typeLabels } from './blocks'
import type { Plan } from './plan'
import { removalTexts } from './removal'
import { openSessionDialog } from './session-dialog'

/** What a line is: "info" and "session", or one of Ianseo's types, Z among them for all that is organised. */
const INFO = 'info'
const SESSION = 'session'

type Values = Pick<ProgramLine, 'day' | 'startTime' | 'title' | 'subtitle' | 'text' | 'location' | 'targets'> & {
  kind: string
  endTime: string
}

/**
 * Information is asked for first because it is stored with type Z, as an admin block is; going by
 * `sesType` alone would show both as the same kind.
 */
const valuesOf = (line: ProgramLine): Values => {
  const { day, startTime, title, subtitle, text, location, targets, sesType } = line
  const kind = isInfoLine(line) ? INFO : sesType
  return { kind, day, startTime, endTime: endOfLine(line), title, subtitle, text, location, targets }
}

const LENGTHS = lengthsOf(Scheduler, {
  title: 'SchTitle',
  subtitle: 'SchSubTitle',
  text: 'SchText',
  location: 'SchLocation',
  targets: 'SchTargets',
})

/** What the user has changed of the line. */
function changesOf({ kind, endTime, ...typed }: Values, shown: Values, line: ProgramLine): Partial<ProgramLine> {
  // The reverse of `valuesOf`: information has no stored type of its own, so it goes back to Z.
  const sesType = kind === INFO ? 'Z' : kind
  // Information is a text alone.
  const texts = kind === INFO && kind !== shown.kind ? { title: '', subtitle: '', location: '', targets: '' } : {}
  // The duration is worked out anew only when a time was changed. Otherwise the stored number is
  // taken over as it is and drops out of the comparison below, so changing a title does not touch
  // the duration.
  const isTimed = typed.startTime !== shown.startTime || endTime !== shown.endTime
  const { durationMinutes } = isTimed ? updateProgramLineEndTime({ ...line, ...typed }, endTime) : line
  const changed = { ...typed, ...texts, sesType, durationMinutes }
  const names = Object.keys(changed) as (keyof typeof changed)[]
  // Leaves out what equals the line, so that the plan can tell the user's changes from fields that
  // others may have changed meanwhile. With nothing changed the result is an empty object.
  return Object.fromEntries(names.filter((name) => changed[name] !== line[name]).map((name) => [name, changed[name]]))
}

function fieldsOf(form: Form<Values>, { sesType, day }: ProgramLine, t: Translate) {
  const labels = typeLabels(t)
  // Only used for a type that has no fixed choice below; one that is not Q, F or T goes by the
  // admin label.
  const ownLabel =
    { Q: labels.qualification, F: labels.final_individual, T: labels.final_team }[sesType] ?? labels.admin
  const isInfo = form.values.kind === INFO
  // For information only kind, day, times and details remain, and the details become required. A
  // line that came without a day may stay without one.
  return html`
    <div class="mw-fields">
      ${selectField(form, 'kind', t('tournaments.plannerForm.itemType', 'Item type'), {
        choices: [
          { value: SESSION, label: t('tournaments.plannerTypeSession', 'Session') },
          { value: 'Z', label: t('tournaments.plannerTypeAdmin', 'Admin block') },
          { value: INFO, label: t('tournaments.plannerTypeInformation', 'Information') },
          { value: 'E', label: t('tournaments.plannerTypeElimination', 'Elimination phase') },
          // Lines that other programs have written keep their type until the user changes it.
          ...('ZE'.includes(sesType) ? [] : [{ value: sesType, label: ownLabel }]),
        ],
      })}
      ${dayField(form, 'day', t('tournaments.plannerForm.day', 'Day'), { required: day !== '' })}
      ${timeField(form, 'startTime', t('tournaments.plannerForm.start', 'Start'))}
      ${timeField(form, 'endTime', t('tournaments.plannerForm.end', 'End'), { disabled: !form.values.startTime })}
      ${
        !isInfo &&
        html`
          ${textField(form, 'title', t('tournaments.plannerForm.title', 'Title'))}
          ${textField(form, 'subtitle', t('tournaments.plannerForm.subtitle', 'Subtitle'))}`
      }
      ${textField(form, 'text', t('tournaments.plannerForm.details', 'Details'), { lines: 3, isWide: true, required: isInfo })}
      ${
        !isInfo &&
        html`
          ${textField(form, 'location', t('tournaments.plannerForm.location', 'Location'))}
          ${textField(form, 'targets', t('tournaments.plannerForm.targets', 'Targets'), { attributes: html`placeholder="1-12"` })}`
      }
    </div>`
}

/**
 * Shown as 08:00 to 09:00. The empty `uid` is never stored, since the plan gives an added line an
 * id of its own.
 */
const NEW_LINE: ProgramLine = {
  uid: '',
  day: '',
  startTime: '08:00',
  durationMinutes: 60,
  title: '',
  subtitle: '',
  text: '',
  sesType: 'Z',
  sesOrder: 0,
  descr: '',
  targets: '',
  location: '',
}

/** A new line on the competition's first day. */
export const createPlannerSchedulerDraft = (plan: Plan): ProgramLine => ({ ...NEW_LINE, day: plan.dates().from })

/** When the sessions of a day are over; nothing on a day without one. */
const endOfSessions = (day: string, plan: Plan) =>
  plan
    .sessions()
    .filter(({ date }) => date === day)
    .flatMap(({ distanceDetails, isDifferentiatedDistances }) =>
      (isDifferentiatedDistances ? distanceDetails : distanceDetails.slice(0, 1)).map(({ endTime }) => endTime),
    )
    .sort()
    .at(-1)

/** A session at the time and with the texts that were typed for a line. */
function sessionFrom({ day, startTime, endTime, title, subtitle, text }: Values, plan: Plan): SessionDraft {
  // Without a typed start the session follows the last one of that day: if the others end at 12:00
  // and 17:30, it is suggested for 17:30. A day without sessions gives 09:00.
  const session = plan.suggestSession(day, startTime || endOfSessions(day, plan) || '09:00')
  const [main, ...others] = session.distanceDetails
  // A session takes one remark here, so the subtitle counts only where no details were typed. It
  // goes to the first distance, as does the end time.
  const comments = text || subtitle
  return {
    ...session,
    name: title || session.name,
    distanceDetails: [{ ...main, endTime: endTime || main.endTime, comments }, ...others],
  }
}

/** Changes a line of the programme, or adds the one that it shows. Who chooses a session goes on with its own dialog. */
export async function openLineDialog(vm: TournamentViewModel, plan: Plan, line: ProgramLine, isNew = false) {
  const { i18n, toastService } = vm
  const { t } = i18n
  // Made once, outside `save`, because it remembers that the user was told of a conflict; a new
  // one for each attempt would refuse every time. A new line is passed as undefined, so the plan
  // adds it instead of looking for it.
  const edited = plan.editLine(isNew ? undefined : line)
  const shown = valuesOf(line)
  let before = shown
  // The end of a new line is only a default until somebody types one; that of a stored line counts
  // from the start.
  let isEndTyped = !isNew
  let session: SessionDraft | undefined
  let leave = () => {}

  await openFormDialog<Values, boolean>({
    i18n,
    lock: vm.lock,
    title: t('tournaments.plannerEvent', 'Planner event'),
    values: shown,
    lengths: LENGTHS,
    fields: (form) => fieldsOf(form, line, t),
    listen(_dialog, _draw, drop) {
      leave = drop
    },
    change(name, values) {
      if (name === 'kind' && values.kind === SESSION) {
        // The hour that every new line has says nothing of a session.
        const startTime = isNew && values.startTime === shown.startTime ? '' : values.startTime
        // An end that nobody typed is passed on empty, so that the suggested session keeps its own
        // end instead of the line's default.
        session = sessionFrom({ ...values, startTime, endTime: isEndTyped ? values.endTime : '' }, plan)
        return leave()
      }
      isEndTyped ||= name === 'endTime'
      const { startTime, endTime } = values
      // `values` holds the new start already, so the length comes from `before`. A line from 08:00
      // to 09:00 that is moved to 10:30 keeps its 60 minutes and ends at 11:30.
      const length = updateProgramLineEndTime({ ...line, startTime: before.startTime }, before.endTime).durationMinutes
      if (name === 'startTime' && startTime && before.endTime) values.endTime = addProgramMinutes(startTime, length)
      // A line ends on its own day.
      if (name === 'endTime' && endTime && endTime <= startTime) values.endTime = addProgramMinutes(startTime, 60)
      // Has to be a copy, taken after the corrections above: they write into `values` itself, and
      // the next change needs the state before it.
      before = { ...values }
    },
    // A line needs a title, a subtitle or details, unless it was stored without them and is being
    // edited. Information is left out because its details field is required already.
    check: ({ kind, title, subtitle, text }) =>
      kind !== INFO && !title && !subtitle && !text && (isNew || shown.title || shown.subtitle || shown.text)
        ? { title: t('form.errors.missing', 'Fill this in.') }
        : {},
    async save(values) {
      const changes = changesOf(values, shown, line)
      await edited.save(isNew ? { ...line, ...changes } : changes)
      toastService.success(t('tournaments.feedback.schedulerSaved', 'Schedule entry saved.'))
      return true
    },
    remove: isNew
      ? undefined
      : {
          ...removalTexts(t),
          async run() {
            await edited.remove()
            toastService.success(t('tournaments.feedback.schedulerDeleted', 'Schedule entry deleted.'))
          },
        },
  })
  if (session) await openSessionDialog(vm, plan, session, { isNew: true, isTyped: true })
}
