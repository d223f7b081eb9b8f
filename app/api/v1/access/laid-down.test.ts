/*
 * Holds the declared routes against two tables that are written out independently: the lock bits
 * that a write needs open, and the part of the application whose right a path takes. No server
 * runs; the declared names are turned into sample paths, and the first line of a table that
 * matches is compared with what the operation declares. Specific lines therefore have to stand
 * before general ones, as /tournaments/#/finals does before /tournaments.
 */
import { expect, test } from 'vitest'
import { LOCK_BITS } from '../../../core/engine/locks/lock-bits'
import { locksOf } from '../../../core/engine/operations/declare'
import { routes } from '../features'

/**
 * These are flags in one number. Joined with |, as for generating finals, both have to be open;
 * kept in a list, as in BY_MATCH, just one of them applies.
 */
const { participant, qualification, individualFinals, teamFinals, finalReport } = LOCK_BITS
const { tournamentData, accreditation, roundRobin, publication } = LOCK_BITS

// Ianseo's own pages, companion apps and linked computers count on these, also for what is still to be declared. In a
// path, # stands for an id and * for any other part; the first line that matches decides.

const BY_MATCH = [individualFinals, teamFinals]

/** The bits that each write needs open; of a list, the input's `teamEvent` chooses. */
const LOCKS: readonly (readonly [methods: string, path: string, bits: number | number[]])[] = [
  ['POST', '/entries', participant],
  ['PATCH', '/entries/#', participant],
  ['POST', '/qualifications', participant],
  ['POST PATCH DELETE', '/qualifications/#/(assign-lane|lane)', participant],
  ['POST', '/registrations/(upsert|participation/recalculate|import/commit|online/#)', participant],
  ['DELETE', '/registrations/session/#', participant],
  ['POST PATCH DELETE', '/tournaments/#/registrations(/#)?', participant],
  ['PUT POST', '/tournaments/#/participants(/#|/status|/finals|/bulk|/clubs/#)', participant],
  ['POST', '/tournaments/#/teams(/delete)?', participant],
  ['PUT', '/tournaments/#/teams/mode', tournamentData],
  ['PUT', '/tournaments/#/field-plan/(blocked|assign|places)', participant],
  ['POST', '/organizer/countries/upsert', participant],
  ['POST', '/tournaments/#/seed', participant],

  ['POST', '/results/#(/arrow-string|/tie-breaks)?', qualification],
  ['POST', '/zedazire/qualification-score', qualification],
  ['PUT', '/tournaments/#/beursault/#', qualification],
  ['POST', '/devices/(import-now|recalc-now|offline-import)', qualification],
  ['POST PUT DELETE', '/tournaments/#/run-archery(/.*)?', qualification],

  ['POST', '/tournaments/#/brackets/*/(shootoff|reset|matches/#|swap/#)', individualFinals],
  ['POST', '/tournaments/#/team-brackets/*/(shootoff|reset|matches/#|swap/#|lineup/#)', teamFinals],
  ['POST', '/zedazire/match-(score|confirm|advance)', BY_MATCH],
  ['POST', '/tournaments/#/finals/*/(generate|shootoff)', individualFinals | teamFinals],
  ['POST PUT DELETE', '/tournaments/#/round-robin(/.*)?', roundRobin],

  ['PUT PATCH DELETE', '/tournaments/#', tournamentData],
  ['POST PUT PATCH DELETE', '/tournaments/#/judges(/#)?', tournamentData],
  ['POST', '/tournaments/#/rules(/reset)?', tournamentData],
  ['PUT PATCH', '/tournaments/#/program', tournamentData],
  ['POST DELETE', '/tournaments/#/logo/[LRB]', tournamentData],
  ['PUT', '/sessions/tournament/#', tournamentData],
  ['PATCH', '/sessions/(tournament/#/)?order/#/(layout|fop)', tournamentData],
  ['PUT', '/tournaments/#/(brackets|team-brackets)/*/(phase|settings|schedule)', tournamentData],
  ['POST', '/tournaments/#/finals', tournamentData],
  ['PUT DELETE', '/tournaments/#/finals/*', tournamentData],
  ['PUT', '/devices/calc-modes', tournamentData],
  ['PUT', '/tournaments/#/ffta/d1/(team|teams|day|settings)', tournamentData],
  ['PUT POST', '/tournaments/#/awards/(settings|ceremonies|ceremonies/delete)', tournamentData],
  ['POST', '/tournaments/#/records/(activate|check)', tournamentData],

  ['PUT', '/tournaments/#/final-report', finalReport],
  ['GET', '/tournaments/#/publication/(results|live)', publication],
  ['POST PUT DELETE', '/tournaments/#/greffe(/.*)?', accreditation],
]

