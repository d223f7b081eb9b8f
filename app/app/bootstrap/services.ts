import { createBackupService } from '../../core/backup/backup.service'
import type { EnvironmentConfig } from '../../core/config'
import { createPdfExportService } from '../../core/pdf/pdf-export.service'
import type { RepositoryFactory } from '../../core/repositories/factory'
import { createAppStateService } from '../../core/services/app-state.service'
import { createAuthService } from '../../core/services/auth.service'
import { createConfigService } from '../../core/services/config.service'
import { createCreationService } from '../../core/services/creation.service'
import { createDbConsistencyService } from '../../core/services/db-consistency.service'
import { createDeviceAuthService } from '../../core/services/device-authorization'
import { createEntryPrivacyService } from '../../core/services/entry-privacy.service'
import { createFeatureAccessService } from '../../core/services/feature-access.service'
import { createInscriptionsParticipantsSyncService } from '../../core/services/inscriptions-participants-sync.service'
import { createInscriptionsSyncService } from '../../core/services/inscriptions-sync.service'
import { createOnboardingService } from '../../core/services/onboarding.service'
import { createSaveService } from '../../core/services/save.service'
import { createSaveStorage } from '../../core/services/save-storage'
import { createSessionService } from '../../core/services/session.service'
import { createSettingsService } from '../../core/services/settings.service'
import { createShellHealthService } from '../../core/services/shell-health.service'
import type { Services } from '../../core/ui/services'
import { createToastService } from '../../core/ui/toast/toast.service'

interface Foundation
  extends Pick<
    Services,
    'runtime' | 'appConfig' | 'platform' | 'apiClient' | 'sqliteClient' | 'i18n' | 'repositoryFactory'
  > {
  /** The same repositories for what can go again: their requests give up sooner. */
  savingRepositories: RepositoryFactory
}

/** Builds every service over the edition's transport, each after those that it uses. */
export function createServices(
  { savingRepositories, ...foundation }: Foundation,
  environmentConfig: EnvironmentConfig,
) {
  const { runtime, appConfig, platform, apiClient, i18n, repositoryFactory } = foundation
  const toastService = createToastService({ i18n })
  const configService = createConfigService({ appConfig, environmentConfig, platform })
  const appStateService = createAppStateService({ runtime })
  const authService = createAuthService({
    repository: repositoryFactory.create('auth'),
    deviceAuthService: runtime === 'web' ? createDeviceAuthService({ configService }) : null,
  })

  const saveService = createSaveService({
    repositories: savingRepositories,
    authService,
    storage: runtime === 'web' ? createSaveStorage(new URL(appConfig.apiBaseUrl, location.href).href) : undefined,
  })
  const settingsService = createSettingsService({
    repository: repositoryFactory.create('settings'),
    toastService,
    i18n,
    appStateService,
    configService,
    saveService,
  })
  const sessionService = createSessionService({ repository: repositoryFactory.create('session'), appStateService })
  const tournamentService = repositoryFactory.create('tournament')
  const inscriptionsSync = createInscriptionsSyncService({
    appConfig,
    repository: repositoryFactory.create('settings'),
  })

  return {
    ...foundation,
    toastService,
    configService,
    appStateService,
    saveService,
    settingsService,
    backupService: createBackupService({ runtime, apiClient, settingsService }),
    onboardingService: createOnboardingService(settingsService),
    sessionService,
    tournamentService,
    archersService: repositoryFactory.create('archers'),
    inscriptionsSync,
    participantsSync: createInscriptionsParticipantsSyncService({
      inscriptionsSync,
      onlineRegistrations: repositoryFactory.create('onlineRegistrations'),
      tournamentService,
    }),
    creationService: createCreationService({ i18n, toastService, settingsService, sessionService, tournamentService }),
    pdfExportService: createPdfExportService({
      tournamentService,
      clubBadges: repositoryFactory.create('clubBadges'),
      registrationService: repositoryFactory.create('registration'),
      saveService,
      sessionService,
      settingsService,
      entryPrivacyService: createEntryPrivacyService({
        entryPrivacyRepository: repositoryFactory.create('entryPrivacy'),
      }),
      i18n,
    }),
    authService,
    featureAccessService: createFeatureAccessService(authService),
    shellHealthService: createShellHealthService(foundation),
    dbConsistencyService: createDbConsistencyService(foundation),
  } satisfies Partial<Services>
}
