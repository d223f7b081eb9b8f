import type { ApiClient } from '../../http/api-client'
import type { RepositoryBuilders } from '../contracts'
import { createAuthApiRepository } from './auth'
import { createSessionApiRepository } from './session'
import { createSettingsApiRepository } from './settings'
import { createTournamentApiRepository } from './tournament'

/** The repositories of the web edition, each a table of API routes. */
export const makeWebBuilders = (apiClient: ApiClient): RepositoryBuilders => ({
  auth: () => createAuthApiRepository({ apiClient }),
  settings: () => createSettingsApiRepository({ apiClient }),
  session: () => createSessionApiRepository({ apiClient }),
  tournament: () => createTournamentApiRepository({ apiClient }),
})
