import type { Database } from '../../../../core/db/database'
import type { ModulesParametersRow } from '../../../../core/db/schema'
import { placeholders } from '../../../../core/db/statements'
import { createSettingsStore } from '../../../../core/engine/settings/settings.store'
import { SETTINGS_MODULE_NAME } from '../../../../core/engine/settings/settings-place'

const NAMES = {
  enabled: 'auth.enabled',
  marwenLogin: 'auth.marwenLogin',
  /** The login of the account whose password can be reset from the server's configuration. */
  recovery: 'auth.recovery',
  /** The digest of the last value that allowed it: each counts once. */
  recoveryUsed: 'auth.recovery.used',
} as const

/** A switch that nobody has touched is on. */
const isOn = (value = '') => /^(|1|true|yes|on)$/i.test(value.trim())

/** How people sign in to an installation. */
export function createSignInSettingsStore(db: Database) {
  const settings = createSettingsStore(db)
  return {
    async read() {
      const names = Object.values(NAMES)
      const rows = await db.query<ModulesParametersRow>(
        `SELECT MpParameter, MpValue FROM ModulesParameters
         WHERE MpModule = ? AND MpTournament = 0 AND MpParameter IN (${placeholders(names)})`,
        [SETTINGS_MODULE_NAME, ...names],
      )
      const values = Object.fromEntries(rows.map(({ MpParameter, MpValue }) => [MpParameter, MpValue]))
      return {
        enabled: isOn(values[NAMES.enabled]),
        marwenLogin: isOn(values[NAMES.marwenLogin]),
        recovery: values[NAMES.recovery] ?? '',
        recoveryUsed: values[NAMES.recoveryUsed] ?? '',
      }
    },
    turn: (name: 'enabled' | 'marwenLogin', on: boolean) => settings.setSetting(NAMES[name], on ? '1' : '0'),
    write: (name: 'recovery' | 'recoveryUsed', value: string) => settings.setSetting(NAMES[name], value),
  }
}
