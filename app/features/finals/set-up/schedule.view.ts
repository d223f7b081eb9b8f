/*
 * Draws one round of the schedule dialog from the `OpenSchedule` state: the bar for the whole
 * round, the warm-ups, the messages and the table of matches. Nothing here listens or changes the
 * draft. The controls carry `data-role`, `data-side`, `data-match-no` and `data-time`, by which
 * the dialog finds them and the match they belong to, so these names must stay the same on both
 * sides.
 */
import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import { type FinalsState, type Match, matchesOf, numberInRound } from '../../../core/engine/finals/bracket'
import { displayName, shortName } from '../../../core/engine/finals/entrant-names'
import type { FinalsSetupStore } from '../../../core/engine/finals/set-up/finals-setup.store'
import { clashing } from '../../../core/engine/finals/set-up/match-places'
import type { MatchSchedule } from '../../../core/engine/finals/set-up/match-schedule'
import type { TargetLayout } from '../../../core/engine/finals/set-up/target-filling'
import { foldOut } from '../../../core/ui/fold-out'
import { dayInput, timeInput } from '../../../core/ui/form/fields'
import { helpTooltipMarkup } from '../../../core/ui/help-tooltip/help-tooltip'
import { type Html, html } from '../../../core/ui/html'
import { icon } from '../../../core/ui/icons/icons'
import type { FinalsViewModel } from '../finals.vm'
import { rowOf, type ScheduleDraft, slotOf, targetText, warmupsOf } from './schedule-draft'

/**
 * The choices of the select box and, through `as const`, the only values that `waves` may have.
 */
export const WAVES = ['AB', 'CD', 'ABCD'] as const

/** The targets and times of an event's matches, as somebody has them open. */
export interface OpenSchedule {
  settings: Awaited<ReturnType<FinalsSetupStore['settings']>>
  bracket: FinalsState
  /** The sides in which nobody will stand. */
  byes: ReadonlySet<number>
  /** What its user has seen stored. */
  read: MatchSchedule
  /**
   * Changed by the handlers while the dialog is open; what is to be saved is its difference from
   * `read`.
   */
  draft: ScheduleDraft
  /** The round that is shown. */
  phase: number
  waves: (typeof WAVES)[number]
  /**
   * The message of the last action, or empty when it raised none.
   */
  problem: string
}

/**
 * The order of the parts matters: the two defaults serve a round that has no settings, the
 * settings of the round override them, and the chosen places come last so that nothing replaces
 * them.
 */
export const layoutOf = ({ settings, phase, waves }: OpenSchedule): TargetLayout => ({
  twoPerTarget: false,
  twoMatches: false,
  ...settings.phases.find((round) => round.phase === phase),
  waves,
})

const fieldLabels = ({ i18n: { t } }: FinalsViewModel) => ({
  target: t('finals.setup.target', 'Target'),
  date: t('finals.setup.date', 'Date'),
  time: t('finals.setup.time', 'Time'),
  len: t('finals.setup.length', 'Length (min)'),
})

/**
 * Draws a match as one row with a target box for each side, but one date, time and length for
 * both.
 */
