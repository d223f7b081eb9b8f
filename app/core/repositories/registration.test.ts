// @vitest-environment jsdom
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import { rowOf } from '../db/rows'
import { ExtraData, LookUpEntries } from '../db/schema/participants'
import { TargetFaces } from '../db/schema/targets'
import { insertRow, insertRows, type RowValues } from '../db/statements'
import { readOptedOutEntries } from '../engine/registrations/entry-privacy.store'
import type { PlacementChange, RegistrationChange } from '../engine/registrations/registration'

/**
 * The 24 archers of the fixture have consecutive ids from here, two of them on 1A and 1B: FIRST
 * and `FIRST + 1`.
 */
const FIRST = 70_001
/**
 * In the licence base from the start, but registered only by the tests that do so.
 */
const WEBER = '123456A'

inBothEditions((create, db) => {
  const registration = () => create('registration')
  const codeOf = async (id: number) =>
    (await db.query<{ EnCode: string }>('SELECT EnCode FROM Entries WHERE EnId = ?', [id]))[0]!.EnCode

  // The defaults name an archer by licence code and no registration id, so this makes a new
  // registration unless the archer already has one in that session. Session 2 starts out empty.
  const register = (change: Partial<RegistrationChange> = {}) =>
    registration().upsertRegistration({
      tournamentId: 7,
      session: 2,
      archerCode: WEBER,
      divisionCode: 'CL',
      classCode: 'S1F',
      ...change,
    })
  const place = (id: number, change: PlacementChange) => registration().updateTargetAssignment(7, id, change)
  // Errors carry this key in their message, and `toThrow` with a string is content with a part of
  // the message.
  const refused = (name: string) => `registrations.errors.${name}`

  /** An archer's registrations in their order. */
  async function entriesOf(archerCode: string) {
    // Without a registration the list is empty, so `one` then gives undefined in spite of its `!`.
    const { entries } = await registration().getArcher(7, archerCode)
    return entries
  }
  const one = async (archerCode: string) => (await entriesOf(archerCode))[0]!

  /** Who stands where in a session. */
  async function placesIn(session: number) {
    // Target 0 stands for no place, so whoever is registered without one is left out.
    const rows = await db.query<{ QuId: number; place: string }>(
      'SELECT QuId, QuTargetNo AS place FROM Qualifications WHERE QuSession = ? AND QuTarget > 0',
      [session],
    )
    // Keyed by id, so that comparing two states does not depend on the order of the rows.
    return Object.fromEntries(rows.map(({ QuId, place }) => [QuId, place]))
  }

  /** 24 archers in the first session, on the targets 1 to 6. The second one has the targets 21 to 24 for 3 archers each. */
  beforeEach(async () => {
    const competition = createCompetition({ tournamentId: 7, arrows: 0 })
    const [session] = competition.Session
    // Copied from the first session so that only the differing columns are named. The valid places
    // are 21A to 24C, which the tests of refused places rely on.
    const second = { ...session!, SesOrder: 2, SesName: '', SesTar4Session: 4, SesAth4Target: 3, SesFirstTarget: 21 }
    // The classes are patterns on division plus class: face 2 fits whatever starts with CL, face 3
    // whatever starts with CO. Face 1 comes from the fixture and is the default.
    const face = { TfTournament: 7, TfName: 'Other', TfT1: 5, TfW1: 80 }
    const base = { LueCode: WEBER, LueFamilyName: 'WEBER', LueName: 'ANNE', LueSex: 1, LueCtrlCode: '1990-02-03' }
    await insertCompetition(db, {
      ...competition,
      Session: [session!, second],
      TargetFaces: [
        ...competition.TargetFaces,
        rowOf(TargetFaces, { ...face, TfId: 2, TfClasses: 'CL%' }),
        rowOf(TargetFaces, { ...face, TfId: 3, TfClasses: 'CO%' }),
      ],
    })
    // One licence code stands in the base twice, under two federations. The second record has a
    // wrong name, so that picking it would make the tests fail.
    await db.transaction(
      insertRows('LookUpEntries', [
        rowOf(LookUpEntries, {
          ...base,
          LueIocCode: 'FRA',
          LueDefault: 1,
          LueClass: 'S1F',
          LueCountry: ' 13abc ',
          LueCoShort: 'ARC DU LAC',
          LueCoDescr: 'COMPAGNIE DU LAC',
        }),
        rowOf(LookUpEntries, { ...base, LueIocCode: 'GER', LueClass: 'U21F', LueFamilyName: 'Wrong' }),
      ]),
    )
  })

  describe('who is registered for the first time', () => {
    test('is filled in from the licence, with a new club', async () => {
      const { entryId } = await register()
      // Club codes are trimmed and put in capitals, while names in capitals get a normal spelling.
      // The registration and its qualification row share one id, and a new archer has no place
      // yet.
      expect(await one(WEBER)).toMatchObject({
        EnId: entryId,
        EnFirstName: 'Weber',
        EnName: 'Anne',
        EnSex: 1,
        EnDob: '1990-02-03',
        EnAgeClass: 'S1F',
        EnTargetFace: 1,
        clubCode: '13ABC',
        clubShortName: 'Arc Du Lac',
        clubName: 'Compagnie Du Lac',
        QuId: entryId,
        QuSession: 2,
        QuTarget: 0,
        QuTargetNo: '',
        EnIndClEvent: 1,
        EnIndFEvent: 1,
        EnTeamMixEvent: 1,
      })
      expect(await db.query('SELECT EnOdfShortname FROM Entries WHERE EnId = ?', [entryId])).toEqual([
        { EnOdfShortname: 'A. WEBER' },
      ])
    })

    test('may be unknown to the licence base, with names of any length', async () => {
      // The last name has 44 characters and is cut to 30: `Von A` and 25 more letters. Without a
      // short club name the full one serves, and without a birth date the zero date is stored.
      const names = { lastName: `VON ${'A'.repeat(40)}`, firstName: 'Uwe', clubCode: 'x1', clubName: 'Club', sex: 0 }
      await register({ archerCode: 'GUEST', ...names })
      const guest = {
        EnFirstName: `Von A${'a'.repeat(25)}`,
        clubCode: 'X1',
        clubShortName: 'Club',
        EnDob: '0000-00-00',
      }
      expect(await one('GUEST')).toMatchObject(guest)
    })

    test('may have a licence of any characters', async () => {
      // A slash, a hash and a question mark have a meaning of their own in URLs, so a code that
      // travels in one must be encoded to come back whole.
      const archerCode = 'É 1/2#3?'
      const { entryId } = await register({ archerCode })
      expect(await entriesOf(archerCode)).toMatchObject([{ EnId: entryId, EnCode: archerCode }])
    })

    test.each([
      ['without a class', { classCode: '' }, 'missingRequiredClassification'],
      ['in a session that the competition lacks', { session: 3 }, 'invalidSession'],
    ])('is refused %s', async (_, change, error) => {
      // The competition has the sessions 1 and 2 only. The refusal must come before the first
      // write, which the empty list proves.
      await expect(register(change)).rejects.toThrow(refused(error))
      expect(await entriesOf(WEBER)).toEqual([])
    })
  })

  test('a second click changes the registration that the first one made', async () => {
    // The array awaits its elements in turn, so the second call finds the registration of the
    // first. Same archer and same session means an update, here of the face.
    const [first, second] = [await register(), await register({ targetFaceId: 2 })]
    expect(second.entryId).toBe(first.entryId)
    expect(await entriesOf(WEBER)).toMatchObject([{ EnTargetFace: 2 }])
  })

  test('a further session has the archer’s own names, club and publication choice, and counts for the ranking alone', async () => {
    const { entryId } = await register({ lastName: 'Weber-Roth', publicationOptOut: true })
    // No name is given here. Taken from the licence it would be Weber, so Weber-Roth shows that
    // the existing registration comes first.
    await register({ session: 1 })
    // The list goes by session, so the later registration stands first. It takes over the finals,
    // and the one in session 2 keeps only its place in the class ranking.
    expect(await entriesOf(WEBER)).toMatchObject([
      { EnFirstName: 'Weber-Roth', clubCode: '13ABC', EnIndFEvent: 1 },
      { EnId: entryId, EnFirstName: 'Weber-Roth', clubCode: '13ABC', EnIndClEvent: 1, EnIndFEvent: 0 },
    ])
    expect(
      await db.query("SELECT 1 FROM ModulesParameters WHERE MpModule = 'MarwenPrivacy' AND MpValue = '1'"),
    ).toHaveLength(2)
    // The second registration finds the club by its code and adds no double.
    expect(await db.query("SELECT 1 FROM Countries WHERE CoCode = '13ABC'")).toHaveLength(1)
  })

  describe('a change', () => {
    const change = async (fields: Partial<RegistrationChange>) => {
      const archerCode = await codeOf(FIRST)
      // The undefined values take back the category that `register` fills in by default, so a
      // change sends only what a test names. As `fields` is spread last, it can set them again.
      const unchanged = { divisionCode: undefined, classCode: undefined, autoNormalizeParticipationFlags: false }
      await register({ archerCode, qualificationId: FIRST, session: 1, ...unchanged, ...fields })
      return one(archerCode)
    }

    test('writes only what it gives', async () => {
      // Values that differ from the defaults and that the change does not mention: a write that
      // reset them would show.
      await db.execute("UPDATE Entries SET EnTargetFace = 2, EnSubClass = 'A' WHERE EnId = ?", [FIRST])
      const before = await one(await codeOf(FIRST))
      const stamps = { EnTimestamp: expect.any(String), EnMainInfoUpdate: expect.any(String) }
      // The name and the birth date are sent as well, yet the entry is expected to keep its old
      // ones. Changing a registration does not rewrite who the archer is.
      const changed = await change({ indFinEvent: 0, lastName: 'Other', birthDate: '2000-01-01' })
      expect(changed).toEqual({ ...before, ...stamps, EnIndFEvent: 0 })
    })

    test('of the category keeps the face while it fits, and takes the default one else', async () => {
      await db.execute('UPDATE Entries SET EnTargetFace = 2 WHERE EnId = ?', [FIRST])
      // Face 2 is for `CL%`, so it still fits CLS2F. The age class stays S1F, apart from the class
      // he competes in.
      expect(await change({ classCode: 'S2F' })).toMatchObject({ EnTargetFace: 2, EnAgeClass: 'S1F' })
      // Face 2 does not fit CO. Face 3 would, but the default face 1 is taken, and the place 1A
      // stays since the session is the same.
      expect(await change({ divisionCode: 'CO' })).toMatchObject({ EnTargetFace: 1, QuTargetNo: '10001A' })
    })

    test('of the session gives up the place', async () => {
      expect(await change({ session: 2 })).toMatchObject({ QuSession: 2, QuTarget: 0, QuLetter: '', QuTargetNo: '' })
    })

    test('never doubles an archer', async () => {
      const archerCode = await codeOf(FIRST)
      // This gives him a second registration, in session 2. Moving the first one there would put
      // him in that session twice.
      await register({ archerCode })
      await expect(change({ session: 2 })).rejects.toThrow(refused('alreadyRegistered'))
    })

    test('of what somebody else has changed meanwhile is refused', async () => {
      // The caller believes that S3F is stored, while it is S1F. The error brings the stored value
      // along, so that the caller can show it.
      await expect(change({ classCode: 'S2F', was: { classCode: 'S3F' } })).rejects.toMatchObject({
        code: 'CHANGED_MEANWHILE',
        stored: { classCode: 'S1F' },
      })
    })
  })

  test('whose session was deleted is listed apart, and his next registration takes his entry up', async () => {
    const all = () => db.query('SELECT EnId FROM Entries WHERE EnTournament = 7')
    const before = await all()
    const archerCode = await codeOf(FIRST)
    // Only the former second session is kept, and it becomes number 1. The 24 archers of the
    // deleted one remain, without a session.
    await create('session').replaceTournamentSessions(7, { sessions: [{ originalOrder: 2 }] })
    const [session, lost] = await registration().getRegistrations(7, { brief: true })
    // The kept session has nobody, and a group with session 0 follows for those who lost theirs.
    expect([session!.archers.length, lost!.session, lost!.archers.length]).toEqual([0, 0, 24])
    const unplaced = { QuSession: 0, QuTarget: 0, QuLetter: '' }
    expect(await create('participants').verificationRows(7)).toContainEqual(expect.objectContaining(unplaced))

    // Registering by code takes up the entry without a session and makes no second one, as the
    // unchanged ids at the end prove. Target 21 is valid because the kept session brought its
    // range along.
    await register({ archerCode, session: 1, targetNo: 21, targetLetter: 'A' })
    const others = { op: 'move-session', params: { session: 1 }, filter: { enIds: [FIRST + 1, FIRST + 2] } }
    await create('participants').bulk(7, others)
    const roster = await registration().getRegistrations(7)
    // One archer registered and two moved make 3, which leaves 21 of the 24 without a session.
    expect(roster.map(({ archers }) => archers.length)).toEqual([3, 21])
    // The bulk move gives a session but no target, so only the archer registered with a place
    // shows up.
    expect(await placesIn(1)).toEqual({ [FIRST]: '10021A' })
    expect(await all()).toEqual(before)
  })

  describe('a place', () => {
    const clear = { QuSession: 1 }

    test('is taken and given up', async () => {
      const { entryId } = await register()
      // The letter is trimmed and put in capitals. 20021B reads as session 2, target 21 in four
      // digits, letter B.
      await place(entryId, { QuSession: 2, QuTarget: 21, QuLetter: ' b' })
      expect(await placesIn(2)).toEqual({ [entryId]: '20021B' })
      // Target 0 gives the place up, whatever letter comes with it.
      await place(entryId, { QuSession: 2, QuTarget: 0, QuLetter: 'B' })
      expect(await placesIn(2)).toEqual({})
    })

    test('comes with the registration, or neither', async () => {
      const taken = { session: 1, targetNo: 1, targetLetter: 'B' }
      // 1B belongs to `FIRST + 1`. The entry and its place are written together, so a taken place
      // must leave no entry without one.
      await expect(register(taken)).rejects.toThrow(refused('occupiedTargetSlot'))
      expect(await entriesOf(WEBER)).toEqual([])
      const { entryId } = await register({ ...taken, targetNo: 7 })
      expect(await placesIn(1)).toMatchObject({ [entryId]: '10007B' })
    })

    test('is refused while somebody else stands there, unless he gives it up', async () => {
      const before = await placesIn(1)
      const taken = { QuSession: 1, QuTarget: 1, QuLetter: 'B' }
      await expect(place(FIRST, taken)).rejects.toThrow(refused('occupiedTargetSlot'))
      expect(await placesIn(1)).toEqual(before)
      // With `replaceExisting` the one who stood there loses his place and is not moved elsewhere.
      // FIRST leaves 1A, so 1B is his only place afterwards.
      await place(FIRST, { ...taken, replaceExisting: true })
      const { [FIRST + 1]: _, ...others } = before
      expect(await placesIn(1)).toEqual({ ...others, [FIRST]: '10001B' })
    })

    // Session 2 takes the targets 21 to 24 and the letters A to C, so D, 1 and 25 fall outside.
    // Anything but a single letter fails earlier, with an error of its own.
    test.each<[string, PlacementChange, string]>([
      ['a letter too many', { QuSession: 2, QuTarget: 21, QuLetter: 'D' }, 'invalidSession'],
      ['a target before the first', { QuSession: 2, QuTarget: 1, QuLetter: 'A' }, 'invalidSession'],
      ['a target behind the last', { QuSession: 2, QuTarget: 25, QuLetter: 'A' }, 'invalidSession'],
      ['two letters', { QuSession: 2, QuTarget: 21, QuLetter: 'AB' }, 'invalidTargetPosition'],
      ['no letter', { QuSession: 2, QuTarget: 21 }, 'invalidTargetPosition'],
      ['another session than the archer’s', { QuSession: 1, QuTarget: 1, QuLetter: 'A' }, 'invalidSession'],
    ])('is refused for %s, whoever would have to leave', async (_, change, error) => {
      const { entryId } = await register()
      const before = await placesIn(1)
      // Replacing is allowed in each case, so the place has to be checked before anybody is moved
      // off it. In the last case that would be the archer on 1A of session 1.
      await expect(place(entryId, { ...change, replaceExisting: true })).rejects.toThrow(refused(error))
      expect(await placesIn(1)).toEqual(before)
    })

    test('needs no letter where one archer stands on a target', async () => {
      // With three to a target a missing letter is refused, as above. With one there is no choice,
      // and A is filled in.
      await db.execute('UPDATE Session SET SesAth4Target = 1 WHERE SesOrder = 2')
      const { entryId } = await register()
      await place(entryId, { QuSession: 2, QuTarget: 22 })
      expect(await placesIn(2)).toEqual({ [entryId]: '20022A' })
    })

    test('that somebody else has changed meanwhile stays', async () => {
      const was = { QuTarget: 3, QuLetter: 'A' }
      // FIRST stands on 1A, so whoever saw 3A works from an old state. The refusal tells the
      // target that is stored now.
      await expect(place(FIRST, { ...clear, was })).rejects.toMatchObject({ stored: { QuTarget: 1 } })
    })
  })

  describe('whoever is removed', () => {
    // `was` holds what the caller last saw. Empty, it compares nothing and the removal goes ahead.
    const remove = (was = {}) => registration().removeArcherFromSession(FIRST, { was })

    test('leaves nothing behind, and his id to nobody', async () => {
      const archerCode = await codeOf(FIRST)
      // A second registration, in session 2. While it exists, the one in session 1 holds the
      // finals.
      await register({ archerCode, publicationOptOut: true })
      await db.transaction([
        insertRow('ExtraData', rowOf(ExtraData, { EdId: FIRST, EdType: 'E', EdEvent: '', EdEmail: 'a@b.fr' })),
      ])
      await remove()
      // With session 1 gone, the remaining registration takes over the finals, so its flag goes
      // back to 1.
      expect(await entriesOf(archerCode)).toMatchObject([{ QuSession: 2, EnIndFEvent: 1 }])
      expect(await db.query('SELECT 1 FROM ExtraData')).toEqual([])
      expect(await db.query("SELECT 1 FROM ModulesParameters WHERE MpParameter LIKE 'gdpr%'")).toHaveLength(1)
      await expect(remove()).rejects.toMatchObject({ status: 404 })
    })

    test('has no score that nobody has seen, and stands in no bracket that is shot', async () => {
      await db.execute('UPDATE Qualifications SET QuScore = 300 WHERE QuId = ?', [FIRST])
      // The caller saw no score, but 300 was entered since. Removing him would lose it unnoticed,
      // so the removal is refused and names the stored score.
      await expect(remove({ QuScore: 0 })).rejects.toMatchObject({ stored: { QuScore: 300 } })
      const side = 'INSERT INTO Finals (FinEvent, FinMatchNo, FinTournament, FinAthlete, FinArrowstring, FinDateTime)'
      // His own side has no arrows yet; the K stands on the row beside it, number 9. That is
      // enough for the bracket to count as shot.
      await db.execute(`${side} VALUES ('CLS1F', 8, 7, ?, '', '2026-05-16'), ('CLS1F', 9, 7, 0, 'K', '2026-05-16')`, [
        FIRST,
      ])
      // The score matches now, so the bracket alone stands in the way. Once its rows are deleted,
      // the same call goes through.
      await expect(remove({ QuScore: 300 })).rejects.toThrow(refused('inBracket'))
      await db.execute('DELETE FROM Finals')
      await remove({ QuScore: 300 })
    })
  })

  test('the publication choice can be made for all sessions at once, even when the archers are locked', async () => {
    await register()
    await register({ session: 1 })
    // Locked only after both registrations, because from here on `register` would be refused.
    await create('tournament').setLock(7, { phase: 0, locked: true })
    // Both directions run under the lock: first opposing publication, then taking that back.
    for (const publicationOptOut of [true, false]) {
      await registration().setPublicationOptOut(7, WEBER, { publicationOptOut })
      expect(await registration().getArcher(7, WEBER)).toMatchObject({ publicationOptOut })
    }
  })

  test('who opposes publication still does once he is registered anew, until he says otherwise', async () => {
    // The store gives a set of entry ids; an array of them compares more plainly.
    const optedOut = async () => [...(await readOptedOutEntries(db, 7))]
    const { entryId } = await register({ publicationOptOut: true })
    await registration().removeArcherFromSession(entryId)
    // No entry is left to opt out, but the choice stays known under the licence code, as the next
    // line reads.
    expect(await optedOut()).toEqual([])
    expect(await registration().getArcher(7, WEBER)).toMatchObject({ publicationOptOut: true })
    // The choice is not mentioned, so the remembered one must be applied to the new entry, which
    // has an id of its own.
    const again = await register({ session: 1 })
    expect(await optedOut()).toEqual([again.entryId])

    // Taking the choice back must also clear what is remembered, or removing and registering again
    // would revive it.
    await registration().setPublicationOptOut(7, WEBER, { publicationOptOut: false })
    await registration().removeArcherFromSession(again.entryId)
    await register()
    expect(await optedOut()).toEqual([])

    const { entryId: third } = await register({ publicationOptOut: true })
    await registration().removeArcherFromSession(third)
    // Here the removal has remembered the choice, and an explicit false in the new registration
    // overrides it.
    await register({ publicationOptOut: false })
    expect(await optedOut()).toEqual([])

    // Also where a linked computer has brought him back, which registers nobody.
    const { entryId: last } = await register({ publicationOptOut: true })
    // The rows are kept before the removal and inserted again by hand. So the entry is back while
    // the choice remembered at its removal is still stored, a state that `register` would not
    // leave.
    const rows = await db.query<RowValues>('SELECT * FROM Entries WHERE EnId = ?', [last])
    const places = await db.query<RowValues>('SELECT * FROM Qualifications WHERE QuId = ?', [last])
    await registration().removeArcherFromSession(last)
    await db.transaction([...insertRows('Entries', rows), ...insertRows('Qualifications', places)])
    // This has to clear the remembered choice as well as that of the entry; otherwise the
    // registration for session 1 would pick it up again.
    await registration().setPublicationOptOut(7, WEBER, { publicationOptOut: false })
    await register({ session: 1 })
    expect(await optedOut()).toEqual([])
  })

  test('so does somebody without a licence, whose next registration has another code', async () => {
    const guest = { lastName: 'LEROY', firstName: 'Zoé', sex: 1, clubCode: 'X1', clubName: 'Club' }
    const { entryId } = await register({ archerCode: 'MANUAL-1', publicationOptOut: true, ...guest })
    await registration().removeArcherFromSession(entryId)
    // Same last name and club but another first name: somebody else, who must not inherit the
    // choice.
    await register({ archerCode: 'MANUAL-2', ...guest, firstName: 'Léa' })
    expect(await readOptedOutEntries(db, 7)).toEqual(new Set())
    // The code is new, yet the same personal details and club lead back to the choice made under
    // MANUAL-1.
    const again = await register({ archerCode: 'MANUAL-3', ...guest })
    expect(await readOptedOutEntries(db, 7)).toEqual(new Set([again.entryId]))
  })

  test('once somebody has shot, the ranks follow', async () => {
    const ranks = async () =>
      (await db.query<{ rank: number }>('SELECT QuClRank AS `rank` FROM Qualifications ORDER BY QuId LIMIT 3')).map(
        ({ rank }) => rank,
      )
    // Scores of 1 to 24 rise with the ids, so FIRST has the lowest. A plain update works out no
    // ranks; that is left to the registration below.
    await db.execute('UPDATE Qualifications SET QuScore = QuId - 70000')
    const archerCode = await codeOf(FIRST)
    await register({ archerCode, qualificationId: FIRST, session: 1, classCode: 'S2F' })
    const [first, second, third] = await ranks()
    // In class S2F the lowest score is enough for rank 1. The next two stay behind others with
    // more points, and ranks above 1 show that their class was worked out too.
    expect([first, third! > 1, second! > 1]).toEqual([1, true, true])
  })

  test('a session lists who has no place first, and one archer alone when asked to', async () => {
    const { entryId } = await register({ session: 1 })
    const [first, second] = await registration().getRegistrations(7)
    expect(first).toMatchObject({ session: 1, name: 'Départ 1' })
    // The newcomer has no target and comes before the 24 others, who follow in the order of their
    // places.
    expect(first!.archers.map(({ QuId }) => QuId)).toEqual([
      entryId,
      ...Array.from({ length: 24 }, (_, index) => FIRST + index),
    ])
    // A session without archers is listed all the same, with an empty list.
    expect(second).toEqual({ session: 2, name: '', archers: [] })
    const [brief] = await registration().getRegistrations(7, { brief: true, archerCode: WEBER })
    expect(brief!.archers).toEqual([
      expect.objectContaining({ EnCode: WEBER, clubCode: '13ABC', targetFaceLabel: '~Default' }),
    ])
    // The brief form leaves out the scores of the single distances, which a mere list does not
    // need.
    expect(brief!.archers[0]).not.toHaveProperty('QuD1Score')
  })

  test('a card offers what the rules leave, from the licence for whoever is not registered', async () => {
    const { identity, allowedOptions } = await registration().getArcher(7, WEBER)
    // Nobody is registered under this code yet, so the identity comes from the licence base. The
    // pattern accepts either spelling, ANNE or Anne.
    expect(identity).toMatchObject({ firstName: expect.stringMatching(/anne/i), sex: 1, birthDate: '1990-02-03' })
    expect(allowedOptions.ageClasses.map(({ ClId }) => ClId)).toEqual(['S1F'])
    // All three faces are offered, including those for CL or CO alone, as no division has been
    // chosen yet.
    expect(allowedOptions.targetFaces.map(({ TfId }) => TfId)).toEqual([1, 2, 3])
  })

  test('nothing is written once the archers are locked', async () => {
    await create('tournament').setLock(7, { phase: 0, locked: true })
    // The lock of phase 0 is reported as bit 1, so the caller can tell which lock stood in the
    // way.
    await expect(register()).rejects.toMatchObject({ code: 'LOCKED', lockBit: 1 })
  })
})
