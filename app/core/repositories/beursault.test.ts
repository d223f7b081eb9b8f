// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import type { QualificationsRow } from '../db/schema'
import { type RowValues, updateRows } from '../db/statements'

/**
 * The archer that `save` takes by default, at target 1A of competition 7.
 */
const FIRST = 70_001
/**
 * Arrows by the points of their zone: 4×2 + 3×3 + 2×5 + 1×4 makes 31 points, and 2 + 3 + 5 + 4
 * makes 14 honours.
 */
const ZONES = { 4: 2, 3: 3, 2: 5, 1: 4 }

// `create` gives the repositories of the edition under test, while `db` reaches the tables
// directly, to prepare rows and to see what was really stored.
inBothEditions((create, db) => {
  const beursault = () => create('beursault')
  // Saves for competition 7. `was` is loosened to any object, so that a test can give just the
  // zones.
  const save = (
    change: Omit<Parameters<ReturnType<typeof beursault>['save']>[2], 'was'> & { was?: object },
    id = FIRST,
  ) => beursault().save(7, id, change)
  const update = (table: string, changes: RowValues, key: RowValues) =>
    db.transaction([updateRows(table, changes, key)])
  const stored = async (id: number) =>
    (await db.query<QualificationsRow>('SELECT * FROM Qualifications WHERE QuId = ?', [id]))[0]!

  // Each test starts from competition 7 without arrows. Its ToType matters: the test that sets it
  // to 3 sees reading and saving refused.
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 7, arrows: 0 }))
    await update('Tournament', { ToType: 50, ToGolds: '4' }, { ToId: 7 })
  })

  test('the arrows of each zone are kept as the score of the first distance', async () => {
    // Both fields start at 6, which is 4 + 2, and are expected at 4: saving takes away the bit
    // worth 2 and leaves the other one.
    await update('Qualifications', { QuConfirm: 6, QuSigned: 6 }, { QuId: FIRST })
    const saved = await save({ zones: ZONES })
    expect(saved).toMatchObject({ id: FIRST, target: '1A', honours: 14, points: 31, zones: ZONES, consistent: true })
    // The two arrows of zone 4 are counted as golds and the three of zone 3 in QuD1Xnine. With one
    // distance shot, its score is also the total.
    expect(await stored(FIRST)).toMatchObject({
      QuD1Score: 31,
      QuD1Hits: 14,
      QuD1Gold: 2,
      QuD1Xnine: 3,
      QuArrow: 14,
      QuScore: 31,
      QuHits: 14,
      QuConfirm: 4,
      QuSigned: 4,
      QuClRank: 1,
    })
    // The list must show the record just as saving answered it.
    expect((await beursault().list(7, {})).rows[0]).toEqual(saved)
  })

  test('honours rank before points, in the categories and in the events', async () => {
    // The three archers get 10 honours with 40 points, 12 with 12, and 12 with 14. The most points
    // come last, as honours count first; points only decide between the two with 12 honours.
    await save({ zones: { 4: 10 } }, 70_001)
    await save({ zones: { 1: 12 } }, 70_003)
    await save({ zones: { 1: 10, 2: 2 } }, 70_005)
    const ranks = await db.query(
      'SELECT QuId, QuClRank, QuD1Rank, IndRank FROM Qualifications JOIN Individuals ON IndId = QuId WHERE IndRank > 0 ORDER BY IndRank',
    )
    expect(ranks).toEqual(
      [70_005, 70_003, 70_001].map((QuId, index) => ({
        QuId,
        QuClRank: index + 1,
        QuD1Rank: index + 1,
        IndRank: index + 1,
      })),
    )
  })

  test('no more honours than arrows are kept, unless somebody insists', async () => {
    // 12 ends of 3 arrows allow 36 honours, so 37 is the first number refused.
    await update('DistanceInformation', { DiEnds: 12, DiArrows: 3 }, { DiTournament: 7 })
    await expect(save({ zones: { 1: 37 } })).rejects.toMatchObject({ code: 'TOO_MANY_HONOURS', status: 409 })
    expect(await save({ zones: { 1: 37 }, force: true })).toMatchObject({ honours: 37 })
  })

  test('what a colleague has typed meanwhile stays', async () => {
    await save({ zones: ZONES })
    // The caller believes that all zones are still at zero, though ZONES is stored. A different
    // value is refused along with what is stored; the same value passes, since nothing of the
    // colleague's would be lost.
    const was = { zones: { 4: 0, 3: 0, 2: 0, 1: 0 } }
    await expect(save({ zones: { ...ZONES, 4: 3 }, was })).rejects.toMatchObject({
      code: 'SCORE_CHANGED',
      stored: { zones: { 4: 2 } },
    })
    expect(await save({ zones: ZONES, was })).toMatchObject({ points: 31 })
  })

  test('the list can be narrowed to some targets', async () => {
    // Both ends of the range count: targets 2 and 3 together have eight archers.
    const { top, maxArrows, rows } = await beursault().list(7, { session: 1, from: 2, to: 3 })
    expect([top, maxArrows, rows.length]).toEqual([4, 36, 8])
    // A session without archers gives an empty list, not an error.
    expect((await beursault().list(7, { session: 2 })).rows).toEqual([])
  })

  test('other competitions have no such scores', async () => {
    await update('Tournament', { ToType: 3 }, { ToId: 7 })
    await expect(beursault().list(7, {})).rejects.toMatchObject({ code: 'NOT_BEURSAULT' })
    await expect(save({ zones: ZONES })).rejects.toMatchObject({ code: 'NOT_BEURSAULT' })
  })

  test('archers of other competitions are not found', async () => {
    // An id that is not in competition 7 is refused, even though the zones are valid.
    await expect(save({ zones: ZONES }, 80_001)).rejects.toMatchObject({ code: 'NOT_FOUND', status: 404 })
  })
})
