import type { Database } from '../../../../core/db/database'
import { placeholders } from '../../../../core/db/statements'
import { createSettingsStore, SETTINGS_MODULE_NAME } from '../../../../core/engine/settings.store'

const PARAMETERS = {
  enabled: 'auth.enabled',
  marwenLogin: 'auth.marwenLogin',
  /** The login of the account whose password can be reset from the server's configuration. */
  recovery: 'auth.recovery',
  /** The digest of the last value by which that was done: each counts once. */
  recoveryUsed: 'auth.recovery.used',
} as const
type Parameter = keyof typeof PARAMETERS

/** What was never stored is switched on. */
const isOn = (value = '') => !value.trim() || /^(1|true|yes|on)$/i.test(value.trim())

/** How people sign in to an installation. */
export function createSignInSettings(db: Database) {
  return {
    async read() {
      const names = Object.values(PARAMETERS)
      const rows = await db.query<{ MpParameter: string; MpValue: string }>(
        `SELECT MpParameter, MpValue FROM ModulesParameters
         WHERE MpModule = ? AND MpTournament = 0 AND MpParameter IN (${placeholders(names)})`,
        [SETTINGS_MODULE_NAME, ...names],
      )
      const stored = (parameter: Parameter) => rows.find((row) => row.MpParameter === PARAMETERS[parameter])?.MpValue
      return {
        enabled: isOn(stored('enabled')),
        marwenLogin: isOn(stored('marwenLogin')),
        recovery: stored('recovery') ?? '',
        recoveryUsed: stored('recoveryUsed') ?? '',
      }
    },

    write: (parameter: Parameter, value: string | boolean) =>
      createSettingsStore(db).setSetting(PARAMETERS[parameter], typeof value === 'boolean' ? Number(value) : value),
  }
}
export type SignInSettings = ReturnType<typeof createSignInSettings>
