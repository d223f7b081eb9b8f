import { type RoleSettings, rightsOperations } from '../../core/engine/access/rights.operations'
import { failureText } from '../../core/i18n/failures'
import { sendPageEvent } from '../../core/page-events'
import { askingFor } from '../../core/repositories/api/operations'
import { canManageUsers } from '../../core/services/auth.service'
import type { ServiceLocator } from '../../core/ui/services'
import { createTableState } from '../../core/ui/table/rows'

export type Draft = Record<string, RoleSettings>

export async function createAccountViewModel(locator: ServiceLocator) {
  const [i18n, authService, toastService] = [
    locator.get('i18n'),
    locator.get('authService'),
    locator.get('toastService'),
  ]
  const authState = await authService.refresh()
  const closed = { i18n, router: locator.get('router'), isSignInOff: !authState.authRequired }
  if (closed.isSignInOff || !canManageUsers(authState)) return closed

  const service = askingFor(locator.get('apiClient'), rightsOperations)
  const [users, catalogue, grid] = await Promise.all([
    authService.listUsers(),
    authService.getAclOptions(),
    service.getGrid(),
  ])
  const draftOf = ({ roles }: typeof grid): Draft =>
    Object.fromEntries(
      Object.entries(roles).map(([role, { modules, actions, chiefActions }]) => [
        role,
        structuredClone({ modules, actions, chiefActions }),
      ]),
    )
  const state = { users, grid, draft: draftOf(grid), isBusy: false, tab: 'users' as 'users' | 'roles' }

  return {
    i18n,
    authService,
    toastService,
    service,
    catalogue,
    state,
    table: createTableState(),

    async read() {
      // Whoever has just taken that right from himself is shown what is left to him.
      if (canManageUsers(authService.getState())) state.users = await authService.listUsers()
      else sendPageEvent('marwen:route-retry')
    },

    dropDraft() {
      state.draft = draftOf(state.grid)
    },
    /** Stores what the grid shows, or gives every role its shipped rights again. */
    async saveGrid(isReset = false) {
      state.isBusy = true
      try {
        state.grid = await (isReset ? service.resetGrid() : service.saveGrid({ roles: state.draft }))
        state.draft = draftOf(state.grid)
        toastService.success(i18n.t('account.roles.saved', 'Rights saved: everyone with a role was updated.'))
      } catch (error) {
        toastService.error(failureText(error, i18n))
      }
      state.isBusy = false
    },
  }
}
export type AccountViewModel = Extract<Awaited<ReturnType<typeof createAccountViewModel>>, { state: unknown }>
export type ClosedAccounts = Exclude<Awaited<ReturnType<typeof createAccountViewModel>>, AccountViewModel>