/** The part of the application whose right each path takes. */
const AREAS: readonly (readonly [area: string, ...paths: string[]])[] = [
  [
    'marwen.finals',
    '/tournaments/#/finals',
    '/tournaments/#/brackets',
    '/tournaments/#/team-brackets',
    '/tournaments/#/round-robin',
    '/round-robin',
  ],
  [
    'marwen.results',
    '/tournaments/#/beursault',
    '/tournaments/#/awards',
    '/tournaments/#/tv',
    '/tournaments/#/run-archery',
    '/results',
  ],
  [
    'marwen.registrations',
    '/tournaments/#/greffe',
    '/tournaments/#/participants',
    '/tournaments/#/teams',
    '/tournaments/#/registrations',
    '/tournaments/#/badges',
    '/app/tournaments/#/summary',
    '/app/tournaments/#/greffe',
    '/registration',
    '/registrations',
    '/entries',
    '/qualifications',
    '/categories',
    '/lookup',
  ],
  ['marwen.field', '/tournaments/#/field-plan'],
  ['marwen.zedazire', '/zedazire', '/app/tournaments/#/scoring', '/app/tournaments/#/scorecards'],
  ['marwen.live', '/app/tournaments/#/live', '/tournaments/#/publication'],
  ['marwen.devices', '/devices'],
  ['marwen.tournaments', '/tournaments', '/sessions', '/rules/#', '/app/tournaments/#/details'],
  ['marwen.settings', '/rules', '/league', '/organizer', '/roles', '/backups', '/recovery-kits'],
]

const patternOf = (path: string, end: string) =>
  new RegExp(`^${path.replaceAll('/*', '/[^/]+').replaceAll('#', '\\d+')}${end}`)

/**
 * The slot has to be replaced first, because the logo's line accepts only L, R or B. Other
 * parameters become 1, which fits both # and *. So /tournaments/#tournamentId/logo/:slot turns
 * into /tournaments/1/logo/L.
 */
const addresses = routes.flatMap(({ operation, addresses }) =>
  addresses.map(({ name, method }) => ({
    name,
    method,
    operation,
    path: name
      .split(' ')[1]!
      .replace(':slot', 'L')
      .replace(/[#:]\w+/g, '1'),
  })),
)

test.each(addresses)('$name needs open what is laid down', ({ method, path, operation }) => {
  // Without a matching line the bits are 0, so a route that declares a lock which the table does
  // not list fails here.
  const [, , bits = 0] =
    LOCKS.find(([methods, pattern]) => methods.split(' ').includes(method) && patternOf(pattern, '$').test(path)) ?? []
  // A single number counts for both kinds of event: 1 gives 1 and 1 through the default. BY_MATCH
  // gives its first bit for individual and its second for team events.
  const [individual = bits, team = bits] = [bits].flat()
  expect([locksOf(operation, {}), locksOf(operation, { teamEvent: 1 })]).toEqual([individual, team])
})

/** What belongs to a part of the application, and is the owner's alone nevertheless. */
const OWNERS = /^\/roles\/(?:settings|migration|install)/

test.each(addresses)('$name takes the right that is laid down', ({ path, operation: { right } }) => {
  const [area] = AREAS.find(([, ...paths]) => paths.some((each) => patternOf(each, '(?=/|$)').test(path))) ?? []
  // The second branch works in reverse: a path outside the table, one of the owner's, or one open
  // to whoever is signed in must not declare a marwen right. A missing right is read as an empty
  // text and passes.
  if (area && !OWNERS.test(path) && right !== 'signedIn') expect(right).toBe(area)
  else expect(right ?? '').not.toMatch(/^marwen\./)
})
