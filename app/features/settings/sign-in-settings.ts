import type { ApiClient } from '../../core/http/api-client'
import { dataOf } from '../../core/http/http-client'

/** How people get into the web edition. */
export interface SignInSettings {
  enabled: boolean
  /** Marwen accounts may sign in. */
  marwenLogin: boolean
  accounts: number
  /** Those who are enabled. */
  admins: number
  /** Turned on by this very question, since Ianseo asks for a sign-in. */
  alignedFromIanseo: boolean
}

/** Nothing for those who may not know. */
export const readSignInSettings = (apiClient: Pick<ApiClient, 'get'>): Promise<SignInSettings | null> =>
  dataOf(apiClient.get<SignInSettings>('/auth/settings')).catch(() => null)
