/*
 * Opens the form dialog in which a session is added, edited or deleted. The nested draft is
 * flattened into one record of form values, the fields are drawn anew from that record, and on
 * saving the record is laid over the draft it came from. In between, a change handler moves
 * dependent times along, for which it keeps a copy of the values as they were before the latest
 * change. Storing and deleting go through the plan; the code here only shapes values and fields.
 */
import { widthOf } from '../../../core/db/schema/columns'
import { DistanceInformation, Session } from '../../../core/db/schema/competition'
import {
  type DistanceDraft,
  endsNextDay,
  reshapeDistances,
  type SessionDraft,
} from '../../../core/engine/sessions/session-drafts'
import type { Translate } from '../../../core/i18n/i18n'
import { addProgramMinutes, computeDurationMinutes } from '../../../core/times'
import { checkField, dayField, numberField, selectField, textField, timeField } from '../../../core/ui/form/fields'
import type { Form } from '../../../core/ui/form/form'
import { html } from '../../../core/ui/html'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import type { TournamentViewModel } from '../tournament.vm'
import type { Plan } from './plan'
import { removalTexts } from './removal'

/**
 * This one list drives the type below, the flattening in valuesOf and the reading back in
 * sessionOf. A name added here travels both ways, but still needs a field in distanceFields to be
 * editable.
 */
const SCHEDULE = ['startTime', 'endTime', 'comments', 'warmupEnabled', 'warmupStartTime', 'warmupEndTime'] as const
type Schedule = Pick<DistanceDraft, (typeof SCHEDULE)[number]>

/** The fields of a distance carry its number: "startTime2". */
type ScheduleValues = {
  /**
   * The times and comments are strings, and only the warmup flag is a boolean, so the two need
   * separate mapped types.
   */
  [Name in `${Exclude<keyof Schedule, 'warmupEnabled'>}${number}`]: string
} & { [Name in `warmupEnabled${number}`]: boolean }

/**
 * The fields that exist once per session. A number is null while its field is empty, which
 * sessionOf relies on to fall back to the earlier number.
 */
interface SessionValues {
  name: string
  mode: string
  targetsCount: number | null
  archersPerTarget: string
  date: string
  ends: number | null
  arrowsPerEnd: number | null
  isDifferentiatedDistances: boolean
}
type Values = SessionValues & ScheduleValues

/**
 * The mode lives in the form alone and is not part of the draft. Basic is the empty string, so
 * every test for it compares with this constant.
 */
const ADVANCED = 'advanced'

/**
 * Flattens the draft: distances 1 and 2 yield startTime1, startTime2 and so on. The mode is
 * derived, and counts as advanced when the distances are differentiated or the first one has a
 * warmup, so that settings in use are not hidden on opening. Ends and arrows per end are asked
 * once and taken from the first distance, so the draft must have at least one.
 */
function valuesOf(session: SessionDraft): Values {
  const { name, date, targetsCount, archersPerTarget, isDifferentiatedDistances, distanceDetails } = session
  const [{ ends, arrowsPerEnd, warmupEnabled }] = distanceDetails
  return {
    name,
    mode: isDifferentiatedDistances || warmupEnabled ? ADVANCED : '',
    targetsCount,
    archersPerTarget: String(archersPerTarget),
    date,
    ends,
    arrowsPerEnd,
    isDifferentiatedDistances,
    ...Object.fromEntries(
      distanceDetails.flatMap((distance) => SCHEDULE.map((name) => [name + distance.distanceNo, distance[name]])),
    ),
  } as Values
}

/**
 * Takes the longest permitted text from the database columns, keyed by form field, so that each
 * distance's comments field gets its own entry.
 */
const lengthsIn = ({ distanceDetails }: SessionDraft) => ({
  name: widthOf(Session.SesName),
  ...Object.fromEntries(
    distanceDetails.map(({ distanceNo }) => [`comments${distanceNo}`, widthOf(DistanceInformation.DiOptions)]),
  ),
})

/** The session as the fields describe it. What they leave empty stays as it was. */
function sessionOf(values: Values, session: SessionDraft): SessionDraft {
  // Basic mode does more than hide fields: saving in it switches off differentiated distances and
  // every warmup, whatever the hidden values still say.
  const isAdvanced = values.mode === ADVANCED
  const [{ ends, arrowsPerEnd }] = session.distanceDetails
  // The fallback tests for null, not for falsiness, so a typed 0 would be passed on, while an
  // empty field keeps the number of the first distance.
  const distances = reshapeDistances(session.distanceDetails, {
    ends: values.ends ?? ends,
    arrowsPerEnd: values.arrowsPerEnd ?? arrowsPerEnd,
  })
  // Spreading the draft first keeps whatever the form does not ask for. An empty name falls back
  // to the old one, but an empty date is taken as it is, since a session may be undated.
  return {
    ...session,
    name: values.name || session.name,
    date: values.date,
    targetsCount: values.targetsCount ?? session.targetsCount,
    archersPerTarget: Number(values.archersPerTarget),
    isDifferentiatedDistances: isAdvanced && values.isDifferentiatedDistances,
    distanceDetails: distances.map((distance) => {
      // Reads back the keys that valuesOf wrote, by distance number. The typed values are spread
      // last and so win over those of the distance.
      const typed = SCHEDULE.map((name) => [name, values[`${name}${distance.distanceNo}` as keyof Values]])
      const schedule = { ...distance, ...Object.fromEntries(typed) } as DistanceDraft
      // Only the flag is cleared in basic mode; the warmup times stay in the distance.
      return { ...schedule, warmupEnabled: isAdvanced && schedule.warmupEnabled }
    }) as SessionDraft['distanceDetails'],
  }
}

