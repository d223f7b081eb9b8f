/*
 * Runs the sessions store against real databases and checks that whatever hangs on a session keeps
 * hanging on it while sessions are moved, added, removed, resized or renamed. Before each test
 * three sessions A, B and C are stored, and nearly everything that belongs to one carries its
 * letter as a name. One query then reads all of it back with the number it stands under, so a test
 * can work out the expected places from the letters alone. Other tests cover refusals, lists sent
 * twice, and writes that meet on the same competition.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import type { Database } from '../../db/database'
import { rowOf } from '../../db/rows'
import { Scheduler, Session, Tournament } from '../../db/schema/competition'
import { IskData, IskDevices } from '../../db/schema/devices'
import { TVParams } from '../../db/schema/display'
import { MwDeviceEnds } from '../../db/schema/own'
import { Entries } from '../../db/schema/participants'
import { Qualifications } from '../../db/schema/qualification'
import { insertRow, updateRows } from '../../db/statements'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { decodeModuleParam, encodeModuleParam } from '../settings/module-params'
import { createSettingsStore } from '../settings/settings.store'
import { requireTournament } from '../tournaments/tournament-details'
import { buildSessionsPayload, sessionDraftsOf } from './session-drafts'
import { readSessionRows } from './session-rows'
import type { SessionScheduleItem } from './session-schedule'
import { createSessionsStore } from './sessions.store'

/**
 * The place of a letter here is its stored number: A is 1, B is 2, C is 3. So `listOf('CDA')`
 * carries the original orders 3, null and 1, as D isn't found and 0 turns into null.
 */
const NAMES = 'ABC'

/** The sessions as a screen sends them: A, B and C are stored in this order, and others are new. */
const listOf = (names: string): SessionScheduleItem[] =>
  [...names].map((name) => ({ name, originalOrder: NAMES.indexOf(name) + 1 || null }))

/** Every order in which some of the letters can stand. */
const arrangementsOf = (letters: string): string[] =>
  [...letters].flatMap((letter) => [
    letter,
    ...arrangementsOf(letters.replace(letter, '')).map((others) => letter + others),
  ])

/** All that belongs to a session, with the number under which it now stands. */
const BELONGINGS = `
  SELECT 'archer' AS kind, EnName AS name, QuSession AS session FROM Entries JOIN Qualifications ON QuId = EnId
  UNION ALL SELECT 'target', EnName, SUBSTR(QuTargetNo, 1, 1) FROM Entries JOIN Qualifications ON QuId = EnId
  UNION ALL SELECT 'place', AtLetter, AtSession FROM AvailableTarget WHERE AtTargetNo LIKE '%7B'
  UNION ALL SELECT 'place number', AtLetter, SUBSTR(AtTargetNo, 1, 1) FROM AvailableTarget WHERE AtTargetNo LIKE '%7B'
  UNION ALL SELECT 'plan', DiTargets, DiSession FROM DistanceInformation WHERE DiTargets <> ''
  UNION ALL SELECT 'programme line', SchTitle, SchSesOrder FROM Scheduler
  UNION ALL SELECT 'staged score', IskDtDevice, IskDtSession FROM IskData
  UNION ALL SELECT 'staged target', IskDtDevice, SUBSTR(IskDtTargetNo, 1, 1) FROM IskData
  UNION ALL SELECT 'sent end', DeArrows, DeSession FROM MwDeviceEnds
  UNION ALL SELECT 'tablet', IskDvDevice, SUBSTR(IskDvSchedKey, 2) FROM IskDevices
  UNION ALL SELECT 'page', TVPPage, TVPSession FROM TVParams`
/** These stay without their session. */
const STAYS = /tablet|page/

