/*
 * Asks a test server for the declared routes as each of the test people and compares who gets
 * through with one table, ACCESS. The groups of people at the top are the table's vocabulary. The
 * table is then held against the names of the declared routes, against what the page would offer
 * and against the server's own answers. A probe looks only at whether an answer is a refusal, so
 * an error about missing data counts as let in. The lists are compared as arrays, so people have
 * to stand in the order of everybody.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useDatabase } from '../../../../tests/support/databases'
import { everybody, type Person, useTeamServer } from '../../../../tests/support/team'
import { ACL_MODULES, ACL_READ_WRITE } from '../../../core/engine/access/access-rules'
import { isPermitted } from '../../../core/engine/access/permission'
import type { Operation } from '../../../core/engine/operations/declare'
import { operations } from '../../../core/engine/operations/domains'
import { routes } from '../features'
import { createAccountsStore } from '../features/auth/accounts.store'

/**
 * The filter keeps the order of everybody, in which the probes collect people too. Lists written
 * out by hand below have to follow it as well, because toEqual compares arrays place by place:
 * desk before organizer, then everywhere, then owner.
 */
const without = (...people: Person[]) => everybody.filter((person) => !people.includes(person))

/**
 * Includes unpaired, a phone whose pairing has ended. guardAccess checks a device token unless the
 * right is everybody, so a route such as POST /app/pair can still answer that phone.
 */
const EVERY_PHONE = everybody
/**
 * Open without sign-in, but not to unpaired: the token check in guardAccess comes before the
 * return for open routes, so that phone is refused even where a stranger is let in.
 */
const ANYBODY = without('unpaired')
/**
 * Having signed in is enough here, whatever the rules say, so elsewhere belongs to this group. GET
 * /tournaments is one of these routes; the last test checks what its list then holds.
 */
const SIGNED_IN = without('unpaired', 'stranger')
/**
 * Leaves out elsewhere, whose rules do not reach competition 1, the one that the probes ask for.
 * Fits what any member of the team of competition 1 may read, such as its locks or its judges.
 */
const TEAM = without('unpaired', 'stranger', 'elsewhere')
/** Who may see the registrations. */
const DESK = without('unpaired', 'stranger', 'elsewhere', 'scorer')
/** Who may see the registrations of one competition at least, whichever it is. */
const DESK_ANYWHERE = without('unpaired', 'stranger', 'scorer')
/** Who may register archers. */
const REGISTRARS: Person[] = ['desk', 'organizer', 'everywhere', 'owner']
/** Who may see scores. */
const SPECTATORS: Person[] = ['reader', 'referee', 'scorer', 'organizer', 'everywhere', 'owner']
/** Who may enter them. */
const SCORERS: Person[] = ['scorer', 'organizer', 'everywhere', 'owner']
/** Who may do so on a phone. */
const JUDGES: Person[] = ['referee', ...SCORERS]
/**
 * The organizer has writing rights for competition 1 alone, so for a write this group fits only
 * where the request names a competition.
 */
const ORGANIZERS: Person[] = ['organizer', 'everywhere', 'owner']
/**
 * A write that names no competition is judged for number 0, which takes a rule for all
 * competitions. Rules for one competition do not reach that far, so the organizer drops out: POST
 * /tournaments and POST /backups are left to everywhere and the owner.
 */
const OF_ALL_COMPETITIONS: Person[] = ['everywhere', 'owner']
/**
 * guardAccess leaves a route with the right server, or with no right at all, to the owner. Rules
 * for all competitions are no substitute for owning the installation, so everywhere is refused
 * too.
 */
const OWNER: Person[] = ['owner']
/**
 * GET /app/me and POST /app/logout are for desk alone. Not even the owner gets through, so neither
 * rules nor ownership help on these two routes.
 */
const PAIRED: Person[] = ['desk']

