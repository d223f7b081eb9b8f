import type { Database } from '../../db/database'
import type { SqliteClient } from '../../db/sqlite.client'
import { createSettingsStore } from '../../engine/settings/settings.store'
import type { SettingsRepository } from '../contracts'
import { createStoreTwin } from './operations'

export function createSettingsSqliteRepository({
  sqliteClient,
  moduleName,
  tournamentId,
}: {
  sqliteClient: Database & Partial<SqliteClient>
  moduleName?: string
  tournamentId?: number
}): SettingsRepository {
  const store = createSettingsStore(sqliteClient, moduleName, tournamentId)
  return {
    ...createStoreTwin(sqliteClient, 'settings'),
    ...store,
    async getStorageInfo() {
      const health = await sqliteClient.health?.()
      return { ...(await store.getStorageInfo()), runtimePath: health?.dbPath }
    },
  }
}
