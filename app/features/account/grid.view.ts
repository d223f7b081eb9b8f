/*
 * Draws the table of what each role grants and turns its controls into changes of the draft.
 * Rendering compares three things: the draft on screen, the grid as stored and the shipped
 * defaults. From these follow the marks, the warnings and which buttons can be used. Each control
 * carries its role and its area or action in data attributes, by which a listener finds the
 * settings to change. Every change is followed by a draw, since one cell can affect the headings
 * and the buttons as well.
 */
import type { AccessLevel } from '../../core/engine/access/access-rules'
import type { Area } from '../../core/engine/access/areas'
import type { RoleSettings } from '../../core/engine/access/rights.operations'
import { changedMeanwhile } from '../../core/i18n/failures'
import type { Translate } from '../../core/i18n/i18n'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { areaNames, levelNames } from '../../core/ui/people/right-names'
import { roleName } from '../../core/ui/people/role-names'
import type { AccountViewModel } from './account.vm'

/**
 * The keys are the action codes of the grid; an action that is added there needs an entry here for
 * its label.
 */
const actionNames = (t: Translate): Record<string, string> => ({
  'team.manage': t('account.roles.act.team', 'Manage the team (Team & devices)'),
  'greffe.checkin': t('account.roles.act.checkin', 'Check archers in at the desk'),
  'greffe.payment': t('account.roles.act.payment', 'Record payments'),
  'entries.addOnSite': t('account.roles.act.addOnSite', 'Add an archer on site'),
  'scorecards.check': t('account.roles.act.scorecards', 'Check scorecards'),
  'results.publish': t('account.roles.act.publish', 'Publish the results'),
  'referee.report': t('account.roles.act.report', "Write the referees' report"),
  'referee.sign': t('account.roles.act.sign', "Sign the referees' report"),
})

/** The order inside the lists says nothing. */
const isSame = (one: RoleSettings, other: RoleSettings) =>
  Object.entries(one.modules).every(([area, level]) => other.modules[area as Area] === level) &&
  [...one.actions].sort().join() === [...other.actions].sort().join() &&
  [...one.chiefActions].sort().join() === [...other.chiefActions].sort().join()

