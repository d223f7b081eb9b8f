import { canManageUsers } from '../services/auth.service'
import { selectedTournamentOf } from '../services/session.service'
import type { NavConditions } from './feature'
import type { Services } from './services'

/** What the present user may do, as far as entries of the menu depend on it. */
export function navConditionsOf({
  authService,
  sessionService,
}: {
  authService: Pick<Services['authService'], 'getState' | 'canPerformActionOn'>
  sessionService: Pick<Services['sessionService'], 'getState'>
}): NavConditions {
  const selected = selectedTournamentOf(sessionService.getState())
  return {
    canManageUsers: canManageUsers(authService.getState()),
    managesTeam: selected > 0 && authService.canPerformActionOn('team.manage', selected),
  }
}
