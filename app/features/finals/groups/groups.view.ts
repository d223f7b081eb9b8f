/*
 * Lists the finals groups of a tournament and carries out what can be done with them. Rows come
 * from renderGroups and carry a key, by which the handlers in bindGroups find the group again in
 * the view model's state. New and edited groups go to a form dialog and ties to a dialog of their
 * own. Generating and deleting first read the group's bracket, then ask through replaceBracket,
 * which is given the messages, the matches shot and the action to run. After either action the
 * view model is refreshed, so the list is drawn from what is stored.
 */
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import type { FinalsGroup } from '../../../core/engine/finals/groups/finals-groups'
import { phaseNamed } from '../../../core/engine/locks/locks'
import { operations } from '../../../core/engine/operations/domains'
import { on } from '../../../core/ui/dom'
import { emptyState } from '../../../core/ui/empty-state'
import { type Html, html } from '../../../core/ui/html'
import { icon, renderIcon } from '../../../core/ui/icons/icons'
import { lockScope } from '../../../core/ui/lock/lock-scope'
import { drawNotes } from '../draw-notes'
import type { FinalsViewModel } from '../finals.vm'
import { replaceBracket } from '../replace-bracket'
import { openGroup, typeText } from './group-dialog'
import { openTieOrder } from './tie-order-dialog'

/**
 * The code alone is not enough, as an individual and a team event may share one. Individual groups
 * get 0 and both team types 1: a mixed team group with code XM has the key 1/XM.
 */
const keyOf = ({ type, code }: FinalsGroup) => `${type === 'individual' ? 0 : 1}/${code}`

function renderGroup(vm: FinalsViewModel, group: FinalsGroup): Html {
  const { i18n, tournamentId } = vm
  const { t } = i18n
  const { code, label, type, numQualified, children, generated, sourceCodes } = group
  // The range of places each level decides, last one included: first rank 9 with 8 qualifiers
  // gives 9–16.
  const levels = children.map((level) => `${level.firstQualified}–${level.firstQualified + level.numQualified - 1}`)
  // Parts that don't apply are false and are filtered out before joining. The sources are named
  // only if one differs from the group's own code, since a group made of just its own event would
  // repeat the code.
  const notes = [
    code,
    typeText(type, i18n),
    `${numQualified} ${t('finals.config.qualifiers', 'qualifiers')}`,
    sourceCodes.some((source) => source !== code) && sourceCodes.join(' + '),
    levels.length > 0 && `${t('finals.config.classification', 'Classification')} ${levels.join(', ')}`,
  ]
  // Each button appears only if the user may carry out its operation, and the one for ties only on
  // individual groups. Ties and generating stand in a lock scope of their own, with the phases of
  // both finals, whereas the rest of the row falls under the scope of the tab.
  const { saveGroup, deleteGroup, generateGroup, setIndividualShootOff } = operations.finals
  return html`
    <li class="mw-list__item finals-group" data-key="${keyOf(group)}" data-group="${keyOf(group)}">
      <span class="mw-list__text">
        <span class="mw-list__title">${label}</span>
        <span class="mw-list__note">${notes.filter(Boolean).join(' · ')}</span>
      </span>
      <span class="mw-pill ${generated && 'mw-pill--success'}">${generated ? t('finals.config.generated', 'Generated') : t('finals.config.notGenerated', 'Not generated')}</span>
      <span class="mw-row" ${lockScope(tournamentId, phaseNamed('individualFinals'), phaseNamed('teamFinals'))}>
        ${type === 'individual' && vm.may(setIndividualShootOff) && html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="arbitrate" data-lock-write>${t('finals.actions.shootoff', 'Arbitrate ties')}</button>`}
        ${vm.may(generateGroup) && html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="generate" data-lock-write>${t('finals.actions.generate', 'Generate bracket')}</button>`}
      </span>
      <span class="mw-row">
        ${vm.may(saveGroup) && html`<button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-role="edit-group">${t('finals.actions.edit', 'Edit')}</button>`}
        ${vm.may(deleteGroup) && html`<button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="delete-group" aria-label="${t('finals.actions.delete', 'Delete')}: ${label}" data-lock-write>${icon(binIcon)}</button>`}
      </span>
    </li>`
}

