/*
 * Draws the selected competition in two parts, which the view places separately: a head across the
 * page and a column for what to do next. Whether the preparation was read decides the content.
 * With it, the steps are worked out once and feed both the figures in the head and the journey in
 * the column. Without it, the head shows title, dates and logos alone, and the column lists the
 * screens that the user may open. Links go through the router's answer about access, so a step can
 * be shown though its screen cannot be opened.
 */
import arrowIcon from 'lucide-static/icons/arrow-right.svg?raw'
import sessionsIcon from 'lucide-static/icons/calendar-check.svg?raw'
import checkIcon from 'lucide-static/icons/check.svg?raw'
import clockIcon from 'lucide-static/icons/clock.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import archersIcon from 'lucide-static/icons/users.svg?raw'
import { getProgress, getSimpleSteps, type JourneyStep } from '../../core/engine/tournaments/journey'
import { computeDayProgress } from '../../core/engine/tournaments/tournament-timing'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { pageHeader } from '../../core/ui/page-header'
import type { DashboardViewModel, SelectedTournament } from './dashboard.vm'
import { comingSoon, leadsTo } from './screen-link'
import { displayOf, getStepStateLabel } from './steps'
import { formatDates, formatTournamentTitle, timingLabel, WITH_WEEKDAYS } from './tournament-texts'

/**
 * The preparation without its undefined case, for functions that are called only after that was
 * ruled out.
 */
type Preparation = NonNullable<SelectedTournament['preparation']>

function renderHead({ i18n, state }: DashboardViewModel, { tournament }: SelectedTournament): Html {
  const { ToWhere, timing } = tournament
  const { logos } = state
  // The place brings its own separator along, so an empty one leaves just dates and timing. The
  // logos arrive after the first drawing; until then the header has no actions.
  return pageHeader({
    title: formatTournamentTitle(tournament),
    lead: html`${formatDates(tournament, i18n, WITH_WEEKDAYS)} · ${ToWhere.trim() && `${ToWhere} · `}<strong class="is-${timing}">${timingLabel(timing, i18n)}</strong>`,
    actions: !!logos.length && html`${logos.map((logo) => html`<img class="dashboard-logo" src="${logo}" alt="">`)}`,
  })
}

function dayFigure({ state, i18n: { t } }: DashboardViewModel, { tournament }: SelectedTournament) {
  const progress = computeDayProgress(tournament, state.today)
  // The progress has two shapes, and this key tells them apart: days still to go, or a day out of
  // a total. With 10 days to go the figure reads "D-10".
  if (progress && 'daysUntil' in progress) {
    return {
      value: t('dashboard.stats.daysUntilValue', { days: progress.daysUntil }, 'D-{days}'),
      label: t('dashboard.stats.daysUntilLabel', 'Until start'),
    }
  }
  // On the second of three days this reads "Day 2/3". Without any progress a dash stands in its
  // place.
  return {
    value: progress ? t('dashboard.stats.dayValue', progress, 'Day {day}/{total}') : '—',
    label: t('dashboard.stats.dayLabel', 'Today'),
  }
}

function renderStats(
  vm: DashboardViewModel,
  selected: SelectedTournament,
  { bundle }: Preparation,
  steps: readonly JourneyStep[],
): Html {
  const { t } = vm.i18n
  // Counts the same steps that the journey lists, so the figure agrees with the marked steps
  // below.
  const alerts = steps.filter(({ state }) => state === 'alert').length
  // Only sessions of type 'Q' are counted, not all that the bundle holds. Entries without
  // `isAlert` leave it undefined and are not highlighted.
  const stats = [
    {
      icon: archersIcon,
      value: bundle.entries.length,
      label: t('dashboard.stats.archers', 'Registered archers'),
    },
    {
      icon: sessionsIcon,
      value: bundle.sessions.filter(({ SesType }) => SesType === 'Q').length,
      label: t('dashboard.stats.sessions', 'Planned sessions'),
    },
    { icon: clockIcon, ...dayFigure(vm, selected) },
    {
      icon: warningIcon,
      value: alerts,
      label: t('dashboard.stats.attention', 'Attention points'),
      isAlert: alerts > 0,
    },
  ]
  return html`
    <dl class="dashboard-stats">
      ${stats.map(
        ({ icon: drawing, value, label, isAlert }) => html`
          <div class="${isAlert && 'is-alert'}">
            ${icon(drawing)}
            <dt>${label}</dt>
            <dd>${value}</dd>
          </div>`,
      )}
    </dl>`
}

