import { backupOperations } from '../../core/backup/backup.operations'
import { createSqliteClient } from '../../core/db/sqlite.client'
import { isCoded } from '../../core/errors'
import { createApiClient } from '../../core/http/api-client'
import { createI18n } from '../../core/i18n/i18n'
import { withModuleName } from '../../core/modules/bridge/module-failures'
import { once } from '../../core/once'
import { onPageEvent, sendPageEvent } from '../../core/page-events'
import { createPlatformAdapter } from '../../core/platform/platform-adapter'
import { createRepositoryFactory, loadStores } from '../../core/repositories/factory'
import { keepFormerChoices } from '../../core/services/former-choices'
import { createServiceLocator } from '../../core/services/locator'
import { selectedTournamentOf } from '../../core/services/session.service'
import { readPreference } from '../../core/storage/shell-preferences'
import { listenForPalette } from '../../core/ui/command-palette/listen'
import type { FeatureDescriptor } from '../../core/ui/feature'
import { initFormControls } from '../../core/ui/form/form-controls'
import { initHelpTooltips } from '../../core/ui/help-tooltip/help-tooltip'
import { createAppShell } from '../../core/ui/layout/app-shell'
import { createRouter } from '../../core/ui/router/router'
import type { Services } from '../../core/ui/services'
import { createAppConfig, createEnvironmentConfig } from '../config/config'
import { loadBundledReleaseInfo } from '../config/release-info'
import { createFeatureRegistry } from './feature-registry'
import { approachGates } from './gates'
import { followNewRelease } from './new-release'
import { createRouteRegistry } from './route-registry'
import { detectRuntime } from './runtime'
import { registerServiceWorker } from './service-worker'
import { createServices } from './services'
import { isUnattended, startAgainIfUnattended } from './unattended'

/** A connection that died on the way out of the hall is given up for a new one. */
const SAVE_MILLISECONDS = 20_000

/** The screen of an address, or home. */
const screenAt = (address: string, features: readonly FeatureDescriptor[]) =>
  features.find(({ path }) => path === address.slice(1).split('?')[0]) ?? features.find(({ id }) => id === 'dashboard')!