function renderMatch(
  vm: FinalsViewModel,
  { draft, byes }: OpenSchedule,
  match: Match,
  wrong: ReadonlySet<number>,
): Html {
  const { t } = vm.i18n
  const locale = vm.i18n.getLocale()
  const labels = fieldLabels(vm)
  const [{ FinMatchNo }] = match
  // The first side speaks for the match, since `setMoment` and `setRound` write the same moment to
  // both sides.
  const { date, time, len } = rowOf(draft, FinMatchNo)
  const number = numberInRound(FinMatchNo)
  const name = `${t('finals.setup.match', 'Match')} ${number}`
  // The boxes have no visible label of their own, so the spoken one joins the field with the
  // match, as in "Time: Match 3".
  const attributesOf = (field: 'date' | 'time' | 'len') =>
    html`data-role="${field}" aria-label="${labels[field]}: ${name}" data-lock-write`
  // A side without an entrant reads as a bye if it is in `byes`, and otherwise as still to be
  // decided. Its target box is then named by match and position, such as "Match 3, 2". A rank is
  // shown only above 0, and a length of 0 leaves the box empty.
  return html`
    <tr data-key="${FinMatchNo}" data-match-no="${FinMatchNo}">
      <th scope="row" data-label="${t('finals.setup.match', 'Match')}">${number}</th>
      ${match.map((side, index) => {
        const entrant = vm.entrant(side.FinAthlete)
        const text = entrant
          ? shortName(entrant)
          : byes.has(side.FinMatchNo)
            ? t('finals.bye', 'bye')
            : t('finals.tbd', 'to be decided')
        const row = rowOf(draft, side.FinMatchNo)
        const who = entrant ? displayName(entrant) : `${name}, ${index + 1}`
        return html`
          <td data-label="${index ? t('finals.setup.sideB', 'Opponent') : t('finals.setup.sideA', 'Archer')}" data-key="${side.FinMatchNo}">
            <span class="finals-placed ${!entrant && 'is-open'}">
              ${entrant && entrant.rank > 0 && html`<small>${entrant.rank}</small>`}<span title="${displayName(entrant)}">${text}</span>
              <input class="mw-input" data-role="target" data-side="${side.FinMatchNo}" value="${targetText(row)}" placeholder="—" autocomplete="off" spellcheck="false" aria-label="${labels.target}: ${who}" ${wrong.has(side.FinMatchNo) && html`aria-invalid="true"`} data-lock-write>
            </span>
          </td>`
      })}
      <td data-label="${labels.date}">${dayInput({ locale, value: date, attributes: attributesOf('date') })}</td>
      <td data-label="${labels.time}">${timeInput({ locale, value: time, attributes: attributesOf('time') })}</td>
      <td data-label="${labels.len}"><input class="mw-input" inputmode="numeric" value="${len || ''}" ${attributesOf('len')}></td>
    </tr>`
}

/**
 * These boxes get no value from the draft: what is typed in them counts only when the button of
 * their bar is pressed, and is read from the page at that moment.
 */
const field = (role: string, label: string, attributes: Html = html``, isWide = false) => html`
  <label class="mw-field ${isWide && 'is-wide'}">
    <span class="mw-field__label">${label}</span>
    <input class="mw-input" data-role="${role}" autocomplete="off" ${attributes} data-lock-write>
  </label>`

function renderRoundBar(vm: FinalsViewModel) {
  const { t } = vm.i18n
  const labels = fieldLabels(vm)
  // Enter in one of these boxes clicks the first `mw-btn--secondary` inside the `finals-bar`, so
  // both classes are needed for more than looks.
  return html`
    <fieldset class="finals-bar">
      <legend class="mw-field__label">${t('finals.setup.wholeRound', 'Whole round')}</legend>
      ${field('round-date', labels.date, html`placeholder="${t('finals.setup.datePh', 'd1, d2 or 2027-06-13')}"`, true)}
      ${field('round-time', labels.time, html`placeholder="${t('finals.setup.timePh', '14:30 or +20')}"`, true)}
      ${field('round-len', labels.len, html`inputmode="numeric"`)}
      <button class="mw-btn mw-btn--secondary" type="button" data-role="apply-round" data-lock-write>${t('finals.setup.applyRound', 'Apply to the round')}</button>
    </fieldset>`
}

function renderWarmups(vm: FinalsViewModel, { draft, phase }: OpenSchedule): Html {
  const { t } = vm.i18n
  const title = t('finals.setup.warmup', 'Warm-up')
  const needsTime = t('finals.setup.warmupNeedsTime', 'Give the round a date and a time first.')
  const warmups = warmupsOf(draft, phase)
  // Asked separately, because the list of warm-ups is empty both for a round without a day and
  // time and for one that simply has none.
  const isPlanned = slotOf(draft, phase) !== undefined
  // Stands beside the title of the fold-out: the start times, such as "13:30, 14:00", or what has
  // to be done first.
  const note = isPlanned ? warmups.map(({ time }) => time).join(', ') : needsTime
  // Disabling the fieldset disables all controls in it at once. Each remove button carries the
  // start time, by which the dialog finds the warm-up within the round shown.
  const content = html`
    <fieldset class="finals-bar" ${!isPlanned && html`disabled`}>
      <legend class="mw-visually-hidden">${title}</legend>
      ${field('warmup-start', t('finals.setup.warmupStart', 'Starts at'), html`placeholder="14:30"`)}
      ${field('warmup-length', fieldLabels(vm).len, html`inputmode="numeric"`)}
      ${field('warmup-targets', t('finals.setup.warmupTargets', 'Targets'), html`placeholder="1-8"`)}
      ${field('warmup-note', t('finals.setup.warmupNote', 'Remark'), undefined, true)}
      <button class="mw-btn mw-btn--secondary" type="button" data-role="add-warmup" data-lock-write>${t('finals.setup.addWarmup', 'Add')}</button>
      <ul class="finals-warmups">
        ${warmups.map(({ time, duration, targets, options }) => {
          const line = t('finals.setup.warmupLine', { d: duration, t: targets || '—' }, '{d} min, targets {t}')
          return html`
            <li data-key="${time}">
              <strong class="mw-num">${time}</strong> ${[line, options].filter(Boolean).join(' · ')}
              <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="remove-warmup" data-time="${time}" aria-label="${t('common.delete', 'Delete')}: ${time}" data-lock-write>${icon(binIcon)}</button>
            </li>`
        })}
      </ul>
    </fieldset>`
  return foldOut({ id: 'finals-warmups', title, note }, content)
}