/** Whom each declared route lets in. */
const ACCESS: Record<string, readonly Person[]> = {
  'GET /health': EVERY_PHONE,
  'GET /openapi.yaml': EVERY_PHONE,

  'GET /installed-modules': SIGNED_IN,

  'GET /setup/status': ANYBODY,
  'GET /setup/environment': ANYBODY,
  'POST /setup/test-connection': OWNER,
  'POST /setup/complete': OWNER,
  'GET /setup/current': OWNER,
  'POST /setup/update-connection': OWNER,
  'GET /setup/export': OWNER,
  'POST /setup/import': OWNER,
  'POST /setup/trial': OWNER,

  'GET /update/manifest': OWNER,
  'GET /update/progress': OWNER,
  'POST /update/stage': OWNER,
  'POST /update/apply': OWNER,

  'GET /release/info': OWNER,
  'POST /release/validate': OWNER,
  'POST /release/build': OWNER,
  'POST /release/package': OWNER,
  'POST /release/publish': OWNER,

  'GET /admin/remote-db-config.get': OWNER,
  'POST /admin/remote-db-config.save': OWNER,
  'POST /admin/remote-db-test': OWNER,
  'POST /admin/remote-db-info': OWNER,
  'POST /admin/remote-db-backup': OWNER,
  'POST /admin/remote-db-restore': OWNER,

  'GET /auth/me': ANYBODY,
  'GET /auth/me/profile': SIGNED_IN,
  'POST /auth/me/pairing-code': SIGNED_IN,
  'DELETE /auth/me/devices/:device': SIGNED_IN,
  'DELETE /auth/me': SIGNED_IN,
  'POST /auth/login': ANYBODY,
  'POST /auth/logout': ANYBODY,
  'POST /auth/marwen-login': ANYBODY,
  'POST /auth/marwen-link': SIGNED_IN,
  'POST /auth/marwen-unlink': SIGNED_IN,
  'PATCH /auth/account': SIGNED_IN,
  'POST /auth/setup': ANYBODY,
  'POST /auth/setup-marwen': ANYBODY,
  'POST /auth/disable': OWNER,
  'GET /auth/recovery': ANYBODY,
  'POST /auth/recovery': ANYBODY,
  'GET /auth/settings': OWNER,
  'POST /auth/settings': OWNER,
  'GET /auth/acl-options': ANYBODY,
  'GET /auth/users': OWNER,
  'POST /auth/users': OWNER,
  'PUT /auth/users/:login': OWNER,
  'PATCH /auth/users/:login': OWNER,
  'DELETE /auth/users/:login': OWNER,

  'GET /roles/matrix': SIGNED_IN,
  'GET /roles/settings': OWNER,
  'PUT /roles/settings': OWNER,
  'DELETE /roles/settings': OWNER,
  'GET /roles/migration': OWNER,
  'POST /roles/migration': OWNER,
  'PUT /roles/install/:user': OWNER,
  'GET /tournaments/#tournamentId/roles': ORGANIZERS,
  'PUT /tournaments/#tournamentId/roles/:user': ORGANIZERS,
  'DELETE /tournaments/#tournamentId/roles/:user': ORGANIZERS,
  'GET /tournaments/#tournamentId/team': ORGANIZERS,
  'DELETE /tournaments/#tournamentId/team/devices/:device': ORGANIZERS,
  'POST /tournaments/#tournamentId/invitations': ORGANIZERS,

  'GET /sessions/tournament/#tournamentId': TEAM,
  'PUT /sessions/tournament/#tournamentId': ORGANIZERS,
  'PATCH /sessions/tournament/#tournamentId/order/#sessionOrder/layout': ORGANIZERS,
  'PATCH /sessions/tournament/#tournamentId/order/#sessionOrder/fop': ORGANIZERS,

  'GET /tournaments': SIGNED_IN,
  'GET /tournaments/check-code': SIGNED_IN,
  'GET /tournaments/current': SIGNED_IN,
  'POST /tournaments/current': OF_ALL_COMPETITIONS,
  'POST /tournaments': OF_ALL_COMPETITIONS,
  'POST /tournaments/create-from-rule-pack': OF_ALL_COMPETITIONS,
  'POST /tournaments/import/ianseo/preview': OF_ALL_COMPETITIONS,
  'POST /tournaments/import/ianseo': OF_ALL_COMPETITIONS,
  'GET /tournaments/#tournamentId/export/ianseo': ORGANIZERS,
  'GET /tournaments/#tournamentId/export/ffta-results': TEAM,
  'GET /tournaments/#tournamentId/export/ffta-results/check': TEAM,
  'GET /tournaments/#tournamentId/publication/results': ORGANIZERS,
  'GET /tournaments/#tournamentId/publication/live': ORGANIZERS,
  'GET /tournaments/#tournamentId/publication/online': SPECTATORS,
  'POST /tournaments/#tournamentId/publication/online': ORGANIZERS,
  'GET /tournaments/#tournamentId': TEAM,
  'GET /tournaments/#tournamentId/config': TEAM,
  'POST /tournaments/#tournamentId/seed': ORGANIZERS,
  'PUT /tournaments/#tournamentId': ORGANIZERS,
  'PATCH /tournaments/#tournamentId': ORGANIZERS,
  'DELETE /tournaments/#tournamentId': ORGANIZERS,
  'GET /tournaments/#tournamentId/bundle': TEAM,
  'GET /tournaments/#tournamentId/lists/:names': TEAM,
  'GET /tournaments/#tournamentId/rules': TEAM,
  'GET /tournaments/#tournamentId/rule-tables': TEAM,
  'GET /tournaments/#tournamentId/locks': TEAM,
  'PUT /tournaments/#tournamentId/locks': ORGANIZERS,
  'GET /tournaments/#tournamentId/judges': TEAM,
  'POST /tournaments/#tournamentId/judges': ORGANIZERS,
  'PUT /tournaments/#tournamentId/judges/#judgeId': ORGANIZERS,
  'PATCH /tournaments/#tournamentId/judges/#judgeId': ORGANIZERS,
  'DELETE /tournaments/#tournamentId/judges/#judgeId': ORGANIZERS,
  'GET /tournaments/#tournamentId/judge-search': TEAM,
  'GET /tournaments/involved-types': SIGNED_IN,
  'GET /tournaments/#tournamentId/logo/:slot': TEAM,
  'POST /tournaments/#tournamentId/logo/:slot': ORGANIZERS,
  'DELETE /tournaments/#tournamentId/logo/:slot': ORGANIZERS,
  'PUT /tournaments/#tournamentId/program': ORGANIZERS,
  'PATCH /tournaments/#tournamentId/program': ORGANIZERS,
  'GET /tournaments/#tournamentId/finals': SPECTATORS,
  'POST /tournaments/#tournamentId/finals': SCORERS,
  'GET /tournaments/#tournamentId/finals/context': SPECTATORS,
  'GET /tournaments/#tournamentId/finals/schedule': SPECTATORS,
  'PUT /tournaments/#tournamentId/finals/schedule': SCORERS,
  'GET /tournaments/#tournamentId/finals/:code': SPECTATORS,
  'PUT /tournaments/#tournamentId/finals/:code': SCORERS,
  'DELETE /tournaments/#tournamentId/finals/:code': SCORERS,
  'POST /tournaments/#tournamentId/finals/:code/generate': SCORERS,
  'GET /tournaments/#tournamentId/finals/:code/shootoff': SPECTATORS,
  'POST /tournaments/#tournamentId/finals/:code/shootoff': SCORERS,
  'GET /tournaments/#tournamentId/finals/:code/bracket': SPECTATORS,
  'GET /tournaments/#tournamentId/brackets': SPECTATORS,
  'GET /tournaments/#tournamentId/brackets/:code': SPECTATORS,
  'PUT /tournaments/#tournamentId/brackets/:code/phase': SCORERS,
  'POST /tournaments/#tournamentId/brackets/:code/shootoff': SCORERS,
  'POST /tournaments/#tournamentId/brackets/:code/reset': SCORERS,
  'POST /tournaments/#tournamentId/brackets/:code/matches/#matchNo': SCORERS,
  'GET /tournaments/#tournamentId/brackets/:code/settings': SPECTATORS,
  'PUT /tournaments/#tournamentId/brackets/:code/settings': SCORERS,
  'GET /tournaments/#tournamentId/brackets/:code/schedule': SPECTATORS,
  'PUT /tournaments/#tournamentId/brackets/:code/schedule': SCORERS,
  'POST /tournaments/#tournamentId/brackets/:code/swap/#matchNo': SCORERS,
  'GET /tournaments/#tournamentId/team-brackets': SPECTATORS,
  'GET /tournaments/#tournamentId/team-brackets/:code': SPECTATORS,
  'PUT /tournaments/#tournamentId/team-brackets/:code/phase': SCORERS,
  'POST /tournaments/#tournamentId/team-brackets/:code/shootoff': SCORERS,
  'POST /tournaments/#tournamentId/team-brackets/:code/reset': SCORERS,
  'POST /tournaments/#tournamentId/team-brackets/:code/matches/#matchNo': SCORERS,
  'GET /tournaments/#tournamentId/team-brackets/:code/settings': SPECTATORS,
  'PUT /tournaments/#tournamentId/team-brackets/:code/settings': SCORERS,
  'GET /tournaments/#tournamentId/team-brackets/:code/schedule': SPECTATORS,
  'PUT /tournaments/#tournamentId/team-brackets/:code/schedule': SCORERS,
  'POST /tournaments/#tournamentId/team-brackets/:code/swap/#matchNo': SCORERS,
  'GET /tournaments/#tournamentId/team-brackets/:code/lineup/#teamKey': SPECTATORS,
  'POST /tournaments/#tournamentId/team-brackets/:code/lineup/#teamKey': SCORERS,
  'POST /tournaments/#tournamentId/rules': ORGANIZERS,
  'POST /tournaments/#tournamentId/rules/reset': ORGANIZERS,
  'GET /devices/monitor': SCORERS,
  'GET /devices': SCORERS,
  'GET /devices/targets/:key': SCORERS,
  'POST /devices/:deviceId/refresh': SCORERS,
  'POST /devices/:deviceId/toggle-active': SCORERS,
  'POST /devices/:deviceId/toggle-personal': SCORERS,
  'POST /devices/:deviceId/toggle-link': SCORERS,
  'PUT /devices/:deviceId/assign': SCORERS,
  'GET /devices/groups': SCORERS,
  'PUT /devices/groups/#groupIndex/sequence': SCORERS,
  'PUT /devices/groups/#groupIndex/grouping': SCORERS,
  'POST /devices/groups/#groupIndex/resend': SCORERS,
  'GET /devices/provisioning': SCORERS,
  'POST /devices/provisioning': SCORERS,
  'GET /devices/locks': SCORERS,
  'POST /devices/locks/toggle': SCORERS,
  'POST /devices/locks/all': SCORERS,
  'GET /devices/import-status': SCORERS,
  'POST /devices/import-now': SCORERS,
  'POST /devices/import-discard': SCORERS,
  'POST /devices/recalc-now': SCORERS,
  'PUT /devices/calc-modes': SCORERS,
  'POST /devices/offline-import': SCORERS,
  'POST /league/create': ORGANIZERS,
  'GET /league/#tournamentId/settings': ORGANIZERS,
  'PUT /league/#tournamentId/settings': ORGANIZERS,
  'POST /league/#tournamentId/sync/qualification': ORGANIZERS,
  'POST /league/#tournamentId/sync/leg/#order': ORGANIZERS,
  'GET /league/#tournamentId/mappings': ORGANIZERS,
  'PUT /league/#tournamentId/mappings': ORGANIZERS,
  'GET /league/#tournamentId/standings/export': ORGANIZERS,
  'GET /tournaments/#tournamentId/ffta/d1': TEAM,
  'PUT /tournaments/#tournamentId/ffta/d1/team': ORGANIZERS,
  'PUT /tournaments/#tournamentId/ffta/d1/teams': ORGANIZERS,
  'PUT /tournaments/#tournamentId/ffta/d1/day': ORGANIZERS,
  'PUT /tournaments/#tournamentId/ffta/d1/settings': ORGANIZERS,
  'GET /tournaments/#tournamentId/run-archery': SPECTATORS,
  'PUT /tournaments/#tournamentId/run-archery/#team/:event/participants': SCORERS,
  'PUT /tournaments/#tournamentId/run-archery/#team/:event/phases': SCORERS,
  'GET /tournaments/#tournamentId/run-archery/#team/:event/#phase/start': SPECTATORS,
  'POST /tournaments/#tournamentId/run-archery/#team/:event/#phase/start': SCORERS,
  'PUT /tournaments/#tournamentId/run-archery/#team/:event/#phase/entries/:key': SCORERS,
  'GET /tournaments/#tournamentId/run-archery/#team/:event/#phase/race': SPECTATORS,
  'PUT /tournaments/#tournamentId/run-archery/#team/:event/#phase/race/:key': SCORERS,
  'PUT /tournaments/#tournamentId/run-archery/#team/:event/#phase/race/:key/laps/#lap': SCORERS,
  'POST /tournaments/#tournamentId/run-archery/#team/:event/#phase/times': SCORERS,
  'POST /tournaments/#tournamentId/run-archery/#team/:event/#phase/advance': SCORERS,
  'GET /tournaments/#tournamentId/day': TEAM,
  'GET /tournaments/#tournamentId/day/printed': TEAM,
  'GET /tournaments/#tournamentId/greffe': DESK,
  'PUT /tournaments/#tournamentId/greffe/config': REGISTRARS,
  'PUT /tournaments/#tournamentId/greffe/persons/:personKey': REGISTRARS,
  'PUT /tournaments/#tournamentId/greffe/persons/:personKey/note': REGISTRARS,
  'PUT /tournaments/#tournamentId/greffe/exempt': REGISTRARS,
  'PUT /tournaments/#tournamentId/greffe/payments/:paymentId': REGISTRARS,
  'POST /tournaments/#tournamentId/greffe/payments/import': REGISTRARS,
  'POST /tournaments/#tournamentId/greffe/payments/sent': REGISTRARS,
  'POST /tournaments/#tournamentId/greffe/invoices': REGISTRARS,

  'GET /tournaments/#tournamentId/badges': DESK,
  'GET /tournaments/#tournamentId/badges/people': DESK,
  'PUT /tournaments/#tournamentId/badges/cards': REGISTRARS,
  'DELETE /tournaments/#tournamentId/badges/cards/:type/#number': REGISTRARS,
  'PUT /tournaments/#tournamentId/badges/categories': REGISTRARS,
  'PUT /tournaments/#tournamentId/badges/areas': REGISTRARS,
  'PUT /tournaments/#tournamentId/badges/photos/#enId': REGISTRARS,
  'DELETE /tournaments/#tournamentId/badges/photos/#enId': REGISTRARS,
  'POST /tournaments/#tournamentId/badges/printed': REGISTRARS,
  'POST /tournaments/#tournamentId/badges/gate/scan': REGISTRARS,
  'GET /tournaments/#tournamentId/badges/gate': DESK,
  'GET /tournaments/#tournamentId/records': TEAM,
  'POST /tournaments/#tournamentId/records/import': ORGANIZERS,
  'POST /tournaments/#tournamentId/records/activate': ORGANIZERS,
  'POST /tournaments/#tournamentId/records/check': ORGANIZERS,
  'GET /tournaments/#tournamentId/final-report': TEAM,
  'PUT /tournaments/#tournamentId/final-report': ['referee', 'organizer', 'everywhere', 'owner'],
  'GET /tournaments/#tournamentId/awards': SPECTATORS,
  'PUT /tournaments/#tournamentId/awards/settings': SCORERS,
  'POST /tournaments/#tournamentId/awards/ceremonies': SCORERS,
  'PUT /tournaments/#tournamentId/awards/ceremonies': SCORERS,
  'POST /tournaments/#tournamentId/awards/ceremonies/delete': SCORERS,
  'GET /tournaments/#tournamentId/tv': SPECTATORS,
  'POST /tournaments/#tournamentId/tv/rules': SCORERS,
  'PUT /tournaments/#tournamentId/tv/rules/#ruleId': SCORERS,
  'DELETE /tournaments/#tournamentId/tv/rules/#ruleId': SCORERS,
  'POST /tournaments/#tournamentId/tv/rules/#ruleId/pages': SCORERS,
  'PUT /tournaments/#tournamentId/tv/pages/#pageId': SCORERS,
  'DELETE /tournaments/#tournamentId/tv/pages/#pageId': SCORERS,
  'POST /tournaments/#tournamentId/tv/pages/#pageId/move': SCORERS,
  'PUT /tournaments/#tournamentId/tv/channels': SCORERS,
  'DELETE /tournaments/#tournamentId/tv/channels/#channelId': SCORERS,
  'GET /tournaments/#tournamentId/tv/channels/#channelId': SPECTATORS,

  'GET /tournaments/#tournamentId/round-robin': SPECTATORS,
  'POST /tournaments/#tournamentId/round-robin': SCORERS,
  'GET /tournaments/#tournamentId/round-robin/context': SPECTATORS,
  'GET /tournaments/#tournamentId/round-robin/:code': SPECTATORS,
  'PUT /tournaments/#tournamentId/round-robin/:code': SCORERS,
  'DELETE /tournaments/#tournamentId/round-robin/:code': SCORERS,
  'GET /tournaments/#tournamentId/round-robin/:code/teams': SPECTATORS,
  'POST /tournaments/#tournamentId/round-robin/:code/generate': SCORERS,
  'GET /tournaments/#tournamentId/round-robin/:code/matches': SPECTATORS,
  'POST /tournaments/#tournamentId/round-robin/:code/matches/score': SCORERS,
  'GET /tournaments/#tournamentId/round-robin/:code/standings': SPECTATORS,
  'POST /tournaments/#tournamentId/round-robin/:code/tie-order': SCORERS,
  'PUT /tournaments/#tournamentId/round-robin/:code/schedule': SCORERS,
  'GET /tournaments/#tournamentId/teams': DESK,
  'POST /tournaments/#tournamentId/teams': REGISTRARS,
  'POST /tournaments/#tournamentId/teams/delete': REGISTRARS,
  'PUT /tournaments/#tournamentId/teams/mode': REGISTRARS,
  'GET /tournaments/#tournamentId/rules-builder-bundle': TEAM,
  'GET /rules/#tournamentId': TEAM,
  'GET /rules/catalogs': ['elsewhere', ...ORGANIZERS],
  'GET /categories/events': DESK,
  'GET /categories/eventclass': DESK,
  'GET /categories/classes': DESK,
  'GET /categories/divisions': DESK,
  'GET /categories/pairs': DESK,
  'GET /categories/pack': DESK,
  'GET /registrations/sessions/#tournamentId': DESK,
  'GET /tournaments/#tournamentId/registrations': DESK,
  'GET /registrations/#tournamentId/archer/:archerCode': DESK,
  'GET /registrations/classes': DESK_ANYWHERE,
  'PUT /registrations/#tournamentId/archer/:archerCode/publication': REGISTRARS,
  'GET /registration/club-badges': DESK,
  'GET /registration/club-badges/:clubCode': DESK,
  'POST /registration/club-badges/sync': REGISTRARS,
  'POST /registration/club-badges/sync-one': REGISTRARS,
  'POST /registration/club-badges/upload': REGISTRARS,
  'DELETE /registration/club-badges/:clubCode': REGISTRARS,
  'GET /entries': DESK_ANYWHERE,
  'POST /entries': REGISTRARS,
  'PATCH /entries/#entryId': REGISTRARS,
  'POST /registrations/upsert': REGISTRARS,
  'POST /tournaments/#tournamentId/registrations': REGISTRARS,
  'PATCH /tournaments/#tournamentId/registrations/#qualificationId': REGISTRARS,
  'DELETE /registrations/session/#qualificationId': REGISTRARS,
  'DELETE /tournaments/#tournamentId/registrations/#qualificationId': REGISTRARS,
  'POST /registrations/participation/recalculate': REGISTRARS,
  'POST /registrations/online/#tournamentId/preview': REGISTRARS,
  'POST /registrations/online/#tournamentId': REGISTRARS,
  'POST /registrations/import/preview': REGISTRARS,
  'POST /registrations/import/commit': REGISTRARS,
  'GET /registrations/import/template': DESK_ANYWHERE,
  'GET /registrations/#tournamentId/export': DESK,
  'GET /lookup/archers': DESK_ANYWHERE,
  'GET /lookup/archers/by-licence': DESK_ANYWHERE,
  'GET /lookup/archers/by-name': DESK_ANYWHERE,
  'GET /lookup/archers/by-club': DESK_ANYWHERE,
  'POST /lookup/archers/manual': OF_ALL_COMPETITIONS,
  'POST /lookup/archers/update': OF_ALL_COMPETITIONS,
  'POST /lookup/archers/delete': OF_ALL_COMPETITIONS,
  'POST /lookup/archers/import': OF_ALL_COMPETITIONS,
  'GET /lookup/archers/import': DESK_ANYWHERE,
  'GET /tournaments/#tournamentId/participants/#enId': DESK,
  'PUT /tournaments/#tournamentId/participants/#enId': REGISTRARS,
  'PUT /tournaments/#tournamentId/participants/status': REGISTRARS,
  'PUT /tournaments/#tournamentId/participants/finals': REGISTRARS,
  'POST /tournaments/#tournamentId/participants/bulk': REGISTRARS,
  'GET /tournaments/#tournamentId/participants/clubs': DESK,
  'PUT /tournaments/#tournamentId/participants/clubs/#clubId': REGISTRARS,
  'GET /tournaments/#tournamentId/participants/discrepancies': DESK,
  'GET /tournaments/#tournamentId/participants/verification': DESK,
  'GET /tournaments/#tournamentId/field-plan': DESK,
  'PUT /tournaments/#tournamentId/field-plan/blocked': ORGANIZERS,
  'PUT /tournaments/#tournamentId/field-plan/faces': ORGANIZERS,
  'GET /tournaments/#tournamentId/field-plan/board': DESK,
  'PUT /tournaments/#tournamentId/field-plan/assign': ORGANIZERS,
  'PUT /tournaments/#tournamentId/field-plan/places': ORGANIZERS,
  'GET /zedazire/live': SPECTATORS,
  'GET /zedazire/scoring-context': SPECTATORS,
  'GET /zedazire/match': SPECTATORS,
  'GET /zedazire/info': SPECTATORS,
  'POST /zedazire/qualification-score': JUDGES,
  'POST /zedazire/match-score': JUDGES,
  'POST /zedazire/match-confirm': JUDGES,
  'POST /zedazire/match-advance': JUDGES,

  'GET /results/#tournamentId': SPECTATORS,
  'GET /results/#tournamentId/session/#session/serie/#serie': SPECTATORS,
  'GET /results/#tournamentId/scores': SPECTATORS,
  'GET /results/#tournamentId/ties': SPECTATORS,
  'POST /results/#tournamentId': SCORERS,
  'POST /results/#tournamentId/arrow-string': SCORERS,
  'POST /results/#tournamentId/tie-breaks': SCORERS,
  'GET /tournaments/#tournamentId/beursault': SPECTATORS,
  'PUT /tournaments/#tournamentId/beursault/#enId': SCORERS,
  'GET /qualifications': DESK_ANYWHERE,
  'POST /qualifications': REGISTRARS,
  'PATCH /qualifications/#qualificationId/lane': REGISTRARS,
  'POST /qualifications/#qualificationId/assign-lane': REGISTRARS,
  'DELETE /qualifications/#qualificationId/lane': REGISTRARS,
  'GET /organizer': ['elsewhere', ...ORGANIZERS],

  'POST /backups': OF_ALL_COMPETITIONS,
  'GET /backups': ['elsewhere', 'organizer', 'everywhere', 'owner'],
  'POST /backups/:backupId/restore': SIGNED_IN,
  'DELETE /backups/:backupId': SIGNED_IN,
  'POST /backups/:backupId/validate': SIGNED_IN,
  'POST /recovery-kits': OF_ALL_COMPETITIONS,
  'GET /recovery-kits': ['elsewhere', 'organizer', 'everywhere', 'owner'],

  'GET /module-preferences': ANYBODY,
  'POST /module-preferences': OF_ALL_COMPETITIONS,
  'POST /module-preferences/reset': OF_ALL_COMPETITIONS,
  'POST /module-preferences/migrate-legacy-entry-privacy': ANYBODY,

  'POST /app/pair': EVERY_PHONE,
  'POST /app/join': EVERY_PHONE,
  'POST /app/token': EVERY_PHONE,
  'GET /app/me': PAIRED,
  'POST /app/logout': PAIRED,
  'POST /app/pairing-codes': OWNER,
  'GET /app/tokens': OWNER,
  'DELETE /app/tokens/:token': OWNER,
  'GET /app/role-presets': ANYBODY,
  'PUT /app/team': OWNER,
  'GET /ianseo-auth/status': OWNER,
  'POST /ianseo-auth/deploy': OWNER,
  'POST /ianseo-auth/enabled': OWNER,
  'POST /ianseo-auth/oauth': OWNER,
  'DELETE /ianseo-auth/oauth': OWNER,
  'POST /ianseo-auth/oauth/register': OWNER,

  'GET /app/tournaments': SIGNED_IN,
  'GET /app/tournaments/#tournamentId/summary': DESK,
  'GET /app/tournaments/#tournamentId/details': TEAM,
  'GET /app/tournaments/#tournamentId/live': SPECTATORS,
  'GET /app/tournaments/#tournamentId/scoring': SPECTATORS,
  'POST /app/tournaments/#tournamentId/scorecards/#quId/check': JUDGES,
  'GET /app/tournaments/#tournamentId/greffe': REGISTRARS,
  'POST /app/tournaments/#tournamentId/greffe/checkin': REGISTRARS,
  'POST /app/tournaments/#tournamentId/greffe/documents': REGISTRARS,
  'POST /app/tournaments/#tournamentId/greffe/payments': REGISTRARS,
  'POST /app/tournaments/#tournamentId/greffe/payments/:paymentId/cancel': REGISTRARS,
  'POST /app/desktop-link': EVERY_PHONE,
  'GET /app/sync/tournaments/:code': SIGNED_IN,
  'GET /app/sync/tournaments/:code/photos': SIGNED_IN,
  'GET /app/sync/tournaments/:code/photos/#enId': SIGNED_IN,
  'GET /app/sync/tournaments/:code/flags': SIGNED_IN,
  'GET /app/sync/tournaments/:code/flags/:clubCode': SIGNED_IN,
  'POST /app/sync/tournaments/:code/rows': SIGNED_IN,
  'POST /app/sync/tournaments': OF_ALL_COMPETITIONS,
}

