import type { Database } from '../../db/database'
import { createSettingsStore } from '../../engine/settings.store'
import type { SessionRepository } from '../contracts'

/** The fields that last beyond the page; they stand among the rows of the settings. */
const SESSION_PARAMETER_KEYS = ['selectedTournamentId', 'selectedSessionOrder'] as const

export function createSessionSqliteRepository({ sqliteClient }: { sqliteClient: Database }): SessionRepository {
  const settings = createSettingsStore(sqliteClient)
  return {
    async getSessionState() {
      const stored = await settings.getAllSettings()
      return Object.fromEntries(SESSION_PARAMETER_KEYS.filter((key) => key in stored).map((key) => [key, stored[key]]))
    },
    async setSessionState(next) {
      const held = SESSION_PARAMETER_KEYS.filter((key) => next[key] !== undefined)
      if (held.length) await settings.setMany(held.map((key) => [key, String(next[key] ?? '')]))
      // A record without a selection forgets the stored one, as it does on the web.
      else await settings.reset(undefined, (parameter) => !SESSION_PARAMETER_KEYS.some((key) => key === parameter))
      return next
    },
  }
}
