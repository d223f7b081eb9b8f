/*
 * Reads and writes the parameters of one module through /module-preferences. Module and
 * competition are bound at creation, though a call may name another competition. The two functions
 * written here replace any of the same name in the plain twin.
 */
import type { Wanted } from '../../engine/settings/parameters'
import type { ModuleParameter } from '../../engine/settings/settings.store'
import { SETTINGS_MODULE_NAME, SETTINGS_TOURNAMENT_ID } from '../../engine/settings/settings-place'
import type { ApiClient } from '../../http/api-client'
import { dataOf } from '../../http/http-client'
import type { SettingsRepository } from '../contracts'
import { createApiTwin } from './operations'

export const createSettingsApiRepository = ({
  apiClient,
  moduleName = SETTINGS_MODULE_NAME,
  tournamentId: boundTournament = SETTINGS_TOURNAMENT_ID,
}: {
  apiClient: ApiClient
  moduleName?: string
  tournamentId?: number
}): SettingsRepository => ({
  ...createApiTwin(apiClient, 'settings'),

  async getAllSettings(tournamentId = boundTournament, wanted?: Wanted) {
    const query = new URLSearchParams({ module: moduleName, tournamentId: String(tournamentId) })
    // Each list of names becomes one parameter, joined by commas; without `wanted` the query does
    // not narrow anything.
    for (const [which, names] of Object.entries(wanted ?? {})) query.set(which, names.join(','))
    const rows = await dataOf<ModuleParameter[]>(apiClient.get(`/module-preferences?${query}`))
    // If a parameter came twice, the later row would count.
    return Object.fromEntries(rows.map(({ parameter, value }) => [parameter, value]))
  },

  async setSetting(key, value, tournamentId = boundTournament) {
    // The server gets text, the caller gets back the value as given: true is sent as 'true' and
    // answered as true.
    const values = { [key]: String(value) }
    await apiClient.post('/module-preferences', { module: moduleName, tournamentId, values })
    return { settingKey: key, settingValue: value }
  },

  getStorageInfo: async () => ({
    storageDriver: 'api-v1-mariadb-modules-parameters',
    storageKey: `${moduleName}:${boundTournament}`,
    runtimePath: '/api/v1/module-preferences',
  }),
})
