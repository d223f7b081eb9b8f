/*
 * Wires up a second set of services from those that `createServices` made and returns them as a
 * plain object. `startScreens` and `createRestLoader` both hand that object to the locator's
 * `registerAll`, which is how screens get at them. Services that several others need are built
 * first and held in constants, so that all their users share one instance. The rest are created
 * directly in the returned object, from repositories or from the services passed in.
 */
import { discoverInstalledModules } from '../../core/modules/bridge/discovery'
import { createInstalledModulesSettings } from '../../core/modules/bridge/enabled-modules'
import { createPdfExportService } from '../../core/pdf/pdf-export.service'
import { createPrintsService } from '../../core/pdf/prints.service'
import { createAssistantService } from '../../core/services/assistant.service'
import { createCreationService } from '../../core/services/creation.service'
import { createDbConsistencyService } from '../../core/services/db-consistency.service'
import { createDeviceAuthService } from '../../core/services/device-authorization'
import { createDocService } from '../../core/services/doc.service'
import { createEntryPrivacyService } from '../../core/services/entry-privacy.service'
import { createIanseoAuthService } from '../../core/services/ianseo-auth.service'
import { createInscriptionsParticipantsSyncService } from '../../core/services/inscriptions-participants-sync.service'
import { createInscriptionsSyncService } from '../../core/services/inscriptions-sync.service'
import { liveServiceOf } from '../../core/services/live.service'
import { createReleaseService } from '../../core/services/release.service'
import { createResultsSyncService } from '../../core/services/results-sync.service'
import { createShellHealthService } from '../../core/services/shell-health.service'
import { createUpdateService } from '../../core/services/update.service'
import type { Services } from '../../core/ui/services'
import { ownModules } from '../../modules'
import type { createServices } from './services'

/** Builds the services that only screens other than home use, so that home need not wait for their code. */
export function createScreenServices(services: ReturnType<typeof createServices>) {
  // Taken out for the factories that get a chosen few dependencies; the others receive `services`
  // whole.
  const { appConfig, repositoryFactory, saveService, tournamentService } = services
  // Used twice below, on its own and inside `participantsSync`, so that both work with the same
  // instance.
  const inscriptionsSync = createInscriptionsSyncService({
    appConfig,
    repository: repositoryFactory.create('settings'),
  })
  // Built before the returned object because `printsService` needs it as well. The badges,
  // registrations and entry privacy are added here since `services` has none of them.
  const pdfExportService = createPdfExportService({
    ...services,
    clubBadges: repositoryFactory.create('clubBadges'),
    registrationService: repositoryFactory.create('registration'),
    entryPrivacyService: createEntryPrivacyService({
      entryPrivacyRepository: repositoryFactory.create('entryPrivacy'),
    }),
  })
  // `shellHealthService` gets this same instance, and `startScreens` fetches it from the locator
  // for `followUpdates`.
  const updateService = createUpdateService({ ...services, updateRepository: repositoryFactory.create('update') })
  // `satisfies` checks names and types against `Services` while the precise type is kept for
  // callers. The last entry depends on the runtime: on the desktop, the spread of `false` adds
  // nothing, so the key `ianseoAuthService` does not exist there at all.
  return {
    archersService: repositoryFactory.create('archers'),
    inscriptionsSync,
    participantsSync: createInscriptionsParticipantsSyncService({
      inscriptionsSync,
      onlineRegistrations: repositoryFactory.create('onlineRegistrations'),
      tournamentService,
    }),
    resultsSync: createResultsSyncService({
      appConfig,
      saveService,
      settings: repositoryFactory.create('settings'),
      publication: repositoryFactory.create('publication'),
    }),
    liveService: liveServiceOf(services),
    creationService: createCreationService(services),
    pdfExportService,
    printsService: createPrintsService({
      ...services,
      pdfExportService,
      day: repositoryFactory.create('day'),
      awards: repositoryFactory.create('awards'),
      records: repositoryFactory.create('records'),
    }),
    installedModules: {
      // Looks anew at each call, as `joinModules` does with its own `find`, so both start from the
      // same `ownModules`.
      discover: () => discoverInstalledModules({ ...services, own: ownModules }),
      ...createInstalledModulesSettings(services),
    },
    updateService,
    releaseService: createReleaseService(services),
    shellHealthService: createShellHealthService({ ...services, updateService }),
    dbConsistencyService: createDbConsistencyService(services),
    docService: createDocService(),
    assistantService: createAssistantService(services),
    ...(services.runtime === 'web' && {
      ianseoAuthService: createIanseoAuthService({
        ianseoAuthRepository: repositoryFactory.create('ianseoAuth'),
        deviceAuthService: createDeviceAuthService(services),
      }),
    }),
  } satisfies Partial<Services>
}
