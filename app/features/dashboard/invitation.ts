/*
 * Draws the upper part of the dashboard while no competition is selected. The right to create
 * decides first: without it the user gets a plain message, with it a card with links and buttons.
 * Each of the two then tells an empty list from one that holds competitions. The import and backup
 * buttons carry data roles only, and the view's handlers react to them.
 */
import copyIcon from 'lucide-static/icons/archive.svg?raw'
import checkIcon from 'lucide-static/icons/check.svg?raw'
import flagIcon from 'lucide-static/icons/flag.svg?raw'
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import configurationIcon from 'lucide-static/icons/sliders-horizontal.svg?raw'
import fieldIcon from 'lucide-static/icons/target.svg?raw'
import { backupOperations } from '../../core/backup/backup.operations'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { pageHeader } from '../../core/ui/page-header'
import type { DashboardViewModel } from './dashboard.vm'
import { importButton } from './files'
import { CREATION, comingSoon, leadsTo } from './screen-link'

/** What the page says while no competition runs or is to come. */
function textsOf({ state, i18n: { t } }: DashboardViewModel) {
  // An empty list means a first visit, so the texts welcome and the trail shows the way from
  // creating to the event.
  if (!state.tournaments.length) {
    return {
      trail: [plusIcon, configurationIcon, fieldIcon, flagIcon],
      title: t('dashboard.first.title', 'Welcome to Marwen'),
      subtitle: t('dashboard.first.subtitle', 'Your first tournament in a few guided steps.'),
      heading: t('dashboard.first.ctaTitle', 'Create your first tournament'),
      text: t(
        'dashboard.first.ctaText',
        'Marwen guides you through setup, registrations, field assignment and event day.',
      ),
      create: t('dashboard.actions.createFirst', 'Create my first tournament'),
      hint: t('dashboard.first.hint', 'Everything remains editable later.'),
    }
  }
  // Competitions exist but none was chosen for focus, so the texts point to the list below. The
  // plus icon comes last in this trail, as the next thing to do after the finished ones.
  return {
    trail: [flagIcon, checkIcon, plusIcon],
    title: t('dashboard.emptyHistory.title', 'No upcoming tournament'),
    subtitle: t(
      'dashboard.emptyHistory.subtitle',
      'Your previous tournaments remain available below. Ready for the next one?',
    ),
    heading: t('dashboard.emptyHistory.ctaTitle', 'Launch your next tournament'),
    text: t('dashboard.emptyHistory.ctaText', 'Create a new tournament or import an existing Ianseo tournament.'),
    create: t('dashboard.actions.createTournament', 'Create tournament'),
    hint: t('dashboard.emptyHistory.hint', 'Past tournaments are listed below.'),
  }
}

/** Whoever creates none has others to ask, or past ones to choose from. */
function renderNone({ state, i18n: { t } }: DashboardViewModel): Html {
  // With nothing listed there is also no list of others below, so this message stands for the
  // whole page and takes heading level 1.
  if (!state.tournaments.length) {
    return emptyState({
      icon: renderIcon('tournaments'),
      level: 1,
      title: t('dashboard.none.title', 'No tournament is open to you yet'),
      text: t('dashboard.none.text', 'Ask whoever runs this installation to open yours to your account.'),
    })
  }
  // Here the view draws the list of others underneath, and a header that points to it is enough.
  return pageHeader({
    title: t('dashboard.emptyHistory.title', 'No upcoming tournament'),
    lead: html`${t('dashboard.emptyHistory.hint', 'Past tournaments are listed below.')}`,
  })
}

export function renderInvitation(vm: DashboardViewModel): Html {
  // Returns before `textsOf`, whose texts all invite to create something.
  if (!vm.may(tournamentOperations.createFromRulePack)) return renderNone(vm)
  const { title, subtitle, trail, heading, text, create, hint } = textsOf(vm)
  // The plus icon is marked as the start wherever it stands in the trail: first for a new user,
  // last for one with past competitions. The closing line gives way to the note that the creation
  // screen is still to come, if it is; otherwise it shows the hint. Backups are offered here
  // because the actions menu belongs to the view and this card is what a user without a selection
  // sees first.
  return html`
    ${pageHeader({ title, lead: html`${subtitle}` })}
    <section class="mw-card mw-empty">
      <div class="dashboard-trail" aria-hidden="true">
        ${trail.map((drawing) => icon(drawing, { className: `mw-icon dashboard-node${drawing === plusIcon ? ' is-start' : ''}` }))}
      </div>
      <h2 class="mw-empty__title">${heading}</h2>
      <p class="mw-empty__text">${text}</p>
      <div class="mw-row">
        <a class="mw-btn mw-btn--primary" ${leadsTo(vm, CREATION)}>${icon(plusIcon)}${create}</a>
        ${importButton(vm)}
        ${vm.may(backupOperations.create) && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="backups">${icon(copyIcon)}${vm.i18n.t('dashboard.actions.backups', 'Backups')}</button>`}
      </div>
      <p class="mw-muted">${comingSoon(vm, CREATION) || hint}</p>
    </section>`
}
