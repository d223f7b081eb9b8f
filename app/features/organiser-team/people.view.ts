/*
 * Renders the people of a team as a table with one column per entry of TEAM_ROLES, and the chips
 * that filter it. renderPeople asks the view model for the visible members and hands each to
 * renderMember, which puts together the role cells, the devices and the action buttons. Nothing
 * here listens to events or changes state: the markup carries input names and data attributes that
 * identify the member, the role, the device or the action.
 */
import tickIcon from 'lucide-static/icons/check.svg?raw'
import judgeIcon from 'lucide-static/icons/gavel.svg?raw'
import qrIcon from 'lucide-static/icons/qr-code.svg?raw'
import phoneIcon from 'lucide-static/icons/smartphone.svg?raw'
import removeIcon from 'lucide-static/icons/user-round-minus.svg?raw'
import type { TeamMember } from '../../core/engine/access/organiser-team.operations'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { roleName } from '../../core/ui/people/role-names'
import { isFixed, ownRoles, TEAM_ROLES, type TeamViewModel } from './organiser-team.vm'

export function renderFilter(vm: TeamViewModel): Html {
  const { state, view, i18n } = vm
  const { t } = i18n
  // A role that nobody holds gets no chip. Counts come from all items, not from the visible ones,
  // so choosing a chip does not change them. If three members hold [a], [a, b] and [], the chips
  // read Everyone 3, a 2, b 1: a member counts once under each of his roles, and the sum need not
  // match the total.
  const roles = TEAM_ROLES.filter((role) => state.items.some((member) => member.roles.includes(role)))
  const chip = (value: string, label: string, count: number) => html`
    <label class="mw-chip"><input type="radio" name="filter" value="${value}" ${view.filter === value && html`checked`}>${label} · ${count}</label>`
  return html`
    <div class="mw-row team-filter" role="radiogroup" aria-label="${t('team.filter', 'Filter')}">
      ${chip('all', t('team.all', 'Everyone'), state.items.length)}
      ${roles.map((role) => chip(role, roleName(role, t), state.items.filter((member) => member.roles.includes(role)).length))}
    </div>`
}

/** A tick below its heading; on a phone, which has none, a chip with its name. */
function roleCell(vm: TeamViewModel, member: TeamMember, role: string): Html {
  const { t } = vm.i18n
  const label = roleName(role, t, member.chief)
  // All three conditions matter: a judge's other roles stay checkboxes, and so does the referee
  // cell of a judge whose roles lack it. The one remaining case becomes a link to the officials,
  // with no input to tick.
  const isJudge = member.isJudge && role === 'referee' && member.roles.includes(role)
  const title = isJudge && t('team.fromOfficials', 'Comes from the list of officials: change it there.')
  return html`
    <td class="team-role">${
      isJudge
        ? html`<a class="mw-chip" href="#/tournament?view=officials" title="${title}">${icon(judgeIcon)}<span class="team-role__name">${label}</span><span class="mw-visually-hidden"> ${title}</span></a>`
        : html`<label class="mw-chip" title="${label}"><input type="checkbox" name="role" value="${role}" aria-label="${`${label} · ${member.name}`}" ${vm.isTicked(member, role) && html`checked`} ${isFixed(member, role) && html`disabled`}>${icon(tickIcon)}<span class="team-role__name">${label}</span></label>`
    }</td>`
}

function renderDevices({ devices, mayUnpair }: TeamMember, { i18n: { t } }: TeamViewModel): Html {
  if (!devices.length) return html`<span class="mw-muted">${t('team.noDevice', 'No phone yet')}</span>`
  // The visible text is the same on each button, so the aria-label adds the device's name. A
  // device with an empty label goes by the general word for it.
  const unpair = t('team.unpair', 'Unpair')
  return html`
    <ul>
      ${devices.map(({ id, label }) => {
        const name = label || t('team.device', 'Device')
        return html`<li data-key="${id}">${name} ${mayUnpair && html`<button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-unpair="${id}" aria-label="${`${unpair}: ${name}`}">${unpair}</button>`}</li>`
      })}
    </ul>`
}

