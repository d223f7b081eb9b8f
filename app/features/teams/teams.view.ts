/*
 * Draws the teams screen and connects its controls to the view model. render builds the page once
 * around a content block, which bind then finds and redraws from the view model's state. The
 * content has figures over all events, a list of events, and the detail of the selected one with
 * its mode, teams and archers without a team. Handlers pass changes to the view model or open the
 * team dialog. Stored changes come back through the view model's change listener, while failures
 * are announced here.
 */
import { emptyState } from '../../core/ui/empty-state'
import { eventsLink } from '../../core/ui/events-link'
import './teams.css'
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import { phaseNamed } from '../../core/engine/locks/locks'
import type { TeamEventView, TeamMember, TeamView } from '../../core/engine/teams/team-formation'
import { allowsNamedTeams } from '../../core/engine/teams/team-formation'
import { teamOperations } from '../../core/engine/teams/teams.operations'
import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { lockScope } from '../../core/ui/lock/lock-scope'
import { lockNotice } from '../../core/ui/lock/lock-toggle'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { openTeam } from './team-dialog'
import { compositionText, modeTexts, reasonText, statusText } from './team-texts'
import type { TeamsViewModel } from './teams.vm'

export { createTeamsViewModel as createViewModel } from './teams.vm'

/**
 * The way teams are formed is locked with this phase, whereas the page as a whole goes by the
 * participant phase.
 */
const TOURNAMENT_DATA = phaseNamed('tournamentData')

const pill = (tone: string, text: string) => html`<span class="mw-pill mw-pill--${tone}">${text}</span>`

/**
 * The note leaves out a code that equals the name, so an event called "RM" with code "RM" shows
 * just its mode. A mode without a text drops out as well.
 */
const renderEvent = ({ code, name, mode, counts }: TeamEventView, isShown: boolean, { i18n }: TeamsViewModel) => html`
  <button class="mw-list__item" type="button" data-event="${code}" ${isShown && html`aria-current="true"`}>
    <span class="mw-list__text">
      <span class="mw-list__title">${name}</span>
      <span class="mw-list__note">${[code, modeTexts(i18n).find((known) => known.mode === mode)?.label].filter((text) => text && text !== name).join(' · ')}</span>
    </span>
    <span class="teams-counts">
      ${counts.toFix > 0 && pill('warning', i18n.t('teams.countToFix', { n: counts.toFix }, '{n} to fix'))}
      <span class="mw-list__note">${i18n.t('teams.countComplete', { n: counts.complete }, '{n} complete')}</span>
    </span>
  </button>`

function renderMode(event: TeamEventView, vm: TeamsViewModel) {
  const { i18n, tournamentId } = vm
  const modes = modeTexts(i18n)
  // Without the right to change it, the choice is disabled but stays visible, so everybody can
  // read how teams are formed. The lock is separate and works through the lock scope and
  // data-lock-write.
  const isFixed = !vm.may(teamOperations.setMode)
  // Relies on the event's mode being one of those in modeTexts; any other value would make
  // current.label fail.
  const current = modes.find(({ mode }) => mode === event.mode)!
  const title = i18n.t('teams.formed', 'How teams are formed')
  return foldOut(
    { id: `mode-${event.code}`, title, note: current.label },
    html`
      <div class="mw-stack" role="radiogroup" aria-label="${title}" ${lockScope(tournamentId, TOURNAMENT_DATA)}>
        ${lockNotice({ i18n, tournamentId, phase: TOURNAMENT_DATA })}
        ${modes.map(
          ({ mode, label, help }) => html`
            <label class="mw-check teams-mode">
              <input type="radio" name="mode" value="${mode}" ${mode === event.mode && html`checked`} ${isFixed && html`disabled`} data-lock-write>
              <span><strong>${label}</strong><span class="mw-muted">${help}</span></span>
            </label>`,
        )}
      </div>`,
  )
}

/**
 * A score of 0 is shown as a dash, while 612 stays 612.
 */
const scoreText = (score: number) => score || '—'

