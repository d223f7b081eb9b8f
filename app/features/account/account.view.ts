/*
 * Draws the administration of users and roles, or a notice where it is closed to the viewer. The
 * view model comes in two shapes, and the one without state gets the notice and no listeners.
 * Otherwise the page frame is rendered once, and each later change goes through a single draw
 * function that renders the content area again from the shared state. The user table lives outside
 * that markup: it is created into an empty element after the content is drawn, and the role grid
 * gets the same draw function for its own changes.
 */
import './account.css'
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import { grantsAny } from '../../core/engine/access/access-rules'
import type { ManagedAccount } from '../../core/repositories/auth.contract'
import { find, on, redraw } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { pageHeader } from '../../core/ui/page-header'
import { roleName } from '../../core/ui/people/role-names'
import { signInOff } from '../../core/ui/people/sign-in-off'
import { searchField } from '../../core/ui/search-field'
import { createTable } from '../../core/ui/table/table'
import { tabPanel, tabs } from '../../core/ui/tabs'
import type { AccountViewModel, ClosedAccounts } from './account.vm'
import { bindGrid, renderGrid } from './grid.view'
import { openUser } from './user-dialog'

export { createAccountViewModel as createViewModel } from './account.vm'

type ViewModel = AccountViewModel | ClosedAccounts
/**
 * The two shapes are told apart by the state property alone, so a closed view model must not gain
 * one.
 */
const isClosed = (vm: ViewModel): vm is ClosedAccounts => !('state' in vm)

function renderClosed({ isSignInOff, router, i18n: { t } }: ClosedAccounts): Html {
  return html`
    <div class="mw-page">
      ${pageHeader({ title: t('account.admin.title', 'Users and ACL') })}
      ${
        isSignInOff
          ? signInOff(t, router)
          : emptyState({
              icon: renderIcon('account'),
              title: t('account.notAllowed.title', 'Not available'),
              text: t('account.notAllowed.body', 'You need user administration rights to open this screen.'),
            })
      }
    </div>`
}

/**
 * The users element stays empty here; bindAccounts puts the table into it.
 */
const renderUsers = ({ table, i18n: { t } }: AccountViewModel): Html => html`
  <div class="mw-toolbar">
    ${searchField(t('account.admin.search', 'Name, login or competition'), table.query)}
    <div class="mw-toolbar__end"><button class="mw-btn mw-btn--primary" type="button" data-role="add">${icon(plusIcon)}${t('account.admin.newUser', 'New user')}</button></div>
  </div>
  <section class="mw-card mw-card--flush"><div data-role="users" data-kept></div></section>`

/**
 * Serves both the first rendering and every later draw, so it must depend on nothing but the view
 * model.
 */
function renderContent(vm: AccountViewModel): Html {
  const { state, i18n } = vm
  const { t } = i18n
  return html`
    ${tabs({
      id: 'account',
      label: t('account.admin.title', 'Users and ACL'),
      selected: state.tab,
      tabs: [
        { id: 'users', label: t('account.admin.users', 'Users'), count: state.users.length },
        { id: 'roles', label: t('account.roles.title', 'Roles and rights') },
      ],
    })}
    ${tabPanel('account', state.tab, state.tab === 'users' ? renderUsers(vm) : renderGrid(vm))}`
}

export function render(vm: ViewModel): Html {
  if (isClosed(vm)) return renderClosed(vm)
  const { t } = vm.i18n
  return html`
    <div class="mw-page">
      ${pageHeader({
        title: t('account.admin.title', 'Users and ACL'),
        lead: t('account.admin.subtitle', 'Root users can create users and assign Ianseo-compatible rights.'),
      })}
      <div class="mw-stack" data-role="content">${renderContent(vm)}</div>
    </div>`
}

