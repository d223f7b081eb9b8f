/*
 * Renders the card on which the race of one athlete or team is entered: times, status, shoots,
 * totals and a note. renderAthlete puts it together from the row, the format of the race and the
 * view model. No listener is attached here and nothing is saved; the controls carry their meaning
 * in field names and data attributes such as data-shoot, data-lap and data-irm. A time the view
 * model holds as refused is shown again as it was typed, with its problem, in place of the stored
 * one.
 */
import { shootPenalties } from '../../core/engine/run-archery/penalties'
import { IRM } from '../../core/engine/run-archery/race-ranks'
import type { RaceView, RaceViewRow } from '../../core/engine/run-archery/race-view'
import { formatTime } from '../../core/engine/run-archery/times'
import type { Translate } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import { poolName, shootName, shortTime, signedTime } from './race-texts'
import { shownTime, TIME_FIELDS, type TimeField } from './race-times'
import type { RunArcheryViewModel } from './run-archery.vm'

const LONGEST_NOTE = 300
/**
 * The last number is included: upTo(3) gives 0, 1, 2, 3, which makes four buttons.
 */
const upTo = (last: number) => Array.from({ length: last + 1 }, (_, index) => index)

/**
 * Stands in for a lap that has no entry in the row yet. Being all zero, it counts as not entered
 * in renderShoot.
 */
const NOT_SHOT = { arrows: 0, hits: 0, loopsDone: 0, runnerName: '' }

/** Numbers of which one tap chooses one. */
const choice = (field: string, lap: number, label: string, last: number, chosen: number | undefined): Html => html`
  <div class="race-choice-row" role="group" aria-label="${label}">
    <span>${label}</span>
    <div class="mw-segments">
      ${upTo(last).map((n) => html`<button type="button" data-shoot="${field}" data-lap="${lap}" value="${n}" aria-pressed="${String(n === chosen)}" data-lock-write>${n}</button>`)}
    </div>
  </div>`

/**
 * The index counts from 0, as in row.laps and format.shoots; the lap shown and put on the buttons
 * is one higher.
 */
function renderShoot(
  row: RaceViewRow,
  { format }: RaceView,
  index: number,
  { i18n: { t } }: RunArcheryViewModel,
): Html {
  const { arrows, hits, loopsDone, runnerName } = row.laps[index] ?? NOT_SHOT
  // Tells a real 0 from nothing entered. With 4 arrows and 0 hits, the 0 of the hits is shown as
  // pressed; with all three at 0, no button is pressed and the loops due read "–".
  const isEntered = arrows > 0 || hits > 0 || loopsDone > 0
  // Worked out anew from the three numbers at each rendering, so the reasons and the added time
  // agree with the buttons shown.
  const { loops, missingArrows, extraArrows, missingLoops, arrowPenalty, loopPenalty } = shootPenalties(
    { arrows, hits, loopsDone },
    format,
  )
  // A reason that does not apply is false here. The markup below drops those before joining, and
  // leaves out the paragraph when none is left.
  const reasons = [
    missingArrows > 0 && t('runArchery.why.missing', { n: missingArrows }, '{n} arrow(s) not shot'),
    extraArrows > 0 && t('runArchery.why.extra', { n: extraArrows }, '{n} arrow(s) too many'),
    missingLoops > 0 && t('runArchery.why.loops', { n: missingLoops }, '{n} loop(s) not run'),
  ]
  const due = t('runArchery.race.due', { n: isEntered ? loops : '–' }, 'due: {n}')
  const most = t('runArchery.race.max', { n: format.arrows }, 'max {n}')
  const lap = index + 1
  // The arrows go three beyond what the format allows, so that too many can be entered: with 4
  // allowed, the buttons run from 0 to 7 while the label still says max 4. Hits and loops both end
  // at the number of spots.
  return html`
    <section class="race-shoot" data-key="shoot-${lap}">
      <h4>${lap} · ${shootName(t, format.shoots[index]!)}${runnerName && ` · ${runnerName}`}
        ${arrowPenalty + loopPenalty > 0 && html`<span class="mw-pill mw-pill--warning">+${shortTime(arrowPenalty + loopPenalty)}</span>`}</h4>
      ${choice('hits', lap, t('runArchery.race.hits', 'Spots hit'), format.spots, isEntered ? hits : undefined)}
      ${choice('loopsDone', lap, `${t('runArchery.race.loopsDone', 'Loops run')} (${due})`, format.spots, isEntered ? loopsDone : undefined)}
      ${choice('arrows', lap, `${t('runArchery.race.arrows', 'Arrows shot')} (${most})`, format.arrows + 3, isEntered ? arrows : undefined)}
      ${reasons.some(Boolean) && html`<p class="race-why">${reasons.filter(Boolean).join(' · ')}</p>`}
    </section>`
}

/**
 * The examples are placeholders that show how to write each time. Characters 11 to 18 of startAt
 * are its clock with seconds, as in "11:05:00" after a day of ten characters and a space.
 */
const timeTexts = (t: Translate, { startAt }: RaceViewRow): Record<TimeField, { label: string; example: string }> => ({
  running: { label: t('runArchery.race.running', 'Running time'), example: '6:22.1' },
  finish: {
    label: startAt
      ? t('runArchery.race.finishFrom', { c: startAt.slice(11, 19) }, 'or finish clock (start {c})')
      : t('runArchery.race.finish', 'or finish clock'),
    example: '11:11:22.1',
  },
  minus: { label: t('runArchery.race.minus', 'Time deducted'), example: '0:09' },
  plus: { label: t('runArchery.race.plus', 'Time added (sanction)'), example: '1:00' },
})

