import type { Database } from '../../db/database'
import { deleteRows, placeholders } from '../../db/statements'
import { createSettingsStore } from '../../engine/settings/settings.store'
import { SETTINGS_MODULE_NAME, SETTINGS_TOURNAMENT_ID } from '../../engine/settings/settings-place'
import type { SessionRepository } from '../contracts'
import { createStoreTwin } from './operations'

/** The fields that last beyond the page; they stand among the rows of the settings. */
const SESSION_PARAMETER_KEYS = ['selectedTournamentId', 'selectedSessionOrder'] as const

const clearSelection = SESSION_PARAMETER_KEYS.map((key) =>
  deleteRows('ModulesParameters', {
    MpModule: SETTINGS_MODULE_NAME,
    MpTournament: SETTINGS_TOURNAMENT_ID,
    MpParameter: key,
  }),
)

export function createSessionSqliteRepository({ sqliteClient }: { sqliteClient: Database }): SessionRepository {
  const settings = createSettingsStore(sqliteClient)
  return {
    ...createStoreTwin(sqliteClient, 'session'),

    // Every screen asks for the selection: the settings beside it, logos among them, stay where they are.
    async getSessionState() {
      const rows = await sqliteClient.query<{ MpParameter: string; MpValue: string }>(
        `SELECT MpParameter, MpValue FROM ModulesParameters
         WHERE MpModule = ? AND MpTournament = ? AND MpParameter IN (${placeholders(SESSION_PARAMETER_KEYS)})`,
        [SETTINGS_MODULE_NAME, SETTINGS_TOURNAMENT_ID, ...SESSION_PARAMETER_KEYS],
      )
      return Object.fromEntries(rows.map(({ MpParameter, MpValue }) => [MpParameter, MpValue]))
    },

    /** A record without a selection forgets the stored one, as it does on the web. */
    async setSessionState(next) {
      const held = SESSION_PARAMETER_KEYS.filter((key) => next[key] !== undefined)
      if (held.length) await settings.setMany(held.map((key) => [key, String(next[key] ?? '')]))
      else await sqliteClient.transaction(clearSelection)
      return next
    },
  }
}
