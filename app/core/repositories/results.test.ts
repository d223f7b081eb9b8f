// @vitest-environment jsdom
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import type { EventsRow, QualificationsRow } from '../db/schema'
import { type RowValues, updateRows } from '../db/statements'
import type { ArrowsChange, ScoreChange, TieBreakItem } from '../engine/results/score-change'

/**
 * The bracket test below counts on in steps of two from FIRST to reach the archers of CLS1F, so
 * FIRST and THIRD compete in the same event.
 */
const FIRST = 70_001
const THIRD = 70_003

inBothEditions((create, db) => {
  const results = () => create('results')
  // The type leaves QuId out, so this helper writes to FIRST; tests about somebody else call
  // results() directly.
  const set = (change: Omit<ScoreChange, 'QuId'>) => results().set(7, { QuId: FIRST, ...change })
  // The defaults stand before the spread, so a test may name another archer or another distance in
  // its change.
  const shoot = (change: ArrowsChange) => results().setArrowString(7, { QuId: FIRST, serie: 1, ...change })
  // Reads the raw row, so a test sees what was written and not merely what a method answered. The
  // assertion holds for archers who exist; an unknown id would give undefined.
  const stored = async (id = FIRST) =>
    (await db.query<QualificationsRow>('SELECT * FROM Qualifications WHERE QuId = ?', [id]))[0]!
  // Writes past the repository, so neither locks nor conflict checks apply. Tests use it to
  // prepare a state, not to exercise one.
  const update = (table: string, changes: RowValues, key: RowValues) =>
    db.transaction([updateRows(table, changes, key)])

  // Nobody has shot at the start of a test, so the totals expected below come from what that test
  // types.
  beforeEach(() => insertCompetition(db, createCompetition({ tournamentId: 7, arrows: 0 })))

  // Each row holds a name, the changes sent one after the other, and the columns expected at the
  // end. A distance has 36 arrows here, hence 400 points are cut to 36 × 10 = 360 and 40 golds to
  // 36. A total sent along with a distance gives way to the sum: 288 + 300 = 588, not 999. In
  // 'klj?' the letters are worth 10 + 10 + 9 = 29, and the unreadable place becomes a blank that
  // is no hit.
  test.each<[string, Omit<ScoreChange, 'QuId'>[], Partial<QualificationsRow>]>([
    ['a distance', [{ QuD2Score: 288, QuD2Gold: 12 }], { QuD2Status: 1, QuScore: 288, QuGold: 12, QuClRank: 1 }],
    ['more than the distance holds', [{ QuD1Score: 400, QuD1Gold: 40 }], { QuD1Score: 360, QuD1Gold: 36 }],
    ['both distances', [{ QuD1Score: 288 }, { QuD2Score: 300, QuScore: 999 }], { QuScore: 588 }],
    [
      'a distance that is taken back',
      [{ QuD1Score: 288, QuD1Gold: 9 }, { QuD1Score: null }],
      { QuScore: 0, QuGold: 0, QuD1Status: 0 },
    ],
    ['nothing but misses', [{ QuD1Score: 0 }], { QuD1Score: 0, QuD1Status: 1 }],
    ['a total', [{ QuScore: 588, QuGold: 30 }], { QuScore: 588, QuGold: 30, QuD1Status: 0, QuClRank: 1 }],
    ['a total, then its distances', [{ QuScore: 588 }, { QuD1Score: 300 }], { QuScore: 300 }],
    [
      'a total, then that the archer gave up',
      [{ QuScore: 588 }, { QuIrmType: 5, QuNotes: 'x'.repeat(60) }],
      { QuScore: 588, QuIrmType: 5, QuNotes: 'x'.repeat(50) },
    ],
    ['a disqualification', [{ QuD1Score: 288 }, { QuIrmType: 15 }], { QuScore: 288, QuClRank: 0 }],
    [
      'the arrows of a distance',
      [{ QuD1Arrowstring: 'klj?' }],
      { QuD1Arrowstring: 'KLJ ', QuD1Score: 29, QuD1Hits: 3, QuScore: 29 },
    ],
    [
      'arrows, then none',
      [{ QuD1Arrowstring: 'KLJ' }, { QuD1Arrowstring: '' }],
      { QuD1Arrowstring: '', QuD1Score: 0, QuD1Hits: 0, QuD1Status: 0, QuScore: 0 },
    ],
    ['a distance, and that it has no arrows', [{ QuD1Score: 288 }, { QuD1Arrowstring: '' }], { QuD1Score: 288 }],
    ['another place', [{ QuTarget: 12, QuLetter: ' b' }], { QuTargetNo: '10012B' }],
  ])('typing %s', async (_, changes, expected) => {
    for (const change of changes) expect(await set(change)).toMatchObject({ ok: true, QuId: FIRST })
    // The match is partial: columns that a row of the table doesn't name are not checked.
    expect(await stored()).toMatchObject(expected)
  })

  test('a field round has its own limits', async () => {
    // Both limits must be raised. The score may reach ToMaxDistScore, while the golds are bounded
    // by the number of arrows, 24 × 3 = 72. With the usual 360 and 36 both values would be cut.
    await update('Tournament', { ToMaxDistScore: 432 }, { ToId: 7 })
    await update('DistanceInformation', { DiEnds: 24, DiArrows: 3 }, { DiTournament: 7 })
    expect(await set({ QuD1Score: 432, QuD1Gold: 72 })).toMatchObject({ QuD1Score: 432, QuD1Gold: 72 })
  })

  test('what a colleague has typed meanwhile stays, and the same value is no conflict', async () => {
    await set({ QuD1Score: 288, QuD1Gold: 12 })
    const before = await stored()
    // `was` is what the user saw before typing. Here it says that nothing was there, while 288 is
    // stored, so writing 290 would silently undo a colleague's entry.
    const change = { QuD1Score: 290, was: { QuD1Score: null } }
    await expect(set(change)).rejects.toMatchObject({ code: 'SCORE_CHANGED', status: 409, stored: { QuD1Score: 288 } })
    // The whole row is compared, so a refused change may not touch a single column, not even a
    // total or a rank.
    expect(await stored()).toEqual(before)
    // `was` is just as outdated here, but the new value equals the stored one, so nothing would be
    // lost and the change passes.
    expect(await set({ ...change, QuD1Score: 288 })).toMatchObject({ QuD1Score: 288 })
    expect(await set({ QuD2Score: 280, was: { QuD2Score: 0 } })).toMatchObject({ QuScore: 568 })
  })

  test('a distance replaces no typed total unseen', async () => {
    await set({ QuScore: 587 })
    // This `was` is right about the distance and silent about the total. As the sum of the
    // distances would replace the typed 587, the refusal reports it as `typedTotal`.
    const change = { QuD1Score: 280, was: { QuD1Score: 0 } }
    await expect(set(change)).rejects.toMatchObject({ code: 'SCORE_CHANGED', stored: { typedTotal: 587 } })
    // A status leaves the typed total alone, so it needs no word about it.
    expect(await set({ QuIrmType: 5, was: { QuIrmType: 0 } })).toMatchObject({ QuScore: 587 })
    const seenChange = { ...change, was: { ...change.was, typedTotal: 587 } }
    // The second round sends a change whose `was` no longer holds, since the total is 280 by then.
    // It must pass all the same, or a repeated request would end in a conflict with itself.
    for (let time = 0; time < 2; time++) expect(await set(seenChange)).toMatchObject({ QuScore: 280 })
  })

  test('a score for an archer who is gone is refused with its reason', async () => {
    const gone = { code: 'NOT_FOUND', reason: 'archerGone' }
    // Both ways of writing a score must give the same reason, so that a caller can tell a missing
    // archer from other failures.
    await expect(results().set(7, { QuId: 80_001, QuD1Score: 288 })).rejects.toMatchObject(gone)
    await expect(shoot({ QuId: 80_001, arrowString: 'K' })).rejects.toMatchObject(gone)
  })

  describe('by arrow', () => {
    test('two people fill one card', async () => {
      // Arrows are keyed by their place in the distance, counted from 1. Places 4 and 5 can be
      // filled while 1 to 3 are still empty, and the second request must not disturb them.
      await shoot({ arrows: { 4: 'J', 5: 'j' }, was: { arrows: { 4: '', 5: '' } } })
      const answer = await shoot({ arrows: { 1: 'K', 2: 'L', 3: 'A' }, was: { arrows: { 1: '', 2: '', 3: '' } } })
      // K and L give 10 each, A gives 0, J and j give 9 each: 38. The miss counts among the 5
      // hits, because QuD1Hits counts arrows shot.
      expect(answer).toMatchObject({ arrowString: 'KLAJj', QuD1Score: 38, QuD1Hits: 5, QuArrow: 4, QuScore: 38 })
      // Conflicts are found arrow by arrow. Arrow 3 still is what this user saw, arrow 4 is not,
      // and that one is enough to refuse the request.
      await expect(shoot({ arrows: { 3: 'B', 4: 'I' }, was: { arrows: { 3: 'A', 4: '' } } })).rejects.toMatchObject({
        code: 'SCORE_CHANGED',
        stored: { arrows: { 4: 'J' } },
      })
      // An empty string takes an arrow away: 38 less the 9 of the small j leaves 29.
      expect(await shoot({ arrows: { 5: '' }, was: { arrows: { 5: 'j' } } })).toMatchObject({ QuD1Score: 29 })
    })

    // A value typed without arrows can be a distance's score or the total. Either would be
    // replaced by the sum of the arrows, so `was` has to name it as `typedScore` or `typedTotal`
    // first.
    test.each([
      ['score', { QuD1Score: 288 }, { typedScore: 288 }],
      ['total', { QuScore: 587 }, { typedTotal: 587 }],
    ])('arrows replace no typed %s unseen', async (_, typed, seen) => {
      await set(typed)
      const change = { arrows: { 1: 'K' }, was: { arrows: { 1: '' } } }
      await expect(shoot(change)).rejects.toMatchObject({ code: 'SCORE_CHANGED', stored: seen })
      const seenChange = { ...change, was: { ...change.was, ...seen } }
      expect(await shoot(seenChange)).toMatchObject({ QuScore: 10 })
      // Its answer was lost.
      expect(await shoot(seenChange)).toMatchObject({ QuScore: 10 })
    })

    // The distance ends at arrow 36. A single arrow that can't be read is an error, whereas the
    // same sign inside a whole QuD1Arrowstring became a blank above.
    test.each([
      ['beyond the distance', { 37: 'K' }],
      ['that is none', { 1: '?' }],
    ])('an arrow %s is refused', async (_, arrows) => {
      await expect(shoot({ arrows })).rejects.toMatchObject({ status: 400 })
    })

    test('a corrected distance is no longer confirmed, the same one sent again is', async () => {
      // QuConfirm holds one bit for each distance: 6 is 2 + 4, for the first and the second.
      const confirm = () => update('Qualifications', { QuConfirm: 6, QuSigned: 4 }, { QuId: FIRST })
      await confirm()
      await shoot({ serie: 2, arrowString: 'AAL' })
      // Correcting distance 2 clears its bit, 4, and leaves 2 for the first distance. The
      // signature goes altogether.
      expect(await stored()).toMatchObject({ QuConfirm: 2, QuSigned: 0, QuD2Hits: 3, QuArrow: 1 })
      await confirm()
      // The string equals the stored one, so nothing was corrected and both marks must survive.
      await shoot({ serie: 2, arrowString: 'AAL' })
      expect(await stored()).toMatchObject({ QuConfirm: 6, QuSigned: 4 })
    })

    test('indoors, nines break ties', async () => {
      await update('Tournament', { ToGoldsChars: 'L', ToXNineChars: 'J' }, { ToId: 7 })
      // Golds and nines are counted by letter: two L and one J. The K is in neither list.
      expect(await shoot({ arrowString: 'LLKJ' })).toMatchObject({ QuGold: 2, QuXnine: 1 })
      // The letters of the archer's event go before those of the competition. Now the two K count
      // and the J does not, while the golds still follow the competition's L.
      await update('Events', { EvXNineChars: 'K' }, { EvCode: 'CLS1F' })
      expect(await shoot({ arrowString: 'LLKJK' })).toMatchObject({ QuGold: 2, QuXnine: 2 })
    })

    test('only the web fits a whole string to the distance', async () => {
      const isWeb = db.dialect === 'mysql'
      // On MySQL a string is cut or padded to the 36 arrows of the distance; the other edition
      // keeps the length it was given.
      expect((await shoot({ arrowString: 'L'.repeat(40) })).arrowString).toHaveLength(isWeb ? 36 : 40)
      expect((await shoot({ arrowString: 'L'.repeat(30) })).arrowString).toHaveLength(isWeb ? 36 : 30)
    })
  })

  test('a correction keeps all arrows of a distance that has got fewer since', async () => {
    await shoot({ arrowString: 'J'.repeat(36) })
    // The distance now has 5 × 3 = 15 arrows, fewer than the 36 already stored. Cutting to the new
    // size would lose 21 shot arrows.
    await update('DistanceInformation', { DiEnds: 5, DiArrows: 3 }, { DiTournament: 7 })
    // One J becomes an L, and the other 35 still count: 10 + 315 = 325.
    expect(await shoot({ arrows: { 1: 'L' } })).toMatchObject({ QuD1Score: 10 + 35 * 9, QuD1Hits: 36 })
    expect(await shoot({ arrowString: 'I'.repeat(36) })).toMatchObject({ QuD1Score: 36 * 8 })
    // The same must hold for scores that arrive through another repository, which takes the arrows
    // as a list of values.
    const score = { tournamentId: 7, QuId: FIRST, distance: 1, arrows: Array(36).fill('7') }
    await create('zedazire').writeQualificationScore(score)
    expect(await stored()).toMatchObject({ QuScore: 36 * 7 })
  })

  test('while the phase is locked, scores are read and not written', async () => {
    await update('Tournament', { ToBlock: 2 }, { ToId: 7 })
    const locked = { code: 'LOCKED', status: 423, lockBit: 2 }
    await expect(set({ QuD1Score: 288 })).rejects.toMatchObject(locked)
    await expect(shoot({ arrowString: 'K' })).rejects.toMatchObject(locked)
    // Tie-breaks have a method of their own, so the lock must be checked there as well.
    await expect(results().saveTieBreaks(7, { items: [{ QuId: FIRST }] })).rejects.toMatchObject(locked)
    expect(await results().scores(7, {})).toHaveLength(24)
  })

  test('tie-breaks are stored together, and answer the former ones', async () => {
    await set({ QuD1Score: 288, QuD1Gold: 12 })
    // The first item has shoot-off arrows and a shootOffValue that contradicts them; the second
    // has a value alone. Arrows win: X, 10 and 9 make 29 and are stored as KLJ, and the 3 is
    // dropped. Without arrows the 28 stays.
    const items = [
      { QuId: FIRST, tieBreak1: 13, soArrow1: 'X', soArrow2: '10', soArrow3: '9', shootOffValue: 3, closest: true },
      { QuId: THIRD, tieBreak1: null, shootOffValue: 28 },
    ]
    // The answer carries the values from before the change. Its `tieBreak1` is the 12 typed as
    // golds, because both live in QuGold.
    const former = { tieBreak1: 12, tieBreak2: 0, shootOffValue: 0, soArrows: [], closest: false }
    const answer = await results().saveTieBreaks(7, { items })
    expect(answer).toMatchObject({ ok: true, items: 2, previous: expect.arrayContaining([{ ...former, QuId: FIRST }]) })
    expect(await stored()).toMatchObject({ QuGold: 13, QuTieBreaker3: 29, QuTieBreak: 'KLJ' })
    expect(await stored(THIRD)).toMatchObject({ QuGold: 0, QuTieBreaker3: 28, QuTieBreak: '' })
    // A later change of status must not count the golds anew, or the 13 of the tie-break would
    // fall back to the distance's 12.
    await set({ QuIrmType: 5 })
    expect(await stored()).toMatchObject({ QuGold: 13 })
    const listed = await results().list(7)
    expect(listed.filter(({ QuTbClosest }) => QuTbClosest).map(({ QuId }) => QuId)).toEqual([FIRST])
  })

  // Apart from the empty list, each case starts with a valid item for THIRD. If items were written
  // one by one, its 5 would already be stored when the bad item is met.
  test.each<[string, TieBreakItem[]]>([
    ['nothing', []],
    ['an archer twice', [{ QuId: THIRD, tieBreak1: 5 }, { QuId: THIRD }]],
    ['an archer of nowhere', [{ QuId: THIRD, tieBreak1: 5 }, { QuId: 80_001 }]],
    ['no archer', [{ QuId: THIRD, tieBreak1: 5 }, {}]],
    [
      'an arrow that is none',
      [
        { QuId: THIRD, tieBreak1: 5 },
        { QuId: FIRST, soArrow1: 'Z' },
      ],
    ],
    [
      'a value that is no number',
      [
        { QuId: THIRD, tieBreak1: 5 },
        { QuId: FIRST, tieBreak2: 'many' as never },
      ],
    ],
  ])('tie-breaks with %s are refused as a whole', async (_, items) => {
    await expect(results().saveTieBreaks(7, { items })).rejects.toThrow()
    expect(await stored(THIRD)).toMatchObject({ QuGold: 0 })
  })

  test('the archers of a session come by their places, with one of their distances beside', async () => {
    await set({ QuD2Score: 288 })
    // The second argument is the session, the third the distance whose columns come back as
    // SerieScore, SerieStatus and SerieRank.
    const rows = await results().listBySessionSerie(7, 1, 2)
    expect(rows).toHaveLength(24)
    expect(rows[0]).toMatchObject({ QuId: FIRST, SerieScore: 288, SerieStatus: 1, SerieRank: 1 })
    await expect(results().listBySessionSerie(7, 1, 9)).rejects.toThrow('Invalid serie')
    await expect(results().listBySessionSerie(7, 0, 1)).rejects.toMatchObject({ status: 400 })
    // A session without archers gives an empty list and no error.
    expect(await results().scores(7, { session: 2 })).toEqual([])
  })

  test('a tie for the last place of a bracket is watched until it is drawn', async () => {
    // Nobody has shot, so all are level at nothing, which must not be reported as a tie.
    expect(await results().tiedEvents(7)).toEqual([])
    const women = Array.from({ length: 12 }, (_, index) => FIRST + 2 * index)
    const shootAll = async (distance: 1 | 2) => {
      for (const [index, QuId] of women.entries()) {
        // Scores fall by one from 300, but index 8 gets 293 instead of 292, the same as index 7.
        // So places 8 and 9 are level after each round.
        await results().set(7, { QuId, [`QuD${distance}Score`]: index === 8 ? 293 : 300 - index })
      }
    }
    await shootAll(1)
    // The tie is there already, but the second distance can still break it, so it is not reported
    // yet.
    expect(await results().tiedEvents(7)).toEqual([])
    await shootAll(2)
    // Both have 2 × 293 = 586. Rank 8 is the last that gets into the bracket, so the places 8 and
    // 9 need a shoot-off.
    const tie = { rank: 8, ids: [women[7], women[8]], shootOff: true, places: [8, 9] }
    expect(await results().tiedEvents(7)).toMatchObject([{ code: 'CLS1F', team: false, ties: [tie] }])
    // The order is keyed by the shared rank and lists the archers from best to worst, here against
    // their order in the list.
    await create('brackets').shootOff(7, 'CLS1F', { order: { 8: [women[8]!, women[7]!] } })
    expect(await results().tiedEvents(7)).toEqual([])
    // Whoever corrects a card hears what becomes of the draw.
    expect(await results().set(7, { QuId: women[11]!, QuD1Score: 200 })).toMatchObject({ takenBack: [] })
    // The answer names events by what users call them, not by code, so the name is read from the
    // table.
    const [{ EvEventName }] = (await db.query<EventsRow>("SELECT * FROM Events WHERE EvCode = 'CLS1F'")) as [EventsRow]
    // The leader drops from 600 to 580 points. Nine women now have more, so she leaves the first
    // eight and the draw can't stand. The woman corrected before was twelfth and stayed outside.
    expect(await results().set(7, { QuId: women[0]!, QuD1Score: 280 })).toMatchObject({ takenBack: [EvEventName] })
  })
})
