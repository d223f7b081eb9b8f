import type { Database } from '../../../../core/db/database'
import { SETTINGS_MODULE_NAME } from '../../../../core/engine/settings.store'
import { createInstallationSettings } from './installation-settings'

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
export function createSignInSettings(db: Database) {
  const settings = createInstallationSettings(db, SETTINGS_MODULE_NAME, 'auth.')
  return {
    async read() {
      const values = await settings.read(Object.values(NAMES))
      return {
        enabled: isOn(values[NAMES.enabled]),
        marwenLogin: isOn(values[NAMES.marwenLogin]),
        recovery: values[NAMES.recovery] ?? '',
        recoveryUsed: values[NAMES.recoveryUsed] ?? '',
      }
    },
    turn: (name: 'enabled' | 'marwenLogin', on: boolean) => settings.write(NAMES[name], on ? '1' : '0'),
    write: (name: 'recovery' | 'recoveryUsed', value: string) => settings.write(NAMES[name], value),
  }
}
