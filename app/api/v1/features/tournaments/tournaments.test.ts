/*
 * Checks the competition routes through a web server, once for each database dialect. Every test
 * begins with competitions 7 and 8, two archers in each, and with open access, so refusals come
 * from the input or from locks and not from missing rights. The tests about order start a request
 * while a ranking is being recomputed and see which of the two ends first.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useOpenAccess } from '../../../../../tests/support/open-access'
import { useWebServer } from '../../../../../tests/support/web-server'
import { recomputeAfter } from '../../../../core/engine/ranking/qualification-ranking.store'

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const { send } = useWebServer(db)
  useOpenAccess(db)
  beforeEach(async () => {
    for (const tournamentId of [7, 8]) await insertCompetition(db, createCompetition({ tournamentId, archers: 2 }))
  })

  test.each([
    ['GET', '/tournaments/0', 'Invalid id'],
    ['DELETE', '/tournaments/0', 'Invalid id'],
    ['GET', '/tournaments/0/bundle', 'Invalid tournament id'],
    ['GET', '/tournaments/check-code?code=%20', 'Missing code'],
    ['POST', '/tournaments/current', 'Missing tournament id'],
    ['PUT', '/tournaments/7/locks', 'locks.errors.unknownPhase'],
  ])('%s %s is refused', async (method, path, message) => {
    expect(await send(method, path)).toEqual({ status: 400, ok: false, error: { code: 'BAD_REQUEST', message } })
  })

  // 0x143 is 256 + 64 + 2 + 1, so locking phase 1 sets several bits at once, among them the 64
  // that refuses the change in the next test. Numbers and flags may come as text: '1' locks, while
  // '0' or no flag at all leaves the mask at 0.
  test.each([
    [{ phase: 1, locked: true }, 0x143],
    [{ phase: '1', locked: '1' }, 0x143],
    [{ phase: 1, locked: '0' }, 0],
    [{ phase: 1 }, 0],
  ])('a lock set with %j leaves the mask %i', async (body, toBlock) => {
    expect(await send('PUT', '/tournaments/7/locks', body)).toMatchObject({ data: { toBlock } })
  })

  test('a locked competition refuses changes until it is unlocked', async () => {
    await send('PUT', '/tournaments/7/locks', { phase: 6, locked: true })
    // The body names competition 8, which is not locked. The refusal shows that the lock of the
    // competition in the path counts.
    expect(await send('PATCH', '/tournaments/7', { name: 'New', tournamentId: 8 })).toEqual({
      status: 423,
      ok: false,
      error: { code: 'LOCKED', message: 'locks.errors.tournamentData', lockBit: 64 },
    })
    // Reads the name again, since a refusal alone would not prove that nothing was written.
    expect(await send('GET', '/tournaments/7')).toMatchObject({ data: { ToName: 'Grand Prix du Val de Loire' } })
    await send('PUT', '/tournaments/7/locks', { phase: 6, locked: false })
    expect(await send('PATCH', '/tournaments/7', { name: 'New' })).toMatchObject({ data: { ToName: 'New' } })
  })

  test('a phase is locked once the scores that came before are in', async () => {
    const steps: string[] = []
    let locked: Promise<unknown> | undefined
    await recomputeAfter(db, 7, async () => {
      // Not awaited inside the callback: the request is expected to wait until the callback is
      // over, so the two would wait for each other.
      locked = send('PUT', '/tournaments/7/locks', { phase: 1, locked: true }).then(() => steps.push('locked'))
      // Gives the request time to get ahead. If it did not wait for the scores, 'locked' would be
      // noted first.
      await pause(100)
      steps.push('scored')
    })
    await locked
    expect(steps).toEqual(['scored', 'locked'])
  })

  test('nothing is left of a competition that is deleted while somebody enters a score', async () => {
    let deleted: ReturnType<typeof send> | undefined
    await recomputeAfter(db, 7, async (db) => {
      // Touches the database before the deletion is sent, so the recomputing is already under way
      // when the deletion arrives.
      await db.query('SELECT 1 FROM Tournament')
      deleted = send('DELETE', '/tournaments/7')
      await pause(100)
    })
    expect(await deleted).toMatchObject({ data: { ok: true } })
    // The recomputing ends after the deletion was asked for, and rows that it wrote for
    // competition 7 would show up here if the deletion had not waited.
    expect(await db.query('SELECT * FROM Individuals')).toEqual([])
  })

  test('the newest competition is current until another is marked', async () => {
    const current = async () => (await send('GET', '/tournaments/current')).data
    expect(await current()).toEqual({ ToId: 8, ToCode: 'TEST8', ToName: 'Grand Prix du Val de Loire' })
    expect(await send('POST', '/tournaments/current', { ToId: 7 })).toMatchObject({ data: { ok: true, id: 7 } })
    expect(await current()).toMatchObject({ ToId: 7 })
    // Without the column a mark cannot be kept, and the newest competition, 8, is current again
    // although 7 was marked.
    await db.execute('ALTER TABLE Tournament DROP COLUMN ToCurrent')
    await send('POST', '/tournaments/current', { id: 7 })
    expect(await current()).toMatchObject({ ToId: 8 })
  })
})