/** What somebody may do, in a few words. */
function rightsOf({ authAdmin, roles, rules, managed }: ManagedAccount, { i18n: { t } }: AccountViewModel): string {
  // An owner's roles and rules are not looked at.
  if (authAdmin) return t('team.roles.owner', 'Owner')
  const everywhere = t('profile.rights.allCompetitions', 'All competitions')
  // Rules count as written by hand only where the account is not managed and they grant something;
  // otherwise the roles are listed.
  if (!managed && grantsAny(rules)) {
    // Rules that grant nothing are left out. An empty pattern, * or % reads as all competitions,
    // while T27* stays as it is.
    const patterns = rules
      .filter((rule) => grantsAny([rule]))
      .map(({ pattern }) => pattern.replace(/^[*%]?$/, everywhere))
    return `${t('account.admin.byHand', 'Written by hand')} (${patterns.join(', ')})`
  }
  const held = roles.map(({ name, code, roles: given, chief, tournamentId }) => {
    // A role without a competition holds everywhere; one with a competition shows its name, or its
    // code where the name is empty.
    const where = tournamentId ? name || code : everywhere
    return `${given.map((role) => roleName(role, t, chief)).join(', ')} (${where})`
  })
  return held.join(' · ') || t('account.roles.none', 'None')
}

export function bind(container: HTMLElement, vm: ViewModel) {
  if (!isClosed(vm)) bindAccounts(container, vm)
}

function bindAccounts(container: HTMLElement, vm: AccountViewModel) {
  const { state, i18n } = vm
  const { t } = i18n
  const content = find(container, 'content')
  // Set only while the users tab is shown.
  let table: ReturnType<typeof createTable<ManagedAccount>> | undefined

  /** An account may take a moment to open, in which somebody clicks again. */
  let isEditing = false
  // Opens the dialog for an account, or for a new one when none is given. The flag is released in
  // finally, since a dialog that fails would otherwise block every later one.
  async function edit(account?: ManagedAccount) {
    if (isEditing) return
    isEditing = true
    await openUser(vm, account).finally(() => {
      isEditing = false
    })
    // Saved or not: somebody else may have changed it meanwhile.
    await vm.read().catch(() => {})
    draw()
  }
  // The options come from a function, so that each call takes state.users as it is then: vm.read()
  // puts a new array there.
  const createUsersTable = () =>
    createTable<ManagedAccount>(find(content, 'users'), () => ({
      i18n,
      label: t('account.admin.users', 'Users'),
      state: vm.table,
      rows: state.users,
      idOf: ({ user }) => user,
      columns: [
        {
          id: 'name',
          label: t('account.fields.name', 'Display name'),
          value: ({ name, user }) => name || user,
          width: 12,
        },
        { id: 'user', label: t('account.fields.login', 'Login'), value: ({ user }) => user, width: 9 },
        {
          id: 'rights',
          label: t('account.admin.rights', 'Rights'),
          value: (account) => rightsOf(account, vm),
          // Lets a search for a competition's code find the people who can open it, though the
          // column does not show those codes.
          searched: (account) => vm.codesOf(account).join(' '),
          width: 20,
          grows: true,
        },
        {
          id: 'state',
          label: t('account.admin.state', 'State'),
          value: ({ enabled }) =>
            enabled ? t('account.fields.enabled', 'Enabled') : t('account.admin.disabled', 'Disabled'),
          width: 7,
        },
      ],
      open: edit,
    }))

  // The content has to be drawn first, as the table needs its element. Leaving the users tab drops
  // the table together with that element, and coming back creates a new one, which takes up
  // vm.table again.
  function draw() {
    redraw(content, renderContent(vm))
    if (state.tab !== 'users') table = undefined
    else if (table) table.redraw()
    else table = createUsersTable()
  }

  on<HTMLElement>(container, 'click', '[data-tab]', ({ dataset }) => {
    state.tab = dataset.tab as typeof state.tab
    draw()
  })
  // The roles tab has no table to search.
  on(container, 'input', '[data-role=search]', ({ value }) => table?.search(value))
  // The wrapper keeps the clicked element from being passed to edit as an account.
  on(container, 'click', '[data-role=add]', () => edit())
  bindGrid(container, vm, draw)
  // The markup from render has no table yet; this first draw creates it.
  draw()
}
