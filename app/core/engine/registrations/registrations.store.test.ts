/*
 * Runs the registrations store against a real database in each dialect, together with the
 * participants, bracket and archers stores that work on the same tables. Each test starts from a
 * freshly inserted competition of eight archers. Two tests send calls at the same moment to show
 * that the store puts them in order; the others follow codes in unusual letters and the fate of a
 * draw when one of its seeds withdraws.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { createArchersStore } from '../archers/archers.store'
import { createBracketStore } from '../finals/bracket.store'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { createParticipantsStore } from './participants.store'
import { createRegistrationsStore } from './registrations.store'

/**
 * Sixteen guests and four letters fill four targets exactly: place 0 becomes 2 A and place 15
 * becomes 5 D.
 */
const ARCHERS = Array.from({ length: 16 }, (_, index) => `GUEST${index}`)
const LETTERS = 'ABCD'

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  beforeEach(() => insertCompetition(db, createCompetition({ archers: 8, arrows: 6 })))

  test('desks that register, place and move the same archers at once lose, double and misplace nobody', async () => {
    const refusals: string[] = []
    // Collects refusals instead of failing, because an occupied place is an expected outcome here.
    // The messages are checked at the end, so any other error still fails the test.
    const unlessRefused = (error: Error) => void refusals.push(error.message)

    /** Registers everybody and fills the targets from 2 on, where others stand already; each desk in its own order. */
    async function work(order: readonly number[]) {
      const { upsertRegistration, updateTargetAssignment } = createRegistrationsStore(db)
      const category = { divisionCode: 'CL', classCode: 'S1F' }
      await Promise.all(
        order.map(async (place, index) => {
          // Both desks send the same code, session and category, so the second call for a guest
          // must find the first one's registration and change it.
          const archer = { archerCode: ARCHERS[index]!, lastName: 'Guest', clubCode: `C${index % 3}`, ...category }
          const { qualificationId } = await upsertRegistration({ tournamentId: 1, session: 1, ...archer })
          const placement = { QuSession: 1, QuTarget: 2 + Math.floor(place / 4), QuLetter: LETTERS[place % 4]! }
          await updateTargetAssignment(1, qualificationId, placement).catch(unlessRefused)
        }),
      )
    }
    const places = ARCHERS.map((_, index) => index)
    const shift = { op: 'shift-targets', params: { offset: 1 } }
    // The desks want different places for the same guest: the first asks 2 A for GUEST0, the
    // second 5 D. The shift moves targets underneath them meanwhile.
    await Promise.all([
      work(places),
      work(places.toReversed()),
      createParticipantsStore(db).bulk(1, shift).catch(unlessRefused),
    ])

    const rows = await db.query<{ EnCode: string; QuTargetNo: string }>(
      'SELECT EnCode, QuTargetNo FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = 1',
    )
    const codes = rows.map(({ EnCode }) => EnCode).filter((code) => code.startsWith('GUEST'))
    // 32 calls must leave 16 registrations, each code once.
    expect(codes.sort()).toEqual(ARCHERS.toSorted())
    const taken = rows.map(({ QuTargetNo }) => QuTargetNo).filter(Boolean)
    // Equal to its own set means that no place is held twice. Empty places were dropped before, as
    // several archers may have none.
    expect(taken.toSorted()).toEqual([...new Set(taken)].sort())
    expect(taken.length).toBeGreaterThan(8)
    expect(new Set(refusals)).toEqual(new Set(['registrations.errors.occupiedTargetSlot']))
    // The 32 calls name only C0, C1 and C2, so each club must have been created once.
    expect(await db.query("SELECT CoCode FROM Countries WHERE CoCode LIKE 'C_'")).toHaveLength(3)
  })

  test('an archer stands in his event, in whatever letters other programs send the codes of his category', async () => {
    const sent = { divisionCode: 'cl', classCode: 's1f', ageClassCode: 's1f' }
    const names = { firstName: 'Jo', lastName: 'Late', sex: 1, clubCode: '9901', clubName: 'Late' }
    const { upsertRegistration } = createRegistrationsStore(db)
    const { entryId } = await upsertRegistration({
      tournamentId: 1,
      session: 1,
      archerCode: '900001A',
      ...names,
      ...sent,
    })
    await recomputeQualificationRanking(db, 1)
    const { entrants } = await createBracketStore(db).detail(1, 'CLS1F')
    expect(entrants.find(({ id }) => id === entryId)).toMatchObject({ withdrawn: false })
  })

  test('an archer is found by his licence, in whatever letters somebody types it', async () => {
    const [{ EnCode } = { EnCode: '' }] = await db.query<{ EnCode: string }>('SELECT EnCode FROM Entries')
    await createArchersStore(db).createArcher({ code: '0123456A', iocCode: 'FRA', familyName: 'Martel', name: 'Luc' })
    const { getArcher } = createRegistrationsStore(db)
    expect((await getArcher(1, EnCode.toLowerCase())).entries).toHaveLength(1)
    // Nobody of this code is registered in the competition, so the name can only come from the
    // licence base.
    expect((await getArcher(1, '0123456a')).identity).toMatchObject({ lastName: 'Martel' })
  })

  test('a draw does not outlast the last of its seeds, with whom nobody else’s place changes', async () => {
    const brackets = createBracketStore(db)
    await brackets.detail(1, 'CLS1F')
    const { entrants, event } = await brackets.shootOff(1, 'CLS1F')
    expect(entrants.map(({ rank }) => rank)).toEqual([1, 2, 3, 4])
    const { setStatus } = createParticipantsStore(db)
    // The fourth of four ranks goes, so the ranks of the other three stay as they are. The draw
    // must fall all the same.
    const withdrawn = { enIds: [entrants[3]!.id], status: 6 }
    // An empty `takenBack` says that the caller knows of no bracket to be lost. The refusal names
    // the event, and the next lines check that nothing was written.
    await expect(setStatus(1, { ...withdrawn, takenBack: [] })).rejects.toMatchObject({
      code: 'BRACKETS_TAKEN_BACK',
      stored: { takenBack: [event.EvEventName] },
    })
    expect((await brackets.detail(1, 'CLS1F')).entrants).toEqual(entrants)
    await setStatus(1, { ...withdrawn, takenBack: [event.EvEventName] })
    expect((await brackets.detail(1, 'CLS1F')).event.EvShootOff).toBe(0)
    expect(await db.query('SELECT FinAthlete FROM Finals WHERE FinAthlete > 0')).toEqual([])
  })

  test('of two who take an archer out at once, the later one learns that he is gone', async () => {
    const { removeArcherFromSession } = createRegistrationsStore(db)
    // `allSettled` is needed because one of the two calls has to fail; `Promise.all` would reject
    // and hide the other outcome.
    const outcomes = await Promise.allSettled([10_001, 10_001].map((id) => removeArcherFromSession(id)))
    const refusals = outcomes.flatMap((outcome) => (outcome.status === 'rejected' ? [outcome.reason] : []))
    expect(refusals).toMatchObject([{ code: 'NOT_FOUND', status: 404 }])
  })
})