describe.each(DIALECTS)('on %s', (dialect) => {
  // The database is shared by the tests of one dialect, and the set-up below inserts fixed keys
  // such as `ToId` 1, so each test counts on starting without the rows of the one before.
  const db = useDatabase(dialect)
  const store = createSessionsStore(db)
  // Joins the names in the order of their numbers, so `CBA` means that C is session 1. Inside
  // `exclusive` the caller must hand over its own connection, to see changes that aren't committed
  // yet.
  const namesIn = async (own = db) =>
    (await createSessionsStore(own).listSessions(1)).map(({ SesName }) => SesName).join('')

  // Gives lines such as `A: archer in 1`. They are sorted because a UNION ALL without ORDER BY
  // promises no order. The letter comes first and the number last, and the test of all
  // arrangements relies on both.
  async function whereabouts(own: Database = db) {
    const rows = await own.query<{ kind: string; name: string; session: number }>(BELONGINGS)
    return rows.map(({ kind, name, session }) => `${name}: ${kind} in ${session}`).sort()
  }

  /** Three sessions, each with an archer and one of everything else. */
  beforeEach(async () => {
    await db.transaction([insertRow('Tournament', rowOf(Tournament, { ToId: 1 }))])
    await store.replaceTournamentSessions(1, { sessions: [{ name: 'A' }, { name: 'B' }, { name: 'C' }] })
    // Clears whatever places the new sessions were given, so that the one inserted below is the
    // only place of its session.
    await db.execute('DELETE FROM AvailableTarget')
    for (const [index, name] of [...NAMES].entries()) {
      const session = index + 1
      // One digit for the session, four for the target, then the letter: `10007B` is place B on
      // target 7 in session 1. A move must therefore change the text as well as the session
      // column.
      const place = `${session}0007B`
      const line = { SchTournament: 1, SchOrder: session, SchSesOrder: session, SchSesType: 'Q', SchTitle: name }
      const staged = { IskDtTournament: 1, IskDtType: 'Q', IskDtSession: session, IskDtTargetNo: place }
      // The set-up text is there so that a test can see it being emptied when the session numbers
      // change.
      const tablet = { IskDvDevice: name, IskDvTournament: 1, IskDvSchedKey: `Q${session}`, IskDvSetup: 'old' }
      const page = { TVPId: session, TVPTournament: 1, TVPSession: session, TVPPage: name }
      await db.transaction([
        insertRow('Entries', rowOf(Entries, { EnId: session, EnTournament: 1, EnName: name })),
        insertRow('Qualifications', rowOf(Qualifications, { QuId: session, QuSession: session, QuTargetNo: place })),
        insertRow('AvailableTarget', { AtTournament: 1, AtSession: session, AtTargetNo: place, AtLetter: name }),
        insertRow('Scheduler', rowOf(Scheduler, line)),
        insertRow('IskData', rowOf(IskData, { ...staged, IskDtDevice: name })),
        insertRow('MwDeviceEnds', rowOf(MwDeviceEnds, { DeTournament: 1, DeSession: session, DeArrows: name })),
        insertRow('IskDevices', rowOf(IskDevices, tablet)),
        insertRow('TVParams', rowOf(TVParams, page)),
      ])
      // Stores the letter as the plan itself, since a plan has no other name by which it could be
      // found again. It needs the session's first distance, which the replacement above has made.
      await store.saveSessionFop(1, session, { diTargets: name })
    }
  })

  // Tries 64 lists: 4 of one letter, 12 of two, 24 of three and 24 of four. Letters left out stand
  // for removed sessions, and D for a new one.
  test('everything follows its session, whichever go, come and change places', async () => {
    const before = await whereabouts()
    // Eleven kinds of belongings for each of three sessions. A smaller number would mean that the
    // set-up missed one, and the comparisons below would then pass without testing it.
    expect(before).toHaveLength(33)
    const undone = new Error('undone')
    for (const names of arrangementsOf(`${NAMES}D`)) {
      // Works out the result from the letters. For the list `CA`, `A: archer in 1` becomes `A:
      // archer in 2`, and `B: archer in 2` disappears. `B: tablet in 2` stays as `B: tablet in 0`,
      // as tablets and pages outlive their session.
      const expected = before.flatMap((belonging) => {
        const session = names.indexOf(belonging[0]!) + 1
        return session || STAYS.test(belonging) ? [belonging.replace(/\d$/, String(session))] : []
      })
      // Each list is tried in a transaction that ends by throwing, which takes its changes back.
      // The next list therefore starts from the same A, B and C without a new set-up.
      const attempt = db.exclusive(async (own) => {
        await createSessionsStore(own).replaceTournamentSessions(1, { sessions: listOf(names) })
        expect(await namesIn(own)).toBe(names)
        expect(await whereabouts(own), names).toEqual(expected.sort())
        throw undone
      })
      // Compares with the very same error object, so a failed expectation inside the attempt isn't
      // mistaken for the planned end.
      await expect(attempt).rejects.toBe(undone)
    }
  })

  test('so do the settings that name sessions', async () => {
    const field = createSettingsStore(db, 'MarwenFieldPlan', 1)
    const devices = createSettingsStore(db, 'ISK-NG', 1)
    // The outer keys are session numbers, the inner ones targets. Target 7 must stay 7 although
    // its session becomes 3.
    await field.setSetting('blocked', JSON.stringify({ 1: { 7: { A: 'Flag' } }, 2: { 8: { B: 'Tree' } } }))
    await devices.setSetting('LockedSessions', encodeModuleParam(['F|1|1', 'Q|1|2', 'Q|2|1', 'Q|3|1']))
    await devices.setSetting(
      'Sequence',
      encodeModuleParam([1, 2, 3].map((session) => ({ session, distance: session }))),
    )

    // C becomes 1, the new D takes 2, A becomes 3 and B goes, so each setting shows a move and a
    // removal at once.
    await store.replaceTournamentSessions(1, { sessions: listOf('CDA') })
    expect(JSON.parse((await field.getAllSettings()).blocked!)).toEqual({ 3: { 7: { A: 'Flag' } } })
    const { LockedSessions, Sequence } = await devices.getAllSettings()
    // `Q|1|2` turns into `Q|3|2`: the session changes, the distance stays. `Q|2|1` goes with B.
    // `F|1|1` is of another stage, so its 1 is no qualification session and is left alone.
    expect(decodeModuleParam(LockedSessions)).toEqual(['F|1|1', 'Q|3|2', 'Q|1|1'])
    // The groups keep their keys 0 and 2, and the one that scored B is gone. Had the rest closed
    // up to 0 and 1, devices of the last group would score something else.
    expect(decodeModuleParam(Sequence)).toEqual({ 0: { session: 3, distance: 1 }, 2: { session: 1, distance: 3 } })
    expect(await db.query("SELECT 1 FROM IskDevices WHERE IskDvSetup <> ''")).toEqual([])
  })

  // Each row is one way in which a session counts as shot in: points, a mark without points, an
  // arrow string without points, or a score that is still staged.
  test.each([
    ['a score', 'Qualifications', 'QuD2Score = 7'],
    ['a mark', 'Qualifications', 'QuIrmType = 10'],
    ['a miss', 'Qualifications', "QuD1Arrowstring = 'A'"],
    ['a score that no one has taken over yet', 'IskData', "IskDtArrowstring = 'K'"],
  ])('a session with %s stays, and so does everything else', async (_, table, shot) => {
    // Session 2 is B's. The staged table has its own name for the session column.
    await db.execute(`UPDATE ${table} SET ${shot} WHERE ${table === 'IskData' ? 'IskDtSession' : 'QuSession'} = 2`)
    const before = await whereabouts()
    // The list leaves out B, where somebody has shot. The refusal must also hold back the swap of
    // A and C, which would have been fine by itself.
    await expect(store.replaceTournamentSessions(1, { sessions: listOf('CA') })).rejects.toThrow(
      'Des scores sont saisis',
    )
    expect(await namesIn()).toBe('ABC')
    expect(await whereabouts()).toEqual(before)

    // Now B stays in the list and A, in which nobody has shot, goes. The score protects its own
    // session, not the whole list.
    await store.replaceTournamentSessions(1, { sessions: listOf('CB') })
    expect(await namesIn()).toBe('CB')
  })

  test('a list that is sent again moves nobody again', async () => {
    await store.replaceTournamentSessions(1, { sessions: listOf('CBA') })
    const moved = await whereabouts()
    // The original orders 3, 2, 1 still speak of the old numbers. Followed a second time, they
    // would send the archers of A and C back, so the store has to notice that the list is stored
    // already.
    await store.replaceTournamentSessions(1, { sessions: listOf('CBA') })
    expect(await whereabouts()).toEqual(moved)

    // Leaves two sessions. The next list says that its C was number 3, which no longer exists, so
    // it was made from an older state and is refused.
    await store.replaceTournamentSessions(1, { sessions: listOf('BC') })
    await expect(store.replaceTournamentSessions(1, { sessions: listOf('CD') })).rejects.toThrow(
      'sessions.errors.changed',
    )
    await expect(store.replaceTournamentSessions(1, { sessions: [] })).rejects.toThrow(
      'At least one session is required',
    )
  })

  // SQLite writes one thing after the other.
  test.runIf(dialect === 'mysql')('sessions move while scores of another competition are being written', async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 2, archers: 120 }))
    await db.exclusive(async (own) => {
      // This write stays open on its own connection while the replacement runs on another through
      // `store`. If the replacement locked rows of other competitions, it would wait for a
      // transaction that can't end before it does.
      await own.execute('UPDATE Qualifications SET QuScore = 1 WHERE QuId = 20001')
      await store.replaceTournamentSessions(1, { sessions: listOf('CA') })
    })
    expect(await namesIn()).toBe('CA')
  })

  test('a session keeps what the list does not say of it', async () => {
    // A final that shares number 1 with session A. Only its type tells them apart, so a statement
    // that forgot the type would change or remove it.
    const final = rowOf(Session, { SesTournament: 1, SesOrder: 1, SesType: 'F', SesName: 'Finals' })
    await db.transaction([insertRow('Session', final)])
    await db.execute("UPDATE Session SET SesFirstTarget = 21, SesOdfCode = 'ODF' WHERE SesOrder = 2")
    // Session 2 is renamed and becomes 1, and the other two go. First target and code aren't in
    // the list, so they must come from the stored row.
    const [first] = await store.replaceTournamentSessions(1, { sessions: [{ name: 'Afternoon', originalOrder: 2 }] })
    expect(first).toMatchObject({ SesOrder: 1, SesName: 'Afternoon', SesFirstTarget: 21, SesOdfCode: 'ODF' })
    expect(await db.query("SELECT * FROM Session WHERE SesType = 'F'")).toEqual([final])
    expect(await db.query('SELECT ToNumSession FROM Tournament')).toEqual([{ ToNumSession: 1 }])
  })

  test('a session gets fewer arrows than archers have shot in it once its user knows how many they are', async () => {
    // Three arrows for the archer of session 2, who is thus the one shooter that the count below
    // has to find.
    await db.execute("UPDATE Qualifications SET QuD1Arrowstring = 'LKJ', QuD1Score = 29 WHERE QuId = 2")
    const shape = (session: number, arrowsPerEnd: number, shot: number) => {
      const sessions = listOf('CBA').map((item) =>
        item.originalOrder === session ? { ...item, distanceDetails: [{ ends: 10, arrowsPerEnd }] } : item,
      )
      return store.replaceTournamentSessions(1, { sessions, shot })
    }
    // The user claims to know of 0 shooters while 1 is stored. The list would also have swapped A
    // and C, and the next line shows that nothing of it remains.
    await expect(shape(2, 2, 0)).rejects.toMatchObject({ code: 'ALREADY_SHOT', stored: { shot: 1 } })
    expect(await namesIn()).toBe('ABC')
    await shape(2, 2, 1)
    expect(await namesIn()).toBe('CBA')
    // Nobody has shot in the session that is number 1 by now, so 0 is the right count and the
    // change goes through.
    await shape(1, 2, 0)
  })

  test('a session of which only the number is listed stays as Ianseo stored it, in its new place', async () => {
    const read = () => readSessionRows(db, 1)
    await db.execute(
      "UPDATE DistanceInformation SET DiDay = '2026-05-16', DiStart = '09:00:00', DiDuration = 0, DiWarmStart = '08:30:00'",
    )
    const was = await read()
    // The first and last items carry nothing but a number. Eve is dated a day before the others
    // and so becomes session 1, although it is listed second; A isn't listed and goes.
    const sessions = [
      { originalOrder: 2 },
      { name: 'Eve', date: '2026-05-15', originalOrder: null },
      { originalOrder: 3 },
    ]
    // `was` takes the distances under the name that the bundle uses, `distance_info`, while the
    // rows read here call them `distances`.
    await store.replaceTournamentSessions(1, { sessions, was: { ...was, distance_info: was.distances } })
    const now = await read()
    expect(now.sessions).toMatchObject([
      { SesName: 'Eve' },
      { ...was.sessions[1], SesOrder: 2 },
      { ...was.sessions[2], SesOrder: 3 },
    ])
    // Skips the row of Eve. Those of sessions 2 and 3 must be equal in every column, including the
    // duration of 0 and the warm-up time, which a rewritten schedule might have filled in or
    // dropped.
    expect(now.distances.slice(1)).toEqual(was.distances.slice(1))
  })

  test.each<[string, string, object]>([
    ['of which Ianseo knows only the times of the sessions', 'Session', { SesDtStart: '2026-05-16 08:30:00' }],
    ['that is new, and has no times yet', 'DistanceInformation', { DiDay: '2026-05-16', DiDuration: 0 }],
  ])('whoever renames a session of a competition %s moves none', async (_name, table, values) => {
    // Both tables have the type in a column of their own name, so the condition is chosen by
    // table. It reaches all three sessions, which then share one day or start.
    await db.transaction([updateRows(table, { ...values }, { [table === 'Session' ? 'SesType' : 'DiType']: 'Q' })])
    const tournament = await requireTournament(db, 1)
    const { sessions, distances } = await readSessionRows(db, 1)
    const drafts = sessionDraftsOf({ tournament, sessions, distance_info: distances })
    const renamed = drafts.map((draft) => (draft.name === 'B' ? { ...draft, name: 'b' } : draft))
    // Goes the way of a screen: stored rows become drafts, one is edited, and the payload is built
    // from the new and the old drafts. With equal or missing times, the order must still be A, b,
    // C.
    await store.replaceTournamentSessions(1, { sessions: buildSessionsPayload(renamed, drafts) })
    expect(await namesIn()).toBe('AbC')
  })

  test('a plan that comes while sessions change places is not lost', async () => {
    let saved: Promise<unknown> | undefined
    await db.exclusive(async (db) => {
      await namesIn(db)
      // Isn't awaited here, because the save needs the lock that this block holds. Waiting for it
      // inside would leave both waiting for each other.
      saved = store.saveSessionFop(1, 1, { diTargets: 'new' })
      // Gives the save time to get as far as the lock before the sessions swap.
      await pause(50)
      await createSessionsStore(db).replaceTournamentSessions(1, { sessions: listOf('BAC') })
    }, rankingLock(1))
    await saved
    // The plan was sent for number 1 and lands there after the swap. Without the shared lock it
    // could be written first and then move away with A.
    expect(await whereabouts()).toContain('new: plan in 1')
  })

  test('a competition that is gone gets no sessions', async () => {
    await expect(store.replaceTournamentSessions(2, { sessions: listOf('A') })).rejects.toMatchObject({
      code: 'NOT_FOUND',
    })
    expect(await store.listSessions(2)).toEqual([])
  })

  test('a layout makes a place for each archer of its session', async () => {
    const layout = { targetsCount: 10, archersPerTarget: 3 }
    // Ten targets of three archers from target 21 on: 21 to 30, with the letters A to C, make 30
    // places.
    const answer = { ok: true, tournamentId: 1, sessionOrder: 2, ...layout, firstTarget: 21, availableTargetCount: 30 }
    expect(await store.saveSessionLayout(1, 2, { ...layout, firstTarget: 21 })).toEqual(answer)
    // The first target is left out this time, and the stored 21 stands in for it.
    expect(await store.saveSessionLayout(1, 2, layout)).toEqual(answer)
    const places = await db.query<{ AtTargetNo: string }>('SELECT AtTargetNo FROM AvailableTarget ORDER BY AtTargetNo')
    // The 30 new places and one each of sessions 1 and 3. The old `20007B` is gone, as a layout
    // replaces the places of its session.
    expect(places).toHaveLength(32)
    expect(places.map(({ AtTargetNo }) => AtTargetNo)).toEqual(
      expect.arrayContaining(['10007B', '20021A', '20030C', '30007B']),
    )
    // From target 21 on, 9999 targets would end at 10019, which no longer fits the four digits of
    // a place.
    const refused = store.saveSessionLayout(1, 2, { ...layout, targetsCount: 9999 })
    await expect(refused).rejects.toThrow('Target numbers end at 9999')
    await expect(store.saveSessionLayout(1, 4, layout)).rejects.toThrow('sessions.errors.changed')
  })

  test('a session that is new or changes its size gets its places; those that somebody took out of others stay away', async () => {
    const places = async () => {
      const rows = await db.query<{ AtTargetNo: string }>('SELECT AtTargetNo FROM AvailableTarget ORDER BY AtTargetNo')
      return rows.map(({ AtTargetNo }) => AtTargetNo).join(' ')
    }
    const size = { targetsCount: 1, archersPerTarget: 2 }
    const [first, second, third] = listOf('ABC')
    // The first is only renamed and the third stays as it is, so neither gets back the places
    // deleted in the set-up. The second changes its size and D is new, so both get target 1 with A
    // and B.
    const sessions = [{ ...first, name: 'Morning' }, { ...second, ...size }, third!, { name: 'D', ...size }]
    await store.replaceTournamentSessions(1, { sessions })
    expect(await places()).toBe('10007B 20001A 20001B 30007B 40001A 40001B')
    // D exists by now, so this widens it from one target to two and adds `40002A` and `40002B`.
    await store.upsertSessionByOrder(1, 4, 'D', 2)
    expect(await places()).toBe('10007B 20001A 20001B 30007B 40001A 40001B 40002A 40002B')
    const tooMany = store.replaceTournamentSessions(1, { sessions: [{ ...first, targetsCount: 1_000_000 }] })
    await expect(tooMany).rejects.toThrow('Target numbers end at 9999')
  })

  test('one session can be named, or added in the shape of the others', async () => {
    // Gives the stored distances a shape that is easy to recognise, so that the new session shows
    // whether it was copied from them.
    await db.execute('UPDATE DistanceInformation SET DiEnds = 12, DiArrows = 6, DiMaxpoints = 360')
    expect(await store.upsertSessionByOrder(1, 2, 'Noon', 30)).toMatchObject({ disposition: 'updated' })
    expect(await store.upsertSessionByOrder(1, 4, 'Night', 12)).toMatchObject({ disposition: 'created' })
    expect(await store.listSessions(1)).toMatchObject([
      { SesName: 'A' },
      { SesName: 'Noon', SesTar4Session: 30 },
      { SesName: 'C' },
      { SesName: 'Night', SesTar4Session: 12, SesAth4Target: 4, SesFirstTarget: 1, DiDuration: 180 },
    ])
    const distances = 'SELECT DiEnds, DiArrows, DiMaxpoints, DiTargets FROM DistanceInformation WHERE DiSession = 4'
    // Ends, arrows and points come from the other sessions, but the plan stays empty: it says who
    // shoots where, which is a matter of one session.
    expect(await db.query(distances)).toEqual([{ DiEnds: 12, DiArrows: 6, DiMaxpoints: 360, DiTargets: '' }])
    expect(await db.query('SELECT ToNumSession FROM Tournament')).toEqual([{ ToNumSession: 4 }])
    await expect(store.upsertSessionByOrder(1, 0, 'None', 12)).rejects.toThrow('Invalid session order')
  })
})
