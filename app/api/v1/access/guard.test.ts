/*
 * Sends requests to a test server and checks whom the guard lets through, for which competitions,
 * and how long a body it accepts. The routes are declared here and share competitionsOf as their
 * handler, so a request that gets through answers with the ids it concerns and a refused one with
 * a code, which lets the tables keep both outcomes in one column. Later cases change roles and
 * rules, announce long bodies, switch installations and spell one path in many ways.
 */
import { request as send } from 'node:http'
import { expect, test } from 'vitest'
import { useDatabase } from '../../../../tests/support/databases'
import { type Person, useTeam, useTeamServer } from '../../../../tests/support/team'
import { configWith } from '../../../../tests/support/web-server'
import { ACL_MODULES, ACL_READ_ONLY, ACL_READ_WRITE } from '../../../core/engine/access/access-rules'
import { del, get, type Operation, post, put } from '../../../core/engine/operations/declare'
import { record, whole } from '../../../core/engine/operations/fields'
import { createAccountsStore } from '../features/auth/accounts.store'
import { createRolesStore } from '../features/roles/roles.store'
import { route } from '../lib/routes'
import { competitionsOf } from './competitions'

const summary = ''
const db = useDatabase('sqlite')
const club = useDatabase('sqlite')
useTeam(club)

/**
 * The handler of these routes is competitionsOf itself, so what a test reads back is the very list
 * that the guard judged.
 */
const { server, headersOf, ask } = useTeamServer(db, {
  // Only the tenant id club leads to the second database. Another id, such as unknown, falls back
  // to db, which is why the owner is still known under it further down.
  readConfig: () => configWith({ dbTenants: { club: { dsn: '', user: '', pass: '' } } }),
  databases: { tenant: (_config, id) => (id === 'club' ? club : db), offline: () => db },
  routes: [
    get('/tournaments/#tournamentId', { summary, right: 'marwen.tournaments' }),
    get('/sessions/tournament/#tournamentId', { summary, right: 'marwen.tournaments', everyScreen: true }),
    post('/tournaments', { summary, right: 'marwen.tournaments', takes: record() }),
    put('/tournaments/#tournamentId/participants/#entryId', { summary, right: 'marwen.registrations' }),
    put('/tournaments/#tournamentId/final-report', {
      summary,
      right: 'marwen.tournaments',
      action: 'referee.report',
    }),
    put('/results/#tournamentId', { summary, right: 'marwen.results', needs: 'referee.report' }),
    post('/registrations/upsert', { summary, right: 'marwen.registrations', takes: { tournamentId: whole() } }),
    del('/registrations/session/#entryId', { summary, right: 'marwen.registrations' }),
    del('/registration/club-badges/:code', {
      summary,
      right: 'marwen.registrations',
      takes: { tournamentId: whole() },
      from: 'query',
    }),
    post('/lookup/archers/delete', { summary, right: 'marwen.registrations' }),
    get('/lookup/archers', { summary, right: 'marwen.registrations' }),
    get('/zedazire/live', { summary, right: 'marwen.zedazire', takes: { tournamentId: whole() } }),
    post('/devices/import-now', {
      summary,
      right: 'marwen.devices',
      takes: { tournamentId: whole() },
      from: 'query',
    }),
    get('/backups', { summary, right: 'marwen.settings', level: ACL_READ_WRITE }),
    post('/update/apply', { summary, right: 'server' }),
    get('/unheard-of', { summary }),
    post('/auth/login', { summary, right: 'anybody', accounts: true }),
  ].map((operation: Operation) => route(operation, competitionsOf)),
})

/** What the request concerns, or the code of its refusal. */
async function outcomeOf(...request: Parameters<typeof ask>) {
  const answer = await ask(...request)
  // A list of ids has no code and is returned whole, an empty one included; a refusal is cut down
  // to its code.
  return answer.code ?? answer
}

/**
 * Rows that name their competition only through the entry: 11 belongs to competition 1 and 21 to
 * another, so entries(11, 21) concerns both.
 */
const entries = (...ids: number[]) => ids.map((EnId) => ({ EnId }))

