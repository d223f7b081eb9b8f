/*
 * Runs the whole re-ranking against a real database, once for each dialect. Every test starts from
 * a competition that is already ranked, changes rows directly, ranks again and reads back what is
 * stored. The cases cover what gets written, when a drawn bracket survives a change, which teams
 * are left alone, and how concurrent or failing writes behave.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import type { SqlValue } from '../../db/database'
import type { EventsRow, IndividualsRow, QualificationsRow, TeamComponentRow, TeamsRow } from '../../db/schema'
import { type RowValues, updateRows } from '../../db/statements'
import { recomputeAfter, recomputeQualificationRanking } from './qualification-ranking.store'

const WOMEN = 'CLS1F'
const TEAMS = 'CLS1T'

describe.each(DIALECTS)('re-ranking a competition on %s', (dialect) => {
  const db = useDatabase(dialect)

  const row = async <Row>(sql: string, ...params: SqlValue[]) => (await db.query<Row>(sql, params))[0]!
  const event = (code: string) => row<EventsRow>('SELECT * FROM Events WHERE EvCode = ?', code)
  const member = (id: number) => row<IndividualsRow>('SELECT * FROM Individuals WHERE IndId = ?', id)
  const qualification = (id: number) => row<QualificationsRow>('SELECT * FROM Qualifications WHERE QuId = ?', id)
  // Ordered by club, not by rank: expected ranks of 2, 1, 3 mean that the second club leads.
  const teams = () => db.query<TeamsRow>('SELECT * FROM Teams ORDER BY TeCoId, TeSubTeam')
  const components = async (club: number) =>
    (await db.query<TeamComponentRow>('SELECT TcId FROM TeamComponent WHERE TcCoId = ? ORDER BY TcOrder', [club])).map(
      ({ TcId }) => TcId,
    )
  // Bypasses the ranking, so stored ranks stay as they were until a test recomputes them.
  const update = (table: string, changes: RowValues, key: RowValues) =>
    db.transaction([updateRows(table, changes, key)])
  // Total and first distance are stored separately and ranked separately, so both have to change
  // together.
  const score = (id: number, points: number) =>
    update('Qualifications', { QuScore: points, QuD1Score: points }, { QuId: id })

  /** Twelve women with odd ids and twelve men with even ones, best first; eight of each go on, and clubs of eight. */
  beforeEach(async () => {
    const competition = createCompetition()
    // Scores fall by 5 from one archer to the next: 10_001 has 700, 10_003 has 690 as second
    // woman, and 10_023 has 590 as the twelfth.
    for (const [index, row] of competition.Qualifications.entries()) {
      Object.assign(row, { QuScore: 700 - 5 * index, QuD1Score: 700 - 5 * index, QuD2Score: 0, QuGold: 0, QuXnine: 0 })
    }
    await insertCompetition(db, competition)
    // Stores the ranks that later runs are compared with; without them each test's own run would
    // be the first one.
    await recomputeQualificationRanking(db, 1)
  })

  test('ranks everybody', async () => {
    expect(await qualification(10_003)).toMatchObject({ QuClRank: 2, QuD1Rank: 2, QuD2Rank: 0, QuTie: 0 })
    // The eighth woman takes the last place of the bracket, and her negative mark says that she
    // needs no shoot-off for it. The ninth is outside and has mark 0.
    expect(await member(10_015)).toMatchObject({ IndEvent: WOMEN, IndRank: 8, IndSO: -8, IndD1Rank: 8 })
    expect(await member(10_017)).toMatchObject({ IndRank: 9, IndSO: 0, IndBacknoPrinted: '0000-00-00 00:00:00' })
    expect(await teams()).toMatchObject([{ TeRank: 1 }, { TeRank: 2 }, { TeRank: 3 }])
    expect(await components(10_001)).toEqual([10_001, 10_002, 10_003])
  })

  test('writes only what differs', async () => {
    // The old time stamp and the note act as markers: a team row that is written again loses its
    // stamp.
    await update('Teams', { TeTimeStamp: '2026-01-01 00:00:00', TeNotes: 'Late' }, { TeFinEvent: 1 })
    // She stays last of the women and is in no team, so no team row has a reason to change.
    await score(10_023, 500)
    await recomputeQualificationRanking(db, 1)
    expect(await teams()).toMatchObject(Array(3).fill({ TeTimeStamp: '2026-01-01 00:00:00', TeNotes: 'Late' }))
    // This raises the first club's total by 10 but changes no team's rank, so only that one row
    // may be written.
    await score(10_001, 710)
    await recomputeQualificationRanking(db, 1)
    const stamps = (await teams()).map((team) => team.TeTimeStamp === '2026-01-01 00:00:00')
    expect(stamps).toEqual([false, true, true])
  })

  describe('with the brackets drawn', () => {
    const drawn = { EvShootOff: 1, EvE1ShootOff: 1, EvE2ShootOff: 1 }
    const undrawn = { EvShootOff: 0, EvE1ShootOff: 0, EvE2ShootOff: 0 }
    // Runs after the outer setup, on ranks already stored. The tie-break K, the final rank 5 and
    // the code 15 are values that this ranking would not produce here, so finding them later
    // proves that a row was kept, and finding them cleared proves a fresh start.
    beforeEach(async () => {
      await update('Events', drawn, { EvTournament: 1 })
      await update('Individuals', { IndTieBreak: 'K', IndRankFinal: 5 }, { IndTournament: 1 })
      await update('Teams', { TeTieBreak: 'K', TeRankFinal: 5, TeIrmTypeFinal: 15 }, { TeTournament: 1 })
    })

    test('an event keeps its ranks and shoot-offs while no mark changes', async () => {
      // Only the first distance changes, not the total. Her distance rank rises to 2, behind 700,
      // while her place in the event and all marks stay, so the bracket can stand.
      await update('Qualifications', { QuD1Score: 695 }, { QuId: 10_023 })
      await recomputeQualificationRanking(db, 1)
      expect(await event(WOMEN)).toMatchObject(drawn)
      expect(await member(10_001)).toMatchObject({ IndRank: 1, IndSO: -1, IndTieBreak: 'K', IndRankFinal: 5 })
      expect(await member(10_023)).toMatchObject({ IndD1Rank: 2, IndTieBreak: 'K', IndRankFinal: 5 })
    })

    // The last column is the new rank of archer 10_001. With 685 she falls behind the 690 of
    // 10_003 and their marks swap. In the other cases she stays first, yet the number of members
    // changes or, for 10_015, a mark of -8 turns into 0 and the ninth woman moves up; either is
    // enough to void the shoot-offs.
    test.each([
      ['two archers of the bracket change places', 'Qualifications', { QuScore: 685 }, { QuId: 10_001 }, 2],
      ['an archer below the bracket leaves', 'Entries', { EnIndFEvent: 0 }, { EnId: 10_023 }, 1],
      ['an archer joins below the bracket', 'Entries', { EnClass: 'S1F' }, { EnId: 10_024 }, 1],
      ['an archer loses his rank', 'Qualifications', { QuIrmType: 10 }, { QuId: 10_015 }, 1],
    ])('an event needs new shoot-offs when %s', async (_, table, changes, key, rank) => {
      await update(table, changes, key)
      await recomputeQualificationRanking(db, 1)
      expect(await event(WOMEN)).toMatchObject(undrawn)
      expect(await member(10_001)).toMatchObject({ IndRank: rank, IndSO: -rank, IndTieBreak: '', IndRankFinal: 0 })
    })

    test('an event that has lost its finals is ranked for good', async () => {
      // Without a first phase no bracket decides the final rank, so it has to equal the
      // qualification rank, and all marks go back to 0.
      await update('Events', { EvFinalFirstPhase: 0 }, { EvTournament: 1 })
      await recomputeQualificationRanking(db, 1)
      expect(await event(WOMEN)).toMatchObject(undrawn)
      expect(await member(10_003)).toMatchObject({ IndRank: 2, IndSO: 0, IndRankFinal: 2 })
      expect(await teams()).toMatchObject([1, 2, 3].map((TeRank) => ({ TeRank, TeSO: 0, TeRankFinal: TeRank })))
    })

    test('a team event keeps its own when an archer gives way to an equal one', async () => {
      // The two swap 690 and 685, so 10_004 replaces 10_003 as third member while the team's total
      // stays 700 + 695 + 690 = 2085. Components are updated, but the shoot-off results remain.
      await score(10_003, 685)
      await score(10_004, 690)
      await recomputeQualificationRanking(db, 1)
      expect(await event(TEAMS)).toMatchObject(drawn)
      expect((await teams())[0]).toMatchObject({ TeRank: 1, TeTieBreak: 'K', TeRankFinal: 5, TeIrmTypeFinal: 15 })
      expect(await components(10_001)).toEqual([10_001, 10_002, 10_004])
    })

    test('a team event starts afresh when a result changes', async () => {
      // 120 points more for 10_005 lift the second club's team above the first, so the marks
      // change and the earlier tie-breaks no longer apply.
      await score(10_005, 800)
      await recomputeQualificationRanking(db, 1)
      expect(await event(TEAMS)).toMatchObject(undrawn)
      const afresh = { TeTieBreak: '', TeRankFinal: 0, TeIrmTypeFinal: 0 }
      expect(await teams()).toMatchObject([2, 1, 3].map((TeRank) => ({ TeRank, TeSO: -TeRank, ...afresh })))
    })
  })

  test.each([
    ['no category of its own', 'EventClass', { EcTeamEvent: 0 }, { EcCode: TEAMS }],
    ['teams placed by hand', 'Teams', { TeScore: 0 }, { TeEvent: TEAMS }],
  ])('a team event with %s keeps its teams', async (_, table, changes, key) => {
    await update(table, changes, key)
    // Read after the change under test, so that only the effect of the ranking is compared. The
    // drop of 10_001 from 700 to 500 would otherwise alter the first club's team.
    const before = await teams()
    await score(10_001, 500)
    await recomputeQualificationRanking(db, 1)
    expect(await teams()).toEqual(before)
  })

  test('an archer without a rank stays a member', async () => {
    // Code 10 takes the rank away but not the membership: the row must remain, with the code
    // copied and rank and mark at 0.
    await update('Qualifications', { QuIrmType: 10 }, { QuId: 10_001 })
    await recomputeQualificationRanking(db, 1)
    expect(await qualification(10_001)).toMatchObject({ QuClRank: 0 })
    expect(await member(10_001)).toMatchObject({ IndIrmType: 10, IndRank: 0, IndSO: 0 })
  })

  test('a write and its ranking succeed or fail together', async () => {
    const write = recomputeAfter(db, 1, async (transaction) => {
      // 720 would make her first. As the error follows the update, finding 590 and rank 12
      // afterwards shows that the update was rolled back too.
      await transaction.execute('UPDATE Qualifications SET QuScore = 720 WHERE QuId = 10023')
      throw new Error('refused')
    })
    await expect(write).rejects.toThrow('refused')
    expect(await qualification(10_023)).toMatchObject({ QuScore: 590, QuClRank: 12 })
  })

  test('writers of one competition wait for each other', async () => {
    const ids = Array.from({ length: 12 }, (_, index) => 10_001 + 2 * index)
    await Promise.all(
      ids.map((id, index) =>
        recomputeAfter(db, 1, async (transaction) => {
          // Reading before writing is what could make two writers wait for each other if the lock
          // were taken only for the ranking; `recomputeAfter` takes it before this read.
          await transaction.query('SELECT QuScore FROM Qualifications')
          await transaction.execute('UPDATE Qualifications SET QuScore = ? WHERE QuId = ?', [500 + index, id])
        }),
      ),
    )
    // The new scores rise from 500 to 511 in the order of the ids, which reverses the ranks. A
    // ranking that missed another writer's score would leave a different order.
    const ranks = await Promise.all(ids.map(async (id) => (await member(id)).IndRank))
    expect(ranks).toEqual([12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1])
  })

  test('a competition without archers keeps its rows', async () => {
    // With all entries moved to another competition, `loadCompetition` returns nothing and the
    // ranking is skipped, so the teams are not removed for want of archers.
    await update('Entries', { EnTournament: 2 }, { EnTournament: 1 })
    await recomputeQualificationRanking(db, 1)
    expect(await teams()).toHaveLength(3)
  })
})
