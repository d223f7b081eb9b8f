/*
 * Makes the table of functions that create the web repositories by name; a repository is created
 * when its function is called. A plain twin for each domain comes first, and the entries after it
 * replace those that need more than their operations, or add names of their own. The spread must
 * therefore stay on top, or the plain twins would win.
 */
import type { AppConfig } from '../../config'
import { ianseoLoginOperations } from '../../engine/access/ianseo-login.operations'
import { archerFileOperations } from '../../engine/archers/archer-files.operations'
import { PRIVACY_MODULE } from '../../engine/registrations/entry-privacy'
import { tournamentFileOperations } from '../../engine/tournament-files/tournament-files.operations'
import type { ApiClient } from '../../http/api-client'
import { buildersOf, type RepositoryBuilders } from '../contracts'
import { createAuthApiRepository } from './auth'
import { createClubBadgesApiRepository } from './club-badges'
import { askingFor, createApiTwin } from './operations'
import { createRegistrationApiRepository } from './registration'
import { createSessionApiRepository } from './session'
import { createSettingsApiRepository } from './settings'
import { createUpdateApiRepository } from './update'

/** The repositories of the web edition: operations of its API, and what some of them do besides. */
export const makeWebBuilders = (apiClient: ApiClient, appConfig: Partial<AppConfig> = {}): RepositoryBuilders => ({
  ...buildersOf((domain) => createApiTwin(apiClient, domain)),
  // Both sets of functions end up in one object; where a name is in both, the file operation
  // counts.
  archers: () => ({ ...createApiTwin(apiClient, 'archers'), ...askingFor(apiClient, archerFileOperations) }),
  auth: () => createAuthApiRepository({ apiClient }),
  clubBadges: () => createClubBadgesApiRepository({ apiClient }),
  // The same repository as for the settings, but its values are read and written under another
  // module name.
  entryPrivacy: () => createSettingsApiRepository({ apiClient, moduleName: PRIVACY_MODULE }),
  ianseoAuth: () => askingFor(apiClient, ianseoLoginOperations),
  registration: () => createRegistrationApiRepository({ apiClient }),
  settings: () => createSettingsApiRepository({ apiClient }),
  tournament: () => ({
    ...createApiTwin(apiClient, 'tournament'),
    ...askingFor(apiClient, tournamentFileOperations),
  }),
  session: () => createSessionApiRepository({ apiClient }),
  update: () => createUpdateApiRepository({ appConfig, apiClient }),
})
