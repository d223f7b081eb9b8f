import { guardAccess } from '../access/guard'
import { guardLocks } from '../access/locks'
import type { Guard } from '../lib/api'
import type { Route } from '../lib/routes'
import { app } from './app/app.routes'
import { auth } from './auth/auth.routes'
import { health } from './health/health.routes'
import { modulePreferences } from './module-preferences/module-preferences.routes'
import { roles } from './roles/roles.routes'
import { sessions } from './sessions/sessions.routes'
import { setup } from './setup/setup.routes'
import { tournaments } from './tournaments/tournaments.routes'

/** Every request that a route takes passes these, in their order, before its handler runs; a refusal is thrown. */
export const guards: Guard[] = [guardAccess, guardLocks]

export { admitLong } from '../access/guard'

/** Routes are tried in this order, and the first that matches answers. */
const FAMILIES = [
  'setup',
  'auth',
  'roles',
  'profile',
  'sessions',
  'qualifications',
  'lookup',
  'entries',
  'categories',
  'registrations',
  'tournaments',
  'prefs',
  'module-preferences',
  'installed-modules',
  'health',
  'organizer',
  'rules',
  'results',
  'devices',
  'update',
  'release',
  'finals',
  'round-robin',
  'zedazire',
  'league',
  'greffe',
  'participants',
  'beursault',
  'ffta',
  'awards',
  'teams',
  'field-plan',
  'tv',
  'badges',
  'run-archery',
  'final-report',
  'records',
  'backups',
  'ianseo-auth',
  'app',
  'sync',
] as const

const declared: Partial<Record<(typeof FAMILIES)[number], Route[]>> = {
  setup,
  auth,
  roles,
  sessions,
  tournaments,
  'module-preferences': modulePreferences,
  health,
  app,
}

export const routes = FAMILIES.flatMap((family) => declared[family] ?? [])