// One refused competition refuses the whole request: /tournaments/1?tournamentId=2 concerns 1 and
// 2, and the organiser has no right on 2. For 99, which has no code, only a rule for all
// competitions would do. GET /lookup/archers names none and merely reads, so a rule for one
// competition suffices, while a write that names none, or a read declared with ACL_READ_WRITE such
// as /backups, is judged for all of them.
test.each<[request: string, body: unknown, outcome: string | number[]]>([
  ['GET /tournaments/1', undefined, [1]],
  ['GET /tournaments/2', undefined, 'APP_FORBIDDEN'],
  ['GET /tournaments/99', undefined, 'APP_FORBIDDEN'],
  ['GET /tournaments/1?tournamentId=2', undefined, 'APP_FORBIDDEN'],
  ['GET /zedazire/live?tournamentId=1', undefined, [1]],
  ['GET /zedazire/live?tournamentId=2', undefined, 'APP_FORBIDDEN'],
  ['GET /lookup/archers', undefined, []],

  // Another competition than that of the path.
  ['PUT /tournaments/1/participants/11', { EnTournament: 1 }, [1]],
  ['PUT /tournaments/1/participants/11', { ToId: 2 }, 'APP_FORBIDDEN'],
  ['PUT /tournaments/1/participants/11', { EnId: 21 }, 'APP_FORBIDDEN'],

  ['POST /registrations/upsert', { json: { tournamentId: 1 } }, [1]],
  ['POST /registrations/upsert', { tournamentId: 1, json: { tournamentId: 2 } }, 'APP_FORBIDDEN'],
  ['POST /registrations/upsert', { tournamentId: 1, rows: entries(11, 21) }, 'APP_FORBIDDEN'],
  ['POST /registrations/upsert', entries(11), [1]],
  ['POST /registrations/upsert', entries(11, 21), 'APP_FORBIDDEN'],
  // The database would read it as 2.
  ['POST /registrations/upsert', { tournamentId: 1, EnTournament: '2x' }, 'BAD_REQUEST'],

  // One that the handler does not look at.
  ['POST /registrations/upsert?tournamentId=1', { licence: '123456A' }, 'APP_FORBIDDEN'],
  ['POST /lookup/archers/delete', { tournamentId: 1 }, 'APP_FORBIDDEN'],
  ['POST /tournaments', { ToId: 1 }, 'APP_FORBIDDEN'],

  ['DELETE /registrations/session/11', undefined, [1]],
  ['DELETE /registrations/session/21', undefined, 'APP_FORBIDDEN'],
  ['DELETE /registrations/session/99', undefined, 'APP_FORBIDDEN'],
  ['DELETE /registration/club-badges/x?tournamentId=1', undefined, [1]],
  ['DELETE /registration/club-badges/x?tournamentId=2', undefined, 'APP_FORBIDDEN'],
  ['POST /devices/import-now?tournamentId=1', { tournamentId: 2 }, 'APP_FORBIDDEN'],

  ['GET /backups', undefined, 'APP_FORBIDDEN'],
  ['GET /unheard-of', undefined, 'OWNER_REQUIRED'],
])('to the organiser of competition 1, %s with %j is %j', async (request, body, outcome) => {
  expect(await outcomeOf('organizer', request, body)).toEqual(outcome)
})

// A declared action lowers the level: the referee needs only reading rights to send the final
// report of competition 1, because the role permits referee.report. With needs the role decides
// alone, so the scorer is refused on /results/1 in spite of the right to write results.
test.each<[Person, request: string, outcome: string | number[]]>([
  ['everywhere', 'POST /tournaments', []],
  ['everywhere', 'GET /tournaments/99', [99]],
  ['everywhere', 'GET /backups', []],
  ['everywhere', 'GET /unheard-of', 'OWNER_REQUIRED'],
  ['everywhere', 'POST /update/apply', 'OWNER_REQUIRED'],
  ['owner', 'POST /update/apply', []],
  ['owner', 'GET /unheard-of', []],
  ['referee', 'PUT /tournaments/1/final-report', [1]],
  ['referee', 'PUT /tournaments/2/final-report', 'APP_FORBIDDEN'],
  ['reader', 'PUT /tournaments/1/final-report', 'APP_FORBIDDEN'],
  // May read results there, and report; the scorer may write results.
  ['referee', 'PUT /results/1', [1]],
  ['referee', 'PUT /results/2', 'APP_FORBIDDEN'],
  ['scorer', 'PUT /results/1', 'APP_FORBIDDEN'],
  ['owner', 'PUT /results/1', [1]],
])('%s: %s is %j', async (person, request, outcome) => {
  expect(await outcomeOf(person, request)).toEqual(outcome)
})

