import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import type { QualificationsRow } from '../../db/schema'
import { createResultsStore } from './results.store'

const ARCHER = 10_001

describe.each(DIALECTS)('scores on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createResultsStore(db)
  const stored = async (id = ARCHER) =>
    (await db.query<QualificationsRow>('SELECT * FROM Qualifications WHERE QuId = ?', [id]))[0]!

  beforeEach(() => insertCompetition(db, createCompetition({ arrows: 0 })))

  test('a distance is typed, and totals and ranks follow', async () => {
    const change = { QuId: ARCHER, QuD1Score: 288, QuD1Gold: 12, was: { QuD1Score: 0, QuD1Gold: 0 } }
    expect(await store.set(1, change)).toMatchObject({
      ok: true,
      QuD1Score: 288,
      QuD1Status: 1,
      QuScore: 288,
      QuGold: 12,
    })
    expect(await stored()).toMatchObject({ QuClRank: 1, QuTargetNo: '10001A' })
    await expect(store.set(1, { ...change, QuD1Score: 290 })).rejects.toMatchObject({
      code: 'SCORE_CHANGED',
      status: 409,
      stored: { QuD1Score: 288 },
    })
  })

  test('arrows are typed one by one', async () => {
    await store.setArrowString(1, {
      QuId: ARCHER,
      serie: 1,
      arrows: { 1: 'K', 3: 'A' },
      was: { arrows: { 1: '', 3: '' } },
    })
    const answer = await store.setArrowString(1, {
      QuId: ARCHER,
      serie: 1,
      arrows: { 2: 'J' },
      was: { arrows: { 2: '' } },
    })
    expect(answer).toMatchObject({ arrowString: 'KJA', QuD1Score: 19, QuD1Hits: 3, QuArrow: 2, QuScore: 19 })
    await expect(
      store.setArrowString(1, { QuId: ARCHER, serie: 1, arrows: { 2: 'I' }, was: { arrows: { 2: '' } } }),
    ).rejects.toMatchObject({ code: 'SCORE_CHANGED', stored: { arrows: { 2: 'J' } } })
  })
})
