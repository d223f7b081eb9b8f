/*
 * Shows what organisers need on the spot as a column of cards: drawings, staff numbers, the
 * spotters' words, two checklists and the penalties. Rendering reads the view model and the stored
 * ticks; binding listens for changes and writes them back, then asks for a new drawing. Ticks are
 * kept under the tournament's code, while the typed number of targets lives in the view. The two
 * halves meet in the markup, through data-check on the boxes and the name fieldTargets on the
 * input, so these names must change together.
 */
import { sum } from '../../core/collections'
import { staffing } from '../../core/engine/run-archery/staffing'
import type { Translate } from '../../core/i18n/i18n'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { gearChecks, readTicks, siteChecks, tick } from './checklists'
import { rangePlan, sitePlan, targetFace } from './field-drawings'
import type { RunArcheryViewModel } from './run-archery.vm'

const card = (title: string, content: Html): Html => html`
  <section class="mw-card"><h2 class="mw-card__title">${title}</h2>${content}</section>`

/**
 * The keys have to be the role names that staffing returns; a role missing here gives undefined
 * instead of a label. The table is built on each call because its texts depend on the translator.
 */
const roleName = (t: Translate, role: string) =>
  ({
    announcer: t('runArchery.staff.announcer', 'Announcer'),
    results: t('runArchery.staff.results', 'Registration / results'),
    start: t('runArchery.staff.start', 'Start management'),
    spotters: t('runArchery.staff.spotters', 'Spotters'),
    penaltyLoop: t('runArchery.staff.penaltyLoop', 'Penalty loop officials'),
    officials: t('runArchery.staff.officials', 'Course and range officials'),
    timing: t('runArchery.staff.timing', 'Timing'),
    judges: t('runArchery.staff.judges', 'Judges: chair, archery judge, course judges'),
  })[role]

/**
 * Works out the staff from the number of targets, and shows the number used in a field where it
 * can be changed.
 */
function renderStaff({ i18n: { t }, state, view }: RunArcheryViewModel): Html {
  // As long as there is no overview, the card counts with 10 targets and no events.
  const { targets = 10, events = [] } = state.overview ?? {}
  // A number typed on this tab goes before the tournament's own, even when the overview changes
  // later.
  const shown = view.targets ?? targets
  // Relay staff are asked for when a team event has somebody racing; a team event with nobody in
  // it does not count.
  const roles = staffing(shown, { relay: events.some(({ team, racing }) => team && racing > 0) })
  // The total adds up the advised counts, not the minimums shown in brackets after some of them.
  return card(
    t('runArchery.staff.title', 'People on the field'),
    html`
      <label class="mw-field race-targets">
        <span class="mw-field__label">${t('runArchery.draw.targets', 'Targets on the range')}</span>
        <input class="mw-input" name="fieldTargets" inputmode="numeric" autocomplete="off" value="${shown}">
      </label>
      <dl class="race-staff">
        ${roles.map(
          ({ role, count, min: n }) => html`
            <div><dt>${roleName(t, role)}</dt><dd>${count}${n && html` <span class="mw-muted">(${t('runArchery.staff.min', { n }, 'at least {n}')})</span>`}</dd></div>`,
        )}
        <div><dt><strong>${t('runArchery.staff.total', 'About')}</strong></dt><dd><strong>${sum(roles.map(({ count }) => count))}</strong></dd></div>
      </dl>
      <p class="mw-muted">${t('runArchery.staff.hint', 'Spotters from archery clubs know where to look; volunteers from athletics are used to stopwatches and groups of runners.')}</p>`,
  )
}

/**
 * The target numbers and letters in the first two calls are fixed examples outside the
 * translation; only the words hit and miss around them change with the language.
 */
function renderCalls({ i18n: { t } }: RunArcheryViewModel): Html {
  const calls = [
    [
      `2C ${t('runArchery.spot.hit', 'Hit')}`,
      t('runArchery.spot.hitHint', 'target number and spot letter first, then hit or miss'),
    ],
    [
      `2 ${t('runArchery.spot.miss', 'Miss')}`,
      t('runArchery.spot.missHint', 'loud and clear: athletes are tired and the venue can be noisy'),
    ],
    [
      t('runArchery.spot.loops', 'Target 3, 2 penalty loops'),
      t(
        'runArchery.spot.loopsHint',
        'when the athlete leaves the line; loops announced must be run, even if the athlete disagrees',
      ),
    ],
    [
      'Protest',
      t(
        'runArchery.spot.protest',
        'hand up: the spotter writes it in the report; the archery judge settles it after the race',
      ),
    ],
  ]
  return card(
    t('runArchery.spot.title', 'Spotters’ words'),
    html`<dl class="race-calls">${calls.map(([call, hint]) => html`<div><dt><q>${call}</q></dt><dd>${hint}</dd></div>`)}</dl>`,
  )
}

