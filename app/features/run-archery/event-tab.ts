/*
 * Builds the page that presents one event as three cards: the facts of its race with the course
 * flow, its phases set against the advised ones, and a timetable with the final-time formula. The
 * code turns the event and the view model into Html and stores nothing. The phases card leaves two
 * hooks for a handler, the apply button's data-role and the select named phases, whose option
 * values are positions in the list of choices. phaseChoice reads that same list, so a value picked
 * on the page leads back to the numbers it stood for.
 */
import { PHASE } from '../../core/engine/run-archery/phases'
import { racePlan } from '../../core/engine/run-archery/start-list'
import type { Translate } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import { courseFlow } from './course-flow'
import { finalTimeFormula, phasesDiagram, serpentine } from './phase-diagrams'
import { arrowsText, formatName, shortTime } from './race-texts'
import type { RaceEvent, RunArcheryViewModel } from './run-archery.vm'

/** The phases that an organiser can choose, as `configurePhases` takes them. */
const choices = (t: Translate) => [
  { label: t('runArchery.phases.optNone', 'Qualification only'), firstPhase: 0, semi: 0, final: 0 },
  { label: t('runArchery.phases.optA', 'Final A (10)'), firstPhase: 1, semi: 0, final: 10 },
  { label: t('runArchery.phases.optAB', 'Finals A and B (20)'), firstPhase: 1, semi: 0, final: 20 },
  { label: t('runArchery.phases.opt2', '2 semi-finals + finals A and B'), firstPhase: 2, semi: 20, final: 20 },
  { label: t('runArchery.phases.opt3', '3 semi-finals + finals A and B'), firstPhase: 2, semi: 30, final: 20 },
]
/**
 * Turns the value of an option in the phases select back into its choice: '2' gives firstPhase 1,
 * semi 0, final 20. The text has to be a position from 0 to 4; outside that range the result is
 * undefined, whatever the type says. Reordering the choices changes what a value means on a page
 * already drawn.
 */
export const phaseChoice = (vm: RunArcheryViewModel, index: string) => choices(vm.i18n.t)[Number(index)]!

/**
 * Mixed is tested first, so a mixed team is described by its make-up and its number of members is
 * not shown.
 */
function membersText(t: Translate, { mixed, members: n }: RaceEvent['format']) {
  return mixed
    ? t('runArchery.fact.mixed', 'a woman and a man')
    : t('runArchery.fact.membersN', { n }, '{n} athletes of the same sex')
}

/**
 * Draws the first card. What depends on the kind of event is the members row, which individuals
 * lack, and the hint below the course flow.
 */
function renderFormat({ name, format }: RaceEvent, { i18n: { t } }: RunArcheryViewModel): Html {
  const { team, laps, lap, loop, shoots, distance, penalty, start, totalDistance, arrows } = format
  // The pairs appear in this order. The team row is spread in as a list of one or none, so an
  // individual event leaves no gap.
  const facts: (readonly [label: string, value: string])[] = [
    [t('runArchery.fact.total', 'Total distance'), `${totalDistance} m`],
    ...(team ? [[t('runArchery.fact.members', 'Team'), membersText(t, format)] as const] : []),
    [t('runArchery.fact.laps', 'Running loops'), `${laps} × ${lap} m`],
    [t('runArchery.fact.loop', 'Penalty loop'), `${loop} m`],
    [t('runArchery.fact.shoots', 'Shoots'), `${shoots.length} · ${arrowsText(t, format)}`],
    [t('runArchery.fact.distance', 'Shooting distance'), `${distance} m · ⌀ 16 cm`],
    [t('runArchery.fact.penalty', 'Time penalty'), shortTime(penalty)],
    [
      t('runArchery.fact.start', 'Start'),
      start === 'interval' ? t('runArchery.start.interval', 'One by one') : t('runArchery.start.mass', 'Mass start'),
    ],
  ]
  // Individuals are told how many arrows to bring. Since none come back during the race, that is
  // the arrows of one shoot times the number of shoots: 4 arrows and 2 shoots make 8.
  const hint = team
    ? t(
        'runArchery.flow.teamHint',
        'Each runner runs a loop, shoots and runs their penalty loops, then touches the next one inside the relay zone. The last one runs the final 40 m to the line.',
      )
    : t(
        'runArchery.flow.indHint',
        { n: arrows * shoots.length },
        'Arrows stay in the targets until the end of the race: an athlete needs {n} arrows.',
      )
  return html`
    <section class="mw-card">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${name}</h2>
        <span class="mw-muted">${formatName(t, format.id)}</span>
      </header>
      <dl class="race-facts">${facts.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
      <h3>${t('runArchery.flow.title', 'The race, step by step')}</h3>
      ${courseFlow(t, format)}
      <p class="mw-muted">${hint}</p>
    </section>`
}

/**
 * Describes what is stored, not what is advised. Semi-finals are tested first because they bring
 * finals with them and need both numbers; a phase that is neither semi nor final reads as
 * qualification only.
 */
function setUpText(t: Translate, { phases, semi: s, final: f }: RaceEvent['format']): string {
  if (phases === PHASE.semi)
    return t('runArchery.phases.cfgSemi', { s, f }, '{s} in the semi-finals, {f} in the finals')
  return phases === PHASE.final
    ? t('runArchery.phases.cfgFinal', { f }, '{f} in the finals')
    : t('runArchery.phases.cfgNone', 'qualification only')
}