/** Brackets that the organiser makes of one or more events, with those for the places after their cut. */
export function renderGroups(vm: FinalsViewModel): Html {
  const { t } = vm.i18n
  const { groups, context } = vm.state
  // Both are absent until the tab has been read for the first time. The edit dialog relies on the
  // context, so no button may be offered before that.
  if (!groups || !context) return html`<p class="mw-waiting" role="status">${t('shell.routeLoading', 'Loading…')}</p>`
  return html`
    <div class="finals-scroll">
      <section class="mw-card mw-card--flush">
        <header class="mw-card__header">
          <div>
            <h2 class="mw-card__title">${t('finals.config.groupsTitle', 'Finals groups')}</h2>
            <p class="mw-muted">${t('finals.config.help', 'Make one bracket of several events, and let archers who miss the cut shoot for the places after it.')}</p>
          </div>
          ${vm.may(operations.finals.createGroup) && html`<button class="mw-btn mw-btn--primary" type="button" data-role="new-group" data-lock-write>${icon(plusIcon)}${t('finals.config.newGroup', 'New finals group')}</button>`}
        </header>
        ${
          groups.length
            ? html`<ul class="mw-list">${groups.map((group) => renderGroup(vm, group))}</ul>`
            : emptyState({
                icon: renderIcon('finals'),
                title: t('finals.config.noGroups', 'No finals group configured yet.'),
              })
        }
      </section>
    </div>`
}

/**
 * Called once for the screen, not for each drawing. The handlers are bound by selector, so they
 * also serve rows that are drawn later.
 */
export function bindGroups(screen: HTMLElement, vm: FinalsViewModel) {
  const { i18n, tournamentId, toastService } = vm
  const { t } = i18n
  const service = vm.repositories.create('finals')

  function groupOf(control: Element): FinalsGroup {
    const key = control.closest<HTMLElement>('[data-group]')!.dataset.group
    // Looked up at the moment of the click, so that the handler gets the group as last read and
    // not as it was when the handlers were bound.
    return vm.state.groups!.find((group) => keyOf(group) === key)!
  }

  /** The group as its bracket stands now: what a new draw or a deletion takes away. */
  async function readBracket({ type, code }: FinalsGroup) {
    // Mixed teams are read from the team brackets too.
    const kind = type === 'individual' ? 'brackets' : 'teamBrackets'
    // Matches entered on this page may still be on their way to the store. Without waiting, the
    // number of shot matches and the warnings built on it could miss them.
    await vm.saveService.whenIdle()
    return vm.repositories.create(kind).detail(tournamentId, code, { archers: false })
  }

  on(screen, 'click', '[data-role=new-group]', () => openGroup(vm))
  on(screen, 'click', '[data-role=edit-group]', (button) => openGroup(vm, groupOf(button)))
  on(screen, 'click', '[data-role=arbitrate]', (button) => openTieOrder(vm, groupOf(button)))

  on(screen, 'click', '[data-role=generate]', async (button) => {
    const group = groupOf(button)
    const { code, label, type, generated, children } = group
    // Read before the question is put, because the notes and the number of shot matches describe
    // what the new draw replaces.
    const detail = await readBracket(group)
    // Generating covers the levels below the group as well, so the question names the group first
    // and then each of them.
    const names = [label, ...children.map(({ label }) => label)].join(', ')
    await replaceBracket(vm, {
      title: t('finals.actions.generate', 'Generate bracket'),
      messages: [
        ...(generated ? [t('finals.config.confirmGenerate', { names }, 'These are drawn again: {names}.')] : []),
        ...drawNotes(detail, i18n),
      ],
      shotMatches: detail.shotMatches,
      // Uses the number of shot matches handed in by replaceBracket and not the one read above,
      // and sends it with the request.
      async run(shotMatches) {
        const { targets } = await service.generateGroup(tournamentId, code, {
          teamEvent: Number(type !== 'individual'),
          shotMatches,
        })
        // One target for each bracket that was drawn, the levels included.
        const count = { count: targets.length }
        toastService.success(t('finals.config.generated.result', count, 'Bracket generated ({count} sub-bracket(s)).'))
        await vm.refresh()
      },
    })
  })

  on(screen, 'click', '[data-role=delete-group]', async (button) => {
    const group = groupOf(button)
    const { code, label, type } = group
    // The brackets below the group are deleted with it, so they are read here to be named in the
    // question.
    const { shotMatches, classification } = await readBracket(group)
    // Empty when there are no levels, and then the sentence about further deletions is left out.
    const names = classification.map(({ event }) => event.EvEventName).join(', ')
    await replaceBracket(vm, {
      title: t('finals.config.confirmDelete', { name: label }, 'Delete {name}'),
      messages: [
        t(
          'finals.config.deleteLoses',
          'The event is deleted with its ranking and its matches; the archers stay registered.',
        ),
        ...(names ? [t('finals.config.deleteBelow', { names }, 'Also deleted: {names}.')] : []),
      ],
      shotMatches,
      async run() {
        // The code needs the team flag beside it to tell which of two events with the same code is
        // meant.
        await service.deleteGroup(tournamentId, code, { teamEvent: Number(type !== 'individual') })
        toastService.success(t('finals.config.deleted', 'Finals group deleted.'))
        await vm.refresh()
      },
    })
  })
}