/**
 * Both checklists read the same set of ticks, which is looked up by the tournament's code and not
 * by list. A key must therefore be unique across the two lists, or one tick would check a box in
 * each.
 */
function renderChecks(title: string, items: Readonly<Record<string, string>>, code: string): Html {
  const ticks = readTicks(code)
  return card(
    title,
    html`<div class="race-checks">${Object.entries(items).map(
      ([key, text]) => html`
        <label class="mw-check"><input type="checkbox" data-check="${key}" value="${key}" ${ticks[key] === true && html`checked`}><span>${text}</span></label>`,
    )}</div>`,
  )
}

function renderPenalties({ i18n: { t } }: RunArcheryViewModel): Html {
  // Every fault here costs the same, 45 s in the sprints and 2 min over 4 km, so the amounts stand
  // once in the row template below. A fault with another price could not simply be added to this
  // list.
  const faults = [
    t('runArchery.pen.notShot', 'Each arrow not shot before running on'),
    t('runArchery.pen.ground', 'Each arrow shot into the ground on purpose'),
    t('runArchery.pen.extra', 'Each arrow over the maximum (6 / 4)'),
    t('runArchery.pen.loop', 'Each penalty loop due and not run'),
  ]
  // These marks are written as they stand, without translation; their explanations are translated.
  const sanctions = [
    [
      '+1 min',
      t('runArchery.pen.minute', 'minor fair-play breach, not giving way at the first request, late in the call room'),
    ],
    ['DNS', t('runArchery.pen.dns', 'not allowed to start: late at the start line (only for that phase)')],
    [
      'DSQ',
      t(
        'runArchery.pen.dsq',
        'results of the event cancelled: forbidden help, equipment changed after control, relay outside the zone, wrong position after a warning, wrong shooting order, serious obstruction, short-cut, harness not on both shoulders…',
      ),
    ],
    ['DNF', t('runArchery.pen.dnf', 'left the race (injury, broken equipment): no next phase, earlier results kept')],
  ]
  return card(
    t('runArchery.pen.title', 'Penalties and sanctions'),
    html`
      <table class="mw-table mw-table--across race-penalties">
        <thead><tr><td></td><th scope="col" class="mw-num">${t('runArchery.format.sprintAll', 'Sprint (all)')}</th><th scope="col" class="mw-num">4 km</th></tr></thead>
        <tbody>${faults.map((fault) => html`<tr><th scope="row">${fault}</th><td class="mw-num">45 s</td><td class="mw-num">2 min</td></tr>`)}</tbody>
      </table>
      <dl class="race-calls">${sanctions.map(([mark, text]) => html`<div><dt>${mark}</dt><dd>${text}</dd></div>`)}</dl>`,
  )
}

/** What organisers need on the spot: plans, people and checklists. */
export function renderFieldTab(vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  // One code goes to both checklists, and bindFieldTab takes its code from the same place, so a
  // tick is read back from where it was stored.
  const code = vm.state.tournament.ToCode
  return html`
    <div class="race-field">
      ${card(t('runArchery.site.title', 'Site layout'), html`<p class="mw-muted">${t('runArchery.site.hint', 'Start, finish, range, penalty loop and relay zone on flat ground, near the spectators. The penalty loop starts no more than 20 m after the range exit.')}</p>${sitePlan(t)}`)}
      ${card(t('runArchery.range.title', 'Shooting range'), rangePlan(t))}
      ${card(t('runArchery.face.title', 'Target face'), html`${targetFace(t)}<p class="mw-muted">${t('runArchery.face.hint', 'Paper faces: the athlete or the spotter marks the impacts, the range official checks before the next race. A paper disc on knock-down targets helps judge hit / miss protests.')}</p>`)}
      ${renderStaff(vm)}
      ${renderCalls(vm)}
      ${renderChecks(t('runArchery.check.siteTitle', 'Site inspection'), siteChecks(t), code)}
      ${renderChecks(t('runArchery.check.gearTitle', 'Equipment control'), gearChecks(t), code)}
      ${renderPenalties(vm)}
    </div>`
}

/**
 * Handles the two kinds of input on this tab. Each handler stores first and draws afterwards,
 * because the drawing reads what was stored.
 */
export function bindFieldTab(container: HTMLElement, vm: RunArcheryViewModel) {
  // The selector asks for the attribute, so dataset.check is present on whatever arrives here.
  on(container, 'change', '[data-check]', ({ dataset, checked }) => {
    tick(vm.state.tournament.ToCode, dataset.check!, checked)
    vm.draw()
  })
  on(container, 'change', '[name=fieldTargets]', (input) => {
    // Reads the leading digits: "12 targets" gives 12. An empty field, plain letters or 0 give 10,
    // so the staff is not worked out for a range without targets.
    vm.view.targets = Number.parseInt(input.value, 10) || 10
    // Once a field has been typed in, a new value attribute no longer alters what it shows. The
    // number really used is therefore set on the input itself.
    input.value = String(vm.view.targets)
    vm.draw()
  })
}