/**
 * Draws the schedule of one distance. Basic mode shows start, end and comments without a heading;
 * advanced mode adds the heading and the warmup box, and the two warmup times appear once that box
 * is ticked.
 */
function distanceFields(form: Form<Values>, number: number, t: Translate) {
  const { values } = form
  const isAdvanced = values.mode === ADVANCED
  /** Says so where a time means the day after. */
  const endOptions = (startTime: string, endTime: string) => ({
    required: true,
    hint:
      startTime && endTime && endsNextDay({ startTime, endTime })
        ? t('tournaments.form.nextDay', 'On the next day')
        : '',
  })
  return html`
    <section class="planner-distance" data-key="${number}">
      ${
        isAdvanced &&
        html`
          <h3>${number === 1 ? t('tournaments.form.mainDistance', 'Main distance') : t('tournaments.form.distanceN', { n: number }, 'Distance {n}')}</h3>
          ${number > 1 && html`<p class="mw-muted">${t('tournaments.form.distanceScheduleHint', 'Independent scheduling for this distance.')}</p>`}
          ${checkField(form, `warmupEnabled${number}`, t('tournaments.form.warmup', 'Warmup'))}`
      }
      <div class="mw-fields">
        ${
          isAdvanced &&
          values[`warmupEnabled${number}`] &&
          html`
            ${timeField(form, `warmupStartTime${number}`, t('tournaments.form.warmupStart', 'Warmup start'), { required: true })}
            ${timeField(form, `warmupEndTime${number}`, t('tournaments.form.warmupEnd', 'Warmup end'), endOptions(values[`warmupStartTime${number}`]!, values[`warmupEndTime${number}`]!))}`
        }
        ${timeField(form, `startTime${number}`, t('tournaments.form.startTime', 'Start time'), { required: true })}
        ${timeField(form, `endTime${number}`, t('tournaments.form.endTime', 'End time'), endOptions(values[`startTime${number}`]!, values[`endTime${number}`]!))}
        ${textField(form, `comments${number}`, t('tournaments.form.sessionComments', 'Session comments'), { isWide: true })}
      </div>
    </section>`
}

/**
 * Draws the whole form from its current values, so a change of mode or date decides which fields
 * exist. Without a date no distance is shown at all. The list of distances comes from the draft
 * and not from the values.
 */
function fieldsOf(form: Form<Values>, { distanceDetails, archersPerTarget }: SessionDraft, t: Translate) {
  const { values } = form
  const isAdvanced = values.mode === ADVANCED
  // Keeps a stored number selectable even if it is unusual: 6 gives 2, 3, 4, 6, while 3 gives just
  // 2, 3, 4 because the set drops the duplicate. The comparison is numeric, as the default sort
  // would put 10 before 2.
  const archers = [...new Set([2, 3, 4, archersPerTarget])].sort((one, other) => one - other)
  const [main, ...others] = distanceDetails.map(({ distanceNo }) => distanceNo)
  return html`
    <div class="mw-fields">
      ${textField(form, 'name', t('tournaments.form.sessionName', 'Session name'))}
      ${selectField(form, 'mode', t('tournaments.form.mode', 'Mode'), {
        choices: [
          { value: '', label: t('tournaments.form.basic', 'Basic') },
          { value: ADVANCED, label: t('tournaments.form.advanced', 'Advanced') },
        ],
        hint: isAdvanced ? '' : t('tournaments.form.modeHint', 'Advanced: ends, warmup, distances'),
      })}
      ${numberField(form, 'targetsCount', t('tournaments.form.targets', 'Targets'), { min: 1, max: 999, required: true })}
      ${selectField(form, 'archersPerTarget', t('tournaments.form.archersPerTarget', 'Archers per target'), {
        choices: archers.map((count) => ({ value: String(count), label: String(count) })),
      })}
      ${dayField(form, 'date', t('tournaments.form.date', 'Date'), {
        hint: values.date ? '' : t('tournaments.form.undated', 'Its times follow once it has a date.'),
      })}
      ${
        isAdvanced &&
        html`
          ${numberField(form, 'ends', t('tournaments.form.ends', 'Number of ends'), { min: 1, max: 999, required: true })}
          ${numberField(form, 'arrowsPerEnd', t('tournaments.form.arrowsPerEnd', 'Arrows per end'), { min: 1, max: 12, required: true })}`
      }
    </div>
    ${isAdvanced && others.length > 0 && checkField(form, 'isDifferentiatedDistances', t('tournaments.form.differentiatedDistances', 'Differentiated distance management'))}
    ${
      values.date &&
      html`
        ${distanceFields(form, main!, t)}
        ${isAdvanced && values.isDifferentiatedDistances && others.map((number) => distanceFields(form, number, t))}`
    }`
}

