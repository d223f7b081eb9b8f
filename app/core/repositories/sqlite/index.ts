import type { AppConfig } from '../../config'
import type { Database } from '../../db/database'
import { PRIVACY_MODULE } from '../../engine/registrations/entry-privacy'
import type { Vault } from '../../engine/settings/link-codes'
import type { HostBackups, RemoteLink } from '../../platform/desktop-api'
import { buildersOf, type RepositoryBuilders } from '../contracts'
import { createSyncCoordinator, type SyncCoordinator } from '../linked/sync-coordinator'
import { createArchersSqliteRepository } from './archers'
import { createAuthSqliteRepository } from './auth'
import { createClubBadgesSqliteRepository } from './club-badges'
import { createStoreTwin } from './operations'
import { createSessionSqliteRepository } from './session'
import { createSettingsSqliteRepository } from './settings'
import { createTournamentSqliteRepository } from './tournament'
import { createUpdateSqliteRepository } from './update'

export { createSettingsSqliteRepository, createSyncCoordinator }

/** What the desktop's host offers its repositories. */
export interface HostServices {
  /** The desktop's link to a web edition, and what sees that changes get there. */
  remote?: RemoteLink
  sync?: SyncCoordinator
  /** Makes copies of the desktop's database. */
  backups?: HostBackups
  /** Seals what only this computer may read of the desktop's database. */
  vault?: Vault
  /** Where the desktop finds the logos of clubs. */
  clubLogosUrl?: string
  /** Tells the running version. */
  appConfig?: Partial<AppConfig>
}

const buildersOver = (
  sqliteClient: Database,
  { remote, backups, vault, clubLogosUrl, appConfig = {} }: HostServices,
): RepositoryBuilders => ({
  ...buildersOf((domain) => createStoreTwin(sqliteClient, domain)),
  archers: () => createArchersSqliteRepository(sqliteClient),
  auth: () => createAuthSqliteRepository({ remote }),
  clubBadges: () => createClubBadgesSqliteRepository(sqliteClient, clubLogosUrl),
  entryPrivacy: () => createSettingsSqliteRepository({ sqliteClient, moduleName: PRIVACY_MODULE }),
  ianseoAuth: undefined,
  settings: () => createSettingsSqliteRepository({ sqliteClient, vault }),
  tournament: () => createTournamentSqliteRepository(sqliteClient, backups),
  session: () => createSessionSqliteRepository({ sqliteClient }),
  update: () => createUpdateSqliteRepository({ appConfig, sqliteClient }),
})

/** The repositories of the desktop edition: the stores over the local database, and what some of them do besides. */
export function makeSqliteBuilders(sqliteClient: Database, host: HostServices): RepositoryBuilders {
  const builders = buildersOver(sqliteClient, host)
  const { sync } = host
  if (!sync) return builders
  const linked = Object.entries(builders).map(([name, build]) => {
    const over = (db: Database) => buildersOver(db, host)[name as keyof RepositoryBuilders]!() as object
    return [name, build && (() => sync.wrap(name, build() as object, over))]
  })
  return Object.fromEntries(linked) as RepositoryBuilders
}
