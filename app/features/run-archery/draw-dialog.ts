/*
 * Opens the dialog that draws a start list or sets its times anew, with a preview of the groups
 * for the qualification. The form keeps its values as Values; settingsIn turns them into settings
 * for the preview and for saving alike, so both work from the same numbers. openDraw fills the
 * form from the settings in the view model, notes which button was pressed and sends the result
 * through vm.change. Later phases ask only for day, time and the gap between races.
 */
import { groupBy } from '../../core/collections'
import { PHASE } from '../../core/engine/run-archery/phases'
import { startList } from '../../core/engine/run-archery/start-list'
import type { StartView } from '../../core/engine/run-archery/start-view'
import { addProgramMinutes } from '../../core/times'
import { on } from '../../core/ui/dom'
import { dayField, numberField, selectField, timeField } from '../../core/ui/form/fields'
import type { Form } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { confirmLoss } from './questions'
import { phaseWord, startTime } from './race-texts'
import type { RunArcheryViewModel } from './run-archery.vm'

/** Minutes between the races of a later phase, while nobody has said otherwise. */
const POOL_GAP = 30
/**
 * Used to go back ten minutes by going forward: 1440 − 10 = 1430 minutes after 09:00 is 08:50 on a
 * 24-hour clock. That is the call room time in the preview.
 */
const MINUTES_A_DAY = 24 * 60

/**
 * The number fields are null while they are empty; settingsIn replaces that before anything is
 * calculated or sent.
 */
interface Values {
  day: string
  time: string
  mode: string
  interval: string
  groupSize: number | null
  groupGap: number | null
  longGap: number | null
  targets: number | null
}

/**
 * Size and targets fall back to 10 for 0 as well as for an empty field, since neither can be 0.
 * For the gaps 0 is a proper value, and an empty field means the same. Any mode other than
 * "interval" becomes a mass start. The time field has no seconds, so they are added here.
 */
const settingsIn = ({ day, time, interval, groupSize, groupGap, longGap, targets, mode }: Values) => ({
  mode: mode === 'interval' ? ('interval' as const) : ('mass' as const),
  start: `${day} ${time}:00`,
  interval: Number(interval),
  groupSize: groupSize || 10,
  groupGap: groupGap ?? 0,
  longGap: longGap ?? 0,
  targets: targets || 10,
})

/** When each group would start. */
function renderPreview(values: Values, starters: number, { i18n: { t } }: RunArcheryViewModel): Html | false {
  // Without a day, a time or at least one starter there is nothing to calculate, and false leaves
  // the preview out.
  if (!values.day || !values.time || !starters) return false
  const groups = groupBy(startList(starters, settingsIn(values)), ({ group }) => group)
  // The first and last start of each group give its span, which relies on the starts being in
  // order of time within the group.
  return html`
    <ol class="race-groups">
      ${[...groups].map(([n, starts]) => {
        const [a, b] = [starts[0]!.at, starts.at(-1)!.at].map((at) => startTime(at))
        const c = addProgramMinutes(a!, MINUTES_A_DAY - 10)
        return html`<li><strong>${t('runArchery.draw.group', { n }, 'Group {n}')}</strong> ${t('runArchery.draw.groupLine', { n: starts.length, a: a!, b: b!, c }, '{n} {n|athlete|athletes} · {a} – {b} · call room {c}')}</li>`
      })}
    </ol>`
}

