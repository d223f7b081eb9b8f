import type { Operation } from '../engine/operations/declare'
import type { AuthService } from './auth.service'

/** The one place where router, menu and screens ask what the present user may do. */
export function createFeatureAccessService(authService: AuthService) {
  return {
    canAccessFeature: (feature: string) => authService.canAccessFeature(feature),
    canPerformAction: (action: string) => authService.canPerformAction(action),
    /** Asked before a control is drawn, with the code of the competition that it works on. */
    canAsk: (operation: Operation, code?: string) => authService.canAsk(operation, code),
  }
}

export type FeatureAccessService = ReturnType<typeof createFeatureAccessService>