const renderMember = ({ name, category, flagOk, score }: TeamMember, { i18n }: TeamsViewModel) => html`
  <li>
    <span class="teams-archer"><strong>${name}</strong> <span class="mw-muted">${category}</span></span>
    ${!flagOk && pill('warning', i18n.t('teams.notTicked', 'not ticked'))}
    <span class="mw-num">${scoreText(score)}</span>
  </li>`

/** What is to be done about a team. */
function noteOf({ status, members }: TeamView, { size, groups }: TeamEventView, { i18n }: TeamsViewModel) {
  // Only three statuses get a note; for the others the result is undefined and renderTeam draws no
  // paragraph. An incomplete team with 2 members in an event of size 3 reads "2 of 3 archers."
  const { t } = i18n
  if (status === 'incomplete') {
    return t('teams.note.incomplete', { have: members.length, need: size }, '{have} of {need} archers.')
  }
  if (status === 'mix') {
    const rule = compositionText(groups, i18n)
    return t('teams.note.mix', { rule }, 'The composition does not match the rule: {rule}.')
  }
  if (status !== 'flag') return
  // Names just the members whose flag is missing, so it is clear whose entry needs attention.
  const names = members
    .filter(({ flagOk }) => !flagOk)
    .map(({ name }) => name)
    .join(', ')
  return t('teams.note.flag', { names }, 'Not ticked for this team event: {names}. They would not be ranked.')
}

function originOf({ editable, named, code }: TeamView, { field }: TeamEventView, { i18n: { t } }: TeamsViewModel) {
  // The order matters: an editable team is called named before anything else is asked, and the
  // last line is left for named teams that cannot be edited here. Their club field is 3 for
  // EnCountry3 and 2 otherwise.
  if (editable) return t('teams.named', { code }, 'Named team · {code}')
  if (!named) return t('teams.club', { code }, 'Club · {code}')
  return t('teams.club2', { field: field === 'EnCountry3' ? 3 : 2, code }, 'Club {field} code · {code}')
}

function renderTeam(team: TeamView, event: TeamEventView, vm: TeamsViewModel) {
  const { t } = vm.i18n
  const { tone, text } = statusText(team.status, vm.i18n)
  const note = noteOf(team, event, vm)
  // Both conditions are needed: an editable team gets no buttons while its event is in a mode that
  // does not allow named teams.
  const isOurs = team.editable && allowsNamedTeams(event.mode)
  // data-key lets the create handler find the card of a new team, and the buttons carry countryId,
  // which the dialog and deletion use as the team's id. A subTeam number follows the name if it is
  // above 0, as in "Reds 2".
  return html`
    <article class="mw-card teams-team ${tone !== 'success' && `is-${tone}`}" data-key="${team.key}">
      <header class="mw-card__header">
        <div class="mw-list__text">
          <h3 class="mw-list__title">${team.name}${team.subTeam > 0 && ` ${team.subTeam}`}</h3>
          <span class="mw-list__note">${originOf(team, event, vm)}</span>
        </div>
        ${pill(tone, text)}
      </header>
      <ul class="teams-members">${team.members.map((member) => renderMember(member, vm))}</ul>
      ${note && html`<p class="mw-muted">${note}</p>`}
      <footer class="teams-total">
        <span class="mw-muted">${t('teams.total', 'Qualification total')}</span>
        <strong class="mw-num">${scoreText(team.total)}</strong>
      </footer>
      ${
        isOurs &&
        html`
          <div class="mw-row">
            ${vm.may(teamOperations.saveTeam) && html`<button class="mw-btn mw-btn--secondary" type="button" data-edit="${team.countryId}" data-lock-write>${t('teams.edit', 'Edit')}</button>`}
            ${vm.may(teamOperations.deleteTeam) && html`<button class="mw-btn mw-btn--ghost" type="button" data-delete="${team.countryId}" data-lock-write>${t('teams.delete', 'Delete')}</button>`}
          </div>`
      }
    </article>`
}

/**
 * The section stays in place when nobody is left over and then says so, which tells an empty
 * result from a missing one.
 */
