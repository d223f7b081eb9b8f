import { beforeEach } from 'vitest'
import { createSignInSettingsStore } from '../../app/api/v1/features/auth/sign-in-settings.store'
import type { Database } from '../../app/core/db/database'

/** Switches sign-in off for each test, so that every request comes from the installation's owner. */
export const useOpenAccess = (db: Database) => beforeEach(() => createSignInSettingsStore(db).turn('enabled', false))