/** Tells routes whose path has no competition which one is meant. */
const WITHOUT_IN_PATH =
  /^(GET \/(categories|registration\/)|POST \/league|(POST|DELETE|PATCH) \/(registrations?|entries|qualifications)|\w+ \/(devices|zedazire))/
/**
 * Goes into the query of a GET and into the JSON body of other methods. GET /entries does not
 * match the pattern above and is asked without a competition, which is why elsewhere is let in
 * there; GET /categories/events matches, and elsewhere is turned away.
 */
const named = { tournamentId: '1' }

/**
 * Codes and, at the end, two messages, since a refusal may be known by either. Whatever is absent
 * from this list does not count as a refusal: a new refusal code has to be added here, or people
 * who are turned away with it would appear as let in. An answer about a wrong field or an unknown
 * id belongs to the second kind.
 */
const REFUSALS = [
  'AUTH_REQUIRED',
  'APP_FORBIDDEN',
  'APP_TOKEN_INVALID',
  'APP_TOKEN_REQUIRED',
  'FORBIDDEN',
  'GREFFE_FORBIDDEN',
  'OWNER_REQUIRED',
  'TEAM_MANAGE_FORBIDDEN',
  'Authentication required.',
  'User administration rights required.',
]

const db = useDatabase('sqlite')
/**
 * Given no routes, unlike in the guard's test: the probes below go to the ones that the
 * application declares.
 */