/**
 * Sets the stored phases beside the advised ones. The diagram and the semi-final groups follow the
 * advice, while the "Set up" line and the select follow the event's own format.
 */
function renderPhases({ format, advised, racing, eligible }: RaceEvent, vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  // Zero racing has to fall through to the eligible count, which ?? would not do.
  const n = racing || eligible
  // Without phases after the qualification, the sizes of semi-finals and finals have no meaning
  // and are not compared. Otherwise all three numbers must agree: advice of 1, 0 and 10 does not
  // match a stored 1, 0 and 20.
  const isAdvised =
    format.phases === advised.firstPhase &&
    (format.phases === 0 || (format.final === advised.final && format.semi === advised.semi))
  // Compares all three numbers exactly. A set-up outside the five choices, such as a final of 12,
  // gives -1, and the select then starts with an extra "Other choice…" entry instead of showing a
  // choice that is not in force.
  const current = choices(t).findIndex(
    ({ firstPhase, semi, final }) => firstPhase === format.phases && semi === format.semi && final === format.final,
  )
  // The groups are drawn when the advice has semi-final pools, even if the organiser has set up
  // something else. The apply button needs both a difference from the advice and the right to
  // write; the select needs the right to write alone.
  return html`
    <section class="mw-card">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${t('runArchery.phases.title', 'Phases')}</h2>
        <span class="mw-muted">${t('runArchery.phases.count', { n }, '{n} {n|athlete or team|athletes or teams}')}</span>
      </header>
      <p class="mw-muted">${t('runArchery.phases.intro', 'Like in athletics: the number of athletes decides whether there are semi-finals and finals.')}</p>
      ${phasesDiagram(t, advised, n)}
      ${
        advised.semiPools > 0 &&
        html`
          <h3>${t('runArchery.phases.serp', 'Semi-final groups by qualification rank')}</h3>
          <div class="race-pools">${serpentine(t, advised.semiPools)}</div>`
      }
      <div class="mw-row">
        <strong>${t('runArchery.phases.current', { c: setUpText(t, format) }, 'Set up: {c}.')}</strong>
        ${
          isAdvised
            ? html`<span class="mw-pill mw-pill--success">✓ ${t('runArchery.phases.matches', 'as advised')}</span>`
            : vm.mayWrite &&
              html`<button class="mw-btn mw-btn--primary" type="button" data-role="apply-phases" data-lock-write>${t('runArchery.phases.apply', 'Apply the advised phases')}</button>`
        }
        ${
          vm.mayWrite &&
          html`
            <select class="mw-input race-choice" name="phases" aria-label="${t('runArchery.phases.other', 'Other choice')}" data-lock-write>
              ${current < 0 && html`<option value="" selected>${t('runArchery.phases.otherChoice', 'Other choice…')}</option>`}
              ${choices(t).map(({ label }, index) => html`<option value="${index}" ${index === current && html`selected`}>${label}</option>`)}
            </select>`
        }
      </div>
    </section>`
}

/**
 * Stands in for start settings that the event does not carry.
 */
const DEFAULT_PLAN = { groupSize: 10, groupGap: 3, longGap: 25 }

function renderPlan({ format, racing, eligible, start }: RaceEvent, { i18n: { t } }: RunArcheryViewModel): Html {
  const n = racing || eligible
  // The event's own settings come last in the spread and win key by key: a start with groupSize 5
  // alone still gets groupGap 3 and longGap 25.
  const plan = racePlan(format, n, { ...DEFAULT_PLAN, ...start })
  // The call room row is fixed text; the other four take their minutes from the plan, so they move
  // with the number of starters and the start settings.
  const lines = [
    [
      '−10 min',
      t('runArchery.plan.callRoom', 'Call room: athletes present, bibs (and chips) checked. Late: 1 minute added.'),
    ],
    [`${plan.race} min`, t('runArchery.plan.race', { n }, 'Race time for {n} starters (estimate)')],
    [`${plan.protests} min`, t('runArchery.plan.protests', 'Hit / miss protests settled at the range, range reset')],
    [
      `~${plan.betweenPhases} min`,
      t('runArchery.plan.results', 'Results entered, published, 15 min to protest, start list of the next phase'),
    ],
    [`${plan.recovery} min`, t('runArchery.plan.recovery', 'Recovery before the same athletes race again')],
  ]
  return html`
    <section class="mw-card">
      <h2 class="mw-card__title">${t('runArchery.plan.title', 'Timetable')}</h2>
      <ul class="race-plan">${lines.map(([time, text]) => html`<li><strong>${time}</strong><span>${text}</span></li>`)}</ul>
      <h3>${t('runArchery.formula.title', 'Final time used for the ranking')}</h3>
      ${finalTimeFormula(t)}
      <p class="mw-muted">${t('runArchery.formula.hint', { p: shortTime(format.penalty) }, 'Lowest final time first. {p} for each arrow not shot while a spot is still standing, each arrow over the maximum, each loop announced and not run.')}</p>
    </section>`
}

/** What an event is: its race, its phases and how long it takes. */
export const renderEventTab = (event: RaceEvent, vm: RunArcheryViewModel): Html => html`
  ${renderFormat(event, vm)}${renderPhases(event, vm)}${renderPlan(event, vm)}`
