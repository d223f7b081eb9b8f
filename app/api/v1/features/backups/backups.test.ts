/*
 * Tries copies and recovery kits through the routes of a running server, mostly on each database
 * dialect. The first group has open access and compares the state of competitions before and after
 * a restore, also when codes, ids or the clock have changed in between. The second lets people of
 * a team open pages and watches which copies arise by themselves. The third checks that the right
 * to a copy follows its competition. Where times matter, only Date is replaced, so that the ids,
 * which contain the time, can be foretold.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useOpenAccess } from '../../../../../tests/support/open-access'
import { type Person, useTeamServer } from '../../../../../tests/support/team'
import { useWebServer } from '../../../../../tests/support/web-server'
import { comparableRows, createWholeCompetition, insertTables } from '../../../../../tests/support/whole-competition'
import type { BackupEntry } from '../../../../core/backup/manifest'
import { rowOf } from '../../../../core/db/rows'
import { Entries } from '../../../../core/db/schema/participants'
import { insertRows } from '../../../../core/db/statements'
import { createSettingsStore } from '../../../../core/engine/settings/settings.store'
import { readTournamentState } from '../../../../core/engine/tournaments/tournament-state'
import { readZip } from '../../../../recovery/zip-reader'
import { createRolesStore } from '../roles/roles.store'

describe.each(DIALECTS)('copies on %s', (dialect) => {
  const db = useDatabase(dialect)
  const server = useWebServer(db)
  useOpenAccess(db)
  // Competition 1 has rows in many tables and the code TEST1. Competition 2 is small and mostly
  // there to show what a restore of 1 must leave alone.
  beforeEach(async () => {
    await insertTables(db, createWholeCompetition())
    await insertCompetition(db, createCompetition({ tournamentId: 2, archers: 2 }))
  })
  // The folders outlive a test, so a copy left in them would turn up in the lists of the next one.
  // The clock is reset here as well, so that it also happens after a test that failed.
  afterEach(() => {
    vi.useRealTimers()
    for (const name of ['backups', 'recovery-kits']) rmSync(join(server.folder, name), { recursive: true, force: true })
  })

  // Without a body this copies competition 1, and with an empty object it copies everything.
  const copy = async (body: object = { tournamentId: 1 }) =>
    (await server.send('POST', '/backups', body)).data.id as string
  const restore = (id: string) => server.send('POST', `/backups/${id}/restore`, {})
  const list = async (): Promise<BackupEntry[]> => (await server.send('GET', '/backups')).data
  const state = () => readTournamentState(db, 1)

  // Covers the three ways in which rows can differ from the copy: values changed, rows removed and
  // a row added. The added country has to disappear again, so putting the copied rows back is not
  // enough.
  test('a competition goes back to its state, whatever was changed, added or removed since', async () => {
    const before = await state()
    const other = await readTournamentState(db, 2)
    const id = await copy()
    await db.execute("UPDATE Qualifications SET QuScore = 1, QuD1Arrowstring = 'X'")
    await db.execute('DELETE FROM Finals')
    await db.execute('DELETE FROM Entries WHERE EnId = 10001')
    await db.execute("INSERT INTO Countries (CoTournament, CoCode) VALUES (1, 'NEW')")
    // Taken before the restore, to be compared at the end with what the safety copy brings back.
    const changed = await state()
    // Touches competition 2 alone, whose ids lie above 20000. Its score of 2 is newer than the
    // copy and must survive the restore of competition 1.
    await db.execute('UPDATE Qualifications SET QuScore = 2 WHERE QuId > 20000')

    expect(await restore(id)).toMatchObject({ data: { ok: true, restoredFrom: id } })
    expect(await state()).toEqual(before)
    // The restore is noted for competition 1, with the moment it happened and the one it went back
    // to. Competition 2 gets no such note.
    const restored = async (id: number) => (await server.send('GET', `/tournaments/${id}/locks`)).data.restored
    expect([await restored(1), await restored(2)]).toEqual([
      { at: expect.any(String), to: expect.any(String) },
      undefined,
    ])
    expect(await readTournamentState(db, 2)).toMatchObject({
      Entries: other.Entries,
      Qualifications: [{ QuScore: 2 }, {}],
    })

    // The restore has itself made a copy of the changed state. Restoring that one takes the first
    // restore back.
    const safety = (await list()).find(({ reason }) => reason === 'before_restore')!
    expect(safety).toMatchObject({ tournamentCode: 'TEST1', tournamentId: 1, runtime: 'web' })
    await restore(safety.id)
    expect(await state()).toEqual(changed)
  })

  // Each setting has one value when the copy is made and another afterwards. The later one must
  // still be there after the restore, which shows that the copy does not reach these rows.
  test('rights, links to services and devices stay as they are', async () => {
    const settings = createSettingsStore(db, 'Marwen', 0)
    await db.execute("INSERT INTO IskDevices (IskDvDevice, IskDvTournament) VALUES ('d', 1)")
    await createSettingsStore(db, 'MarwenRoles', 1).setSetting('anna', 'organizer')
    await settings.setSetting('inscriptionsSync.code.1', 'old')
    const id = await copy()
    await createSettingsStore(db, 'MarwenRoles', 1).setSetting('anna', 'reader')
    await settings.setSetting('inscriptionsSync.code.1', 'new')
    await restore(id)
    expect(await createSettingsStore(db, 'MarwenRoles', 1).getAllSettings()).toMatchObject({ anna: 'reader' })
    expect(await settings.getAllSettings()).toMatchObject({ 'inscriptionsSync.code.1': 'new' })
    // The device was there before the copy and must be there exactly once after it, neither
    // removed nor doubled.
    expect(await db.query('SELECT IskDvTournament FROM IskDevices')).toEqual([{ IskDvTournament: 1 }])
  })

  test('a deleted competition comes back from the copy that was made before, beside those that took its ids', async () => {
    // Its judges get their rights anew.
    const { ModulesParameters: _parameters, ...before } = await comparableRows(db, 1)
    // No copy is asked for here: the deletion makes one by itself, and it is the only one in the
    // list below.
    await server.send('DELETE', '/tournaments/1')
    expect(await db.query('SELECT ToId FROM Tournament')).toEqual([{ ToId: 2 }])
    const [made] = await list()
    expect(made).toMatchObject({ reason: 'before_delete', tournamentCode: 'TEST1' })
    // Another competition now has id 1, and one of its entries has id 10001, which the deleted one
    // used. Putting the rows back under their old ids would collide with both.
    await db.execute("INSERT INTO Tournament (ToId, ToCode) VALUES (1, 'OTHER')")
    await db.transaction(insertRows('Entries', [rowOf(Entries, { EnId: 10001, EnTournament: 1, EnCode: 'other' })]))
    await restore(made!.id)
    const [restored] = await db.query<{ ToId: number }>("SELECT ToId FROM Tournament WHERE ToCode = 'TEST1'")
    // The ids 1 and 2 are taken, so the competition has to come back under a higher one.
    expect(restored!.ToId).toBeGreaterThan(2)
    // The ids have changed, so the rows are compared in the form that comparableRows gives them.
    expect(await comparableRows(db, restored!.ToId)).toMatchObject(before)
    expect(await db.query('SELECT EnCode FROM Entries WHERE EnTournament = 1')).toEqual([{ EnCode: 'other' }])
  })

  // Competition 2 is deleted, competition 1 loses its finals, and a row that belongs to neither
  // gets a new name. The first two must be as before, while the shared row keeps 'Newer' although
  // the copy holds it without that name.
  test('a copy of all takes each competition back, and only adds to what they share', async () => {
    await db.execute(
      "INSERT INTO LookUpEntries (LueCode, LueIocCode, LueDivision, LueClass) VALUES ('1', 'FRA', '', '')",
    )
    const before = [await readTournamentState(db, 1), await readTournamentState(db, 2)]
    const id = await copy({})
    await server.send('DELETE', '/tournaments/2')
    await db.execute('DELETE FROM Finals')
    await db.execute("UPDATE LookUpEntries SET LueName = 'Newer'")
    await restore(id)
    expect([await readTournamentState(db, 1), await readTournamentState(db, 2)]).toEqual(before)
    expect(await db.query('SELECT LueName FROM LookUpEntries')).toEqual([{ LueName: 'Newer' }])
  })

  describe('when codes change hands', () => {
    const recode = (id: number, ToCode: string) => server.send('PATCH', `/tournaments/${id}`, { ToCode })
    const idsFor = async (path: string, code: string) =>
      (await server.send('GET', `${path}?tournamentCode=${code}`)).data.map(({ id }: { id: string }) => id)
    const competitions = () => db.query('SELECT ToId, ToCode FROM Tournament ORDER BY ToId')
    // Sets the clock to so many hours after 08:00 UTC. Fractions work too: 0.5 is 08:30.
    const hour = (hour: number) => vi.setSystemTime(Date.parse('2027-05-01T08:00:00Z') + hour * 3_600_000)
    beforeEach(() => {
      // Real timers keep running, since the server and the database need them to answer.
      vi.useFakeTimers({ toFake: ['Date'] })
      hour(0)
    })

    test('a competition keeps its copies and kits, and whoever gets its former code has none of them', async () => {
      const before = await state()
      // The clock is wrong, and somebody sets it right.
      hour(9)
      // Both copies are made at 17:00, and the code is changed at 09:00 once the clock is right.
      // By the time alone, the copies would seem to come after the change, and TEST1 would be
      // taken for the code of competition 2.
      const [own, all] = [await copy(), await copy({})]
      await server.send('POST', '/recovery-kits', { tournamentId: 1 })
      hour(1)
      await recode(1, 'FIRST')
      await recode(2, 'TEST1')
      // Under FIRST, the copy and the kit of competition 1 are found, one on each path; the copy
      // of everything is not listed under a code. Under TEST1 there is nothing, although the files
      // were made with that code.
      for (const path of ['/backups', '/recovery-kits']) {
        expect([await idsFor(path, 'FIRST'), await idsFor(path, 'TEST1')]).toEqual([[expect.any(String)], []])
      }

      // Runs at 10:00 with the copy of the competition and at 11:00 with that of everything. Both
      // hold the code TEST1 for competition 1, yet the rows must come back and the codes of today
      // stay.
      for (const [hours, id] of [own, all].entries()) {
        hour(2 + hours)
        await db.execute('UPDATE Qualifications SET QuScore = 1 WHERE QuId BETWEEN 10000 AND 10099')
        expect(await restore(id)).toMatchObject({ data: { ok: true } })
        expect(await state()).toEqual({ ...before, Tournament: [{ ...before.Tournament![0], ToCode: 'FIRST' }] })
        expect(await competitions()).toEqual([
          { ToId: 1, ToCode: 'FIRST' },
          { ToId: 2, ToCode: 'TEST1' },
        ])
      }
      // The copies made before the two restores belong to FIRST or to everything, so TEST1 still
      // has none.
      expect(await idsFor('/backups', 'TEST1')).toEqual([])
    })

    test('a deleted one comes back beside the one that has changed to its code, and only once', async () => {
      // Made while the code was TEST1, whereas the copy made by the deletion has FIRST. Both are
      // about the same competition.
      const earlier = await copy()
      hour(1)
      await recode(1, 'FIRST')
      await server.send('DELETE', '/tournaments/1')
      hour(2)
      await recode(2, 'FIRST')
      const others = await readTournamentState(db, 2)
      const [deleted] = await list()
      // Competition 2 holds FIRST by now, so the deleted one is already listed under the code it
      // would come back with.
      expect(deleted).toMatchObject({ reason: 'before_delete', tournamentCode: 'FIRST2' })
      // The first round brings the competition back as FIRST2. The second restores the other copy
      // and must find the one that stands, instead of adding a third competition.
      for (const [hours, id] of [earlier, deleted!.id].entries()) {
        hour(3 + hours)
        await restore(id)
        expect(await competitions()).toEqual([
          { ToId: 1, ToCode: 'FIRST2' },
          { ToId: 2, ToCode: 'FIRST' },
        ])
      }
      expect(await readTournamentState(db, 2)).toEqual(others)
    })

    // Competitions 1 and 3 have the code TEST1 one after the other. As both are deleted in the
    // end, all their copies are listed under it.
    test('one that is made with the code of a deleted one has the copies of that one beside its own', async () => {
      const automatic = (tournamentId: number) => copy({ tournamentId, reason: 'auto_startup' })
      const id = await automatic(1)
      // Half an hour is recent enough for an automatic copy to be reused. That competition 3 still
      // gets one of its own is due to its different id.
      hour(0.5)
      await server.send('DELETE', '/tournaments/1')
      await db.execute("INSERT INTO Tournament (ToId, ToCode) VALUES (3, 'TEST1')")
      const own = await automatic(3)
      await server.send('DELETE', '/tournaments/3')
      const deleted = 'TEST1_2027-05-01_08-30_before_delete'
      // Newest first: the deletion of 3, its automatic copy, the deletion of 1 and the first
      // automatic copy. Both deletions fall on 08:30 and would get the same name, so the later one
      // ends in -2.
      expect(await idsFor('/backups', 'TEST1')).toEqual([`${deleted}-2`, own, deleted, id])
    })
  })

  test('a copy that was changed on the disk changes nothing, nor does one that the database refuses', async () => {
    const id = await copy()
    const file = join(server.folder, 'backups/TEST1', `${id}.sqlite`)
    const bytes = readFileSync(file)
    // Flips a single bit and leaves the length as it is, so the checksum is what gives the change
    // away.
    bytes[5000] = bytes[5000]! ^ 1
    writeFileSync(file, bytes)
    const before = await state()
    expect(await restore(id)).toMatchObject({ error: { message: 'errors.copyDamaged' } })
    // Validating the damaged file is answered with a result, while restoring it is an error.
    expect(await server.send('POST', `/backups/${id}/validate`, {})).toMatchObject({ data: { ok: false } })
    expect(await restore('..%2F..%2Fmarwen')).toMatchObject({ status: 404 })
    expect(await state()).toEqual(before)
  })

  test('a kit holds the competition without rights and credentials, and downloads as a file', async () => {
    // Stored with the competition before the kit is made, so that its absence from the kit proves
    // something.
    await createSettingsStore(db, 'SendToIanseo', 1).setSetting('Credentials', 'secret')
    const made = (await server.send('POST', '/recovery-kits', { tournamentId: 1 })).data
    expect(made).toMatchObject({
      diagnostic: { checks: { sqliteIntegrity: 'ok' }, tables: { Entries: 24, Tournament: 1 } },
    })
    const answer = await server.fetch(`/api/v1/recovery-kits?download=1&kit=${made.kitFilename}`)
    expect(answer.headers.get('Content-Disposition')).toBe(`attachment; filename="${made.kitFilename}"`)
    const kit = new Sqlite(Buffer.from((await readZip(await answer.arrayBuffer())('database.sqlite'))!))
    // Of the module settings, those of 'Awards' are left. Neither the credentials stored above nor
    // any roles are among them.
    expect(kit.prepare('SELECT MpModule FROM ModulesParameters').pluck().all()).toEqual(['Awards'])
    kit.close()
  })

  test('the copies that every page asks for at its start are made once an hour, and the oldest go', async () => {
    await createSettingsStore(db).setSetting('backup', '{"keepLast":2}')
    vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2027-05-01T08:00:00Z') })
    const start = async () => {
      // A page asks for a copy and a kit at its start, and both keep to the same hour and the same
      // limit.
      for (const path of ['/backups', '/recovery-kits']) await server.send('POST', path, { reason: 'auto_startup' })
    }
    // This copy is manual: it counts neither as a recent automatic one nor against the limit of
    // two, and is still there at the end.
    await copy({})
    // At last, somebody sets the clock right.
    for (const minutes of [0, 20, 65, 70, 130, 200, -300]) {
      // New ones arise at 08:00, 09:05, 10:10 and 11:20, while 08:20 and 09:10 reuse the one
      // before. The last step sets the clock back to 03:00, more than an hour away from 11:20, so
      // another one is made.
      vi.setSystemTime(Date.parse('2027-05-01T08:00:00Z') + minutes * 60_000)
      await start()
    }
    // With keepLast at 2, the two made last remain. The one of 03:00 comes first although its time
    // is the earliest, so the order follows the making and not the clock.
    expect((await list()).map(({ id }) => id)).toEqual([
      'global_2027-05-01_03-00_auto_startup',
      'global_2027-05-01_11-20_auto_startup',
      'global_2027-05-01_08-00_manual',
    ])
    // Three copies are left with three files each, whereas a kit is a single file.
    expect(readdirSync(join(server.folder, 'backups/global'))).toHaveLength(9)
    expect(readdirSync(join(server.folder, 'recovery-kits/global'))).toHaveLength(2)
  })
})

describe.each(DIALECTS)('what people open on %s', (dialect) => {
  const db = useDatabase(dialect)
  const { ask } = useTeamServer(db)
  afterEach(() => vi.useRealTimers())

  // Nobody asks for a copy here. Opening a page of a competition is what sets one off, and people
  // with different rights do so one after another.
  test('is copied by itself once an hour, where nobody has a right to all', async () => {
    const open = async (hour: number, person: Person) => {
      // Each person opens both competitions at once, also the one they may have no right to.
      vi.setSystemTime(Date.parse('2027-05-01T08:00:00Z') + hour * 3_600_000)
      await Promise.all([1, 2].map(() => ask(person, 'GET /tournaments/1/locks')))
    }
    const list = async () => (await ask('owner', 'GET /backups')).map(({ id }: BackupEntry) => id)
    // A copy is made beside the answers, which takes a busy machine a while.
    const expectList = (ids: string[]) => expect.poll(list, { timeout: 10_000 }).toEqual(ids)
    vi.useFakeTimers({ toFake: ['Date'] })
    // While this is off, the page opened at 08:00 makes no copy. An empty setting below turns it
    // on again.
    await createSettingsStore(db).setSetting('backup', '{"onStartup":false}')
    await open(0, 'scorer')
    await createSettingsStore(db).setSetting('backup', '{}')
    await open(0.5, 'scorer')
    for (const person of ['everywhere', 'owner', 'stranger', 'elsewhere'] as const) await open(1, person)
    await open(2, 'scorer')
    await expectList(['TEST1_2027-05-01_10-00_auto_startup'])

    // Nobody has changed anything since.
    await open(3, 'reader')
    // At 11:00 a full hour has passed, so a new copy is made. It equals the one of 10:00, which is
    // removed for it.
    await expectList(['TEST1_2027-05-01_11-00_auto_startup'])
    await db.execute("UPDATE Entries SET EnName = 'Anna' WHERE EnTournament = 1")
    // At 11:30 the last copy is half an hour old, so the new name is not copied yet. At 12:00 it
    // is, and as the content differs, the copy of 11:00 stays too.
    await open(3.5, 'reader')
    await open(4, 'organizer')
    await expectList(['TEST1_2027-05-01_12-00_auto_startup', 'TEST1_2027-05-01_11-00_auto_startup'])
  })
})

describe('rights to copies', () => {
  const db = useDatabase('sqlite')
  const { ask } = useTeamServer(db)

  // Three copies exist: of competition 1, of competition 2 and of everything. The organizer sees
  // the first alone, while 'everywhere' sees all three.
  test('follow the competition of each copy', async () => {
    const { id: own } = await ask('organizer', 'POST /backups', { tournamentId: 1 })
    const { id: foreign } = await ask('owner', 'POST /backups', { tournamentId: 2 })
    await ask('owner', 'POST /backups')
    expect((await ask('organizer', 'GET /backups')).map(({ id }: BackupEntry) => id)).toEqual([own])
    expect(await ask('everywhere', 'GET /backups')).toHaveLength(3)
    // Deleting comes last, because the other two requests still need the copy.
    for (const request of ['POST /backups/ID/restore', 'POST /backups/ID/validate', 'DELETE /backups/ID']) {
      expect(await ask('organizer', request.replace('ID', foreign), {})).toMatchObject({ code: 'APP_FORBIDDEN' })
      expect(await ask('organizer', request.replace('ID', own), {})).toMatchObject({ ok: true })
    }
  })

  test('open no copy of another one whose code is filed alike', async () => {
    for (const [id, code] of ['A.1', 'A 1'].entries()) {
      // The index gives the id: competition 1 becomes 'A.1' and competition 2 'A 1'. The codes are
      // written past the routes, so the roles have to be brought in line by hand.
      await db.execute('UPDATE Tournament SET ToCode = ? WHERE ToId = ?', [code, id + 1])
      await createRolesStore(db).syncTournament(id + 1)
    }
    const { id } = await ask('organizer', 'POST /backups', { tournamentId: 1 })
    // 'elsewhere' belongs to competition 2. A right to 'A 1' must not reach the copy of 'A.1',
    // although both are filed under the same key.
    expect(await ask('elsewhere', `DELETE /backups/${id}`)).toMatchObject({ code: 'APP_FORBIDDEN' })
  })

  test('go along with the code of a competition', async () => {
    const { id } = await ask('organizer', 'POST /backups', { tournamentId: 1 })
    const { kitFilename } = await ask('organizer', 'POST /recovery-kits', { tournamentId: 1 })
    await ask('organizer', 'PATCH /tournaments/1', { ToCode: 'OTHER' })
    // Competition 2 takes the very code under which the copy and the kit of competition 1 were
    // made. Going by the code in the files would now hand them to the wrong people.
    await ask('elsewhere', 'PATCH /tournaments/2', { ToCode: 'TEST1' })
    const own = { tournamentCode: 'OTHER' }
    for (const [path, kept] of [
      ['/backups', { ...own, id }],
      ['/recovery-kits', { ...own, filename: kitFilename }],
    ] as const) {
      // The organizer still finds both, now under OTHER. For 'elsewhere' they are missing from the
      // full list, and asking for OTHER by name gives an empty list instead of an error.
      expect(await ask('organizer', `GET ${path}`)).toContainEqual(expect.objectContaining(kept))
      expect(await ask('elsewhere', `GET ${path}`)).not.toContainEqual(expect.objectContaining(kept))
      expect(await ask('elsewhere', `GET ${path}?tournamentCode=OTHER`)).toEqual([])
    }
    expect(await ask('elsewhere', `POST /backups/${id}/restore`, {})).toMatchObject({ code: 'APP_FORBIDDEN' })
    expect(await ask('organizer', `POST /backups/${id}/restore`, {})).toMatchObject({ ok: true })
  })
})