/** Takes the page from an empty mount element to the running system, in both editions. */
export async function bootApplication({ mountElementId }: { mountElementId: string }) {
  initHelpTooltips()
  const runtime = detectRuntime()
  followNewRelease()
  // Whoever else hears of it gives up first what belongs to the former one.
  onPageEvent('marwen:database-replaced', () => queueMicrotask(() => location.reload()))

  const apiClient = createApiClient(createEnvironmentConfig())
  const passGates = approachGates({ runtime, apiClient })
  const features = createFeatureRegistry().filter(({ service }) => !service || window.MARWEN_CONFIG?.[service])
  // What follows needs this code soon. One that does not come is asked for again then.
  const early = [screenAt(location.hash, features).load(), runtime === 'desktop' && loadStores()]
  Promise.allSettled(early)

  const i18n = createI18n()
  const [releaseInfo] = await Promise.all([
    loadBundledReleaseInfo({ runtime }),
    i18n.setLocale(readPreference('locale') ?? i18n.detectBrowserLocale()),
  ])
  initFormControls(i18n)

  const environmentConfig = createEnvironmentConfig({ releaseInfo })
  const appConfig = createAppConfig({ runtime, environmentConfig })
  const platform = createPlatformAdapter({ runtime, appConfig })
  const sqliteClient = createSqliteClient({ runtime })
  const { remote, backups, vault } = platform
  const syncCoordinator =
    sqliteClient && remote ? (await loadStores()).createSyncCoordinator({ remote, db: sqliteClient }) : null
  const sync = syncCoordinator ?? undefined
  const repositoryFactory = await createRepositoryFactory({
    apiClient,
    sqliteClient,
    appConfig,
    remote,
    sync,
    backups,
    vault,
    clubLogosUrl: appConfig.clubLogosUrl,
  })
  const savingClient = createApiClient({ ...appConfig, patience: SAVE_MILLISECONDS })
  const savingRepositories = await createRepositoryFactory({ apiClient: savingClient, sqliteClient, sync, vault })

  const foundation = {
    runtime,
    appConfig,
    platform,
    apiClient,
    sqliteClient,
    i18n,
    syncCoordinator,
    repositoryFactory,
    savingRepositories,
  }
  const services = createServices(foundation, environmentConfig)
  const initialized = Promise.all([services.settingsService.initialize(), services.authService.initialize()])
  // Where the gates stay shut, they say why.
  initialized.catch(() => {})
  if (!(await passGates({ mountElementId, i18n }))) return startAgainIfUnattended()

  const locator = createServiceLocator<Services>(services)
  /** Loads what all screens need but the first ones. */
  const loadRest = once(async () => {
    const { startScreens } = await i18n.withTexts(import('./start-screens'))
    return startScreens(services, locator, routes)
  })
  const routes = createRouteRegistry(features, loadRest)
  const shell = createAppShell({ mountElementId, routes, ...services })
  const awaitRoute = async (path: string) => (await loadRest()).awaitRoute(path)
  const router = locator.register(
    'router',
    createRouter({ shell, routes, locator, awaitRoute, onClosed: startAgainIfUnattended, ...services }),
  )

  onPageEvent('marwen:auth-refresh', async () =>
    sendPageEvent('marwen:auth-changed', await services.authService.refresh()),
  )
  onPageEvent('marwen:database-replaced', services.saveService.giveUp)
  onPageEvent('marwen:file-saved', ({ name, title, isAgain }) =>
    services.toastService.success({
      title,
      message: isAgain
        ? i18n.t(
            'toast.fileSavedAgain',
            { name },
            '{name} is in your downloads once more. The newest one is the right one.',
          )
        : i18n.t('toast.fileSaved', { name }, '{name} is in your downloads.'),
    }),
  )
  await initialized
  // What a screen started and did not catch is told to the user.
  window.addEventListener('unhandledrejection', ({ reason }) =>
    services.toastService.error(withModuleName(reason, i18n)),
  )
  // Its mark is about the selected competition, on screens about none, too.
  if (syncCoordinator) await services.sessionService.load().catch(() => {})
  syncCoordinator?.setSources({
    selectedTournament: () => selectedTournamentOf(services.sessionService.getState()),
    user: () => services.authService.getState().user?.user ?? '',
  })
  await services.saveService.start()
  shell.mount()
  listenForPalette(async () => {
    await loadRest()
    locator.get('commandPalette').open()
  })
  // Nothing that follows loads before the first screen stands.
  await router.start().catch(() => {})
  // At once, before their user opens something else. Not for those who could save nothing in it.
  if (!isUnattended() && services.featureAccessService.canChangeInstallation()) openOnboarding(services)
  await nextPicture()

  registerServiceWorker({ runtime })
  keepFormerChoices(foundation)
  // By the time that somebody has read it, the next one opens at once.
  document.fonts.ready.then(loadRest).catch(() => {})
  syncCoordinator?.start()
  if (isUnattended()) return
  const copyOnce = once(() => copyCompetitions(services))
  const copyIfPermitted = () => services.featureAccessService.canAsk(backupOperations.create, '') && copyOnce()
  copyIfPermitted()
  // Whoever has that right may sign in only now.
  onPageEvent('marwen:auth-changed', copyIfPermitted)
}

/** Until the browser has painted; a window that nobody sees paints nothing. */
const nextPicture = () =>
  new Promise((painted) => {
    requestAnimationFrame(() => setTimeout(painted))
    setTimeout(painted, 1000)
  })

/** Where that shows that the desktop's file is damaged, its user is told, and offered the copies from before. */
async function copyCompetitions({ backupService, i18n }: ReturnType<typeof createServices>) {
  const failure = await backupService.runStartupBackupIfEnabled()
  if (!isCoded(failure, 'DATABASE_DAMAGED')) return
  const { offerRecovery } = await i18n.withTexts(import('../../core/ui/recovery/offer-recovery'))
  await offerRecovery(i18n)
}

/** Asks the first questions, whose code hardly any start needs. */
async function openOnboarding(services: ReturnType<typeof createServices>) {
  const { onboardingService, settingsService, i18n } = services
  if (!onboardingService.shouldShowOnStartup()) return
  const isFirst = !onboardingService.getState().firstShownAt
  const { openOnboardingModal } = await i18n.withTexts(import('../../core/ui/onboarding/onboarding'))
  // At once, before its user opens something else.
  await openOnboardingModal(services)
  // The language of whoever installs Marwen becomes everybody's, until another one is chosen.
  if (isFirst && onboardingService.shouldShowOnStartup()) await settingsService.setMany({ locale: i18n.getLocale() })
}
