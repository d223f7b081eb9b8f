import type { DeviceAuthorization } from '../../core/services/device-authorization'
import type { ServiceLocator } from '../../core/ui/services'

/** How far the sign-in with a Marwen account has come. */
export interface MarwenFlow {
  isWaiting?: boolean
  /** Nothing until the account server has given a code. */
  authorization?: DeviceAuthorization
  problem?: string
}

interface LoginState {
  /** How somebody signs in at a linked desktop. */
  method: 'password' | 'marwen'
  flow: MarwenFlow
  /** Of the Marwen account that first launch is done with, once it has approved. */
  accessToken?: string
}

export async function createLoginViewModel(locator: ServiceLocator) {
  const authService = locator.get('authService')
  const authState = await authService.refresh()
  return {
    authService,
    router: locator.get('router'),
    i18n: locator.get('i18n'),
    toastService: locator.get('toastService'),
    platform: locator.get('platform'),
    authState,
    recovery: authState.setupRequired ? { resetAvailable: false, user: null } : await authService.getRecoveryStatus(),
    /** The screen that was asked for. */
    returnTo: new URLSearchParams(location.hash.split('?')[1]).get('return') || '/dashboard',
    state: { method: 'password', flow: {} } as LoginState,
    /** Empty where the installation knows no account server: then there are no Marwen accounts either. */
    authBaseUrl: locator.get('configService').getEnvironmentConfig().authBaseUrl,
  }
}
export type LoginViewModel = Awaited<ReturnType<typeof createLoginViewModel>>
