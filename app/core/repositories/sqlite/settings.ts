/*
 * Joins two stores over one database into a single settings repository. The checked operations are
 * spread first, then a store bound to one module and competition, whose functions replace those of
 * the same name.
 */
import type { Database } from '../../db/database'
import type { SqliteClient } from '../../db/sqlite.client'
import type { Vault } from '../../engine/settings/link-codes'
import { createParametersStore, createSettingsStore } from '../../engine/settings/settings.store'
import type { SettingsRepository } from '../contracts'
import { createStoreTwin } from './operations'

export function createSettingsSqliteRepository({
  sqliteClient,
  moduleName,
  tournamentId,
  vault,
}: {
  sqliteClient: Database & Partial<SqliteClient>
  moduleName?: string
  tournamentId?: number
  vault?: Vault
}): SettingsRepository {
  const store = createSettingsStore(sqliteClient, moduleName, tournamentId, vault)
  return {
    ...createStoreTwin(sqliteClient, 'settings', async () => createParametersStore(sqliteClient, vault)),
    ...store,
    async getStorageInfo() {
      // A database without `health` leaves `runtimePath` undefined, and the rest is still
      // answered.
      const health = await sqliteClient.health?.()
      return { ...(await store.getStorageInfo()), runtimePath: health?.dbPath }
    },
  }
}