test('whose rules were written by hand needs the right to write in place of an action', async () => {
  // Without roles, levelTaken asks for ACL_READ_WRITE instead of refusing outright. The scorer has
  // that level on results; the referee only reads them.
  for (const person of ['scorer', 'referee']) await createRolesStore(db).forget(person)
  expect(await outcomeOf('scorer', 'PUT /results/1')).toEqual([1])
  expect(await outcomeOf('referee', 'PUT /results/1')).toBe('APP_FORBIDDEN')
})

test('whoever may open one screen of a competition reads what all of them need, and nothing else', async () => {
  // The reader keeps a single rule, reading the results of TEST1, which is competition 1. The
  // route with everyScreen is judged by ANY_AREA and accepts it; GET /tournaments/1 asks for
  // marwen.tournaments and does not.
  const featureRules = [{ feature: ACL_MODULES, subFeature: 'marwen.results', level: ACL_READ_ONLY }] as const
  await createAccountsStore(db).replaceRulesForRoles('reader', [{ pattern: 'TEST1', featureRules }])
  const outcomes = ['GET /sessions/tournament/1', 'GET /sessions/tournament/2', 'GET /tournaments/1']
  expect(await Promise.all(outcomes.map((request) => outcomeOf('reader', request)))).toEqual([
    [1],
    'APP_FORBIDDEN',
    'APP_FORBIDDEN',
  ])
})

const form = (content: string) => {
  const body = new FormData()
  body.set('file', new File([content], 'dump.sql'))
  return body
}
const long = 'x'.repeat(70_000)

// Signing in is open to anybody, yet a long body needs a caller who may write settings for some
// competition: the stranger gets 401, the reader 403, and the organiser passes. The stream carries
// just two bytes but is refused as well, since it goes out without a Content-Length.
test.each<[Person, status: number, body: BodyInit]>([
  ['stranger', 200, '{}'],
  ['stranger', 401, long],
  ['stranger', 401, form(long)],
  ['stranger', 401, new Blob(['{}']).stream()],
  ['reader', 403, form(long)],
  ['organizer', 200, form(long)],
])('a %s is answered %i: nothing long is read from people who may not write (%#)', async (person, status, body) => {
  const init = { method: 'POST', headers: headersOf(person), body, duplex: 'half' }
  expect((await server.fetch('/api/v1/auth/login', init)).status).toBe(status)
})

// The address has to suffice here, as no body arrives. PUT /tournaments/1/participants/11 names
// competition 1, so elsewhere gets 403. The address of /registrations/upsert names none, and
// writing rights on any one competition are asked for, which the reader lacks. People who may
// write there get 413 for 3,000,000 bytes.
test.each<[Person, request: string, bytes: number, status: number]>([
  ['elsewhere', 'PUT /tournaments/1/participants/11', 70_000, 403],
  // Signed out meanwhile: what waits in the page is sent again after the next sign-in.
  ['stranger', 'PUT /tournaments/1/participants/11', 70_000, 401],
  ['organizer', 'PUT /tournaments/1/participants/11', 3_000_000, 413],
  ['organizer', 'POST /update/apply', 70_000, 403],
  ['reader', 'POST /registrations/upsert', 70_000, 403],
  ['everywhere', 'POST /tournaments', 3_000_000, 413],
])(
  'a %s who announces to %s %i bytes is answered %i before any of them comes',
  async (person, asked, bytes, status) => {
    const [method, path] = asked.split(' ')
    const headers = { ...headersOf(person), 'Content-Length': bytes }
    // Node's http client can announce a length and then send nothing, whereas fetch works out
    // Content-Length from the body.
    const answered = new Promise((resolve, reject) => {
      const request = send(`${server.apiBaseUrl}${path}`, { method, headers }, ({ statusCode }) => {
        request.destroy()
        resolve(statusCode)
      })
      // Sends the headers at once; they would otherwise wait for the first piece of body or for
      // end, neither of which follows.
      request.on('error', reject).flushHeaders()
    })
    expect(await answered).toBe(status)
  },
)

