// @vitest-environment jsdom
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import { rowOf } from '../db/rows'
import { TournamentDistances } from '../db/schema/competition'
import { IskData } from '../db/schema/devices'
import { insertRow, updateRows } from '../db/statements'
import type { Move } from '../engine/field/board'
import { LOCK_BITS } from '../engine/locks/lock-bits'

/** The first archer of the competition: 8 stand on the targets 21 and 22 of 4, two others wait. */
const FIRST = 70_001

inBothEditions((create, db) => {
  const fieldPlan = () => create('fieldPlan')

  beforeEach(async () => {
    const competition = createCompetition({ tournamentId: 7, archers: 10, arrows: 0 })
    const [session] = competition.Session
    await insertCompetition(db, {
      ...competition,
      Session: [{ ...session!, SesTar4Session: 4, SesFirstTarget: 21 }],
      Qualifications: competition.Qualifications.map((row, index) =>
        index < 8
          ? { ...row, QuTarget: row.QuTarget + 20, QuTargetNo: `1002${row.QuTarget}${row.QuLetter}` }
          : { ...row, QuTarget: 0, QuLetter: '', QuTargetNo: '' },
      ),
    })
  })

  /** Who stands where, by the order of the archers. */
  async function standing() {
    const { archers } = await fieldPlan().board(7, {})
    const placed = archers.filter(({ QuTarget }) => QuTarget)
    return Object.fromEntries(placed.map(({ QuId, QuTarget, QuLetter }) => [QuId - FIRST, `${QuTarget}${QuLetter}`]))
  }
  const START = { 0: '21A', 1: '21B', 2: '21C', 3: '21D', 4: '22A', 5: '22B', 6: '22C', 7: '22D' }

  const placeOf = (place: string) => ({ QuTarget: Number.parseInt(place, 10) || 0, QuLetter: place.replace(/\d+/, '') })
  /** The archer in that order, from one place to another; an empty text stands for none. */
  const move = (archer: number, from: string, to: string): Move => ({
    QuId: FIRST + archer,
    ...placeOf(to),
    was: placeOf(from),
  })
  const place = (moves: Move[], change = {}) => fieldPlan().placeArchers(7, { session: 1, moves, ...change })

  describe('a list of moves', () => {
    test.each<[name: string, moves: Move[], change: object, expected: object]>([
      ['places who waits', [move(8, '', '23A')], {}, { 8: '23A' }],
      ['swaps two archers', [move(0, '21A', '22D'), move(7, '22D', '21A')], {}, { 0: '22D', 7: '21A' }],
      ['replaces an archer', [move(8, '', '21A'), move(0, '21A', '')], {}, { 0: undefined, 8: '21A' }],
      ['passes when it is stored already', [move(0, '23A', '21A')], {}, {}],
      ['adds a target', [move(8, '', '25B')], { targets: 5, was: { targets: 4 } }, { 8: '25B' }],
    ])('%s', async (_, moves, change, expected) => {
      const { archers } = await place(moves, change)
      expect(await standing()).toEqual({ ...START, ...expected })
      expect(archers).toHaveLength(10)
    })

    test.each<[name: string, moves: Move[], found: object[]]>([
      ['an archer has gone elsewhere', [move(8, '', '23A'), move(0, '24A', '23B')], [{ QuId: FIRST, QuTarget: 21 }]],
      ['somebody holds the new place', [move(9, '', '23A'), move(8, '', '22D')], [{ QuId: FIRST + 7, QuLetter: 'D' }]],
    ])('is refused whole where %s', async (_, moves, found) => {
      await expect(place(moves)).rejects.toMatchObject({
        code: 'FIELD_CHANGED',
        field: { session: 1, targets: 4 },
        found,
      })
      expect(await standing()).toEqual(START)
    })

    test.each<[name: string, moves: Move[], change?: object]>([
      ['a target that the session lacks', [move(8, '', '20A')]],
      ['a letter that the session lacks', [move(8, '', '23E')]],
      ['one place for two', [move(8, '', '23A'), move(9, '', '23A')]],
      ['no target at all', [], { targets: 0, was: { targets: 4 } }],
    ])('is refused with %s', async (_, moves, change) => {
      await expect(place(moves, change)).rejects.toMatchObject({ code: 'BAD_REQUEST' })
      expect(await standing()).toEqual(START)
    })

    test('gives away a new place for which somebody has been waiting, and adds no target that was added already', async () => {
      await db.execute("UPDATE Qualifications SET QuTarget = 25, QuLetter = 'b' WHERE QuId = ?", [FIRST + 9])
      const grow = { targets: 5, was: { targets: 4 } }
      await place([move(8, '', '25B')], grow)
      expect(await standing()).toEqual({ ...START, 8: '25B' })
      await place([], grow)
      const again = place([], { targets: 6, was: { targets: 4 } })
      await expect(again).rejects.toMatchObject({ code: 'FIELD_CHANGED', field: { targets: 5 }, found: [] })
    })

    test('keeps the back numbers of whoever stays where he was', async () => {
      await db.execute("UPDATE Qualifications SET QuBacknoPrinted = '2027-01-01 09:00:00'")
      await place([move(0, '21A', '21A'), move(1, '21B', '23A')])
      const printed = await db.query<{ QuId: number }>("SELECT QuId FROM Qualifications WHERE QuBacknoPrinted > '2000'")
      expect(printed.map(({ QuId }) => QuId - FIRST)).toEqual([0, 2, 3, 4, 5, 6, 7, 8, 9])
    })

    test('leaves arrows that are not imported to whom they belong, as every other way to a place does', async () => {
      for (const IskDtTargetNo of ['1022A', '23']) {
        const staged = { IskDtTournament: 7, IskDtType: 'Q', IskDtSession: 1, IskDtTargetNo, IskDtArrowstring: 'KL' }
        await db.transaction([insertRow('IskData', rowOf(IskData, staged))])
      }
      const byDesk = { QuSession: 1, QuTarget: 23, QuLetter: 'A' }
      for (const attempt of [
        () => place([move(4, '22A', '')]),
        () => place([move(8, '', '23A')]),
        () => create('registration').updateTargetAssignment(7, FIRST + 8, byDesk),
        () => create('registration').removeArcherFromSession(FIRST + 4, {}),
      ]) {
        await expect(attempt()).rejects.toMatchObject({ code: 'ENDS_WAITING' })
      }
      await place([move(0, '21A', '24A')])
      expect(await standing()).toEqual({ ...START, 0: '24A' })
    })

    test.each<[locked: number, change: object, isRefused: boolean]>([
      [LOCK_BITS.participant, {}, true],
      [LOCK_BITS.tournamentData, {}, false],
      [LOCK_BITS.tournamentData, { targets: 5 }, true],
    ])('with the bits %i locked and the change %j is refused: %j', async (ToBlock, change, isRefused) => {
      const { sql, params } = updateRows('Tournament', { ToBlock }, { ToId: 7 })
      await db.execute(sql, params)
      const placing = place([move(0, '21A', '24A')], change)
      if (isRefused) await expect(placing).rejects.toMatchObject({ code: 'LOCKED' })
      else await placing
    })
  })

  describe('a companion app', () => {
    const assign = (archer: number, target: number, letter = '', session = 1) =>
      fieldPlan().assign(7, { qualificationId: FIRST + archer, session, target, letter })

    test('places an archer, and whoever stood there waits', async () => {
      expect(await assign(8, 21, 'a')).toEqual({ result: [{ QuId: FIRST + 8, updated: true, error: null }] })
      await assign(7, 0)
      expect(await standing()).toEqual({ ...START, 0: undefined, 7: undefined, 8: '21A' })
    })

    test.each<[...Parameters<typeof assign>]>([
      [8, -1, 'A'],
      [8, 21],
      [8, 21, 'A', 2],
      [99, 21, 'A'],
      [8, 25, 'A'],
    ])('places nobody, and takes no place away, with %j', async (...place) => {
      await expect(assign(...place)).rejects.toThrow('Invalid place')
      expect(await standing()).toEqual(START)
    })
  })

  describe('the board', () => {
    test('has the first distance of each category, from its own event where the rules name none', async () => {
      const categories = [...new Set((await fieldPlan().board(7, {})).archers.map(({ EnClass }) => EnClass))]
      const [first, second] = categories as [string, string]
      const rule = { TdTournament: 7, TdType: 3, Td1: '50m-1' }
      await db.transaction([
        insertRow('TournamentDistances', rowOf(TournamentDistances, { ...rule, TdClasses: `__${first}` })),
        updateRows('TournamentDistances', { Td1: 'Parcours', TdDist1: 0 }, { TdClasses: '%' }),
        updateRows('Events', { EvDistance: '30 m' }, { EvTeamEvent: 0 }),
        updateRows('Events', { EvDistance: '99' }, { EvTeamEvent: 1 }),
      ])
      const { archers } = await fieldPlan().board(7, {})
      const distances = new Map(archers.map(({ EnClass, EvDistance }) => [EnClass, EvDistance]))
      expect(Object.fromEntries(distances)).toEqual({ [first]: '50', [second]: '30' })
    })

    test('shows an empty session where a competition has none', async () => {
      const { sessions, archers, targets } = await fieldPlan().board(8, {})
      expect([sessions, archers, targets]).toEqual([
        [{ order: 1, name: '', targets: 0, perTarget: 4, firstTarget: 1 }],
        [],
        [],
      ])
    })
  })

  test('what is reserved and ordered is kept, and a colleague’s number is not overwritten unseen', async () => {
    const reserve = (letter: string, label?: string) =>
      fieldPlan().setBlocked(7, { session: 1, target: 23, letter, label })
    await Promise.all([reserve('a', 'Coach'), reserve('B', ''), reserve('C', 'Flag')])
    await reserve('C')
    const setFaces = (change: Parameters<ReturnType<typeof fieldPlan>['setFaceSettings']>[1]) =>
      fieldPlan().setFaceSettings(7, change)
    await setFaces({ rates: { '5@122': 1.5 }, margin: 20 })
    await expect(setFaces({ margin: 5, was: { margin: 10 } })).rejects.toMatchObject({ stored: { margin: 20 } })
    await setFaces({ rates: { '1@40': 3 }, was: { rates: {} } })
    const faces = { rates: { '5@122': 1.5, '1@40': 3 }, margin: 20 }
    const stored = { blocked: { 1: { 23: { A: 'Coach', B: '' } } }, faces }
    expect(await fieldPlan().load(7)).toEqual(stored)
    expect(await fieldPlan().board(7, {})).toMatchObject(stored)
  })
})