/** What each role grants, role by role and screen by screen. */
export function renderGrid({ state, i18n }: AccountViewModel): Html {
  const { t } = i18n
  const { grid, draft, disputed, isBusy } = state
  const roles = Object.keys(draft)
  const [areas, actions, levels] = [areaNames(t), actionNames(t), levelNames(t)]
  // The draft against the stored grid decides on saving and cancelling. Whether a reset is offered
  // depends on the stored grid alone, so unsaved edits do not enable it.
  const isChanged = roles.some((role) => !isSame(draft[role]!, grid.roles[role]!))
  const isCustom = roles.some((role) => grid.roles[role]!.custom)

  // A dispute lasts only while the two levels differ. With 2 in the draft and 0 stored the cell is
  // marked; choosing 0 settles it, and choosing 2 again brings the mark back.
  const isDisputed = (role: string, area: Area) =>
    draft[role]!.modules[area] !== grid.roles[role]!.modules[area] &&
    disputed.some((level) => level.role === role && level.area === area)
  const nameOf = (role: string, area: Area) => `${roleName(role, t)} · ${areas[area]}`

  // The dot compares the draft with the defaults, so it appears as soon as a cell is edited,
  // before saving.
  const heading = (role: string) => html`
    <th scope="col">${roleName(role, t)}${!isSame(draft[role]!, grid.roles[role]!.defaults) && html` <span title="${t('account.roles.changed', 'Changed on this install')}">●</span>`}</th>`
  const levelCell = (role: string, area: Area) => html`
    <td data-label="${roleName(role, t)}">
      <select class="mw-input" data-level="${area}" data-grid-role="${role}" aria-label="${nameOf(role, area)}" ${isDisputed(role, area) && html`aria-invalid="true"`}>
        ${levels.map((label, level) => html`<option value="${level}" ${draft[role]!.modules[area] === level && html`selected`}>${label}</option>`)}
      </select>
    </td>`
  const actionCell = (role: string, action: string) => {
    const { actions: held, chiefActions } = draft[role]!
    // An action shows as the chief's alone where the role can have a chief and only the chief's
    // list holds it. Its box stays unticked, because the box stands for everybody in the role.
    const isForChief = grid.chiefCapable.includes(role) && chiefActions.includes(action) && !held.includes(action)
    return html`
      <td data-label="${roleName(role, t)}">
        <label class="mw-check"><input type="checkbox" data-action="${action}" data-grid-role="${role}" aria-label="${`${roleName(role, t)} · ${actions[action]}`}" ${held.includes(action) && html`checked`}>${isForChief && html`<small class="mw-muted">${t('account.roles.chiefOnly', 'chief only')}</small>`}</label>
      </td>`
  }
  return html`
    <p class="mw-muted">${t('account.roles.hint', 'What each role gives on this install. A person added in Team & devices (account = licence number) gets these rights on the competition, here and in Pellick. Saving updates everyone at once.')}</p>
    <section class="mw-card mw-card--flush">
      <table class="mw-table account-grid">
        <thead><tr><th scope="col">${t('account.roles.screen', 'Screen')}</th>${roles.map(heading)}</tr></thead>
        <tbody>
          ${grid.modules.map((area) => html`<tr data-key="${area}"><th scope="row">${areas[area]}</th>${roles.map((role) => levelCell(role, area))}</tr>`)}
          <tr class="account-grid__title"><th scope="rowgroup" colspan="${roles.length + 1}">${t('account.roles.actions', 'Actions')}</th></tr>
          ${grid.actions.map((action) => html`<tr data-key="${action}"><th scope="row">${actions[action]}</th>${roles.map((role) => actionCell(role, action))}</tr>`)}
        </tbody>
      </table>
    </section>
    <div class="mw-row account-grid__save">
      ${disputed
        .filter(({ role, area }) => isDisputed(role, area))
        .map(
          ({ role, area }) =>
            html`<p class="mw-field__error" role="alert"><strong>${nameOf(role, area)}</strong> ${changedMeanwhile(levels[grid.roles[role]!.modules[area]], i18n)}</p>`,
        )}
      <button class="mw-btn mw-btn--primary" type="button" data-role="save-grid" ${isBusy && html`aria-busy="true"`} ${(!isChanged || isBusy) && html`disabled`}>${t('account.roles.save', 'Save the rights')}</button>
      <button class="mw-btn mw-btn--secondary" type="button" data-role="cancel-grid" ${!isChanged && html`disabled`}>${t('account.roles.cancel', 'Cancel changes')}</button>
      <button class="mw-btn mw-btn--ghost" type="button" data-role="reset-grid" ${!isCustom && html`disabled`}>${t('account.roles.reset', 'Back to the Marwen defaults')}</button>
    </div>`
}

/**
 * Listens on the root, which stays in place while its content is drawn again, so one call is
 * enough for the life of the page.
 */
export function bindGrid(root: HTMLElement, vm: AccountViewModel, draw: () => void) {
  const { state, i18n } = vm
  const { t } = i18n
  // Gives the draft's own object and not a copy, so that writing to it changes the state.
  const settingsOf = ({ dataset }: HTMLElement) => state.draft[dataset.gridRole!]!

  on<HTMLSelectElement>(root, 'change', '[data-level]', (select) => {
    // The value of a select is text. Stored as "2" it would differ from the number 2 in every
    // comparison, and the grid would count as changed.
    settingsOf(select).modules[select.dataset.level as Area] = Number(select.value) as AccessLevel
    draw()
  })
  on(root, 'change', '[data-action]', (box) => {
    const settings = settingsOf(box)
    const { action = '' } = box.dataset
    // Ticking a box again puts its action at the end, which isSame ignores by sorting. The chief's
    // list is left as it is.
    settings.actions = box.checked ? [...settings.actions, action] : settings.actions.filter((held) => held !== action)
    draw()
  })
  async function save(isReset?: boolean) {
    // The promise is awaited only after a draw: saveGrid sets isBusy before its first await, so
    // this draw already shows the button as busy. The second draw shows the outcome, which may be
    // a dispute.
    const saving = vm.saveGrid(isReset)
    draw()
    await saving
    draw()
  }
  // Wrapped, so that the clicked button does not arrive as isReset and turn saving into a reset.
  on(root, 'click', '[data-role=save-grid]', () => save())
  on(root, 'click', '[data-role=cancel-grid]', () => {
    vm.dropDraft()
    draw()
  })
  on(root, 'click', '[data-role=reset-grid]', async () => {
    const title = t('account.roles.reset', 'Back to the Marwen defaults')
    const message = t('account.roles.resetConfirm', 'Give every role back the rights shipped with Marwen?')
    // A reset is stored at once for every role, unlike the edits, which wait for the save button;
    // hence the question first.
    if (await openConfirmDialog({ i18n, title, message, danger: true })) await save(true)
  })
}
