/*
 * Sends requests to the session routes over a web server with open access and a competition of two
 * archers on SQLite. It checks the refusals, their exact messages and what reaches the server log.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { useDatabase } from '../../../../../tests/support/databases'
import { useOpenAccess } from '../../../../../tests/support/open-access'
import { useWebServer } from '../../../../../tests/support/web-server'

const db = useDatabase('sqlite')
const server = useWebServer(db)
const { send } = server
useOpenAccess(db)
beforeEach(() => insertCompetition(db, createCompetition({ archers: 2 })))

// Each body lacks just what its message names. The diTargets of one space shows that text is
// trimmed before it is checked.
test.each([
  ['GET', '/sessions/tournament/0', {}, 'Invalid tournament id'],
  ['PATCH', '/sessions/tournament/1/order/0/layout', {}, 'Invalid session order'],
  ['PATCH', '/sessions/tournament/1/order/1/layout', { targetsCount: 10 }, 'Missing layout values'],
  ['PATCH', '/sessions/tournament/0/order/1/fop', { diTargets: '1' }, 'Invalid session identifiers'],
  ['PATCH', '/sessions/tournament/1/order/1/fop', { diTargets: ' ' }, 'Missing DiTargets'],
])('refuses %s %s with %j', async (method, path, body, message) => {
  const answer = await send(method, path, method === 'GET' ? undefined : body)
  expect(answer).toEqual({ status: 400, ok: false, error: { code: 'BAD_REQUEST', message } })
})

// A missing list and a text in its place end alike, as an empty list. The store throws a plain
// error for that, hence status 500 and not 400.
test.each([{}, { sessions: 'none' }])('saves no session for %j', async (body) => {
  const error = { code: 'INTERNAL_ERROR', message: 'At least one session is required' }
  expect(await send('PUT', '/sessions/tournament/1', body)).toMatchObject({ status: 500, error })
})

test('whoever has the server log all gets the sessions of a competition there, and none of its people', async () => {
  const paths = ['/tournaments/1/bundle', '/sessions/tournament/1']
  // The header asks for detailed logging for this request alone, without which the debug entries
  // would be missing.
  for (const path of paths) await send('GET', path, undefined, { 'X-Marwen-Log-Level': '4' })
  const log = readFileSync(join(server.folder, 'marwen.log'), 'utf8')
  // One match for each of the two paths.
  expect(log.match(/"SesName":"Départ 1"/g)).toHaveLength(2)
  expect(log).not.toContain('EnDob')
})
