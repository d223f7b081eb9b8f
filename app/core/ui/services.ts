import type { I18n } from '../i18n/i18n'
import type { RepositoryFactory } from '../repositories/factory'
import type { AppStateService } from '../services/app-state.service'
import type { createServiceLocator } from '../services/locator'
import type { SessionService } from '../services/session.service'
import type { SettingsService } from '../services/settings.service'

/** Every service that start-up registers, by name. */
export interface Services {
  i18n: I18n
  repositoryFactory: RepositoryFactory
  appStateService: AppStateService
  settingsService: SettingsService
  sessionService: SessionService
}

export type ServiceLocator = ReturnType<typeof createServiceLocator<Services>>
