/*
 * Checks the device helpers on plain values first, and then the devices store against a real
 * database in each dialect. Before each database test, competition 1 is created with eight archers
 * and no arrows, beside one device of its own and one that belongs to competition 7. Most of these
 * tests stage rows in IskData with the staged helper, let the store import or refuse them, and
 * read the result back with cardOn. Their steps build on one another, so the order of statements
 * inside a test matters.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { rowOf } from '../../db/rows'
import { IskData, IskDevices } from '../../db/schema/devices'
import { insertRows } from '../../db/statements'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { createResultsStore } from '../results/results.store'
import { expandTargetRanges, parseOfflinePayload, parseRefKey, targetRequestPayload } from './device-codes'
import { deviceSetupView, normalizeDeviceSetup } from './device-setup'
import { normalizeTarget } from './device-target'
import { createDevicesStore } from './devices.store'
import { anyRecalcWanted, normalizeCalcModes } from './recalculation'
import { isFullDistance, mergeDistanceArrows, mergeEndArrows, replaceEnd } from './staged-arrows'

test('an end is written at its place, and a blank leaves what was there', () => {
  const end = { end: 2, arrowsPerEnd: 3, total: 9 }
  // End 2 with three arrows per end starts at index 3. The two arrows land there and the string is
  // filled with blanks up to the total of 9.
  expect(mergeEndArrows('', 'LJ ', end)).toBe('   LJ    ')
  // The blank in the middle keeps the B that stood there, and the fourth character is cut off
  // because an end holds three arrows.
  expect(mergeEndArrows('AAABBB', 'L CX', end)).toBe('AAALBC   ')
  // The longer of the two strings sets the length: A and B stay under the blanks, X replaces C,
  // and two blanks follow.
  expect(mergeDistanceArrows('ABC', '  X  ')).toBe('ABX  ')
  // Unlike merging, replacing lets blanks win: ' L' is filled up to ' L ' and wipes the B on
  // either side.
  expect(replaceEnd('AAABBBCCC', { end: 2, arrows: ' L' }, { ends: 3, arrows: 3 })).toBe('AAA L CCC')
  // A distance of no ends is not full, although no arrow is missing from it.
  expect([isFullDistance('AL', { ends: 1, arrows: 2 }), isFullDistance('AL', { ends: 0, arrows: 0 })]).toEqual([
    true,
    false,
  ])
})

// The first row shows that absent modes recalculate even when the distance is incomplete. A mode
// of 2 switches its ranking off, also when given as text, and a mode of 1 waits for the complete
// distance; in the last row that single mode is enough to make the answer true.
test.each([
  [{}, false, true],
  [{ clDivInd: 2, clDivTeam: 2, finInd: 2, finTeam: 2 }, true, false],
  [{ clDivInd: '2', clDivTeam: 2, finInd: 1, finTeam: 2 }, false, false],
  [{ clDivInd: 2, clDivTeam: 2, finInd: 1, finTeam: 2 }, true, true],
])('with %j and a distance that is complete: %s, ranks follow an import: %s', (modes, isComplete, isWanted) => {
  expect(anyRecalcWanted(modes, isComplete)).toBe(isWanted)
})

// A letter in the text is used as it is; otherwise the group supplies it. The leading 1 of '1012B'
// is taken as the session only while session 1 is asked for, leaving target 12; in session 2 the
// same text means target 1012. Text that does not start with a number is kept but gives no target,
// and target 0 gives neither target nor text.
test.each([
  ['12B', 2, 1, [12, 'B', '012B']],
  ['12', 'C', 1, [12, 'C', '012C']],
  ['1012B', null, 1, [12, 'B', '012B']],
  ['1012B', null, 2, [1012, 'B', '1012B']],
  ['X12', null, 1, [null, null, 'X12']],
  ['0', 'A', 1, [null, 'A', null]],
])('the target %j of group %j in session %i', (raw, group, session, expected) => {
  // Only letters are passed on as a group; the number and the nulls in the table both arrive as
  // null.
  const { target, letter, text } = normalizeTarget(raw, typeof group === 'string' ? group : null, session)
  expect([target, letter, text]).toEqual(expected)
})

test('codes that devices show and read', () => {
  // The second 2 is dropped as a duplicate, '10-' runs up to the given last target 12, and neither
  // 'abc' nor the backward range '9-7' adds anything.
  expect(expandTargetRanges('1-3, 2, 10-, abc, 9-7', 12)).toEqual([1, 2, 3, 10, 11, 12])
  // Without a last target an open range has nowhere to run to and yields its start alone.
  expect(expandTargetRanges('5-')).toEqual([5])
  // The list is capped at 2000 targets, so a mistyped range cannot grow without limit.
  expect(expandTargetRanges('1-5000')).toHaveLength(2000)
  expect(parseRefKey(' 1.12a ')).toEqual({ session: 1, target: 12, letter: 'A' })
  // The letter is required: a target alone does not say which archer is meant.
  expect(parseRefKey('1.12')).toBeNull()
  // The payload is itself a JSON text inside the outer JSON, hence the escaped quotes. Group 0 has
  // to appear in it, although it is falsy.
  expect(targetRequestPayload('CUP', 12, 0)).toBe(
    '{"payload":"{\\"scanTrigger\\":\\"TargetRequest\\",\\"Target\\":12,\\"ToCode\\":\\"CUP\\",\\"Group\\":0}"}',
  )
  // Valid JSON is not enough, as an array is no payload. A readable one of another type is
  // reported with that type instead of being called invalid.
  expect(parseOfflinePayload('[]')).toEqual({ kind: 'invalid' })
  expect(parseOfflinePayload('{"action":"sendall","type":"M","archers":[]}')).toEqual({
    kind: 'unsupported',
    type: 'M',
  })
})

test('the options of devices keep what only Ianseo writes', () => {
  const stored = { wifi: 'x', gpsFrequency: 30, enableWIFIManagement: 1 }
  const setup = normalizeDeviceSetup(
    { enableGPS: true, gpsFrequency: 5, settingsPinCode: '123', askSignature: 1, regexSignature: '^1' },
    stored,
  )
  // Stored options survive when the form does not mention them, such as wifi. Of the given ones,
  // true becomes 1, a frequency of 5 comes out as 10, and the PIN '123' is emptied.
  expect(setup).toMatchObject({
    wifi: 'x',
    enableGPS: 1,
    gpsFrequency: 10,
    settingsPinCode: '',
    regexSignature: '^1',
    enableWIFIManagement: 1,
  })
  // Stored keys keep their place at the front, ahead of those the form adds.
  expect(Object.keys(setup).slice(0, 2)).toEqual(['wifi', 'gpsFrequency'])
  // Not everything stored survives: an empty form drops the stored frequency of 30.
  expect(normalizeDeviceSetup({}, stored)).not.toHaveProperty('gpsFrequency')
  // With nothing stored the view still offers defaults, and configured tells them apart from saved
  // options.
  expect(deviceSetupView({})).toMatchObject({ configured: false, gpsFrequency: 60, askTotals: false })
})

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createDevicesStore(db)
  const competition = { tournamentId: 1 }

  // Builds a staged row of one end for distance 1 of session 1. A place reads as session, three
  // digits of target and letter, so '10001A' is session 1, target 1, letter A. The given values
  // are spread last and override the defaults.
  const staged = (place: string, end: number, arrows: string, values = {}) =>
    rowOf(IskData, {
      IskDtTournament: 1,
      IskDtType: 'Q',
      IskDtTargetNo: place,
      IskDtDistance: 1,
      IskDtEndNo: end,
      IskDtSession: 1,
      IskDtArrowstring: arrows,
      IskDtDevice: 'tablet-1',
      ...values,
    })
  // Looks at target 1 of session 1 alone; a letter that nobody holds there gives undefined in
  // spite of the assertion.
  const cardOn = async (letter: string) => {
    const [card] = await db.query<Record<string, number | string>>(
      'SELECT * FROM Qualifications WHERE QuSession = 1 AND QuTarget = 1 AND QuLetter = ?',
      [letter],
    )
    return card!
  }

  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 8, arrows: 0 }))
    // The second device starts in another competition, so lists of competition 1 must leave it out
    // until it is assigned. The negative battery value is expected to read as level 45 and
    // charging.
    const devices = [
      {
        IskDvDevice: 'tablet-1',
        IskDvTournament: 1,
        IskDvCode: 'AB12',
        IskDvTarget: '1',
        IskDvSchedKey: 'Q1',
        IskDvGroup: 0,
        IskDvBattery: -45,
      },
      { IskDvDevice: 'tablet-2', IskDvTournament: 7, IskDvCode: 'CD34', IskDvGroup: 9 },
    ]
    await db.transaction(
      insertRows(
        'IskDevices',
        devices.map((device) => rowOf(IskDevices, device)),
      ),
    )
  })

  test('sent ends are written as typed ones; who cannot be placed waits, and a corrected end is not lost', async () => {
    await db.execute("UPDATE Qualifications SET QuConfirm = 2 WHERE QuTarget = 1 AND QuLetter = 'C'")
    // End 2 is staged before end 1, to show that the end number and not the order of arrival
    // decides the place. The other rows lack a letter, meet the card confirmed above, name a
    // target nobody stands on, or have another type.
    await db.transaction(
      insertRows('IskData', [
        staged('10001A', 2, 'jjjjjj'),
        staged('10001A', 1, 'LKKAAA', { IskDtIsSigned: 1 }),
        staged('10001', 1, 'LLLLLL'),
        staged('10001C', 1, 'LLLLLL'),
        staged('10099A', 1, 'LLLLLL'),
        staged('10001A', 1, 'LLLLLL', { IskDtType: 'M' }),
      ]),
    )
    // The row of type 'M' is not counted, which leaves 5 rows of 6 arrows.
    expect(await store.importStatus(competition)).toMatchObject({ pendingRows: 5, pendingArrows: 30 })
    // The 3 skipped are the 2 left and the 1 dropped. The confirmed card is named under validated.
    expect(await store.importNow(competition)).toEqual({
      imported: 2,
      left: 2,
      dropped: 1,
      skipped: 3,
      ranked: true,
      takenBack: [],
      validated: [expect.stringMatching(/^1C [A-Z]+ \S+$/)],
    })
    const card = await cardOn('A')
    expect(card).toMatchObject({ QuD1Hits: 12, QuSigned: 2, QuArrow: 9 })
    expect(String(card.QuD1Arrowstring).trimEnd()).toBe('LKKAAAJJJJJJ')
    // The ranks the import has left must equal those of a full recomputation, so they are read
    // once before it and once after.
    const ranks = await db.query('SELECT QuClRank FROM Qualifications ORDER BY QuId')
    await recomputeQualificationRanking(db, 1)
    expect(await db.query('SELECT QuClRank FROM Qualifications ORDER BY QuId')).toEqual(ranks)
    expect(await store.discardPending(competition)).toMatchObject({ pendingRows: 0 })

    // With the modes all set to 2 an import still writes the score, 6 arrows of 10 making 60, but
    // leaves the rank at 0.
    await store.saveCalcModes({
      ...competition,
      ...normalizeCalcModes({ clDivInd: 2, clDivTeam: 2, finInd: 2, finTeam: 2 }),
    })
    await db.transaction(insertRows('IskData', [staged('10001B', 1, 'LLLLLL')]))
    expect(await store.importNow(competition)).toMatchObject({ imported: 1, ranked: false })
    expect(await cardOn('B')).toMatchObject({ QuScore: 60, QuClRank: 0 })
  })

  test('arrows that come late replace no typed score: they wait with the reason, until somebody clears it', async () => {
    const results = createResultsStore(db)
    const [typedTotal, typedDistance] = [await cardOn('A'), await cardOn('B')].map(({ QuId }) => Number(QuId))
    // One archer gets a typed total and the other a typed score for distance 1 only, as the two
    // block different ends.
    await results.set(1, { QuId: typedTotal!, QuScore: 612 })
    await results.set(1, { QuId: typedDistance!, QuD1Score: 280 })
    await db.transaction(
      insertRows('IskData', [
        staged('10001A', 4, 'LLLLLL'),
        staged('10001A', 5, 'LLLLLL'),
        staged('10001B', 1, 'KKKKKK'),
        staged('10001B', 1, 'KKKKKK', { IskDtDistance: 2 }),
        staged('10001C', 1, 'LLLLLL', { IskDtDistance: 3 }),
      ]),
    )
    // Only the end for distance 2 of archer B goes in: its 60 points bring the typed 280 to 340.
    // The two ends of A, the end of B on the typed distance and the one for a distance that does
    // not exist remain, which makes 4.
    expect(await store.importNow(competition)).toMatchObject({ imported: 1, left: 4 })
    expect([await cardOn('A'), await cardOn('B')]).toMatchObject([{ QuScore: 612 }, { QuScore: 340, QuD1Score: 280 }])
    const sent = { session: 1, distance: 1, device: 'AB12' }
    // Ends of the same card and distance are gathered into one entry, so the two of A appear
    // together. The typed figure that blocks them is shown as stands.
    expect((await store.importStatus(competition)).refused).toMatchObject([
      { ...sent, place: '1A', ends: [4, 5], arrows: ['LLLLLL', 'LLLLLL'], reason: 'typed', archers: [{ stands: 612 }] },
      { ...sent, place: '1B', ends: [1], reason: 'typed', archers: [{ stands: 280 }] },
      { ...sent, place: '1C', distance: 3, ends: [1], reason: 'noDistance', archers: [] },
    ])
    const text = JSON.stringify({
      action: 'sendall',
      archers: [{ refKey: '1.1A', scoring: [{ distance: 1, arrowstring: 'LL' }] }],
    })
    // A code read from a screen obeys the same rule as staged rows and cannot replace the typed
    // total either.
    expect(await store.importOffline({ ...competition, text })).toMatchObject({
      applied: 0,
      refused: [{ reason: 'typed' }],
    })

    // Setting the total to 0 frees the card. Both waiting ends go in, 12 arrows for 120 points,
    // and nothing of the refused 'LL' is among them.
    await results.set(1, { QuId: typedTotal!, QuScore: 0 })
    expect(await store.importNow(competition)).toMatchObject({ imported: 2, left: 2 })
    expect(await cardOn('A')).toMatchObject({ QuScore: 120, QuD1Hits: 12 })
  })

  test('an end that meets other arrows goes to whom somebody gives it, and a dropped one does not come again', async () => {
    const results = createResultsStore(db)
    const send = (...rows: ReturnType<typeof staged>[]) => db.transaction(insertRows('IskData', rows))
    const waiting = async () => (await store.importStatus(competition)).refused
    // Cuts one end of six arrows out of the distance: end 2 covers the characters from index 6 up
    // to, but not including, 12.
    const endOf = async (letter: string, end: number) =>
      String((await cardOn(letter)).QuD1Arrowstring).slice(6 * end - 6, 6 * end)
    // The ids are taken before the letters change, since cardOn finds a card by letter and would
    // later return the other archer.
    const [anne, paul] = [await cardOn('A'), await cardOn('B')].map(({ QuId }) => Number(QuId)) as [number, number]

    await send(staged('10001A', 1, 'LLLLLL'), staged('10001B', 1, 'JJJJJJ'), staged('10099A', 1, 'KKKKKK'))
    await store.importNow(competition)
    const [stray] = await waiting()
    // Naming an entry discards just that one; without refused or pending the discard clears
    // whatever waits.
    await store.discardPending({ ...competition, refused: [stray!.id] })
    expect(await waiting()).toEqual([])

    // The judge has called a miss, and the archer corrects another arrow.
    await results.setArrowString(1, { QuId: anne, serie: 1, arrows: { 1: 'A' } })
    // The end differs from the card twice: arrow 1 is again L where a miss was entered, and arrow
    // 6 is K. Writing it would undo the miss, so it waits as corrected.
    await send(staged('10001A', 1, 'LLLLLK'))
    expect(await store.importNow(competition)).toMatchObject({ imported: 0, left: 1 })
    const [corrected] = await waiting()
    expect(corrected).toMatchObject({ place: '1A', reason: 'corrected', archers: [{ stands: 'ALLLLL' }] })
    await results.setArrowString(1, { QuId: anne, serie: 1, arrows: { 2: 'A' } })
    // A choice is tied to the card as it stood when it was offered. Arrow 2 has changed since, so
    // the choice is rejected with a conflict instead of overwriting what nobody saw.
    const unseen = { ...competition, choices: [corrected!.archers[0]!.id] }
    await expect(store.importNow(unseen)).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE', status: 409 })
    await store.discardPending({ ...competition, refused: [corrected!.id] })
    const scoring = [{ distance: 1, arrowstring: 'LLLLLK' }]
    const text = JSON.stringify({ action: 'sendall', archers: [{ refKey: '1.1A', scoring }] })
    // The code carries the very arrows that were just discarded. It counts as applied, but the
    // card keeps both misses and nothing starts waiting again.
    expect(await store.importOffline({ ...competition, text })).toMatchObject({ applied: 1, refused: [], filled: [] })
    expect([await waiting(), await endOf('A', 1)]).toEqual([[], 'AALLLL'])

    // They change places, and the tablet of the first sends what was shot before and after.
    const stand = (QuId: number, letter: string) =>
      db.execute('UPDATE Qualifications SET QuLetter = ? WHERE QuId = ?', [letter, QuId])
    await Promise.all([stand(anne, 'B'), stand(paul, 'A')])
    // Three ends in one string: the first is the discarded one, the second and third are new.
    const later = [{ distance: 1, arrowstring: 'LLLLLKIIIIIIHHHHHH' }]
    const code = JSON.stringify({ action: 'sendall', archers: [{ refKey: '1.1A', scoring: later }] })
    expect(await store.importOffline({ ...competition, text: code })).toMatchObject({ refused: [{ reason: 'moved' }] })
    const moved = await waiting()
    // End 1 does not come back, as it was discarded before. The other two wait separately, each
    // offering both archers, because the place alone no longer tells who shot them.
    expect(moved.map(({ ends, archers }) => [ends, archers.length])).toEqual([
      [[2], 2],
      [[3], 2],
    ])
    // The archer now standing at the place comes first and the one who has left it second. End 3
    // is given to the former and end 2 to the latter.
    const [ofPaul, ofAnne] = [moved[1]!.archers[0]!.id, moved[0]!.archers[1]!.id]
    await store.importNow({ ...competition, choices: [ofPaul, ofAnne] })
    // End 2 has followed its archer to letter B, so at letter A it stays blank while end 3 is
    // filled.
    expect([await endOf('B', 2), await endOf('A', 2), await endOf('A', 3)]).toEqual(['IIIIII', '      ', 'HHHHHH'])
    expect(await store.importStatus(competition)).toMatchObject({ pendingRows: 0 })
  })

  test('whoever imports hears which brackets the late ends take back', async () => {
    const drawn = 'EvShootOff = 1, EvFinalFirstPhase = 2, EvNumQualified = 4'
    // Ranks are computed before the event is marked as drawn, so the late end meets a bracket that
    // already rests on them.
    await recomputeQualificationRanking(db, 1)
    await db.execute(`UPDATE Events SET ${drawn} WHERE EvTeamEvent = 0`)
    // The event is found by the division and class of the archer whose end is sent, because the
    // import reports its name and not its code.
    const [event] = await db.query<{ EvEventName: string }>(
      "SELECT EvEventName FROM Events, Qualifications, Entries WHERE QuId = EnId AND QuLetter = 'A' AND QuTarget = 1 AND EvCode = CONCAT(EnDivision, EnClass)",
    )
    await db.transaction(insertRows('IskData', [staged('10001A', 1, 'LLLLLL')]))
    expect(await store.importNow(competition)).toMatchObject({ takenBack: [event!.EvEventName] })
  })

  test('only those ends are discarded that were counted', async () => {
    await db.transaction(insertRows('IskData', [staged('10001A', 1, ' LLLL ')]))
    // Remembers what was waiting at this moment; the end staged on the next line is not part of
    // it.
    const { pending } = await store.importStatus(competition)
    await db.transaction(insertRows('IskData', [staged('10001A', 2, 'LLLLLL')]))
    // Only the remembered end goes, and the one that came later survives until the discard without
    // a limit.
    expect(await store.discardPending({ ...competition, pending })).toMatchObject({ pendingRows: 1 })
    expect(await store.discardPending(competition)).toMatchObject({ pendingRows: 0 })
  })

  test('a device without a network hands its card over as a code', async () => {
    const scoring = [
      { distance: 1, arrowstring: 'll', signed: 1 },
      { distance: 2, arrowstring: 'kk' },
    ]
    const text = JSON.stringify({
      action: 'sendall',
      device: 't',
      archers: [
        { refKey: '1.1A', scoring },
        { refKey: '1.99A', scoring: [scoring[0]] },
      ],
    })
    // Locks distance 2 of session 1 before the code is read, so one card is taken for one distance
    // and refused for the other.
    await store.toggleLock({ ...competition, key: 'Q|1|2' })
    // Each distance is judged by itself: distance 1 of the first archer is applied even though
    // distance 2 is locked and the other target is unknown.
    expect(await store.importOffline({ ...competition, text })).toMatchObject({
      kind: 'sendall',
      applied: 1,
      refused: [
        { distance: 2, reason: 'locked' },
        { refKey: '1.99A', reason: 'unknownTarget' },
      ],
    })
    // The lower-case 'll' counts as two tens. The signed distance 1 shows up as QuSigned 2.
    expect(await cardOn('A')).toMatchObject({ QuScore: 20, QuSigned: 2 })
    // Replacing a string touches the first brace only, so the tournament code is added to the
    // outer object. With another tournament the code is refused as a whole.
    expect(await store.importOffline({ ...competition, text: text.replace('{', '{"tocode":"OTHER",') })).toMatchObject({
      kind: 'otherTournament',
    })
  })

  test('devices are watched, moved by their code and freed; groups and locks are changed by several at once', async () => {
    // A corrected end is shot once.
    await db.execute("UPDATE Qualifications SET QuD1Arrowstring = 'KKKKKK' WHERE QuTarget = 1 AND QuLetter = 'A'")
    await db.transaction(insertRows('IskData', [staged('10001A', 1, 'LLLLLL')]))
    // The staged end covers the same six arrows that are on the card, so 6 are received and not
    // 12.
    const { devices, targetRoster } = await store.monitor(competition)
    expect(devices).toMatchObject([
      { targetNo: '001A', session: 1, battery: { level: 45, charging: true }, arrowsReceived: 6, arrowsExpected: 72 },
    ])
    expect(targetRoster).toHaveLength(8)

    // By its id the device is sought within competition 1 and not found; the code on the next line
    // finds it wherever it is. The id 'unassigned' belongs to no device and is not used.
    await expect(store.assign('tablet-2', { ...competition, target: 2 })).rejects.toThrow('Device not found')
    const moved = await store.assign('unassigned', { ...competition, target: 2, group: 'b', deviceCode: 'cd34' })
    expect(moved).toEqual({ id: 'tablet-2', target: 2, group: 'B' })
    expect(await store.toggleActive('tablet-2', competition)).toEqual({ id: 'tablet-2', active: true })

    // All three are started together and two of them write the same map. If one worked from an
    // outdated copy, an entry would be missing from the list below.
    await Promise.all([
      store.setGroupSequence(0, { ...competition, session: 1, distance: 1 }),
      store.setGroupSequence(1, { ...competition, session: 1 }),
      store.setGroupGrouping(1, { ...competition, enabled: true }),
    ])
    expect(await store.listGroups(competition)).toMatchObject([
      { letter: 'A', session: 1, distance: 1, grouping: false },
      { letter: 'B', session: 1, distance: null, grouping: true },
    ])
    // It has sent nothing yet, but its group is to score that session.
    expect((await store.monitor(competition)).devices).toMatchObject([{}, { targetNo: '002B', session: 1 }])
    // What its former set-up says no longer counts.
    await store.setGroupSequence(0, { ...competition, session: 2 })
    expect((await store.monitor(competition)).devices).toMatchObject([{ session: 2 }, { session: 1 }])
    await store.toggleLock({ ...competition, key: 'I|1|1' })
    // The key of the other stage stays in front through both calls, while the two qualification
    // distances are added and removed around it.
    expect((await store.setAllLocks({ ...competition, locked: true })).locked).toEqual(['I|1|1', 'Q|1|1', 'Q|1|2'])
    expect((await store.setAllLocks({ ...competition, locked: false })).locked).toEqual(['I|1|1'])
    await store.toggleLink('tablet-2', competition)
    // The freed device belongs to no competition any more, so only the first is left in this one.
    expect((await store.monitor(competition)).devices).toHaveLength(1)
  })
})
