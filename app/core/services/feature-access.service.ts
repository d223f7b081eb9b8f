import { grantsAny } from '../engine/access/access-rules'
import { mayChangeInstallation, ownsInstallation } from '../engine/access/permission'
import type { Operation } from '../engine/operations/declare'
import type { AuthService } from './auth.service'

/** The one place where router, menu and screens ask what the present user may do. */
export function createFeatureAccessService(authService: AuthService) {
  return {
    canAccessFeature: (feature: string) => authService.canAccessFeature(feature),
    canPerformAction: (action: string) => authService.canPerformAction(action),
    canPerformActionOn: (action: string, tournamentId: number) => authService.canPerformActionOn(action, tournamentId),
    /** Asked before a control is drawn, with the code of the competition that it works on. */
    canAsk: (operation: Operation, code?: string) => authService.canAsk(operation, code),

    /**
     * Reads the user's rights anew where he has none on competitions that he could read: they go by the codes, and somebody
     * has changed one since.
     */
    async followCodes(codes: readonly string[]) {
      const { rules } = authService.getState()
      if (rules.length && !codes.every((code) => grantsAny(rules, code))) await authService.refresh()
    },

    /** The look, the preferences and the modules, which all competitions share. Until there is an owner, anybody's. */
    canChangeInstallation() {
      const state = authService.getState()
      return state.loaded && (state.setupRequired || mayChangeInstallation(state))
    },
    ownsInstallation() {
      const state = authService.getState()
      return state.loaded && ownsInstallation(state)
    },
  }
}

export type FeatureAccessService = ReturnType<typeof createFeatureAccessService>
