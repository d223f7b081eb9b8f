/*
 * Puts the web API together from guards and one flat list of routes. The domains in `operations`
 * become routes through `routesOf`, which also gets the entry of `own` where a domain has one; a
 * new domain thus needs no line in the list. Other groups stand before and after these, so moving
 * one can change which handler a request reaches when two patterns match it. The order of the
 * guards counts as well: a refusal is thrown, so `copyOpened` runs only for requests that the
 * access and lock guards have let through.
 */
import { createBadgesStore } from '../../../core/engine/badges/badges.store'
import { type Api, operations } from '../../../core/engine/operations/domains'
import { guardAccess } from '../access/guard'
import { guardLocks } from '../access/locks'
import type { Guard } from '../lib/api'
import { type Answering, routesOf } from '../lib/domains'
import type { Route } from '../lib/routes'
import { answerArchers, archerFiles } from './archers/archers.routes'
import { auth } from './auth/auth.routes'
import { profile } from './auth/profile'
import { backups } from './backups/backups.routes'
import { copyOpened } from './backups/opened-competitions'
import { companion } from './companion/companion.routes'
import { answerResults, answerZedazire } from './companion/scoring'
import { answerDisplay } from './display/channels'
import { remoteDatabase } from './dumps/remote-database.routes'
import { answerFieldPlan } from './field-plan/field-plan'
import { answerGreffe } from './greffe/greffe'
import { health } from './health/health.routes'
import { ianseo } from './ianseo/ianseo.routes'
import { installedModules } from './installed-modules/installed-modules.routes'
import { answerLeague } from './league/league'
import { linkedComputers } from './linked-computers/linked-computers.routes'
import { answerSettings, modulePreferences } from './module-preferences/module-preferences.routes'
import { pairing } from './pairing/pairing.routes'
import { answerClubBadges } from './registrations/club-badges'
import { entries } from './registrations/entries.routes'
import { qualifications } from './registrations/qualifications.routes'
import { answerRegistrations } from './registrations/registrations'
import { release } from './release/release.routes'
import { roles } from './roles/roles.routes'
import { setup } from './setup/setup.routes'
import { answerPublication } from './tournaments/federation-file'
import { tournamentFiles } from './tournaments/tournament-files'
import { answerRules, answerTournaments, tournaments } from './tournaments/tournaments.routes'
import { update } from './update/update.routes'

/** Every request that a route takes passes these, in their order, before its handler runs; a refusal is thrown. */
export const guards: Guard[] = [guardAccess, guardLocks, copyOpened]

export { admitLong } from '../access/guard'

/** Where the web answers otherwise than the store alone. */
const own: { [Domain in keyof Api]?: Answering<Domain> } = {
  archers: answerArchers,
  // The store itself answers, but with the address of the request handed to it. Without this entry
  // `routesOf` would get nothing for badges, and the address would not be passed on from here.
  // Database and address both come from the request, so a store belongs to that request and is not
  // to be shared with another.
  badges: ({ db, address }) => createBadgesStore(db, { address }),
  fieldPlan: answerFieldPlan,
  clubBadges: answerClubBadges,
  greffe: answerGreffe,
  league: answerLeague,
  publication: answerPublication,
  registration: answerRegistrations,
  results: answerResults,
  rules: answerRules,
  settings: answerSettings,
  tournament: answerTournaments,
  tv: answerDisplay,
  zedazire: answerZedazire,
}

/** Routes are tried in this order, and the first that matches answers. */
export const routes: Route[] = [
  ...setup,
  ...update,
  ...release,
  ...auth,
  ...profile,
  ...roles,
  ...tournaments,
  ...tournamentFiles,
  ...archerFiles,
  ...Object.keys(operations).flatMap((domain) => routesOf(domain as keyof Api, own[domain as keyof Api])),
  ...entries,
  ...qualifications,
  ...modulePreferences,
  ...backups,
  ...health,
  ...installedModules,
  ...remoteDatabase,
  ...pairing,
  ...companion,
  ...ianseo,
  ...linkedComputers,
]