function renderTime(row: RaceViewRow, field: TimeField, vm: RunArcheryViewModel): Html {
  const { label, example } = timeTexts(vm.i18n.t, row)[field]
  // Looked up by row and field, so a refused finish clock leaves the other times of the athlete as
  // they are.
  const refused = vm.refused.get(vm.fieldId(row, field))
  // A refused text wins even when it is empty, because ?? passes over only null and undefined.
  // "Save anyway" needs seconds to save, so it is offered only where the refused entry has them, 0
  // included. The finish clock is disabled without a start time, as there is nothing to count it
  // from.
  return html`
    <label class="mw-field">
      <span class="mw-field__label">${label}</span>
      <span class="race-time">
        <input class="mw-input" name="${field}" inputmode="decimal" autocomplete="off" placeholder="${example}" value="${refused?.text ?? shownTime(row, field)}"
          ${refused && html`aria-invalid="true"`} data-lock-write ${(!vm.mayWrite || (field === 'finish' && !row.startAt)) && html`disabled`}>
        <button class="mw-btn mw-btn--secondary" type="button" data-role="colon" tabindex="-1" aria-hidden="true">:</button>
      </span>
      ${refused && html`<span class="mw-field__error" role="alert">${refused.problem}</span>`}
      ${refused?.seconds !== undefined && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="take-time" value="${field}" data-lock-write>${vm.i18n.t('runArchery.race.force', 'Save anyway')}</button>`}
    </label>`
}

/**
 * The button whose code equals the irm of the row is shown as pressed. Without the right to write,
 * the buttons stay visible but disabled, so the status can still be read.
 */
function renderStatus({ irm }: RaceViewRow, { i18n: { t }, mayWrite }: RunArcheryViewModel): Html {
  const states = [
    [IRM.none, t('runArchery.irm.none', 'Ranked')],
    [IRM.dnf, t('runArchery.irm.dnf', 'DNF · did not finish')],
    [IRM.dns, t('runArchery.irm.dns', 'DNS · did not start')],
    [IRM.dsq, t('runArchery.irm.dsq', 'DSQ · disqualified')],
  ] as const
  return html`
    <div class="race-states" role="group" aria-label="${t('runArchery.race.status', 'Status')}">
      ${states.map(([code, label]) => html`<button class="mw-chip" type="button" data-irm="${code}" aria-pressed="${String(code === irm)}" data-lock-write ${!mayWrite && html`disabled`}>${label}</button>`)}
    </div>`
}

function renderTotals({ running, arrowPenalty, loopPenalty, plus, minus, final }: RaceViewRow, t: Translate): Html {
  // Both adjustments share one line: 60 s added and 9 s deducted are passed on as 51. The final
  // time comes from the row and is not summed here, so these lines explain it but do not produce
  // it.
  const totals = [
    [t('runArchery.formula.measured', 'Measured time'), formatTime(running)],
    [t('runArchery.formula.arrows', 'Penalties on arrows'), signedTime(arrowPenalty)],
    [t('runArchery.formula.loops', 'Penalties on loops'), signedTime(loopPenalty)],
    [t('runArchery.formula.adjust', 'Referees’ adjustment'), signedTime(plus - minus)],
    [t('runArchery.formula.final', 'Final time'), formatTime(final)],
  ]
  // An empty text from the formatters is shown as a dash, which keeps all five lines in place.
  return html`<dl class="race-totals">${totals.map(([label, value]) => html`<div><dt>${label}</dt><dd class="mw-num">${value || '–'}</dd></div>`)}</dl>`
}

/** All that is entered of one athlete or team. */
export function renderAthlete(row: RaceViewRow, race: RaceView, vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  // Empty parts are dropped before joining, so a missing club or pool leaves no stray dot.
  const notes = [row.club, row.category, poolName(t, race.phase, row.pool)].filter(Boolean).join(' · ')
  // A status label takes the place of the rank, and a rank of 0 is not shown. The sections follow
  // the shoots of the format and not the laps of the row, so a shoot without any entry can still
  // be filled in.
  return html`
    <article class="mw-card race-athlete" data-key="${row.key}" data-athlete="${row.key}">
      <header class="race-athlete__header">
        <strong class="race-bib">${row.bib || '–'}</strong>
        <div class="mw-list__text"><h3 class="mw-list__title">${row.name}</h3><span class="mw-list__note">${notes}</span></div>
        <strong class="race-place">${row.irmLabel || (row.rank > 0 && html`<small>${t('runArchery.race.rank', 'rank')}</small> ${row.rank}`)}</strong>
        <button class="mw-btn mw-btn--ghost race-back" type="button" data-role="close-athlete">${t('runArchery.race.all', 'All athletes')}</button>
      </header>
      <div class="mw-fields race-timing">${TIME_FIELDS.map((field) => renderTime(row, field, vm))}</div>
      ${renderStatus(row, vm)}
      <h3>${t('runArchery.race.shoots', 'Shoots (spotters’ report and penalty loop report)')}</h3>
      ${
        race.format.shoots.length
          ? race.format.shoots.map((_, index) => renderShoot(row, race, index, vm))
          : html`<p class="mw-muted">${t('runArchery.race.noShoot', 'No shoot in this format.')}</p>`
      }
      ${renderTotals(row, t)}
      <label class="mw-field">
        <span class="mw-field__label">${t('runArchery.race.note', 'Referees’ note (shown with the results)')}</span>
        <input class="mw-input" name="note" maxlength="${LONGEST_NOTE}" autocomplete="off" value="${row.note}" placeholder="${t('runArchery.race.notePh', '−9 s: had to reset the targets')}" data-lock-write ${!vm.mayWrite && html`disabled`}>
      </label>
    </article>`
}