const renderLoose = ({ loose }: TeamEventView, { i18n }: TeamsViewModel) => html`
  <section class="mw-card mw-card--flush">
    <header class="mw-card__header"><h3 class="mw-card__title">${i18n.t('teams.loose', 'Archers of the event in no team')}</h3></header>
    ${
      loose.length
        ? html`
          <ul class="mw-list">
            ${loose.map(
              ({ id, name, club, category, reason }) => html`
                <li class="mw-list__item" data-key="${id}">
                  <span class="mw-list__text">
                    <span class="mw-list__title">${name}</span>
                    <span class="mw-list__note">${[club, category].filter(Boolean).join(' · ')}</span>
                  </span>
                  ${pill('warning', reasonText(reason, i18n))}
                </li>`,
            )}
          </ul>`
        : html`<p class="mw-list__item mw-muted">${i18n.t('teams.looseNone', 'All archers of the event are in a team.')}</p>`
    }
  </section>`

function renderDetail(event: TeamEventView, vm: TeamsViewModel) {
  const { t } = vm.i18n
  const size = t('teams.rule', { size: event.size }, '{size} archers per team')
  // Gives 1 for a team whose tone is success and 0 for the rest, so ascending order puts teams
  // that need work first. The sort is stable and works on a copy: complete, mix, reserve becomes
  // mix, complete, reserve, and the state keeps its order.
  const isComplete = ({ status }: TeamView) => Number(statusText(status, vm.i18n).tone === 'success')
  // The mixed part is falsy for other events and is filtered out before joining, so no stray
  // separator appears.
  const rule = [size, event.mixed && t('teams.mixed', 'mixed'), compositionText(event.groups, vm.i18n)]
  // With the right to save, the create button is drawn in every mode but disabled where named
  // teams are not allowed; the mode choice right below can change that.
  return html`
    <section class="mw-card">
      <header class="mw-card__header">
        <div>
          <h2 class="mw-card__title">${event.name}</h2>
          <p class="mw-muted">${rule.filter(Boolean).join(' · ')}</p>
        </div>
        ${
          vm.may(teamOperations.saveTeam) &&
          html`<button class="mw-btn mw-btn--primary" type="button" data-role="create" data-lock-write ${!allowsNamedTeams(event.mode) && html`disabled`}>${icon(plusIcon)}${t('teams.create', 'Create a team')}</button>`
        }
      </header>
      ${renderMode(event, vm)}
    </section>
    ${
      event.teams.length
        ? html`<div class="mw-grid teams-grid">${event.teams.toSorted((a, b) => isComplete(a) - isComplete(b)).map((team) => renderTeam(team, event, vm))}</div>`
        : emptyState({ icon: renderIcon('teams'), title: t('teams.noTeam', 'No team yet for this event.') })
    }
    ${renderLoose(event, vm)}`
}

function renderContent(vm: TeamsViewModel): Html {
  const { t } = vm.i18n
  const { events } = vm.state
  const shown = vm.shown()
  // shown falls back to the first event, so it is undefined only if there are no events at all.
  if (!shown) {
    return emptyState({
      icon: renderIcon('teams'),
      title: t('teams.noEvents', 'This competition has no team event (Tournament › Rules › Events).'),
      action: eventsLink(vm.i18n),
    })
  }
  // Adds one count over all events, not just the selected one: toFix counts of 2, 0 and 1 give 3.
  const total = (count: keyof TeamEventView['counts']) => events.reduce((sum, { counts }) => sum + counts[count], 0)
  const [n, toFix, complete, loose] = [events.length, total('toFix'), total('complete'), total('loose')]
  // The optional third value turns a figure into a warning pill. It is set for teams to fix and
  // loose archers, and only above zero.
  const figures: [figure: number, label: string, isToReview?: boolean][] = [
    [toFix, t('teams.stat.toFix', { n: toFix }, '{n|team|teams} to fix'), toFix > 0],
    [loose, t('teams.stat.loose', { n: loose }, '{n|archer|archers} to check'), loose > 0],
    [complete, t('teams.stat.complete', { n: complete }, 'complete {n|team|teams}')],
    [n, t('teams.stat.events', { n }, 'team {n|event|events}')],
  ]
  // Comparing by identity marks the right event because shown returns an element of this same
  // list.
  return html`
    <p class="msc-stats teams-figures">${figures.map(([figure, label, isToReview]) => html`<span class="${isToReview && 'mw-pill mw-pill--warning'}"><strong>${figure}</strong> ${label}</span>`)}</p>
    <div class="teams-columns">
      <nav class="mw-card mw-card--flush mw-list" aria-label="${t('teams.events', 'Team events')}">
        ${events.map((event) => renderEvent(event, event === shown, vm))}
      </nav>
      <div class="mw-stack" data-key="${shown.code}">${renderDetail(shown, vm)}</div>
    </div>`
}

