/*
 * Exercises the registration and entry routes as other programs call them, with open access to two
 * competitions in MySQL. Most tests send a request and then compare the stored places, so a
 * refusal has to leave the database untouched as well as answer correctly. One test calls
 * withinAnswer directly with a broken connection, and the last group uses its own SQLite database
 * to check what different people may see.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { useDatabase } from '../../../../../tests/support/databases'
import { useOpenAccess } from '../../../../../tests/support/open-access'
import { useTeamServer } from '../../../../../tests/support/team'
import { useWebServer } from '../../../../../tests/support/web-server'
import { withinAnswer } from './registrations'

const db = useDatabase('mysql')
const { send } = useWebServer(db)
useOpenAccess(db)

/**
 * Two archers of competition 7, and the first archer of competition 8.
 */
const [FIRST, SECOND, FOREIGN] = [70_001, 70_002, 80_001]
const UPSERT = '/registrations/upsert'

beforeEach(async () => {
  for (const tournamentId of [7, 8]) await insertCompetition(db, createCompetition({ tournamentId, archers: 2 }))
})

/**
 * Turns the rows into one object from id to place, so a single comparison covers the archers of
 * both competitions and also notices a row that vanished.
 */
const places = async () =>
  Object.fromEntries(
    (await db.query<{ QuId: number; QuTargetNo: string }>('SELECT QuId, QuTargetNo FROM Qualifications')).map((row) => [
      row.QuId,
      row.QuTargetNo,
    ]),
  )
const row = (QuId: number, QuTarget: number, QuLetter = 'A') => ({
  QuId,
  toUpdate: true,
  QuSession: 1,
  QuTarget,
  QuLetter,
})

test('other programs find a refused place within the answer, and nothing written', async () => {
  const before = await places()
  const refusal = { error: 'server_error', message: 'registrations.errors.occupiedTargetSlot' }
  // Both rows ask for 5A. The first could be written alone, but the second collides with it, and
  // since the rows share one exclusive run, the first is undone too.
  expect(await send('POST', UPSERT, [row(FIRST, 5), row(SECOND, 5)])).toMatchObject({ status: 200, data: refusal })
  // The second archer already stands on 1B, so moving the first there is refused.
  const body = { QuSession: 1, QuTarget: 1, QuLetter: 'B', QuTargetNo: '' }
  expect(await send('PATCH', `/tournaments/7/registrations/${FIRST}`, body)).toMatchObject({ data: refusal })
  expect(await places()).toEqual(before)
})

test('a database that was lost meanwhile has refused no place', async () => {
  const cutOff = db.exclusive(async (inside) => {
    // The connection's own id is asked from inside, because the kill has to hit exactly the one
    // that the exclusive run holds.
    const [own] = await inside.query<{ id: number }>('SELECT CONNECTION_ID() AS id')
    // Sent through db and not through inside, so the statement does not travel on the connection
    // it ends.
    await db.execute(`KILL ${own!.id}`)
    // Gives the driver time to notice that the connection is closed before the next query uses it.
    await pause(100)
    await inside.query('SELECT 1')
    return []
  })
  // The error must come through as a rejection. Were it turned into an answer like a refused
  // place, the caller would take a lost connection for a final no.
  await expect(withinAnswer(cutOff)).rejects.toMatchObject({ fatal: true })
})

test('they place and remove archers by lists, too', async () => {
  // Here the list is wrapped in json, whereas the test of refused places sends it bare, and both
  // forms are accepted.
  const answer = await send('POST', UPSERT, { json: [row(FIRST, 5), { QuId: SECOND, toDelete: true }] })
  expect(answer.data).toEqual([FIRST, SECOND].map((QuId) => ({ QuId, updated: true, error: null })))
  // The removed archer has no row left, and those of competition 8 stand where they were.
  expect(await places()).toEqual({ [FIRST]: '10005A', [FOREIGN]: '10001A', [FOREIGN + 1]: '10001B' })
})

test.each([
  ['POST', UPSERT, { action: 'other', tournamentId: 7 }, 'Unsupported registration action'],
  ['POST', '/tournaments/7/registrations', [row(FOREIGN, 5)], 'This concerns one competition at a time'],
  ['PATCH', `/tournaments/7/registrations/${FOREIGN}`, row(FOREIGN, 5), 'missingQualificationAssignment'],
  ['DELETE', `/tournaments/7/registrations/${FOREIGN}`, {}, 'This concerns one competition at a time'],
  ['POST', '/entries', { tournamentId: 7, licence: '1A' }, 'Missing required fields'],
])('%s %s with %j is refused: %s', async (method, path, body, message) => {
  const before = await places()
  // The whole reply is searched as text, as some refusals stand in the data and others in the
  // error.
  expect(JSON.stringify(await send(method, path, body))).toContain(message)
  expect(await places()).toEqual(before)
})

test('an entry is found, added and changed without the licence base', async () => {
  const person = { lastName: 'MARTIN', firstName: 'Zoé', division: 'CL', classCode: 'S1F', sex: 1 }
  const entry = { tournamentId: 7, sessionOrder: 1, licence: '1A', ...person }
  const { data } = await send('POST', '/entries', entry)
  // The same licence in the same session finds the entry again instead of adding another, so the
  // answer is equal. The new class is still taken over, as the listing below shows.
  expect((await send('POST', '/entries', { ...entry, classCode: 'S2F' })).data).toEqual(data)
  expect(await send('PATCH', `/entries/${data.id}`, { firstName: 'Chloé' })).toMatchObject({ data: { ok: true } })
  // The search matches small letters against a name sent in capitals, and the name comes back as
  // Martin.
  expect((await send('GET', '/entries?q=mart&include=qualifications')).data).toMatchObject([
    { EnId: data.id, EnFirstName: 'Martin', EnName: 'Chloé', EnClass: 'S2F', qualifications: [{ QuSession: 1 }] },
  ])
  // There are five entries by now, four inserted beforehand and one added here, so the limit is
  // what makes it two.
  expect((await send('GET', '/entries?limit=2')).data).toHaveLength(2)
  expect((await send('GET', '/registrations/classes')).data.classes).toHaveLength(28)
})

describe('of the archers of two competitions', () => {
  // Kept apart from the MySQL database above, with its own server and the access rules of the
  // team.
  const own = useDatabase('sqlite')
  const { ask } = useTeamServer(own)

  test.each([
    ['elsewhere', [21]],
    ['owner', [11, 21]],
  ] as const)('%s finds %j', async (person, ids) => {
    expect((await ask(person, 'GET /entries')).map(({ EnId }: { EnId: number }) => EnId)).toEqual(ids)
  })
})