/** The ends that move along when their start changes. */
const ENDS: Record<string, string> = { startTime: 'endTime', warmupStartTime: 'warmupEndTime' }

/**
 * In minutes, like the half hour below.
 */
const DAY = 24 * 60
const HALF_AN_HOUR = 30

interface SessionDialogOptions {
  /** Adds the session that it shows. */
  isNew?: boolean
  /** The user has typed already what it shows. */
  isTyped?: boolean
}

export async function openSessionDialog(
  vm: TournamentViewModel,
  plan: Plan,
  session: SessionDraft,
  { isNew, isTyped }: SessionDialogOptions = {},
) {
  const { t } = vm.i18n
  // A new session is not handed to the plan as the one being edited, though the form still starts
  // from its values.
  const edited = plan.editSession(isNew ? undefined : session)
  // When the change handler runs, the values already hold the new entry. The old start and end
  // needed to work out a duration survive only here.
  let before = valuesOf(session) as unknown as Record<string, string>

  await openFormDialog<Values, boolean>({
    i18n: vm.i18n,
    lock: vm.lock,
    title: t('tournaments.session', 'Session'),
    help: {
      label: t('tournaments.session.help.aria', 'Help'),
      title: t('tournaments.session.help.title', 'What a session is'),
      text: t(
        'tournaments.session.help.text',
        'The archers of a session shoot at the same time, each at a place of his own. “Basic” asks for its targets and times. “Advanced” adds the ends, the warm-up, and times of its own for each distance.',
      ),
    },
    values: valuesOf(session),
    lengths: lengthsIn(session),
    isTyped,
    fields: (form) => fieldsOf(form, session, t),
    // Adjusts the other times by writing into the same values object that the form passes in.
    change(name, values) {
      const typed = values as unknown as Record<string, string>
      // Splits startTime2 into startTime and 2. A name without a number, such as mode, leaves the
      // part empty, so none of the rules below applies to it.
      const [, part = '', number] = /^(\D+)(\d+)$/.exec(name) ?? []
      const end = ENDS[part] && ENDS[part] + number
      // Keeps the duration: with 09:00 to 12:00, a start moved to 10:00 takes the 180 minutes
      // along and ends at 13:00. If either old time or the new start is empty there is no duration
      // to keep, and the end stays.
      if (end && before[name] && before[end] && typed[name]) {
        typed[end] = addProgramMinutes(typed[name], computeDurationMinutes(before[name], before[end]))
      }
      const [start, warmupStart, warmupEnd] = ['startTime', 'warmupStartTime', 'warmupEndTime'].map(
        (name) => name + number,
      ) as [string, string, string]
      // Ends the warmup at the start of shooting. Going back is written as going forward by a day
      // less the minutes: 09:00 plus 1410 minutes reads 08:30 on the clock.
      const warmUpUntilStart = (minutes: number) => {
        typed[warmupEnd] = typed[start]!
        typed[warmupStart] = addProgramMinutes(typed[start]!, DAY - minutes)
      }
      // One that lasted until the start goes on doing so.
      if (name === start && typed[start] && before[warmupStart] && before[warmupEnd] === before[start]) {
        // A warmup from 08:30 to 09:00 before a 09:00 start becomes 09:30 to 10:00 when the start
        // moves to 10:00.
        warmUpUntilStart(computeDurationMinutes(before[warmupStart], before[warmupEnd]!))
      }
      // Proposes half an hour only if no distance had a warmup when the dialog opened; otherwise
      // the stored times are left as they are.
      if (part === 'warmupEnabled' && !session.distanceDetails.some(({ warmupEnabled }) => warmupEnabled)) {
        warmUpUntilStart(HALF_AN_HOUR)
      }
      // Has to be a copy, and has to come last: the values are changed in place, so a mere
      // reference would make old and new times the same.
      before = { ...typed }
    },
    saveLabel: t('tournaments.saveSession', 'Save session'),
    // The success message waits for the plan to store the session; if that rejects, neither the
    // message nor the result is reached.
    async save(values) {
      await edited.save(sessionOf(values, session))
      vm.toastService.success(t('tournaments.feedback.sessionSaved', 'Session saved.'))
      return true
    },
    remove: isNew ? undefined : { ...removalTexts(t, () => plan.countArchers(session)), run: edited.remove },
  })
}