const { server, headersOf, ask } = useTeamServer(db)
beforeEach(() => {
  // The probes send sample ids and almost empty bodies, so a handler may fail after the person has
  // been let in. That still counts as let in, and what such a failure writes to the console would
  // only bury the results.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
// Gives console.error back, so that the silence does not outlast a test.
afterEach(() => vi.restoreAllMocks())

/**
 * One route can have several addresses, and each name, a method with a path such as GET
 * /tournaments/#tournamentId, needs its own line in ACCESS. The same names later become one
 * probing test apiece.
 */
const names = routes.flatMap(({ addresses }) => addresses.map(({ name }) => name))

test('every declared route has a line in the table, and no other', () => {
  // Both sides are sorted, so the lines of the table may stand in any order. The names are copied
  // first because sort works in place. A route without a line, a line without a route and a name
  // declared twice all fail here, the last because the keys of an object are unique.
  expect(Object.keys(ACCESS).sort()).toEqual([...names].sort())
})

test('the page offers each person what the server lets in', async () => {
  // Filled person by person in the order of everybody, so that its lists have the same order as
  // those in ACCESS.
  const offered: Record<string, Person[]> = {}
  // The phone that is no longer paired is left out: GET /auth/me refuses it, so there would be no
  // state to judge by.
  for (const person of without('unpaired')) {
    const state = await ask(person, 'GET /auth/me')
    // The operations are grouped by domain, and both levels are flattened into one list. The state
    // is fetched once per person and serves for the whole list.
    for (const operation of Object.values(operations).flatMap((domain): Operation[] => Object.values(domain))) {
      // Whose answering looks at what is asked for.
      if (operation.right === 'anybody') continue
      // Built in the form of the keys of ACCESS, because the comparison goes by key.
      const name = `${operation.method} ${operation.path}`
      // Set even when nobody turns out to be permitted. The empty list then has to match ACCESS as
      // well; without it such an operation would drop out of the comparison unnoticed.
      offered[name] ??= []
      // TEST1 is the code of competition 1, so the page is judged on the same competition that the
      // probes name to the server.
      if (isPermitted(state, operation, 'TEST1')) offered[name].push(person)
    }
  }
  // ACCESS may hold more routes than were offered, such as the ones skipped above, because
  // toMatchObject ignores extra keys. Within a route it is strict: the arrays must agree in length
  // and order, so an operation offered too freely and one wrongly withheld both fail.
  expect(ACCESS).toMatchObject(offered)
})

test.each(names)('%s lets in whom it should', async (name) => {
  const [method, path = ''] = name.split(' ')
  // The pattern is tried on the name, method included, because it treats methods differently: POST
  // /entries is told the competition, GET /entries is not.
  const given = WITHOUT_IN_PATH.test(name) ? named : {}
  // With nothing given this is a bare question mark, which adds no parameter. Other methods get
  // the same values in the body instead.
  const query = method === 'GET' ? `?${new URLSearchParams(given)}` : ''
  // Ids become 1 and other parameters x: GET /tournaments/#tournamentId/logo/:slot is asked as
  // /tournaments/1/logo/x, and GET /categories/events as /categories/events?tournamentId=1. The
  // query is added after the replacing and stays as it is. An x that names nothing may bring an
  // error, but not one that REFUSALS lists.
  const address = path.replace(/#\w+/g, '1').replace(/:\w+/g, 'x') + query
  const admitted: Person[] = []
  // One after another rather than at once: the requests go to the same database, and the order of
  // the people has to survive in admitted. A later person may meet what an earlier one changed,
  // which is one more reason to look for a refusal and not for success.
  for (const person of everybody) {
    // A GET must not carry a body, or fetch throws, hence the undefined. Other methods send at
    // least an empty JSON object, also where no competition is given.
    const response = await server.fetch(`/api/v1${address}`, {
      method,
      headers: headersOf(person),
      body: method === 'GET' ? undefined : JSON.stringify(given),
    })
    // An answer of another type, such as a text file or a picture, would make json() fail. It is
    // replaced by an empty object, has no error and so counts as let in.
    const answer = response.headers.get('Content-Type')?.includes('json') ? await response.json() : {}
    const { code, message } = answer.error ?? {}
    // Code and message are looked up separately, because the last two entries of REFUSALS are
    // sentences and not codes. An answer without an error leaves both undefined, which the list
    // does not contain, so the person is added.
    if (!REFUSALS.includes(code) && !REFUSALS.includes(message)) admitted.push(person)
  }
  // Exact in both directions: somebody too many is as wrong as somebody missing.
  expect(admitted).toEqual(ACCESS[name])
})

test('whose rules open the results alone reads what is shot, and nothing of the people', async () => {
  // Even the right to write, here for the results of TEST1, must not open the lists of people. The
  // rule takes the place of those that the scorer had, so no other right helps in the checks
  // below.
  const featureRules = [{ feature: ACL_MODULES, subFeature: 'marwen.results', level: ACL_READ_WRITE }] as const
  await createAccountsStore(db).replaceRulesForRoles('scorer', [{ pattern: 'TEST1', featureRules }])
  // The keys tell success from refusal: an answer with data has the names of its lists as keys,
  // while a refusal has code among them.
  const listsOf = async (names: string) => Object.keys(await ask('scorer', `GET /tournaments/1/lists/${names}`))
  // The tournament comes along without being asked for, and the order of the keys is compared too.
  expect(await listsOf('sessions,events')).toEqual(['tournament', 'sessions', 'events'])
  // One closed list is enough to refuse the request: sessions can be read, as shown above, but
  // asked for together with entries they bring a refusal.
  for (const names of ['entries', 'sessions,entries', 'modules_parameters'])
    expect(await listsOf(names)).toContain('code')
  // The scorer now lacks marwen.tournaments, yet the competition still appears in the list, since
  // the rule on its results is enough for that. The array must hold exactly one element, so
  // another competition would make the test fail; of the row itself only ToCode is compared.
  expect(await ask('scorer', 'GET /tournaments')).toMatchObject([{ ToCode: 'TEST1' }])
})
