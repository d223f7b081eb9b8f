import type { Database } from '../../db/database'
import { PRIVACY_MODULE } from '../../engine/registrations/entry-privacy'
import type { Vault } from '../../engine/settings/link-codes'
import type { HostBackups, RemoteLink } from '../../platform/desktop-api'
import { buildersOf, type RepositoryBuilders } from '../contracts'
import { createArchersSqliteRepository } from './archers'
import { createAuthSqliteRepository } from './auth'
import { createClubBadgesSqliteRepository } from './club-badges'
import { createStoreTwin } from './operations'
import { createSessionSqliteRepository } from './session'
import { createSettingsSqliteRepository } from './settings'
import { createTournamentSqliteRepository } from './tournament'

export { createSettingsSqliteRepository }

/** The repositories of the desktop edition: the stores over the local database, and what some of them do besides. */
export const makeSqliteBuilders = (
  sqliteClient: Database,
  {
    remote,
    backups,
    vault,
    clubLogosUrl,
  }: { remote?: RemoteLink; backups?: HostBackups; vault?: Vault; clubLogosUrl?: string },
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
})
