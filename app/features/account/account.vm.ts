/*
 * Holds the data and the changes behind the administration of users and roles. A viewer who may
 * not manage users gets a small closed model, before any of the lists are asked for. For the
 * others, the grid is what the server is known to store and the draft is a separate copy that the
 * screen edits. Saving sends both, so that a change by somebody else is noticed, and then builds
 * the draft anew from the answer. The view draws from the shared state, which these methods change
 * without drawing themselves.
 */
import { grantsAny } from '../../core/engine/access/access-rules'
import type { Area } from '../../core/engine/access/areas'
import { type RoleGrid, type RoleSettings, rightsOperations } from '../../core/engine/access/rights.operations'
import { changedSince } from '../../core/engine/access/role-settings'
import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { sendPageEvent } from '../../core/page-events'
import { askingFor } from '../../core/repositories/api/operations'
import type { ManagedAccount } from '../../core/repositories/auth.contract'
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
  // With sign-in switched off there are no accounts to manage, which the view explains differently
  // from missing rights.
  const closed = { i18n, router: locator.get('router'), isSignInOff: !authState.authRequired }
  if (closed.isSignInOff || !canManageUsers(authState)) return closed

  const service = askingFor(locator.get('apiClient'), rightsOperations)
  const [tournaments, users, catalogue, grid] = await Promise.all([
    locator.get('tournamentService').listTournaments(),
    authService.listUsers(),
    authService.getAclOptions(),
    service.getGrid(),
  ])
  // The clone matters: without it an edit in the draft would change the grid too, and nothing
  // would ever look changed.
  const draftOf = ({ roles }: typeof grid): Draft =>
    Object.fromEntries(
      Object.entries(roles).map(([role, { modules, actions, chiefActions }]) => [
        role,
        structuredClone({ modules, actions, chiefActions }),
      ]),
    )
  const state = {
    users,
    grid,
    draft: draftOf(grid),
    /** The levels that somebody else has changed meanwhile, too. */
    disputed: [] as { role: string; area: Area }[],
    isBusy: false,
    tab: 'users' as 'users' | 'roles',
  }

  /** Takes over what somebody else has stored, so that the next save replaces it knowingly. */
  function dispute({ roles }: Pick<RoleGrid, 'roles'>) {
    // Only the grid takes the stored levels; the draft keeps the user's own. If the grid had 1,
    // the draft has 2 and somebody stored 0, the grid becomes 0. The next save then sends 0 as the
    // former level and 2 as the new one.
    state.disputed = Object.entries(roles).flatMap(([role, { modules }]) => {
      Object.assign(state.grid.roles[role]!.modules, modules)
      return Object.keys(modules).map((area) => ({ role, area: area as Area }))
    })
  }

  return {
    i18n,
    authService,
    toastService,
    service,
    catalogue,
    state,
    table: createTableState(),

    /** The codes of the competitions that somebody can open, by which the list finds him. */
    codesOf: ({ authAdmin, rules }: ManagedAccount) =>
      tournaments.map(({ ToCode }) => ToCode).filter((code) => authAdmin || grantsAny(rules, code)),

    async read() {
      // Whoever has just taken that right from himself is shown what is left to him.
      if (canManageUsers(authService.getState())) state.users = await authService.listUsers()
      else sendPageEvent('marwen:route-retry')
    },

    // Goes back to the grid, which after a dispute already holds the levels that somebody else
    // stored.
    dropDraft() {
      state.draft = draftOf(state.grid)
      state.disputed = []
    },
    /** Stores what the grid shows, or gives every role its shipped rights again. */
    async saveGrid(isReset = false) {
      // A copy, because edits go on in state.draft during the request and have to be told from
      // what was sent.
      const sent = structuredClone(state.draft)
      state.isBusy = true
      try {
        // The former settings go along, for the server to compare with what it has stored.
        state.grid = await (isReset
          ? service.resetGrid()
          : service.saveGrid({ roles: sent, was: { roles: draftOf(state.grid) } }))
        const stored = draftOf(state.grid)
        // What was changed while that was under way stays.
        const lines = Object.entries(state.draft).map(([role, settings]) => [
          role,
          changedSince(sent[role]!, settings, stored[role]!),
        ])
        state.draft = Object.fromEntries(lines)
        state.disputed = []
        toastService.success(i18n.t('account.roles.saved', 'Rights saved: everyone with a role was updated.'))
      } catch (error) {
        // A conflict shows no message here: the disputed levels are marked in the grid. In either
        // case of failure the draft stays for another try.
        if (isCoded(error, 'CHANGED_MEANWHILE')) dispute(error.stored as Pick<RoleGrid, 'roles'>)
        else toastService.error(failureText(error, i18n))
      }
      // Reached after failures as well, since the catch above ends them; otherwise the save button
      // would stay disabled.
      state.isBusy = false
    },
  }
}
/**
 * Both types follow from what the function returns, told apart by the state property.
 */
export type AccountViewModel = Extract<Awaited<ReturnType<typeof createAccountViewModel>>, { state: unknown }>
export type ClosedAccounts = Exclude<Awaited<ReturnType<typeof createAccountViewModel>>, AccountViewModel>
