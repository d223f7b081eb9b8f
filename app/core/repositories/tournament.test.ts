// @vitest-environment jsdom
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import type { Database } from '../db/database'
import { rowOf } from '../db/rows'
import { DistanceInformation, Session, TournamentInvolved } from '../db/schema/competition'
import { IskDevices } from '../db/schema/devices'
import { TargetFaces } from '../db/schema/targets'
import { insertRow, insertRows } from '../db/statements'
import { createTournamentStore } from '../engine/tournaments/tournament.store'

// `db` is the database beneath the repositories, so rows prepared in SQL are read back through
// them. Statements written here have to work in SQLite and in MySQL; where the two differ,
// `db.dialect` chooses.
inBothEditions((create, db) => {
  const repository = () => create('tournament')
  // Only builds the statement; it takes effect once passed to `db.transaction`. The value 'x'
  // matters to no test, which look at module and name alone.
  const parameter = (MpModule: string, MpParameter: string, MpTournament = 7) =>
    insertRow('ModulesParameters', { MpModule, MpParameter, MpTournament, MpValue: 'x' })

  // Competition 7 is the one worked on. Competition 8, with four archers, is mostly the neighbour
  // that shows whether a change reaches too far.
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 7 }))
    await insertCompetition(db, createCompetition({ tournamentId: 8, archers: 4 }))
  })

  test('the latest competition is listed first', async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 9, archers: 2 }))
    // The highest id gets the earliest day, so a list sorted by id alone would fail. Between 8 and
    // 7 the higher id comes first.
    await db.execute("UPDATE Tournament SET ToWhenFrom = '2025-01-01' WHERE ToId = 9")
    const list = await repository().listTournaments()
    expect(list.map(({ ToId }) => ToId)).toEqual([8, 7, 9])
    expect(list[1]).toMatchObject({ ToCode: 'TEST7', ToWhere: 'Orléans', ToWhenFrom: '2026-05-16' })
    expect(list[1]).not.toHaveProperty('ToOptions')
  })

  test('a code is looked up whatever its case', async () => {
    // The code is trimmed and put in capitals before it is looked up, and is answered in that
    // form.
    expect(await repository().checkCode({ code: ' test7 ' })).toEqual({ code: 'TEST7', available: false, id: 7 })
    expect(await repository().checkCode({ code: 'NEW' })).toEqual({ code: 'NEW', available: true, id: null })
  })

  describe('the bundle', () => {
    test('holds the whole competition and nothing of others', async () => {
      // Built again with the same id, the fixture gives the rows that `beforeEach` has inserted.
      // The two taken out are compared in another way: the competition by some of its fields, the
      // available targets by their number.
      const { Tournament, AvailableTarget, ...rows } = createCompetition({ tournamentId: 7 })
      const bundle = await repository().getTournamentBundle(7)
      expect(bundle).toMatchObject({
        tournament: { ToId: 7, ToCode: 'TEST7', ToOptions: '' },
        sessions: rows.Session,
        entries: rows.Entries,
        divisions: rows.Divisions,
        distance_info: rows.DistanceInformation,
      })
      expect(bundle.tournament).not.toHaveProperty('ToImgL')
      expect(bundle.available_targets).toHaveLength(AvailableTarget.length)
      expect(bundle.qualifications).toHaveLength(rows.Qualifications.length)
      // The product is 0 as soon as one of the three lists is empty, so one check covers them all.
      expect(bundle.targets.length * bundle.grids.length * bundle.phases.length).toBeGreaterThan(0)
    })

    test('tells whose tie the closest arrow decided', async () => {
      // Only the second archer gets a row in the extra table; those without one have to read as 0,
      // not as null.
      await db.transaction([insertRow('QuTieBreakExtra', { QuId: 70_002, QuTbClosest: 1 })])
      const { qualifications } = await repository().getTournamentBundle(7)
      expect(qualifications.slice(0, 3).map(({ QuTbClosest }) => QuTbClosest)).toEqual([0, 1, 0])
    })

    test('has the target faces that all share, unless the competition has its own', async () => {
      // `TfTournament` 0 marks the faces shared by all. The competition has a face 1 of its own,
      // which hides the shared 1, while the shared 2 still shows.
      const shared = [1, 2].map((TfId) => rowOf(TargetFaces, { TfId, TfTournament: 0, TfName: 'Shared' }))
      await db.transaction(insertRows('TargetFaces', shared))
      const { target_faces } = await repository().getTournamentBundle(7)
      expect(target_faces.map(({ TfId, TfName }) => [TfId, TfName])).toEqual([
        [2, 'Shared'],
        [1, '~Default'],
      ])
    })

    test('keeps the secrets of the scoring devices', async () => {
      // One of the three may come out. 'Licence' has the right module and 'Marwen' the right name,
      // so neither module nor name is enough by itself.
      await db.transaction([parameter('ISK-NG', 'Mode'), parameter('ISK-NG', 'Licence'), parameter('Marwen', 'Mode')])
      const { modules_parameters } = await repository().getTournamentBundle(7)
      expect(modules_parameters).toMatchObject([{ MpModule: 'ISK-NG', MpParameter: 'Mode' }])
    })

    test('lacks what the database has no table for', async () => {
      // A missing table counts as an empty list. The next test draws the line: a read that fails
      // for another reason must not pass for an empty one.
      await db.execute('ALTER TABLE Finals RENAME TO Elsewhere')
      expect((await repository().getTournamentBundle(7)).finals).toEqual([])
    })

    test('fails with any of its reads', async () => {
      const failing: Database = {
        ...db,
        query: (sql, params) =>
          sql.includes('FROM Finals') ? Promise.reject(new Error('No connection')) : db.query(sql, params),
        // Work done under `exclusive` has to receive this failing database too; handed the real
        // one, it would never meet the error.
        exclusive: (work) => work(failing),
      }
      // The store is opened directly, since the repositories of `create` work over the real
      // database.
      await expect(createTournamentStore(failing).getTournamentBundle(7)).rejects.toThrow('No connection')
    })

    test('of a competition that does not exist has none', async () => {
      // A competition that does not exist is told in three ways: the bundle has a null
      // `tournament` and empty lists, the single read gives `undefined`, and the rule tables
      // throw.
      expect(await repository().getTournamentBundle(99)).toMatchObject({ tournament: null, entries: [] })
      expect(await repository().getTournamentById(99)).toBeUndefined()
      await expect(repository().getRuleTables(99)).rejects.toThrow('Tournament not found')
    })
  })

  test('some lists of the bundle can be read alone', async () => {
    await db.transaction([parameter('Marwen.TournamentCockpit', 'useScorekeeper'), parameter('Marwen', 'Mode')])
    // The competition itself comes without being asked for, and the unknown name 'no' is passed
    // over: the exact comparison below would show any list too many.
    const { tournament, ...lists } = await repository().getTournamentLists(7, 'divisions,entries,modules_parameters,no')
    const { divisions, entries, modules_parameters } = await repository().getTournamentBundle(7)
    expect(tournament).toMatchObject({ ToId: 7 })
    expect(lists).toEqual({ divisions, entries, modules_parameters })
    expect(modules_parameters).toMatchObject([{ MpParameter: 'useScorekeeper' }])
  })

  test('the rule tables stand under their own names', async () => {
    const tables = await repository().getRuleTables(7)
    // `{ length: 3 }` compares the number of events and leaves their content open.
    expect(tables).toMatchObject({ Tournament: { ToId: 7 }, Events: { length: 3 }, RoundRobinGrids: [] })
    expect(tables.Tournament).not.toHaveProperty('ToOptions')
  })

  describe('an update', () => {
    test('changes what is given and nothing else', async () => {
      const before = await repository().getTournamentById(7)
      // Fields may go by short names or by those of their columns. Here both `code` and `ToCode`
      // are given, and 'new7' is the one stored, in capitals. The name loses its outer spaces, and
      // the location of 300 letters is cut to 255.
      const names = { name: ' Coupe d’été ', code: 'été', ToCode: 'new7', location: 'é'.repeat(300) }
      const fields = { ...names, rule_sub: null, ends: '10', use_hht: 1 }
      const stored = { ToName: 'Coupe d’été', ToCode: 'NEW7', ToWhere: 'é'.repeat(255) }
      // Values take the type of their column: null becomes empty text and '10' the number 10.
      const changed = { ...stored, ToTypeSubRule: '', ToNumEnds: 10, ToUseHHT: 1 }
      const after = await repository().updateTournament(7, fields)
      // `use_hht` is written twice, to its column and into the serialized `ToOptions`, where `s:7`
      // gives the length of 'MenuHHT' and `b:1` means true. Spreading `before` proves that no
      // other field has moved.
      expect(after).toEqual({ ...before, ...changed, ToOptions: expect.stringContaining('s:7:"MenuHHT";b:1;') })
      expect(await repository().updateTournament(7, {})).toEqual(after)
    })

    // 'test8' collides with TEST8 whatever its case. '2026-02-30' has the right form but names no
    // day, so checking the pattern alone would let it through.
    test.each([
      [7, { code: 'test8' }, 'Tournament code already exists'],
      [7, { code: 'A-1' }, 'Invalid tournament code'],
      [7, { start_date: '16/05/2026' }, 'Invalid date: 16/05/2026'],
      [7, { ToWhenTo: '2026-02-30' }, 'Invalid date: 2026-02-30'],
      [99, { name: 'Nobody' }, 'Tournament 99 was not found.'],
    ])('of %i to %j is refused', async (id, fields, message) => {
      const before = await repository().listTournaments()
      await expect(repository().updateTournament(id, fields)).rejects.toThrow(message)
      expect(await repository().listTournaments()).toEqual(before)
    })

    test('undoes nothing that its sender has not seen', async () => {
      await repository().updateTournament(7, { name: 'Colleague', venue: 'Hall 2' })
      // Only the name conflicts. The venue is no longer 'Hall 1', but what is stored already
      // equals what is wanted, and the empty `use_hht` agrees with the stored 0.
      const change = {
        name: 'Mine',
        ToVenue: 'Hall 2',
        use_hht: 1,
        was: { name: 'Mine before', ToVenue: 'Hall 1', use_hht: '' },
      }
      await expect(repository().updateTournament(7, change)).rejects.toMatchObject({
        code: 'CHANGED_MEANWHILE',
        status: 409,
        stored: { name: 'Colleague' },
      })
      // One conflict holds back the whole change: `ToUseHHT` stays 0 although nobody else has
      // touched it.
      expect(await repository().getTournamentById(7)).toMatchObject({ ToName: 'Colleague', ToUseHHT: 0 })
      // The space after 'Colleague' does not count as a difference, as names are compared without
      // outer blanks.
      await repository().updateTournament(7, { ...change, was: { ...change.was, name: 'Colleague ' } })
      // Sent once more, since the answer was lost.
      expect(await repository().updateTournament(7, change)).toMatchObject({ ToName: 'Mine', ToUseHHT: 1 })
    })

    test('takes blanks for nothing, as Ianseo writes them', async () => {
      await db.execute("UPDATE Tournament SET ToVenue = ' ' WHERE ToId = 7")
      const change = { ToVenue: 'Hall 1', was: { ToVenue: ' ' } }
      expect(await repository().updateTournament(7, change)).toMatchObject({ ToVenue: 'Hall 1' })
    })

    test('moves the sessions that are shot in the same place', async () => {
      // One session has no place, one that of the competition, one another hall. Only the second
      // may follow the move to Tours.
      const sessions = [1, 2, 3].map((SesOrder) =>
        rowOf(Session, {
          SesTournament: 8,
          SesOrder,
          SesType: 'F',
          SesLocation: ['', 'Orléans', 'Hall 2'][SesOrder - 1],
        }),
      )
      // The fixture's own sessions would otherwise appear in the list compared below.
      await db.execute('DELETE FROM Session WHERE SesTournament = 8')
      await db.transaction(insertRows('Session', sessions))
      await repository().updateTournament(8, { location: 'Tours' })
      const bundle = await repository().getTournamentBundle(8)
      expect(bundle.sessions.map(({ SesLocation }) => SesLocation)).toEqual(['', 'Tours', 'Hall 2'])
    })

    test('takes its sessions without times along to another first day', async () => {
      const [from, to] = ['2026-05-16', '2026-06-06']
      // Session 1 has no times: midnight at both ends and a length of 0. Session 2 is planned from
      // 9 to 12, and its 180 minutes agree with that.
      const plans = [
        { number: 1, start: '00:00:00', end: '00:00:00', length: 0 },
        { number: 2, start: '09:00:00', end: '12:00:00', length: 180 },
      ]
      await db.execute('DELETE FROM Session WHERE SesTournament = 8')
      await db.execute('DELETE FROM DistanceInformation WHERE DiTournament = 8')
      // The first day is set before the sessions are inserted, so this update cannot move them and
      // both start out on that day.
      await repository().updateTournament(8, { ToWhenFrom: from })
      await db.transaction([
        ...insertRows(
          'Session',
          plans.map(({ number, start, end }) =>
            rowOf(Session, {
              SesTournament: 8,
              SesOrder: number,
              SesType: 'Q',
              SesDtStart: `${from} ${start}`,
              SesDtEnd: `${from} ${end}`,
            }),
          ),
        ),
        ...insertRows(
          'DistanceInformation',
          plans.map(({ number, start, length }) =>
            rowOf(DistanceInformation, {
              DiTournament: 8,
              DiSession: number,
              DiDistance: 1,
              DiType: 'Q',
              DiDay: from,
              DiStart: start,
              DiDuration: length,
            }),
          ),
        ),
      ])
      await repository().updateTournament(8, { ToWhenFrom: to })
      const bundle = await repository().getTournamentBundle(8)
      // The session without times follows to 6 June, the planned one stays on 16 May. The
      // distances have to go with their sessions, or the two tables would name different days.
      expect(bundle.sessions.map(({ SesDtStart }) => SesDtStart)).toEqual([`${to} 00:00:00`, `${from} 09:00:00`])
      expect(bundle.distance_info.map(({ DiDay }) => DiDay)).toEqual([to, from])
    })

    test('may keep the code', async () => {
      // The competition's own code must not count as taken, or a form sent back unchanged would be
      // refused.
      expect(await repository().updateTournament(7, { code: 'test7' })).toMatchObject({ ToCode: 'TEST7' })
    })
  })

  describe('a deletion', () => {
    // These rows are harder to find than most. The tie-break row names only an archer, and the two
    // tokens stand under competition 0 with the id inside their name.
    beforeEach(() =>
      db.transaction([
        insertRow('QuTieBreakExtra', { QuId: 70_002, QuTbClosest: 1 }),
        insertRow('IskDevices', rowOf(IskDevices, { IskDvDevice: 'tablet', IskDvTournament: 7 })),
        parameter('Marwen', 'resultsSync.token.7', 0),
        parameter('Marwen', 'resultsSync.token.8', 0),
        parameter('MarwenLive', 'Visibility'),
      ]),
    )

    test('takes all of a competition and nothing of others', async () => {
      const other = await repository().getTournamentBundle(8)
      // The code sent along has to be that of the stored competition, so an id that now means
      // something else deletes nothing.
      await expect(repository().deleteTournament(7, { code: 'OTHER' })).rejects.toMatchObject({
        code: 'TOURNAMENT_CHANGED',
      })
      // A table that the database lacks must not stop the deletion.
      await db.execute('ALTER TABLE BoinxSchedule RENAME TO Elsewhere')
      expect(await repository().deleteTournament(7)).toEqual({ ok: true, id: 7 })

      expect(await repository().getTournamentBundle(8)).toEqual(other)
      expect(await repository().getTournamentBundle(7)).toMatchObject({ tournament: null, entries: [], events: [] })
      // The four that remain are the archers of competition 8.
      expect(await db.query('SELECT QuId FROM Qualifications')).toHaveLength(4)
      expect(await db.query('SELECT * FROM QuTieBreakExtra')).toEqual([])
      // The device outlives its competition: its row is kept and set to competition 0.
      expect(await db.query('SELECT IskDvTournament FROM IskDevices')).toEqual([{ IskDvTournament: 0 }])
      const parameters = "MpModule = 'MarwenLive' OR MpParameter LIKE 'resultsSync%'"
      expect(await db.query(`SELECT MpParameter FROM ModulesParameters WHERE ${parameters}`)).toEqual([
        { MpParameter: 'resultsSync.token.8' },
      ])
    })

    test('that fails takes nothing', async () => {
      const before = await repository().getTournamentBundle(7)
      // Each dialect has its own way for a trigger to raise an error.
      const refusal = { sqlite: "BEGIN SELECT RAISE(ABORT, 'kept'); END", mysql: "SIGNAL SQLSTATE '45000'" }
      // The trigger refuses only the row in `Tournament`. Whatever the deletion has already
      // removed from other tables has to come back, which the equal bundle proves.
      await db.execute(`CREATE TRIGGER kept BEFORE DELETE ON Tournament FOR EACH ROW ${refusal[db.dialect]}`)
      await expect(repository().deleteTournament(7)).rejects.toThrow()
      expect(await repository().getTournamentBundle(7)).toEqual(before)
      // Left in place, the trigger would refuse every later deletion from this table.
      await db.execute('DROP TRIGGER kept')
    })
  })

  describe('locks', () => {
    test('are set and released phase by phase', async () => {
      // 0x143 is 0x100 + 0x40 + 0x2 + 0x1. Releasing phase 0 then takes away 0x1 and 0x2 together,
      // so phase 1 does not stay locked without it, and 0x140 remains.
      expect(await repository().setLock(7, { phase: 1, locked: true })).toMatchObject({ toBlock: 0x143 })
      expect(await repository().setLock(7, { phase: 0, locked: false })).toMatchObject({ toBlock: 0x140 })
      // `phases` goes by position, not by id: the first place holds phase 6 with bit 0x40, the
      // second phase 0.
      expect(await repository().getLocks(7)).toMatchObject({
        toBlock: 0x140,
        phases: { 0: { id: 6, key: 'tournamentData', bit: 0x40, locked: true }, 1: { id: 0, locked: false } },
      })
      await expect(repository().setLock(7, { phase: 12, locked: true })).rejects.toThrow('locks.errors.unknownPhase')
    })

    test('refuse writes, and tell the padlocks', async () => {
      const refused = vi.fn()
      window.addEventListener('mw:lock-refused', (event) => refused((event as CustomEvent).detail))
      await repository().setLock(7, { phase: 6, locked: true })
      const refusal = { code: 'LOCKED', status: 423, message: 'locks.errors.tournamentData' }
      await expect(repository().updateTournament(7, { name: 'New' })).rejects.toMatchObject(refusal)
      await expect(repository().deleteTournament(7)).rejects.toMatchObject(refusal)
      // One event for each refused write, both with the bit of phase 6, 1 << 6 = 0x40.
      expect(refused.mock.calls).toEqual([[{ bit: 0x40 }], [{ bit: 0x40 }]])
      expect(await repository().getTournamentById(7)).toMatchObject({ ToName: 'Grand Prix du Val de Loire' })
      // A lock holds for its own competition only, so the neighbour can still be changed.
      await repository().updateTournament(8, { name: 'New' })
    })
  })

  test('the chairman of judges comes first, then the deputies', async () => {
    // Inserted out of order on purpose, so that the order expected below cannot come from the ids.
    const officials = [
      { TiType: 30, TiName: 'Abel', TiGivenName: 'Zoé' },
      { TiType: 1, TiName: 'Weber', TiGivenName: 'Anne', TiCountry: 70_001, TiCode: '123456A ' },
      { TiType: 20, TiName: 'Zola', TiGivenName: '' },
      { TiType: 5, TiName: 'Roux', TiGivenName: 'Paul' },
    ].map((official, index) => rowOf(TournamentInvolved, { TiId: index + 1, TiTournament: 7, ...official }))
    await db.transaction(insertRows('TournamentInvolved', officials))

    const judges = await repository().getJudges(7)
    // The types come as 5, 20, 30 and last 1, so sorting by their number would put Weber first.
    // Without a given name, 'Zola' has no space after it.
    expect(judges.allJudges.map(({ displayName }) => displayName)).toEqual([
      'Roux Paul',
      'Zola',
      'Abel Zoé',
      'Weber Anne',
    ])
    // The licence loses its trailing space, and the country's id is answered together with its
    // code.
    expect(judges).toMatchObject({
      responsibleJudge: { typeKey: 'responsible', typeDescription: 'ChairmanJudge' },
      deputyJudges: [{ typeKey: 'deputy' }],
      additionalJudges: [{ typeKey: 'additional', license: '123456A', countryId: 70_001, countryCode: '1300037' }],
    })
    // With no officials the responsible judge is null and the list empty, not missing.
    expect(await repository().getJudges(8)).toMatchObject({ responsibleJudge: null, allJudges: [] })
  })
})
