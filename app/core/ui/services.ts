import type { BackupService } from '../backup/backup.service'
import type { AppConfig, Runtime } from '../config'
import type { SqliteClient } from '../db/sqlite.client'
import type { ApiClient } from '../http/api-client'
import type { I18n } from '../i18n/i18n'
import type { ListedModule } from '../modules/bridge/discovery'
import type { InstalledModulesSettings } from '../modules/bridge/enabled-modules'
import type { PdfExportService } from '../pdf/pdf-export.service'
import type { PrintsService } from '../pdf/prints.service'
import type { PlatformAdapter } from '../platform/platform-adapter'
import type { Repositories } from '../repositories/contracts'
import type { RepositoryFactory } from '../repositories/factory'
import type { SyncCoordinator } from '../repositories/linked/sync-coordinator'
import type { AppStateService } from '../services/app-state.service'
import type { AssistantService } from '../services/assistant.service'
import type { AuthService } from '../services/auth.service'
import type { ConfigService } from '../services/config.service'
import type { CreationService } from '../services/creation.service'
import type { DbConsistencyService } from '../services/db-consistency.service'
import type { DocService } from '../services/doc.service'
import type { FeatureAccessService } from '../services/feature-access.service'
import type { IanseoAuthService } from '../services/ianseo-auth.service'
import type { InscriptionsParticipantsSyncService } from '../services/inscriptions-participants-sync.service'
import type { InscriptionsSyncService } from '../services/inscriptions-sync.service'
import type { LiveService } from '../services/live.service'
import type { createServiceLocator } from '../services/locator'
import type { OnboardingService } from '../services/onboarding.service'
import type { ReleaseService } from '../services/release.service'
import type { ResultsSyncService } from '../services/results-sync.service'
import type { SaveService } from '../services/save.service'
import type { SessionService } from '../services/session.service'
import type { SettingsService } from '../services/settings.service'
import type { ShellHealthService } from '../services/shell-health.service'
import type { UpdateService } from '../services/update.service'
import type { CommandPalette } from './command-palette/command-palette'
import type { Router } from './router/router'
import type { ToastService } from './toast/toast.service'

/** Every service that start-up registers, by name. */
export interface Services {
  runtime: Runtime
  appConfig: AppConfig
  platform: PlatformAdapter
  apiClient: ApiClient
  /** The local database of the desktop; the web has none. */
  sqliteClient: SqliteClient | null
  i18n: I18n
  repositoryFactory: RepositoryFactory
  /** Brings changes to the web edition to which a desktop is linked; the web has none. */
  syncCoordinator: SyncCoordinator | null
  toastService: ToastService
  appStateService: AppStateService
  /** What people type and change goes through it. */
  saveService: SaveService
  settingsService: SettingsService
  onboardingService: OnboardingService
  sessionService: SessionService
  /** The repository itself: screens ask of competitions what it offers. */
  tournamentService: Repositories['tournament']
  /** The repository itself, as with competitions. */
  archersService: Repositories['archers']
  creationService: CreationService
  inscriptionsSync: InscriptionsSyncService
  participantsSync: InscriptionsParticipantsSyncService
  resultsSync: ResultsSyncService
  liveService: LiveService
  configService: ConfigService
  backupService: BackupService
  pdfExportService: PdfExportService
  printsService: PrintsService
  authService: AuthService
  featureAccessService: FeatureAccessService
  /** Registered on the web alone. */
  ianseoAuthService: IanseoAuthService
  /** Those that this installation has, and which of them it uses. */
  installedModules: InstalledModulesSettings & { discover(): Promise<ListedModule[]> }
  shellHealthService: ShellHealthService
  updateService: UpdateService
  releaseService: ReleaseService
  dbConsistencyService: DbConsistencyService
  /** The guides. */
  docService: DocService
  /** The online help, which may be out of reach. */
  assistantService: AssistantService
  router: Router
  commandPalette: CommandPalette
}

export type ServiceLocator = ReturnType<typeof createServiceLocator<Services>>