function renderMember(vm: TeamViewModel, member: TeamMember): Html {
  const { t } = vm.i18n
  const { user, name, enabled, chief } = member
  // Undefined means that the roles hold on every competition, not just this one. Such a member
  // gets a note saying so, and neither the personal QR nor the remove button.
  const hasOwn = ownRoles(member) !== undefined
  // A condition that fails leaves false in the list, which filter(Boolean) takes out before the
  // notes are drawn.
  const notes = [
    t('team.licence', { licence: user }, 'Licence {licence}'),
    chief && roleName('referee', t, chief),
    !hasOwn && t('profile.rights.allCompetitions', 'All competitions'),
    !enabled && t('team.disabled', 'Account disabled'),
  ]
  // The button states just the action, in data-role; whom it concerns stands in data-user on the
  // surrounding row.
  const action = (role: string, svg: string, label: string) => html`
    <button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-role="${role}" title="${label}" aria-label="${`${label}: ${name || user}`}">${icon(svg)}<span>${label}</span></button>`
  // Pairing hangs on the owner and an enabled account, whatever the roles; the personal QR and the
  // removal need roles of one's own. A judge gets no remove button.
  return html`
    <tr data-user="${user}" data-key="${user}">
      <th scope="row"><span class="team-name"><span>${name || user}</span><span class="mw-muted team-notes">${notes.filter(Boolean).map((note) => html`<span>${note}</span> `)}</span></span></th>
      ${TEAM_ROLES.map((role) => roleCell(vm, member, role))}
      <td class="team-devices">${renderDevices(member, vm)}</td>
      <td class="team-actions">
        ${hasOwn && vm.canInvite && action('personal', qrIcon, t('team.personalQr', 'Personal QR'))}
        ${vm.isOwner && enabled && action('pair', phoneIcon, t('team.pairing.show', 'Pair a phone'))}
        ${hasOwn && !member.isJudge && action('remove', removeIcon, t('team.remove', 'Remove'))}
      </td>
    </tr>`
}

/** Those whom the list lacks: an organiser learns how many they are, and the owner alone who. */
function renderOthers({ state: { others }, isOwner, i18n: { t } }: TeamViewModel) {
  if (!others) return false
  return html`<p class="mw-muted">${t('team.others', { count: others }, 'Accounts with rights written by hand that can work here, too: {count}.')} ${isOwner && html`<a href="#/account">${t('nav.userAdmin', 'Users and rights')}</a>`}</p>`
}

/** Everybody with his roles and phones: a row, or a card on a phone. */
export function renderPeople(vm: TeamViewModel): Html {
  const { t } = vm.i18n
  const people = vm.visibleItems()
  // Head and rows both go through TEAM_ROLES in the same order, which keeps each tick under its
  // heading. The closing note about roles on every competition appears only if one of the visible
  // people has such roles.
  return html`
    <section class="mw-card mw-card--flush">
      ${
        people.length
          ? html`
            <table class="mw-table team-table">
              <thead><tr>
                <th scope="col">${t('team.col.person', 'Person')}</th>
                ${TEAM_ROLES.map((role) => html`<th scope="col" class="team-role"><span>${roleName(role, t)}</span></th>`)}
                <th scope="col">${t('team.col.devices', 'Devices')}</th>
                <th scope="col"><span class="mw-visually-hidden">${t('team.col.actions', 'Actions')}</span></th>
              </tr></thead>
              <tbody>${people.map((member) => renderMember(vm, member))}</tbody>
            </table>`
          : emptyState({
              icon: renderIcon('account'),
              title: vm.state.others
                ? t('team.emptyOfRoles', 'Nobody has a role yet. Invite your team with a QR code or a licence number.')
                : t('team.empty', 'Nobody yet. Invite your team with a QR code or a licence number.'),
            })
      }
    </section>
    ${renderOthers(vm)}
    ${people.some((member) => !ownRoles(member)) && html`<p class="mw-muted">${t('team.allCompetitions', 'Roles on every competition: change them from the users screen.')} ${vm.isOwner && html`<a href="#/account">${t('nav.userAdmin', 'Users and rights')}</a>`}</p>`}`
}
