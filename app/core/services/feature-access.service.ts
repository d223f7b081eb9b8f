import type { AuthService } from './auth.service'

/** The one place where router, menu and screens ask what the present user may do. */
export function createFeatureAccessService(authService: AuthService) {
  return {
    canAccessFeature: (feature: string) => authService.canAccessFeature(feature),
    canPerformAction: (action: string) => authService.canPerformAction(action),
  }
}

export type FeatureAccessService = ReturnType<typeof createFeatureAccessService>