// A body in chunks announces no length, so its size shows only while it is read. The referee
// passes with 70,000 bytes thanks to referee.report. For the organiser 1,000,000 are accepted and
// 3,000,000 are not, so the limit lies between them.
test.each<[Person, request: string, bytes: number, status: number]>([
  ['referee', 'PUT /tournaments/1/final-report', 70_000, 200],
  ['organizer', 'POST /registrations/upsert', 1_000_000, 200],
  ['organizer', 'POST /registrations/upsert', 3_000_000, 413],
])('%s sends to %s %i bytes in chunks and is answered %i', async (person, asked, bytes, status) => {
  const [method, path] = asked.split(' ')
  const body = new Blob([JSON.stringify({ tournamentId: 1, note: 'x'.repeat(bytes) })]).stream()
  const init = { method, headers: headersOf(person), body, duplex: 'half' }
  expect((await server.fetch(`/api/v1${path}`, init)).status).toBe(status)
})

test('a refusal says what was missing', async () => {
  const response = await server.fetch('/api/v1/tournaments/2', { headers: headersOf('reader') })
  expect([response.status, (await response.json()).error]).toEqual([
    403,
    {
      code: 'APP_FORBIDDEN',
      message: 'Ton rôle ne permet pas cette action dans Marwen.',
      module: 'marwen.tournaments',
      needed: 1,
    },
  ])
})

// Offline, a route is left to the owner of the default installation, so even everywhere, with
// rules for all competitions, is refused. Signing in stays open because guardAccess returns for an
// open route with accounts before it looks at isOffline.
test.each<[Person, request: string, headers: Record<string, string>, outcome: string | number[]]>([
  // Signed in to one installation is a stranger in another.
  ['owner', 'GET /tournaments/1', { 'X-Tenant-Id': 'club' }, 'AUTH_REQUIRED'],
  ['owner', 'GET /tournaments/1', { 'X-Tenant-Id': 'unknown' }, [1]],
  ['owner', 'GET /lookup/archers', { 'X-Offline-Mode': '1' }, []],
  ['everywhere', 'GET /lookup/archers', { 'X-Offline-Mode': '1' }, 'OWNER_REQUIRED'],
  ['stranger', 'GET /lookup/archers', { 'X-Offline-Mode': '1' }, 'AUTH_REQUIRED'],
  ['stranger', 'POST /auth/login', { 'X-Offline-Mode': '1' }, []],
])('%s: %s with %j is %j', async (person, request, headers, outcome) => {
  expect(await outcomeOf(person, request, undefined, headers)).toEqual(outcome)
})

// Different spellings of competition 2, which the organiser may not open: a leading zero, percent
// codes (%32 is the digit 2), doubled slashes, dot segments and an absolute address.
test.each([
  '/api/v1/tournaments/2',
  '/api/v1/tournaments/02',
  '/api/v1/index.php/tournaments/2',
  '/API/V1/INDEX/tournaments/2',
  '/api/v1//tournaments/2',
  '//api/v1/tournaments/2',
  '/api/v1/tournaments/2/',
  '/api/v1/Tournaments/2',
  '/api/v1/tournaments/%32',
  '/api/v1/%74ournaments/2',
  '/api/v1/tournaments/2;x',
  '/api/v1/tournaments/2%00',
  '/api/v1/tournaments/1/../2',
  '/api/v1/tournaments/1%2f..%2f2',
  '/api/v1/auth/../tournaments/2',
  '/api/v1/health/../tournaments/2',
  '/api/v1/index.php/api/v1/tournaments/2',
  'http://localhost/api/v1/tournaments/2',
])('%s leads nobody past the guard', async (path) => {
  // Only host and port are taken, and the path goes out as it is written. A URL parser would
  // resolve /1/../2 to /2 beforehand, and the case would test nothing new.
  const { hostname, port } = new URL(server.apiBaseUrl)
  const status = await new Promise((resolve, reject) => {
    send({ hostname, port, path, headers: headersOf('organizer') }, (response) => resolve(response.resume().statusCode))
      .on('error', reject)
      .end()
  })
  // Either the guard refuses (403) or no route matches (404); a 200 would mean that competition 2
  // was opened.
  expect([403, 404]).toContain(status)
})