/** The matches of the round that is shown, with what is set for all of them. */
export function renderRound(vm: FinalsViewModel, schedule: OpenSchedule): Html {
  const { t } = vm.i18n
  const { settings, bracket, draft, phase, waves, problem } = schedule
  const labels = fieldLabels(vm)
  const round = layoutOf(schedule)
  // The second part is `false` where a target serves one match, and is filtered out before the
  // parts are joined.
  const layout = [
    round.twoPerTarget
      ? t('finals.setup.layout2', 'Both opponents on one target')
      : t('finals.setup.layout1', 'One target per archer'),
    round.twoMatches && t('finals.setup.layoutDouble', 'two matches per target'),
  ]
  // Looks at the rows of the whole event, so the message about a clash can also concern a round on
  // another tab.
  const taken = clashing(draft.rows)
  // Targets are stored as padded text: "0012" counts as 12 and is too high where there are 10
  // targets. An empty target counts as 0 and passes.
  const missing = draft.rows.filter(({ target }) => Number(target) > settings.targetCount)
  // Both lists hold rows, while the table asks by match number. A side that clashes and is also
  // out of range appears once.
  const wrong = new Set([...taken, ...missing].map(({ matchNo }) => matchNo))
  // The choice of places appears only where two matches share a target. The paragraph for the
  // problem is drawn even when empty, while the two messages on targets come and go with their
  // cause.
  return html`
    ${renderRoundBar(vm)}
    ${renderWarmups(vm, schedule)}
    <div class="mw-row">
      <strong>${layout.filter(Boolean).join(' · ')}</strong>
      ${helpTooltipMarkup({
        label: t('finals.setup.targetHelpLabel', 'How to type targets'),
        title: t('finals.setup.targetHelpLabel', 'How to type targets'),
        text: t(
          'finals.setup.targetHelp',
          'In a target box: 12 = this archer only; 12+ = this one and the rest of the round; 12* = the same, leaving a free target after each match; 12- = the rest of the round, matches against a bye left out. Add a letter (12B) to choose the place on the target.',
        ),
      })}
      ${
        round.twoMatches &&
        html`
          <label class="mw-row">
            ${t('finals.setup.waves', 'Places')}
            <select class="mw-input finals-waves" data-role="waves">${WAVES.map((letters) => html`<option ${letters === waves && html`selected`}>${letters}</option>`)}</select>
          </label>`
      }
    </div>
    <p class="mw-field__error" role="alert">${problem}</p>
    ${taken.size > 0 && html`<p class="mw-field__error">${t('finals.setup.clash', 'Targets in red are used twice at the same time.')}</p>`}
    ${missing.length > 0 && html`<p class="mw-field__error">${t('finals.schedule.badTarget', { n: settings.targetCount }, 'Targets go from 1 to {n}.')}</p>`}
    <table class="mw-table finals-times">
      <thead>
        <tr>
          <th scope="col">${t('finals.setup.match', 'Match')}</th>
          <th scope="col">${t('finals.setup.sideA', 'Archer')}</th>
          <th scope="col">${t('finals.setup.sideB', 'Opponent')}</th>
          <th scope="col">${labels.date}</th>
          <th scope="col">${labels.time}</th>
          <th scope="col">${labels.len}</th>
        </tr>
      </thead>
      <tbody>${matchesOf(bracket, phase).map((match) => renderMatch(vm, schedule, match, wrong))}</tbody>
    </table>`
}
