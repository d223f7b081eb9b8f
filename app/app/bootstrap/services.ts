/*
 * Builds the first set of services in one pass and returns them together with the foundation they
 * stand on. The order of the constants follows their dependencies: toasts, configuration and app
 * state come first, then sign-in, then saving, which needs sign-in, then settings, which need
 * nearly all of these. The result is what `createScreenServices`, `startScreens` and `joinModules`
 * take as `services`, so a key removed here is missing there, too.
 */
import { createBackupService } from '../../core/backup/backup.service'
import type { EnvironmentConfig } from '../../core/config'
import type { RepositoryFactory } from '../../core/repositories/factory'
import { createAppStateService } from '../../core/services/app-state.service'
import { createAuthService } from '../../core/services/auth.service'
import { createConfigService } from '../../core/services/config.service'
import { createDeviceAuthService } from '../../core/services/device-authorization'
import { createFeatureAccessService } from '../../core/services/feature-access.service'
import { createOnboardingService } from '../../core/services/onboarding.service'
import { createSaveService } from '../../core/services/save.service'
import { createSaveStorage } from '../../core/services/save-storage'
import { createSessionService } from '../../core/services/session.service'
import { createSettingsService } from '../../core/services/settings.service'
import type { Services } from '../../core/ui/services'
import { createToastService } from '../../core/ui/toast/toast.service'

/**
 * What the edition must supply beforehand. `savingRepositories` is the one member that is not
 * passed on: it is split off in the parameters and reaches `saveService` alone, so other services
 * cannot pick the repositories with the shorter patience by mistake.
 */
interface Foundation
  extends Pick<
    Services,
    | 'runtime'
    | 'appConfig'
    | 'platform'
    | 'apiClient'
    | 'sqliteClient'
    | 'i18n'
    | 'repositoryFactory'
    | 'syncCoordinator'
  > {
  /** Repositories for what can be sent again: their requests give up sooner. */
  savingRepositories: RepositoryFactory
}

/** Builds what the frame and home need over the edition's transport, each service after those that it uses. */
export function createServices(
  { savingRepositories, ...foundation }: Foundation,
  environmentConfig: EnvironmentConfig,
) {
  const { runtime, appConfig, platform, apiClient, i18n, repositoryFactory } = foundation
  const toastService = createToastService({ i18n })
  const configService = createConfigService({ appConfig, environmentConfig, platform })
  const appStateService = createAppStateService({ runtime })
  // Only the web gets a device authorization; on the desktop the auth service receives null.
  const authService = createAuthService({
    repository: repositoryFactory.create('auth'),
    deviceAuthService: runtime === 'web' ? createDeviceAuthService({ configService }) : null,
  })

  const saveService = createSaveService({
    repositories: savingRepositories,
    authService,
    storage: createSaveStorage(new URL(appConfig.apiBaseUrl, location.href).href),
  })
  // Has to follow `saveService`, and to precede the backup and onboarding services below, which
  // are built on it.
  const settingsService = createSettingsService({
    repository: repositoryFactory.create('settings'),
    toastService,
    i18n,
    appStateService,
    configService,
    saveService,
  })
  const sessionService = createSessionService({ repository: repositoryFactory.create('session'), appStateService })

  return {
    ...foundation,
    toastService,
    configService,
    appStateService,
    saveService,
    settingsService,
    backupService: createBackupService({
      runtime,
      apiClient,
      settingsService,
      syncCoordinator: foundation.syncCoordinator,
    }),
    onboardingService: createOnboardingService(settingsService),
    sessionService,
    tournamentService: repositoryFactory.create('tournament'),
    authService,
    featureAccessService: createFeatureAccessService(authService),
  } satisfies Partial<Services>
}