export function render(vm: TeamsViewModel): Html {
  const { t } = vm.i18n
  // Everything that changes sits inside the content block; the title and lead around it are not
  // part of bind's redraws.
  return competitionPage(
    vm,
    {
      title: t('teams.title', 'Teams'),
      lead: t(
        'teams.lead',
        'The teams of each team event, as they will be ranked. Name a team and choose its archers: Marwen writes the Ianseo codes and ticks for you, and checks the composition.',
      ),
      phase: 'participant',
      look: 'mw-page--wide teams',
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

/**
 * Expects the markup of render to be in the container already, since the content block is looked
 * up at once. Listeners sit on the container, outside the part that is redrawn, and pick their
 * targets by selector.
 */
export function bind(container: HTMLElement, vm: TeamsViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  const content = find(container, 'content')
  const draw = () => redraw(content, renderContent(vm))

  /** Says what became of a change that no dialog stands for. */
  async function announce(saving: Promise<unknown>, stored: string) {
    // Takes the running promise, not a function, so the change has already begun when this is
    // called.
    try {
      await saving
      toastService.success(stored)
    } catch (error) {
      // A dropped change brings no error message, but the content is still drawn again, because
      // the page may show a choice that was not stored.
      if (!isCoded(error, 'DROPPED')) toastService.error(failureText(error, i18n))
      draw()
    }
  }

  // Selecting only sets the code in the view model and notifies nobody, so the draw has to follow
  // here.
  on(container, 'click', '[data-event]', ({ dataset }) => {
    vm.select(dataset.event!)
    draw()
  })
  // Radio values are strings, while modes are compared as numbers. Success needs no draw here, as
  // stored rows reach the page through onChange.
  on(container, 'change', '[name=mode]', ({ value }) =>
    announce(vm.setMode(vm.shown()!, Number(value), container), t('teams.modeSaved', 'Saved.')),
  )
  on(container, 'click', '[data-role=create]', async () => {
    // The ids have to be taken before the dialog opens. Afterwards the new team is the editable
    // one not among them: with 900 before and 900 and 901 after, it is 901. If the dialog ends
    // without a new team, nothing is found and the page does not scroll.
    const before = vm.state.rows.namedTeams
    await openTeam(vm)
    const made = vm.shown()?.teams.find(({ countryId, editable }) => editable && !before.includes(countryId))
    if (made) content.querySelector(`[data-key="${made.key}"]`)?.scrollIntoView({ block: 'center' })
  })
  on(container, 'click', '[data-edit]', ({ dataset }) => openTeam(vm, Number(dataset.edit)))
  on(container, 'click', '[data-delete]', async ({ dataset }) => {
    const teamId = Number(dataset.delete)
    // The button was drawn from the shown event, so its team is looked up there. The name is read
    // before asking, for use as the title of the question.
    const { name } = vm.shown()!.teams.find(({ countryId }) => countryId === teamId)!
    const isConfirmed = await openConfirmDialog({
      i18n,
      title: name,
      message: t('teams.confirmDelete', 'Delete this team? Its archers go back to their club.'),
      confirmLabel: t('common.delete', 'Delete'),
      danger: true,
    })
    // Deletion begins only after the user confirms; a refusal leaves everything as it is, without
    // a message.
    if (isConfirmed) await announce(vm.deleteTeam(teamId), t('teams.deleted', 'Team deleted.'))
  })

  // Stored changes are drawn through this listener, which is why the success path in announce does
  // not draw.
  vm.onChange(container, draw)
  vm.follow(container)
}
