/*
 * Checks the preview and import of online registrations against real databases, running the same
 * tests for each dialect. Before each test a competition of eight archers is stored with a second
 * session and two people in the licence base. The tests send rows through the store, compare its
 * outcome, and read the tables again to see what was really written. Several of them import twice,
 * as the second run must recognise what the first one left.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { rowOf } from '../../db/rows'
import { LookUpEntries } from '../../db/schema/participants'
import { insertRows } from '../../db/statements'
import { createBracketStore } from '../finals/bracket.store'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { readOptedOutEntries } from './entry-privacy.store'
import type { OnlineRegistration } from './online-registrations'
import { createOnlineRegistrationsStore } from './online-registrations.store'

/**
 * Names and sex are blank by default, so who the archer is has to come from the desk or the
 * licence base unless a test gives them.
 */
const accepted = (licenseNumber: string, row: Partial<OnlineRegistration> = {}): OnlineRegistration => ({
  licenseNumber,
  sessionOrder: 1,
  divisionCode: 'CL',
  classCode: 'S1F',
  familyName: '',
  givenName: '',
  sex: '',
  clubName: '',
  targetLabel: '',
  optedOutOfPublication: false,
  ...row,
})

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const { previewOnline, importOnline } = createOnlineRegistrationsStore(db)
  let codes: string[]

  beforeEach(async () => {
    const competition = createCompetition({ archers: 8, arrows: 0 })
    const [session] = competition.Session
    competition.Session.push({ ...session!, SesOrder: 2, SesName: 'Départ 2' })
    // Women in the classic bow of the first age stand at the odd places; one of them the desk has moved.
    codes = competition.Entries.map(({ EnCode }) => EnCode)
    // This archer is in session 2 while the rows say session 1, so only the category, with no
    // arrows shot yet, lets the registration be recognised.
    Object.assign(competition.Qualifications[4]!, { QuSession: 2, QuTargetNo: '20002A' })
    await insertCompetition(db, competition)
    // Sex 1 is what F becomes on registering, so these two can enter women's classes. The birth
    // date decides the age class: 1995 fits S1F, 2013 does not.
    const licence = { LueIocCode: 'FRA', LueSex: 1, LueCtrlCode: '1995-04-01', LueCountry: '1300037' }
    const people = [
      { LueCode: 'NEW1', LueFamilyName: 'DUPONT', LueName: 'Anne' },
      { LueCode: 'YOUNG', LueFamilyName: 'PETIT', LueName: 'Zoé', LueCtrlCode: '2013-04-01' },
    ]
    await db.transaction(
      insertRows(
        'LookUpEntries',
        people.map((row) => rowOf(LookUpEntries, { ...licence, ...row })),
      ),
    )
  })

  // Ordered by id, so that new entries follow the old ones and slicing at the former length yields
  // just those added.
  const registered = () =>
    db.query<{ EnId: number; EnCode: string; QuSession: number; QuTargetNo: string; EnClass: string }>(
      `SELECT EnId, EnCode, QuSession, QuTargetNo, EnClass FROM Entries JOIN Qualifications ON QuId = EnId
       WHERE EnTournament = 1 ORDER BY EnId`,
    )

  test('new archers come in, those on the field keep their places, and only what differs is asked about', async () => {
    const before = await registered()
    const [same, opposed, moved, reclassed] = [codes[0]!, codes[2]!, codes[4]!, codes[6]!]
    // NEW1 comes twice for the same session and category, which counts as one registration; its
    // third row names a session that does not exist. The label 29D has no effect, as that archer
    // already has a place.
    const rows = [
      accepted(same, { targetLabel: '29D' }),
      accepted(opposed, { optedOutOfPublication: true }),
      accepted(moved),
      accepted(reclassed, { classCode: 'S1H' }),
      accepted('NEW1', { targetLabel: '1A', familyName: 'Other' }),
      accepted('NEW1', { targetLabel: '1A' }),
      accepted('NEW2', { familyName: 'Martin', givenName: 'Léa', targetLabel: '20B', optedOutOfPublication: true }),
      accepted('YOUNG'),
      accepted('NOBODY'),
      accepted('NEW1', { sessionOrder: 7 }),
    ]
    const preview = await previewOnline(1, { rows })
    expect(await registered()).toEqual(before)
    // NEW1 counts as created although 1A is occupied: a refused place leaves the archer registered
    // without one. The name is DUPONT Anne, not Other, because the licence base outranks the row.
    expect(preview).toMatchObject({
      created: 2,
      updated: 1,
      conflicts: [
        { licenseNumber: moved, here: { session: 2 }, online: { session: 1 } },
        { licenseNumber: reclassed, here: { classCode: 'S1F' }, online: { classCode: 'S1H' } },
      ],
      leftOut: [
        { name: 'PETIT Zoé', reason: 'inscriptionsSync.skipped.closedClass' },
        { licenseNumber: 'NOBODY', reason: 'inscriptionsSync.skipped.unknownLicence' },
        { name: 'DUPONT Anne', reason: 'registrations.errors.invalidSession' },
      ],
      unplaced: [{ name: 'DUPONT Anne', reason: 'registrations.errors.occupiedTargetSlot' }],
    })

    // The import must reach the same outcome as the preview, including the ids of the conflicts,
    // or an agreement given on the preview would not match.
    expect(await importOnline(1, { rows })).toEqual(preview)
    const after = await registered()
    expect(after.slice(0, before.length)).toEqual(before)
    // The label 20B in session 1 is stored as 10020B.
    expect(after.slice(before.length)).toMatchObject([
      { EnCode: 'NEW1', QuSession: 1, QuTargetNo: '' },
      { EnCode: 'NEW2', QuSession: 1, QuTargetNo: '10020B' },
    ])
    expect(await readOptedOutEntries(db, 1)).toEqual(new Set([before[2]!.EnId, after.at(-1)!.EnId]))

    // Agreeing to the second conflict alone changes the class and leaves the first one open. NEW1
    // and NEW2 are recognised now, so nobody is created twice.
    const again = await importOnline(1, { rows, agreed: [preview.conflicts[1]!.id] })
    expect(again).toMatchObject({ created: 0, updated: 1, conflicts: [preview.conflicts[0]] })
    expect((await registered())[6]).toEqual({ ...before[6], EnClass: 'S1H' })
  })

  test('somebody else with the same licence is left out, and whoever may not be meant to shoot is named', async () => {
    const [cancelled, withdrawn, moved] = [codes[0]!, codes[2]!, codes[6]!]
    await db.execute('UPDATE Entries SET EnStatus = 6 WHERE EnCode = ?', [withdrawn])
    // Two names on one licence leave out whoever is not its owner. The base names the owner of
    // NEW1, and "A." passes for Anne; nobody knows NEW2, so its first row decides. YOUNG has a
    // single name that differs from the base, which is doubtful but still registered.
    const rows = [
      accepted('NEW1', { familyName: 'Grand', givenName: 'Paul' }),
      accepted('NEW1', { familyName: 'Dupont', givenName: 'A.' }),
      accepted('NEW2', { familyName: 'Petit', givenName: 'Jeanne' }),
      accepted('NEW2', { familyName: 'Grand', givenName: 'Luc', sessionOrder: 2 }),
      accepted('YOUNG', { familyName: 'Martin', givenName: 'Zoé', classCode: 'U15F' }),
      accepted(withdrawn),
      accepted(moved, { sessionOrder: 2, classCode: 'S1H' }),
    ]
    const before = await registered()
    // NOBODY has no registration here, so that cancellation yields no entry in the outcome.
    const entries = [cancelled, 'NOBODY'].map((licenseNumber) => ({ licenseNumber, sessionOrder: 1 }))
    const outcome = await importOnline(1, { rows, cancelled: entries })
    // Doubts come in the order of the steps: names first, then cancellations, then the rows. The
    // last archer matches neither by session nor by category, so the row becomes a second start
    // and the one in session 1 is mentioned.
    expect(outcome).toMatchObject({
      created: 4,
      leftOut: [
        { name: 'GRAND Paul', reason: 'inscriptionsSync.skipped.otherPerson', params: { name: 'DUPONT Anne' } },
        { name: 'GRAND Luc', params: { name: 'PETIT Jeanne' } },
      ],
      doubtful: [
        { name: 'MARTIN Zoé', reason: 'inscriptionsSync.doubtful.otherName', params: { name: 'PETIT Zoé' } },
        { licenseNumber: cancelled, reason: 'inscriptionsSync.doubtful.cancelled', params: { sessions: '1' } },
        { licenseNumber: withdrawn, reason: 'inscriptionsSync.doubtful.withdrawn' },
        { licenseNumber: moved, reason: 'inscriptionsSync.doubtful.secondStart', params: { sessions: '1' } },
      ],
    })
    expect((await registered()).slice(before.length).map(({ EnCode }) => EnCode)).toEqual([
      ...['NEW1', 'NEW2', 'YOUNG', moved],
    ])
  })

  test('an agreement holds for what was shown alone, and a choice made at the desk is asked about', async () => {
    const rows = [accepted(codes[0]!, { optedOutOfPublication: true })]
    await importOnline(1, { rows })
    const consenting = [accepted(codes[0]!)]
    const { conflicts } = await previewOnline(1, { rows: consenting })
    expect(conflicts).toMatchObject([{ here: { isOpposed: true }, online: { isOpposed: false } }])
    const agreed = conflicts.map(({ id }) => id)

    // The id of a conflict contains what stands here. With the class changed it no longer matches
    // the one agreed to, so nothing is updated; once the class is back, the same id holds again.
    await db.execute("UPDATE Entries SET EnClass = 'S1H' WHERE EnCode = ?", [codes[0]!])
    expect(await importOnline(1, { rows: consenting, agreed })).toMatchObject({ updated: 0, conflicts: [{}] })
    await db.execute("UPDATE Entries SET EnClass = 'S1F' WHERE EnCode = ?", [codes[0]!])
    expect(await importOnline(1, { rows: consenting, agreed })).toMatchObject({ updated: 1, conflicts: [] })
    expect(await readOptedOutEntries(db, 1)).toEqual(new Set())
  })

  test('whoever comes in after a draw does not take it back unasked', async () => {
    const brackets = createBracketStore(db)
    // Gives the archers scores to rank, which the draw builds on.
    await db.execute('UPDATE Qualifications SET QuScore = 300 + QuId % 100, QuHits = 36')
    await recomputeQualificationRanking(db, 1)
    const { event } = await brackets.shootOff(1, 'CLS1F')
    // NEW1 would join the category already drawn. The empty list says that the caller knows of no
    // bracket to be taken back, so the import is rejected and names the event.
    await expect(importOnline(1, { rows: [accepted('NEW1')], takenBack: [] })).rejects.toMatchObject({
      stored: { takenBack: [event.EvEventName] },
    })
    expect((await brackets.detail(1, 'CLS1F')).event.EvShootOff).toBe(1)
  })

  test('a further start that comes in without an opposition leaves that of the archer', async () => {
    await importOnline(1, { rows: [accepted('NEW1', { optedOutOfPublication: true })] })
    // The first row finds the existing start and the second becomes a new one. A row without
    // opposition passes undefined rather than false on registering, so it cannot lift the
    // opposition already held.
    await importOnline(1, { rows: [accepted('NEW1'), accepted('NEW1', { sessionOrder: 2 })] })
    const starts = (await registered()).filter(({ EnCode }) => EnCode === 'NEW1')
    expect(await readOptedOutEntries(db, 1)).toEqual(new Set(starts.map(({ EnId }) => EnId)))
    expect(starts).toHaveLength(2)
  })
})