function renderStep(vm: DashboardViewModel, step: JourneyStep, isNext: boolean): Html {
  const { t } = vm.i18n
  const { icon: drawing, route, title, detail } = displayOf(step, t)
  const isDone = step.state === 'done'
  const soon = comingSoon(vm, route)
  // The state is written out in words for each step, but visible only for an alert; for the others
  // it is kept for screen readers, as icon and colour say it to the eye. A finished step swaps its
  // icon for a check mark and drops its detail.
  return html`
    <li class="is-${step.state}">
      <a class="dashboard-step" ${leadsTo(vm, route)} ${isNext && html`aria-current="step"`} ${soon && html`title="${soon}"`}>
        ${icon(isDone ? checkIcon : drawing, { className: 'mw-icon dashboard-node' })}
        <span class="mw-list__text">
          <span class="mw-list__title">${title} <em ${step.state !== 'alert' && html`class="mw-visually-hidden"`}>${getStepStateLabel(step.state, t)}</em></span>
          ${!isDone && html`<span class="mw-list__note">${detail}</span>`}
        </span>
        ${isNext && renderResume(vm, route)}
      </a>
    </li>`
}

/** The way on from the next step. */
function renderResume(vm: DashboardViewModel, route: string) {
  // A missing screen is announced, an open one gets the button, and for one that exists but is
  // closed to the user the result is false.
  const soon = comingSoon(vm, route)
  if (soon) return html`<span class="mw-muted">${soon}</span>`
  // A span that looks like a button, since it sits inside the step's link, where HTML allows no
  // second link or button.
  return (
    vm.router.accessTo(route) === 'open' &&
    html`<span class="mw-btn mw-btn--primary">${vm.i18n.t('dashboard.actions.resume', 'Resume')}${icon(arrowIcon)}</span>`
  )
}

function renderJourney(vm: DashboardViewModel, steps: readonly JourneyStep[]): Html {
  const { t, getLocale } = vm.i18n
  // The first step that is not done, an alert included. When all are done it is undefined, so no
  // step is marked as next.
  const next = steps.find(({ state }) => state !== 'done')
  const progress = getProgress(steps)
  const percent = new Intl.NumberFormat(getLocale(), { style: 'percent' })
  const done = steps.filter(({ state }) => state === 'done').length
  // `progress` runs from 0 to 100 as the bar needs it, while the percent format expects a
  // fraction: 40 becomes 0.4 and is shown as 40 % in the manner of the locale. The bar is hidden
  // from screen readers because the text beside it says the same. Steps are compared by identity,
  // so exactly the object found above is marked.
  return html`
    <section class="mw-card mw-card--flush">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${t('dashboard.journey.eyebrow', 'Tournament preparation')}</h2>
        <span>${t('dashboard.journey.summary', { done, total: steps.length }, '{done} steps out of {total} done')} · ${percent.format(progress / 100)}</span>
        <progress class="mw-progress" max="100" value="${progress}" aria-hidden="true"></progress>
      </header>
      <ol class="dashboard-steps">${steps.map((step) => renderStep(vm, step, step === next))}</ol>
    </section>`
}

/** For those who only help on the day: the ways to their screens. */
function renderScreens(vm: DashboardViewModel): Html {
  const { t } = vm.i18n
  return html`
    <section class="mw-card mw-card--flush">
      <header class="mw-card__header"><h2 class="mw-card__title">${t('dashboard.screens', 'Your screens')}</h2></header>
      <ul class="mw-list">
        ${vm.screens().map(
          ({ path, iconName, navLabel, navLabelFallback }) => html`
            <li><a class="mw-list__item" href="#${path}">${renderIcon(iconName)}<span class="mw-list__title">${t(navLabel, navLabelFallback)}</span></a></li>`,
        )}
      </ul>
    </section>`
}

/** The selected competition: what it is, how it stands, and what is to be done next. */
export function renderSelected(vm: DashboardViewModel, selected: SelectedTournament) {
  const { tournament, preparation } = selected
  // Without the right to read the preparation there are no steps or figures to work out, so this
  // returns before they are needed.
  if (!preparation) return { head: renderHead(vm, selected), next: renderScreens(vm) }
  const steps = getSimpleSteps(preparation.bundle, preparation.officials.responsibleJudge, tournament.timing)
  return {
    head: html`${renderHead(vm, selected)}${renderStats(vm, selected, preparation, steps)}`,
    next: renderJourney(vm, steps),
  }
}