function renderFields(form: Form<Values>, start: StartView, vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  const { values } = form
  const isQualification = start.phase === PHASE.qualification
  const isInterval = values.mode === 'interval'
  // Only places that are in and filled count, so the preview is not stretched by empty ones.
  const starters = start.rows.filter(({ isIn, empty }) => isIn && !empty).length
  // One start time is enough to offer keeping the order; before that there is no order to keep.
  const hasStarts = start.rows.some(({ startAt }) => startAt)
  const modes = [
    { value: 'interval', label: t('runArchery.start.interval', 'One by one') },
    { value: 'mass', label: t('runArchery.start.mass', 'Mass start') },
  ]
  const modeHint = isInterval
    ? t(
        'runArchery.start.intervalHint',
        '30 s, 45 s or 1 min apart; the range officer gives targets as athletes arrive',
      )
    : t('runArchery.start.massHint', 'Groups leave together, 2 to 5 min apart; one target each')
  // Shared by the gap fields, each of which adds its own maximum. Half minutes are allowed, so 2.5
  // is a valid gap.
  const minutes = { unit: 'min', min: 0, step: 0.5 }
  // What is not shown keeps its value: in a mass start the interval and the long gap, and in a
  // later phase also the mode, group size and targets, are still sent as the dialog was opened
  // with them.
  return html`
    <div class="mw-fields">
      ${dayField(form, 'day', t('runArchery.draw.day', 'Day'), { required: true })}
      ${timeField(form, 'time', t('runArchery.draw.start', 'First start'), { required: true })}
    </div>
    ${
      isQualification
        ? html`
          ${selectField(form, 'mode', t('runArchery.fact.start', 'Start'), { choices: modes, hint: modeHint })}
          <div class="mw-fields">
            ${isInterval && selectField(form, 'interval', t('runArchery.draw.interval', 'Interval (s)'), { choices: ['30', '45', '60'].map((value) => ({ value, label: `${value} s` })) })}
            ${numberField(form, 'groupSize', t('runArchery.draw.groupSize', 'Athletes per group'), { min: 1, max: 60 })}
            ${numberField(form, 'groupGap', t('runArchery.draw.groupGap', 'Between groups (min)'), { ...minutes, max: 120 })}
            ${isInterval && numberField(form, 'longGap', t('runArchery.draw.longGap', 'After every 2 groups (min)'), { ...minutes, max: 180 })}
            ${numberField(form, 'targets', t('runArchery.draw.targets', 'Targets on the range'), { min: 1, max: 60 })}
          </div>
          ${isInterval && html`<p class="mw-muted">${t('runArchery.draw.gapsHint', 'Guide example with 10 targets: 30 s between athletes, groups of 10, 3 min between groups 1–2 and 3–4, 25 min between groups 2 and 3 to settle protests and reset the range.')}</p>`}
          ${renderPreview(values, starters, vm)}
          ${hasStarts && html`<div class="mw-row"><button class="mw-btn mw-btn--secondary" data-role="keep-order">${t('runArchery.draw.keep', 'Recompute the times, same order')}</button></div>`}`
        : html`
          ${numberField(form, 'groupGap', t('runArchery.draw.poolGap', 'Between races (min)'), { ...minutes, max: 120 })}
          <p class="mw-muted">${t('runArchery.draw.phaseHint', 'One mass start per group (final B before final A), one target per athlete in seeding order.')}</p>`
    }`
}

/** Draws a start list, or sets the times of the present one anew. */
export function openDraw(vm: RunArcheryViewModel, start: StartView) {
  const { i18n, toastService } = vm
  const { t } = i18n
  const settings = vm.settingsOf(start)
  const isQualification = start.phase === PHASE.qualification
  const p = phaseWord(t, start.phase)
  const title = isQualification
    ? t('runArchery.draw.title', 'Start list')
    : t('runArchery.draw.titlePhase', { p }, 'Start list of the {p}')
  // Kept outside the form values, because it depends on the button and not on a field. Each click
  // on a form button sets it again, so a failed attempt to keep the order does not carry over to a
  // later draw.
  let keepOrder = false
  // Day and time are cut from one text, ten characters and then five from position 11, and
  // settingsIn joins them again. A later phase without a start of its own opens with POOL_GAP;
  // once it has one, its saved gap is shown.
  return openFormDialog({
    i18n,
    title,
    values: {
      day: settings.start.slice(0, 10),
      time: settings.start.slice(11, 16),
      mode: settings.mode as string,
      interval: String(settings.interval),
      groupSize: settings.groupSize as number | null,
      groupGap: (isQualification || start.settings.start ? settings.groupGap : POOL_GAP) as number | null,
      longGap: settings.longGap as number | null,
      targets: settings.targets as number | null,
    },
    fields: (form) => renderFields(form, start, vm),
    saveLabel: isQualification
      ? t('runArchery.draw.go', 'Draw the order and set the times')
      : t('runArchery.draw.goPhase', 'Set the start times'),
    // Enter presses the first of them: it never draws a list anew that hangs at the range.
    listen: (dialog) =>
      on<HTMLButtonElement>(dialog, 'click', 'form button', ({ dataset }) => {
        keepOrder = dataset.role === 'keep-order'
      }),
    // A click is handled before the submit it causes, so keepOrder is already right for the button
    // that was pressed.
    async save(values) {
      const sent = { ...settingsIn(values), keepOrder }
      // What vm.change hands over as known is spread last and wins over a setting of the same
      // name. confirmLoss goes along as the question to ask, under the title of this dialog.
      const drawn = await vm.change(
        (id, known) => vm.service.drawStart(...id, { ...sent, ...known }),
        confirmLoss(vm, title),
      )
      // Without a result the dialog claims no success.
      if (drawn) toastService.success(t('runArchery.draw.done', 'Start list ready.'))
    },
  })
}
