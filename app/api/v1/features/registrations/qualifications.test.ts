/*
 * Checks the qualification routes against MySQL with two competitions of three archers each, asked
 * by people with different access. Before each test the rows are inserted anew, so places changed
 * by one test do not reach the next. Answers are compared with the stored QuTargetNo, which shows
 * whether a refusal really left the place alone.
 */
import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { useDatabase } from '../../../../../tests/support/databases'
import { useTeamServer } from '../../../../../tests/support/team'
import { updateRows } from '../../../../core/db/statements'
import { LOCK_BITS } from '../../../../core/engine/locks/lock-bits'

const db = useDatabase('mysql')
const { ask } = useTeamServer(db)

/** In each of two competitions, three archers stand on 1A, 1B and 1C. Only the first one's licence is in both. */
const [FIRST, SECOND, THIRD, FOREIGN] = [10_001, 10_002, 10_003, 20_002]
beforeEach(async () => {
  for (const tournamentId of [1, 2]) {
    // The competition's own row is split off and an empty list inserted in its stead, so only the
    // rows that belong to it are written.
    const { Tournament: _, ...competition } = createCompetition({ tournamentId, archers: 3, arrows: 0 })
    // The licence is built from the id, as in L10002, which makes it unique across both
    // competitions until the first archer's is overwritten.
    const entries = competition.Entries.map((entry) => ({ ...entry, EnCode: `L${entry.EnId}` }))
    entries[0]!.EnCode = 'BOTH'
    await insertCompetition(db, { Tournament: [], ...competition, Entries: entries })
  }
})

async function placeOf(id: number) {
  const [row] = await db.query<{ QuTargetNo: string }>('SELECT QuTargetNo FROM Qualifications WHERE QuId = ?', [id])
  // No row gives undefined, whereas a row without a place gives the empty text. The last test
  // relies on that difference.
  return row?.QuTargetNo
}

test('lists the archers of a session whom who asks may see', async () => {
  const idsFor = async (person: 'desk' | 'owner') =>
    (await ask(person, 'GET /qualifications?session=1')).map(({ QuId }: { QuId: number }) => QuId)
  expect(await idsFor('desk')).toEqual([FIRST, SECOND, THIRD])
  // Three archers from each competition, as the owner may open both.
  expect(await idsFor('owner')).toHaveLength(6)
  expect(await ask('desk', 'GET /qualifications')).toMatchObject({ code: 'BAD_REQUEST', message: 'Missing session' })
})

// A text as outcome is the code of an expected error, and an object is part of a successful
// answer. The third value names the archer whose place is compared.
test.each<[body: object, outcome: object | string, id: number]>([
  [{ session: 1, entryId: SECOND, target: 5, letter: 'b' }, { id: SECOND }, SECOND],
  [{ session: 1, licence: `L${SECOND}`, target: 5, letter: 'B' }, { id: SECOND }, SECOND],
  [{ session: 1, licence: 'BOTH', target: 5, letter: 'B', tournamentId: 1 }, { id: FIRST }, FIRST],
  [{ session: 1, licence: 'BOTH', target: 5, letter: 'B' }, 'APP_FORBIDDEN', FIRST],
  [{ session: 1, licence: `L${FOREIGN}`, target: 5, letter: 'B' }, 'APP_FORBIDDEN', FOREIGN],
  [{ session: 9, entryId: SECOND, target: 5, letter: 'B' }, 'INTERNAL_ERROR', SECOND],
  [{ entryId: SECOND, target: 5, letter: 'B' }, 'INTERNAL_ERROR', SECOND],
])('the desk of competition 1 places by %j: %j', async (body, outcome, id) => {
  // Read ahead of the request, so that a refused one can be shown to have changed nothing.
  const before = await placeOf(id)
  const answer = await ask('desk', 'POST /qualifications', body)
  expect(answer).toMatchObject(typeof outcome === 'string' ? { code: outcome } : outcome)
  // The expected text joins session 1, target 5 filled up to 0005, and the letter B. The first
  // case sends a small b and still ends there, because laneIn capitalises it.
  expect(await placeOf(id)).toBe(typeof outcome === 'string' ? before : '10005B')
})

test('the owner has to say which competition is meant, and no lock is passed by a licence', async () => {
  const body = { session: 1, licence: 'BOTH', target: 5, letter: 'B' }
  expect(await ask('owner', 'POST /qualifications', body)).toMatchObject({ code: 'BAD_REQUEST' })
  // Set after the ambiguous request, so that its refusal comes from the licence and not from the
  // lock.
  const { sql, params } = updateRows('Tournament', { ToBlock: LOCK_BITS.participant }, { ToId: 1 })
  await db.execute(sql, params)
  // This licence stands in one competition alone, so the request gets past the choice of
  // competition and meets the lock.
  const locked = { ...body, licence: `L${SECOND}` }
  expect(await ask('owner', 'POST /qualifications', locked)).toMatchObject({ code: 'LOCKED' })
})

test('a lane is set beside whoever stands there, and taken away again', async () => {
  const lane = { target: 1, letter: 'a' }
  expect(await ask('desk', `PATCH /qualifications/${THIRD}/lane`, lane)).toEqual({ ok: true })
  // Two archers on 1A are accepted here, since this route writes the place without asking whether
  // it is free.
  expect([await placeOf(FIRST), await placeOf(THIRD)]).toEqual(['10001A', '10001A'])
  expect(await ask('desk', `DELETE /qualifications/${THIRD}/lane`)).toEqual({ ok: true })
  expect(await placeOf(THIRD)).toBe('')
  // A target of 0 is not positive, so it is refused like a missing one, and this older path
  // answers with the same message as the PATCH route.
  expect(await ask('desk', `POST /qualifications/${THIRD}/assign-lane`, { target: 0 })).toMatchObject({
    message: 'Missing lane',
  })
  // No competition has a registration 99, so the answer is ok though nothing is written.
  expect(await ask('owner', 'PATCH /qualifications/99/lane', lane)).toEqual({ ok: true })
})

test('an entry that other programs left without a qualification gets one', async () => {
  await db.execute('DELETE FROM Qualifications WHERE QuId = ?', [SECOND])
  // Neither target nor letter is sent, so the recreated row has to exist with an empty place.
  await ask('desk', 'POST /qualifications', { session: 1, entryId: SECOND })
  expect(await placeOf(SECOND)).toBe('')
})
