// @vitest-environment jsdom
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import { sets } from '../../rules/catalogue'
import { rawSetOf } from '../../rules/raw-set'
import { rowOf } from '../db/rows'
import {
  type DistanceInformationRow,
  type EventClassRow,
  type EventsRow,
  ianseoTables,
  type TargetFacesRow,
  type TournamentDistancesRow,
} from '../db/schema'
import { Events } from '../db/schema/events'
import { Finals, FinSchedule, FinWarmup } from '../db/schema/finals'
import { TargetFaces } from '../db/schema/targets'
import { insertRow, updateRows } from '../db/statements'
import { buildRuleTemplateFromRawSet } from '../engine/rules/rule-template'

/**
 * The type of the competition that the fixture creates. Rows of distances carry it in TdType, and
 * an edit can't change it.
 */
const TYPE = 3

inBothEditions((create, db) => {
  const rules = () => create('rules')
  // Without an action the item is saved, whether it exists or not. An empty `was` claims no
  // knowledge of former values, so no conflict can arise from it.
  const edit = (kind: string, id: string, fields: object, was = {}) =>
    rules().setRules(7, { kind, id, fields: { ...fields }, was })
  const remove = (kind: string, id: string) => rules().setRules(7, { kind, id, action: 'delete' })
  // The condition goes into the SQL as it stands, so callers quote their own values. It adds no
  // filter by competition; `1 = 1` reads the whole table.
  const stored = <Row>(table: string, condition: string) => db.query<Row>(`SELECT * FROM ${table} WHERE ${condition}`)
  const event = async (code: string) => (await stored<EventsRow>('Events', `EvCode = '${code}'`))[0]
  // Writes each link as team number, division, class, sub-class and count, such as `1:CLS2F×1`.
  // The query has no order, so the texts are sorted before they are compared.
  const linksOf = async (code: string) =>
    (await stored<EventClassRow>('EventClass', `EcCode = '${code}'`))
      .map((row) => `${row.EcTeamEvent}:${row.EcDivision}${row.EcClass}${row.EcSubClass}×${row.EcNumber}`)
      .sort()
  const members = async (code: string) => (await stored('Individuals', `IndEvent = '${code}'`)).length

  /** Recurve events of the women and men of two ages, a team of the first age, and a mixed pair of the second. */
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 7, individualEvents: 4, teamEvents: 2 }))
    // A division that is created later gets these three joined in DivTourRules, as FR|Type|Set.
    await create('tournament').updateTournament(7, { ToLocRule: 'FR', ToTypeName: 'Type', ToTypeSubRule: 'Set' })
  })

  describe('an item that is one row', () => {
    // The columns are the kind, the code as typed, the fields, and the table with a row it must
    // then hold. Codes are trimmed and put in capitals, and a blank name falls back to the code.
    // Valid classes are split at any of the signs shown, freed of duplicates and sorted. An age of
    // 12.6 is cut to 12, not rounded. '60m-1' also sets TdDist1 to 60, while the Td2 that was not
    // sent keeps its value.
    test.each<[string, string, object, string, object]>([
      [
        'division',
        ' lb ',
        { DivDescription: ' ', DivViewOrder: '' },
        'Divisions',
        { DivId: 'LB', DivDescription: 'LB', DivViewOrder: 0, DivAthlete: '1', DivTourRules: 'FR|Type|Set' },
      ],
      ['division', 'cl', { DivRecDivision: 'X' }, 'Divisions', { DivId: 'CL', DivDescription: 'Arc classique' }],
      ['class', 'U21F', { ClValidClass: 'u18w; U21W  u18w|s1w+' }, 'Classes', { ClValidClass: 'S1W,U18W,U21W' }],
      [
        'class',
        'U13F',
        { ClValidClass: '', ClSex: '', ClAgeTo: '12.6' },
        'Classes',
        { ClValidClass: 'U13F', ClSex: -1, ClAgeTo: 12 },
      ],
      ['sub-class', '1a', { ScDescription: 'Région' }, 'SubClass', { ScId: '1A', ScDescription: 'Région' }],
      ['distance', 'CO%', { Td1: '50m-1', Td2: '50m-2' }, 'TournamentDistances', { TdType: TYPE, TdDist2: 50 }],
      [
        'distance',
        '%',
        { Td1: '60m-1' },
        'TournamentDistances',
        { Td1: '60m-1', TdDist1: 60, Td2: '70m-2', TdDist2: 70 },
      ],
      [
        'tournament-type',
        '',
        { ToNumDist: '', ToGolds: '10', ToType: 9 },
        'Tournament',
        { ToNumDist: 1, ToGolds: '10', ToType: TYPE },
      ],
    ])('%s %j is written with %j', async (kind, id, fields, table, expected) => {
      await edit(kind, id, fields)
      expect(await stored(table, '1 = 1')).toContainEqual(expect.objectContaining(expected))
    })

    test('takes a distance that archers have shot once its user has agreed, and leaves their scores', async () => {
      // `shot` is the number of archers with scores that the user was told about and accepted.
      const change = (shot: number) => rules().setRules(7, { kind: 'tournament-type', fields: { ToNumDist: 1 }, shot })
      // The refusal brings the right number, 24, which the next call sends back as the user's
      // consent.
      await expect(change(0)).rejects.toMatchObject({ code: 'ALREADY_SHOT', stored: { shot: 24 } })
      const scores = () => db.query('SELECT QuId, QuScore FROM Qualifications ORDER BY QuId')
      const before = await scores()
      await change(24)
      expect(await stored('Tournament', '1 = 1')).toMatchObject([{ ToNumDist: 1 }])
      // The archers' totals are left as they are, although one of the distances behind them is
      // gone.
      expect(await scores()).toEqual(before)
    })

    test('is not there twice after an edit, and gone after its deletion', async () => {
      // The pattern '%' is the row's key, so the edit must update the row in place and not add a
      // second one beside it.
      await edit('distance', '%', { Td1: '60m-1' })
      expect(await stored<TournamentDistancesRow>('TournamentDistances', '1 = 1')).toHaveLength(1)
      await remove('distance', '%')
      await remove('division', 'cl')
      expect(await stored('TournamentDistances', '1 = 1')).toEqual([])
      expect(await stored('Divisions', "DivId = 'CL'")).toEqual([])
    })

    test('a face that all competitions share stays as it is', async () => {
      // A face with TfTournament 0 belongs to no single competition. Changing it from within
      // competition 7 would change it for others too.
      const shared = rowOf(TargetFaces, { TfId: 3, TfTournament: 0, TfName: 'Shared', TfT1: 5, TfW1: 122 })
      await db.transaction([insertRow('TargetFaces', shared)])
      await edit('target-face', '3', { TfName: 'Own' })
      await rules().setRules(7, { kind: 'target-face', action: 'create', fields: { TfName: 'New' } })
      // Leaves out face 1 of the fixture. Sorting by competition puts the shared face first.
      const faces = () => stored<TargetFacesRow>('TargetFaces', 'TfId > 1 ORDER BY TfTournament, TfId')
      // The edit made a copy for competition 7 under the same number 3, with the width 122 taken
      // over from the shared face. The new face gets the next number, 4.
      expect(await faces()).toMatchObject([shared, { TfId: 3, TfName: 'Own', TfW1: 122 }, { TfId: 4, TfName: 'New' }])
      // Deletes the competition's copy; the shared face with the same number must remain.
      await remove('target-face', '3')
      expect(await faces()).toMatchObject([shared, { TfId: 4 }])
    })

    test('that is a face leaves its number to the archers who hold it', async () => {
      await remove('target-face', '1')
      await rules().setRules(7, { kind: 'target-face', action: 'create', fields: { TfName: 'New' } })
      // Archers may still refer to face 1. If the new face took that number, they would silently
      // be given it, so counting goes on at 2.
      expect(await stored('TargetFaces', '1 = 1')).toMatchObject([{ TfId: 2, TfName: 'New' }])
    })

    // A filled `was` shows that the user had an existing row on screen. Saving would otherwise
    // create the item again, as it does for a new code, and undo the deletion.
    test.each([
      ['class', 'S1F', { ClDescription: 'Women' }, { ClDescription: 'Senior 1 Femme' }],
      ['distance', '%', { Td1: '60m' }, { Td1: '70m-1' }],
      ['individual-event', 'CLS1F', { EvEventName: 'Women' }, { EvEventName: 'Senior 1 Femme' }],
    ])('or a %s is not made anew by whoever changes it after its deletion', async (kind, id, fields, was) => {
      await remove(kind, id)
      await expect(edit(kind, id, fields, was)).rejects.toMatchObject({ status: 404, reason: 'ruleGone' })
    })
  })

  describe('refused is', () => {
    // All cases send the same outdated `was`. The first four must fail earlier, each with its own
    // message; the last has a valid code and gets as far as the conflict. RECURVE is refused
    // rather than shortened, since its first four letters could be another division's code.
    test.each([
      ['what is no item', 'nothing', 'A', {}, 'Unsupported rule item kind: nothing'],
      ['one without a code', 'division', ' ', {}, 'Division code is required'],
      ['a face without an id', 'target-face', '0', {}, 'Target face id is required'],
      ['a code that would be cut to that of another', 'division', 'RECURVE', {}, 'at most 4 characters'],
      [
        'a change of what somebody else has changed',
        'division',
        'CL',
        { DivDescription: 'Mine' },
        'errors.CHANGED_MEANWHILE',
      ],
    ])('%s', async (_, kind, id, fields, message) => {
      await expect(edit(kind, id, fields, { DivDescription: 'Theirs before' })).rejects.toThrow(message)
    })

    test('the deletion of the competition’s type, and anything once its data is locked', async () => {
      await expect(remove('tournament-type', '')).rejects.toThrow('Tournament type cannot be deleted')
      // The unknown competition is reported as such, before the division is looked at.
      await expect(rules().setRules(99, { kind: 'division', id: 'CL' })).rejects.toThrow('Tournament not found')
      await create('tournament').setLock(7, { phase: 6, locked: true })
      await expect(remove('division', 'CL')).rejects.toMatchObject({ code: 'LOCKED' })
    })
  })

  describe('an event', () => {
    test('that is new is shot as others with that bow are, and has its members at once', async () => {
      // Gives an existing event of the same bow a distance and a target size that the new event
      // can take over.
      await db.transaction([updateRows('Events', { EvDistance: '70', EvTargetSize: 122 }, { EvCode: 'CLS1F' })])
      // Names no distance, arrows or ends, so those expected below have to come from the event
      // with the same bow or from defaults.
      await edit('individual-event', 'clsc', { MarwenDivisions: 'cl', MarwenClasses: 'S1F S1H', EvFinalFirstPhase: 2 })
      expect(await event('CLSC')).toMatchObject({
        EvEventName: 'CLSC',
        EvFinArrows: 3,
        EvFinEnds: 5,
        EvDistance: '70',
        EvArrowPenalty: 120,
      })
      expect(await linksOf('CLSC')).toEqual(['0:CLS1F×1', '0:CLS1H×1'])
      // The members come at once from the archers already entered: 6 women and 6 men.
      expect(await members('CLSC')).toBe(12)
      await edit('team-event', 'CL2', { MarwenDivisions: 'CL', MarwenClasses: 'S1F', MarwenTeamSize: 2 })
      // A pair shoots two arrows each per end, hence 4, and one each in the shoot-off, hence 2.
      expect(await event('CL2')).toMatchObject({ EvMaxTeamPerson: 2, EvFinEnds: 4, EvFinArrows: 4, EvFinSO: 2 })
    })

    test('that had no matches knows how they are shot once it gets some', async () => {
      // Without matches an event may have 0 arrows and 0 ends. A first phase alone would then make
      // matches that nobody can shoot, so saving has to fill in the numbers, here 6 arrows an end
      // and 3 in the shoot-off.
      await db.transaction([updateRows('Events', { EvFinArrows: 0, EvFinEnds: 0 }, { EvCode: 'CLS1T' })])
      await edit('team-event', 'CLS1T', { EvFinalFirstPhase: 2 })
      expect(await event('CLS1T')).toMatchObject({ EvFinEnds: 4, EvFinArrows: 6, EvFinSO: 3 })
    })

    test('keeps whom a request does not name', async () => {
      await edit('individual-event', 'CLS1F', { EvEventName: 'Women' })
      expect([await linksOf('CLS1F'), await members('CLS1F')]).toEqual([['0:CLS1F×1'], 6])
      // Two classes with two sub-classes each would be four links. The next edit names just the
      // class and must keep both sub-classes, which leaves two.
      await edit('individual-event', 'CLS1F', { MarwenSubClasses: 'A1,A2', MarwenClasses: 'S1F,S2F' })
      await edit('individual-event', 'CLS1F', { MarwenClasses: 'S1F' })
      // No archer of the fixture has one of these sub-classes, so the event loses all 6 members.
      expect([await linksOf('CLS1F'), await members('CLS1F')]).toEqual([['0:CLS1FA1×1', '0:CLS1FA2×1'], 0])
      // An empty value is not the same as a missing one: it removes the sub-classes, and the 6
      // women are back.
      await edit('individual-event', 'CLS1F', { MarwenSubClasses: '' })
      expect([await linksOf('CLS1F'), await members('CLS1F')]).toEqual([['0:CLS1F×1'], 6])
    })

    test('for mixed pairs keeps a woman and a man in each', async () => {
      // In a mixed pair the number before the colon separates the two halves: 1 for the women, 2
      // for the men. If all classes had the same number, a pair could be made of two women.
      expect(await linksOf('CLS2X')).toEqual(['1:CLS2F×1', '2:CLS2H×1'])
      await edit('team-event', 'CLS2X', { MarwenClasses: 'S2F,S2H,S1H', MarwenTeamSize: 2 })
      expect(await linksOf('CLS2X')).toEqual(['1:CLS2F×1', '2:CLS1H×1', '2:CLS2H×1'])
      // The team size is not sent this time. The event must still be treated as a mixed pair, and
      // the classes again split by sex.
      await edit('team-event', 'CLS2X', { MarwenClasses: 'S2F,S1H' })
      expect(await linksOf('CLS2X')).toEqual(['1:CLS2F×1', '2:CLS1H×1'])
      expect(await event('CLS2X')).toMatchObject({ EvMaxTeamPerson: 2 })
      await remove('team-event', 'CLS2X')
      expect(await linksOf('CLS2X')).toEqual([])
    })

    test('refuses to overwrite members that somebody else has changed', async () => {
      const was = { MarwenClasses: 'S1F' }
      // The first edit succeeds because its `was` matches. The second uses the same `was`, which
      // the first has just made outdated.
      await edit('individual-event', 'CLS1F', { MarwenClasses: 'S1F,S2F' }, was)
      await expect(edit('individual-event', 'CLS1F', { MarwenClasses: 'S1F,S3F' }, was)).rejects.toMatchObject({
        code: 'CHANGED_MEANWHILE',
        stored: { MarwenClasses: 'S1F,S2F' },
      })
    })

    test('leaves nothing of itself behind', async () => {
      // This ranking adds the event CLS1FR05 for the places 5 to 8, which has to go together with
      // its parent.
      await edit('individual-event', 'CLS1F', { MarwenRankingMode: 'top8' })
      for (const FSEvent of ['CLS1F', 'CLS1FR05']) {
        const round = { FSScheduledDate: '2026-05-17', FSScheduledTime: '10:00:00', FSMatchNo: 8 }
        const warmup = { FwDay: '2026-05-17', FwMatchTime: '10:00:00', FwTime: '09:30:00', FwEvent: FSEvent }
        await db.transaction([
          insertRow('Finals', rowOf(Finals, { FinTournament: 7, FinEvent: FSEvent, FinMatchNo: 8 })),
          insertRow('FinSchedule', rowOf(FinSchedule, { FSTournament: 7, FSEvent, ...round })),
          insertRow('FinWarmup', rowOf(FinWarmup, { FwTournament: 7, ...warmup })),
        ])
      }
      await remove('individual-event', 'CLS1F')
      await remove('team-event', 'CLS1T')
      // Collects the text columns whose names end in Event or Code from the schema itself, so a
      // table added later is checked without a change here.
      const eventColumns = Object.entries(ianseoTables).flatMap(([table, columns]) =>
        Object.keys(columns)
          .filter((column) => /(Event|Code)$/.test(column) && columns[column]?.sqlite === 'TEXT')
          .map((column) => [table, column] as const),
      )
      for (const [table, column] of eventColumns) {
        // The table's name stands on both sides, so a failure tells where a row was left.
        expect([table, ...(await stored(table, `${column} IN ('CLS1F', 'CLS1FR05', 'CLS1T')`))]).toEqual([table])
      }
    })
  })

  describe('the places after the podium', () => {
    // Lists the events that have a parent, each as code, name and parent, in the order in which
    // they are shown.
    const below = async () =>
      (await stored<EventsRow>('Events', "EvCodeParent <> '' ORDER BY EvProgr, EvCode")).map(
        ({ EvCode, EvEventName, EvCodeParent }) => `${EvCode} ${EvEventName} < ${EvCodeParent}`,
      )
    const rank = (MarwenRankingMode: string, fields = {}) =>
      edit('individual-event', 'CLS1F', { ...fields, MarwenRankingMode })

    // With 16 archers starting in eighths there are losers to rank from 5 to 16, which the
    // rankings below divide among extra events.
    beforeEach(() => edit('individual-event', 'CLS1F', { EvNumQualified: 16, EvFinalFirstPhase: 8, EvEventName: 'W' }))

    test('have events without categories of their own, which come and go with the ranking', async () => {
      await rank('top16')
      // The code is that of the main event, R and the first place it decides. The places 13 to 16
      // go to those who lose first in the bracket for 9 to 16, so that event hangs below CLS1FR09
      // and not below CLS1F.
      const all = ['CLS1FR05 W - 5-8 < CLS1F', 'CLS1FR09 W - 9-16 < CLS1F', 'CLS1FR13 W - 13-16 < CLS1FR09']
      expect(await below()).toEqual(all)
      // Their archers come from the matches of the parent. Links to categories would enter the
      // whole class again.
      expect(await linksOf('CLS1FR05')).toEqual([])
      // A name given by a user must outlast each change of ranking below, as long as the event
      // itself is kept.
      await edit('individual-event', 'CLS1FR05', { EvEventName: 'Places' })
      await rank('top8')
      expect(await below()).toEqual(['CLS1FR05 Places < CLS1F'])
      await rank('full')
      expect(await below()).toEqual(['CLS1FR05 Places < CLS1F', ...all.slice(1)])
      // The ranking is still 'full', but with 8 archers there are no places 9 to 16 to decide, so
      // those events go. They return when 16 qualify again.
      await edit('individual-event', 'CLS1F', { EvNumQualified: 8, EvFinalFirstPhase: 4 })
      expect(await below()).toEqual(['CLS1FR05 Places < CLS1F'])
      await edit('individual-event', 'CLS1F', { EvNumQualified: 16, EvFinalFirstPhase: 8 })
      expect(await below()).toEqual(['CLS1FR05 Places < CLS1F', ...all.slice(1)])
      await rank('podium')
      expect(await below()).toEqual([])
    })

    test('are apart from those after the cut, whose brackets follow it whatever ranking is asked for', async () => {
      // This bracket belongs to archers who missed the cut at 16: four of them shoot for the
      // places 17 to 20. EvFirstQualified marks it as something other than a ranking of losers.
      const places = { EvFinalFirstPhase: 2, EvNumQualified: 4, EvFirstQualified: 17, EvWinnerFinalRank: 17 }
      const level = rowOf(Events, { EvTournament: 7, EvCode: 'L', EvCodeParent: 'CLS1F', EvEventName: 'W (17e-20e)' })
      await db.transaction([insertRow('Events', { ...level, ...places })])
      await rank('top8')
      expect(await below()).toEqual(['L W (17e-20e) < CLS1F', 'CLS1FR05 W - 5-8 < CLS1F'])
      await edit('individual-event', 'CLS1F', { EvNumQualified: 8, EvFinalFirstPhase: 4 })
      // When 8 qualify, the next place is 9, so its four archers shoot for 9 to 12. The range in
      // the name is rewritten too.
      expect(await event('L')).toMatchObject({ EvEventName: 'W (9e-12e)', EvFirstQualified: 9 })
      await edit('individual-event', 'CLS1F', { EvNumQualified: 0, EvFinalFirstPhase: 0 })
      // 'podium' removes events for losers, yet this bracket stays and moves back to 17, even
      // after the main event had no bracket at all.
      await rank('podium', { EvNumQualified: 16, EvFinalFirstPhase: 8 })
      expect(await below()).toEqual(['L W (17e-20e) < CLS1F'])
    })

    test('stay as another program made them, until another ranking is asked for', async () => {
      const made = { EvTournament: 7, EvCodeParent: 'CLS1F', EvFinalFirstPhase: 4 }
      // These codes don't follow the pattern with R, so the events have to be recognised by the
      // place they start from, 5 and 9.
      for (const [EvCode, EvWinnerFinalRank, EvNumQualified] of [
        ['A5', 5, 4],
        ['A9', 9, 8],
      ] as const) {
        // Inside the loop `event` is the row to insert and hides the helper of the same name.
        const event = rowOf(Events, { ...made, EvCode, EvWinnerFinalRank, EvNumQualified })
        await db.transaction([insertRow('Events', event)])
      }
      await edit('individual-event', 'CLS1F', { EvMatchMode: 0 })
      await rank('top8', { EvEventName: 'Women' })
      // Neither the renaming nor 'top8' touches them. They have no name of their own, which
      // explains the two spaces.
      expect(await below()).toEqual(['A5  < CLS1F', 'A9  < CLS1F'])
      // The way matches are scored is handed down from the main event, while the event's own first
      // phase stays.
      expect(await event('A9')).toMatchObject({ EvMatchMode: 0, EvFinalFirstPhase: 4 })
      await rank('top16')
      // Just what is missing gets added. A9 already decides the places from 9, so the new event
      // hangs below it, and no second event for 5 or 9 appears.
      expect(await below()).toEqual(['A5  < CLS1F', 'A9  < CLS1F', 'CLS1FR13 Women - 13-16 < A9'])
    })
  })

  describe('a bracket', () => {
    const slot = (FinMatchNo: number, values = {}) =>
      insertRow('Finals', rowOf(Finals, { FinTournament: 7, FinEvent: 'CLS1F', FinMatchNo, ...values }))
    const scheduled = (FSMatchNo: number, FSScheduledTime: string) =>
      insertRow('FinSchedule', rowOf(FinSchedule, { FSTournament: 7, FSEvent: 'CLS1F', FSMatchNo, FSScheduledTime }))

    beforeEach(async () => {
      await edit('individual-event', 'CLS1F', { EvNumQualified: 8, EvFinalFirstPhase: 4 })
      // EvShootOff 1 marks the event as drawn. Match 8 belongs to the phase of 4 matches, match 4
      // to the phase of 2, so a smaller bracket needs the second time and not the first.
      await db.transaction([
        updateRows('Events', { EvShootOff: 1 }, { EvCode: 'CLS1F' }),
        updateRows('Individuals', { IndRankFinal: 9 }, { IndEvent: 'CLS1F' }),
        scheduled(8, '09:00:00'),
        scheduled(4, '10:00:00'),
      ])
    })

    test('that is drawn is drawn anew in another size', async () => {
      // A bye is no shot match.
      await db.transaction([slot(8, { FinWinLose: 1, FinTie: 2 }), slot(9)])
      await edit('individual-event', 'CLS1F', { EvNumQualified: 4, EvFinalFirstPhase: 2 })
      expect(await event('CLS1F')).toMatchObject({ EvShootOff: 0, EvFinalFirstPhase: 2 })
      expect(await stored('Finals', '1 = 1')).toEqual([])
      // The bracket now begins at match 4. Its time remains valid, while the time of match 8 has
      // no match any more.
      expect(await stored('FinSchedule', '1 = 1')).toMatchObject([{ FSMatchNo: 4 }])
      // The final ranks came from the old bracket and must not survive it.
      expect(await stored('Individuals', "IndEvent = 'CLS1F' AND IndRankFinal > 0")).toEqual([])
    })

    // Another size and other categories both change who belongs in the bracket, so either one
    // takes back the draw.
    test.each([{ EvNumQualified: 4, EvFinalFirstPhase: 2 }, { MarwenClasses: 'S1F,S2F' }])(
      'that is drawn goes with %j once its user has agreed',
      async (fields) => {
        await db.transaction([slot(8, { FinAthlete: 70_001 }), slot(9)])
        const { EvEventName } = (await event('CLS1F'))!
        // `takenBack` lists the names of the draws that the user agrees to lose. An empty list is
        // no consent, and the refusal says which names are needed.
        const change = (takenBack: string[]) =>
          rules().setRules(7, { kind: 'individual-event', id: 'CLS1F', fields, takenBack })
        await expect(change([])).rejects.toMatchObject({
          code: 'BRACKETS_TAKEN_BACK',
          stored: { takenBack: [EvEventName] },
        })
        // The refusal must come before anything is written: the event is still drawn and still has
        // 8 places.
        expect(await event('CLS1F')).toMatchObject({ EvShootOff: 1, EvNumQualified: 8 })
        await change([EvEventName])
        // The categories are not a column of Events, so the fields are compared only where they
        // are a size. Spreading false adds nothing.
        expect(await event('CLS1F')).toMatchObject({ EvShootOff: 0, ...('EvNumQualified' in fields && fields) })
      },
    )

    test.each([{ EvNumQualified: 4 }, { EvFinalFirstPhase: 2 }, { EvMatchMode: 0 }])(
      'in which somebody has shot refuses %j, and takes all else',
      async (fields) => {
        // Two arrows are enough to make this a match that was shot. Unlike a mere draw, no consent
        // is offered for it.
        await db.transaction([slot(8, { FinArrowstring: 'LL' }), slot(9)])
        await expect(edit('individual-event', 'CLS1F', fields)).rejects.toMatchObject({ code: 'BRACKET_DRAWN' })
        // The size is sent as the text '8' and equals the stored number, so it is no change and
        // must not block the new name.
        await edit('individual-event', 'CLS1F', { EvEventName: 'Women', EvNumQualified: '8' })
        expect(await event('CLS1F')).toMatchObject({ EvEventName: 'Women', EvShootOff: 1 })
        expect(await stored('Finals', '1 = 1')).toHaveLength(2)
      },
    )
  })

  describe('a reset to the rule set', () => {
    const ruleTemplate = buildRuleTemplateFromRawSet(rawSetOf(sets[0]!), { startDate: '2026-05-16' })
    const { Divisions, Classes, EventClass } = ruleTemplate.tables
    // Counted from the template itself, so the expectations follow the rule set when its tables
    // change.
    const found = {
      events: ruleTemplate.tables.Events.length,
      divisions: Divisions.length,
      classes: Classes.length,
      matches: 0,
    }

    test('tells first what it does, and is refused once somebody has shot', async () => {
      // A preview answers with the counts, even though 24 archers have scores, and writes nothing.
      expect(await rules().resetRules(7, { ruleTemplate, preview: true })).toEqual({
        ...found,
        scores: 24,
        unknownCategories: [],
      })
      await expect(rules().resetRules(7, { ruleTemplate })).rejects.toMatchObject({ code: 'RULES_IN_USE', status: 409 })
      // The 4 individual and 2 team events of the fixture are still there after the preview and
      // the refusal.
      expect(await stored('Events', '1 = 1')).toHaveLength(6)
      await expect(rules().resetRules(7, {})).rejects.toThrow('A rule template is required')
    })

    test('brings the rules of the set back, and keeps archers and sessions', async () => {
      // Takes away the scores of all archers, since the reset would otherwise be refused as above.
      await db.execute('UPDATE Qualifications SET QuScore = 0, QuHits = 0')
      // Puts one archer of CLS1F into a class that the set doesn't know.
      await db.transaction([updateRows('Entries', { EnClass: 'XYZ' }, { EnId: 70_001 })])
      // Going from 2 to 4 distances has to add rows for the new ones, which the next lines check
      // on the third.
      await edit('tournament-type', '', { ToNumDist: 4 })
      const [first, , third] = await stored<DistanceInformationRow>(
        'DistanceInformation',
        'DiSession = 1 ORDER BY DiDistance',
      )
      const { DiEnds, DiArrows, DiMaxpoints } = first!
      // A new distance is shot like the first, but it can't take over its time: start and duration
      // are left blank.
      expect(third).toMatchObject({ DiDistance: 3, DiEnds, DiArrows, DiMaxpoints, DiStart: '00:00:00', DiDuration: 0 })
      await edit('division', 'XX', {})
      const report = await rules().resetRules(7, { ruleTemplate })
      // The archer in the unknown class is reported by division and class, so somebody can correct
      // the entry. This doesn't stop the reset.
      expect(report).toEqual({ ...found, ok: true, scores: 0, unknownCategories: ['CLXYZ'] })
      expect(await stored('Divisions', '1 = 1')).toHaveLength(Divisions.length)
      expect(await stored('EventClass', '1 = 1')).toHaveLength(EventClass.length)
      // The number of distances is part of the rules and returns to 2; the name of the competition
      // is not and stays.
      expect(await stored('Tournament', '1 = 1')).toMatchObject([
        { ToNumDist: 2, ToName: 'Grand Prix du Val de Loire' },
      ])
      expect(await stored('Entries', '1 = 1')).toHaveLength(24)
      expect(await stored('Session', '1 = 1')).toHaveLength(1)
      // One of the 6 women is now in class XYZ, so the event gets 5 members when they are worked
      // out again.
      expect(await members('CLS1F')).toBe(5)
    })
  })

  test('other programs read the categories of a competition, or of the current one', async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 8, archers: 2 }))
    const { events, pairs, divisions } = await rules().getCategoryPack({ tournamentId: 7, team: 1 })
    // Asking for team events leaves out the individual ones. The pairs are links between an event
    // and a category, so there can be more of them than events.
    expect([events.length, pairs.length, divisions.length]).toEqual([2, 4, 3])
    expect(pairs[0]).toEqual({
      eventCode: 'CLS1T',
      team: 1,
      divisionId: 'CL',
      divisionLabel: 'Arc classique',
      classId: 'S1F',
      classLabel: 'Senior 1 Femme',
    })
    // Without an id the current competition is used.
    expect(await rules().listEvents({})).toHaveLength(3)
    expect((await rules().getRuleCatalogs()).tourTypes[0]).toMatchObject({ id: 3, code: 'Type_70m Round' })
    for (const id of [7, 8]) await create('tournament').deleteTournament(id)
    // With both competitions deleted there is no current one, and the caller gets an error instead
    // of an empty list.
    await expect(rules().listEvents({})).rejects.toThrow('No active tournament')
  })
})
