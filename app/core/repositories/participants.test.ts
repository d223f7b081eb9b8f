// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import { rowOf } from '../db/rows'
import { ExtraData } from '../db/schema/participants'
import { insertRow } from '../db/statements'
import type { BulkChange } from '../engine/registrations/bulk-changes'

/**
 * The fixture numbers its archers upwards from here, so `FIRST + 1` and `FIRST + 2` are the next
 * two.
 */
const FIRST = 70_001
const CLUB = '1300037'

inBothEditions((create, db) => {
  const participants = () => create('participants')
  // The type is read off `saveDetails` itself, so a change of its third parameter shows up here
  // when types are checked.
  const save = (change: Parameters<ReturnType<typeof participants>['saveDetails']>[2]) =>
    participants().saveDetails(7, FIRST, change)
  const address = { EdId: FIRST, EdType: 'E', EdEvent: '', EdEmail: 'old@arc.fr', EdExtra: 'Rue du Lac' }
  const extras = () => db.query('SELECT EdType, EdEmail, EdExtra FROM ExtraData ORDER BY EdType')

  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 7 }))
    // The row holds an e-mail and a postal address side by side, which lets a test see whether
    // writing one harms the other.
    await db.transaction([insertRow('ExtraData', rowOf(ExtraData, address))])
  })

  test('details are kept as given, as far as their columns take them', async () => {
    const changed = {
      lastName: 'Élan',
      firstName: 'Jean-Luc',
      sex: 1,
      birthDate: '1990-02-28',
      club: '0773064',
      status: 6,
      wheelchair: true,
      doubleSpace: true,
      subTeam: 9,
      club2: CLUB,
      tvInitials: 'ABCDEFGH',
      email: 'new@arc.fr',
      localBib: '12',
    }
    // The same details in a rougher form: 12 is capped to 9, ten initials are cut to eight, blanks
    // around codes go, and capitals become a normal spelling.
    const saved = await save({
      ...changed,
      lastName: 'ÉLAN',
      clubName: 'Arc du Pont',
      club2: ` ${CLUB}`,
      subTeam: 12,
      tvInitials: ' ABCDEFGHIJ',
      localBib: '12 ',
    })
    // Details that were not given come back as empty strings, and the club's name is no part of
    // the answer.
    expect(saved).toEqual({ enId: FIRST, ...changed, club3: '', tvGivenName: '', tvFamilyName: '' })
    expect(await participants().details(7, FIRST)).toEqual(saved)
    const entry = 'SELECT EnOdfShortname, CoName FROM Entries JOIN Countries ON CoId = EnCountry WHERE EnId = ?'
    // The short name is derived from both names: Jean-Luc gives J.L., and Élan loses its accent
    // and turns to capitals. The club's name lands in its own table.
    expect(await db.query(entry, [FIRST])).toEqual([{ EnOdfShortname: 'J.L. ELAN', CoName: 'Arc du Pont' }])
    // A number below the range is raised to 0. The status is not given here, so the 6 of the first
    // save has to survive.
    expect(await save({ subTeam: -3, club2: '', localBib: '' })).toMatchObject({ subTeam: 0, club2: '', status: 6 })
  })

  test('an address stays whatever becomes of the e-mail beside it', async () => {
    // A blank e-mail is stored as an empty one. The row must not be deleted for it, since it also
    // holds the street.
    await save({ email: ' ' })
    expect(await extras()).toEqual([{ EdType: 'E', EdEmail: '', EdExtra: 'Rue du Lac' }])
  })

  test.each([
    ['an unknown club', { club2: 'GONE', email: 'new@arc.fr' }, 'CLUB_UNKNOWN'],
    ['an impossible day', { birthDate: '1990-02-31', lastName: 'New' }, 'BAD_DAY'],
    ['an unknown status', { status: 2, subTeam: 3 }, 'BAD_STATUS'],
    ['what somebody else has changed', { subTeam: 3, was: { subTeam: 1 } }, 'CHANGED_MEANWHILE'],
  ])('%s is refused, and nothing beside it written', async (_, change, code) => {
    // Most cases pair a bad value with a good one, such as 31 February with a new last name, so a
    // partial write would show in one of these two reads.
    const before = [await participants().details(7, FIRST), await extras()]
    await expect(save(change)).rejects.toMatchObject({ code, status: 409 })
    expect([await participants().details(7, FIRST), await extras()]).toEqual(before)
  })

  test('archers of other competitions are not found', async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 8, archers: 1 }))
    await expect(participants().details(7, 80_001)).rejects.toMatchObject({ code: 'NOT_FOUND' })
    await expect(participants().saveDetails(7, 80_001, { subTeam: 1 })).rejects.toMatchObject({ code: 'NOT_FOUND' })
    // Unlike the two calls above, a change of many does not fail on a foreign id: it passes over
    // it and still changes FIRST.
    await participants().setStatus(7, { enIds: [80_001, FIRST], status: 7 })
    expect(await db.query('SELECT EnId FROM Entries WHERE EnStatus = 7')).toEqual([{ EnId: FIRST }])
  })

  test('who is in the finals follows the valid changes alone', async () => {
    // The flag takes 0 or 1, so the 2 in the middle is dropped while its neighbours are written:
    // three changes sent, two made.
    const changes = [0, 2, 0].map((value, index) => ({ enId: FIRST + index, value }))
    expect(await participants().setFinals(7, { changes })).toEqual({ changes: 2 })
    expect(await db.query('SELECT EnId FROM Entries WHERE EnIndFEvent = 0')).toHaveLength(2)
  })

  test('a club has parents, but not itself', async () => {
    const [club, parent] = await participants().clubs(7)
    expect(club).toMatchObject({ code: CLUB, parent1: '', archers: 8 })
    // Only the name and one parent are sent; the other fields must come back as they were listed.
    const saved = await participants().saveClub(7, club!.id, { name: 'Arc', parent1: parent!.code })
    expect(saved).toEqual({ ...club, name: 'Arc', parent1: parent!.code })
    // The club's own code as a parent is refused by comparing codes. An id that is no club of this
    // competition is not found, even with nothing to change.
    await expect(participants().saveClub(7, club!.id, { parent2: CLUB })).rejects.toMatchObject({ code: 'CLUB_SELF' })
    await expect(participants().saveClub(7, 1, {})).rejects.toMatchObject({ code: 'NOT_FOUND' })
  })

  test('a change of many is shown, refused and made as a whole', async () => {
    const places = () => db.query('SELECT QuId, QuTargetNo FROM Qualifications ORDER BY QuId')
    // The filter takes the targets 1 to 3 with four archers each, hence the count of 12 below.
    const shift = (offset: number): BulkChange => ({ op: 'shift-targets', filter: { targetTo: 3 }, params: { offset } })
    const before = await places()
    // Shifting by 3 would put them on 4A to 6D, where others stand. A preview reports that in its
    // answer and does not reject; the same change made for real does.
    expect(await participants().bulk(7, { ...shift(3), preview: true })).toMatchObject({
      count: 12,
      changes: 0,
      error: 'TARGET_TAKEN',
      detail: expect.arrayContaining(['4A', '6D']),
      people: expect.arrayContaining([expect.objectContaining({ enId: FIRST, session: 1, target: '1A' })]),
    })
    await expect(participants().bulk(7, shift(3))).rejects.toMatchObject({ code: 'TARGET_TAKEN', status: 409 })
    expect(await places()).toEqual(before)
    // Shifting by 10 leads to the free targets 11 to 13. 1A becomes 10011A: the session, the
    // target in four digits, the letter.
    expect(await participants().bulk(7, shift(10))).toEqual({ count: 12, changes: 12 })
    expect((await places())[0]).toEqual({ QuId: FIRST, QuTargetNo: '10011A' })
  })

  test('every licence is compared and checked', async () => {
    // With an empty licence base nobody is reported as missing, although all 24 archers are
    // checked.
    expect(await participants().discrepancies(7)).toEqual({ checked: 24, missing: [], rows: [], baseSize: 0 })
    const unknownCodes = async () => (await participants().verificationRows(7)).map((row) => row.unknownCodes.join())
    expect(await unknownCodes()).toEqual(Array(24).fill(''))
    // Deleting the division behind the repositories' back leaves every archer with a code that no
    // longer resolves.
    await db.execute("DELETE FROM Divisions WHERE DivId = 'CL' AND DivTournament = 7")
    expect(await unknownCodes()).toEqual(Array(24).fill('CL'))
  })
})
