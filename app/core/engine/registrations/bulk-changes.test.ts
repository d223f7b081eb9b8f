/*
 * Checks which archers a filter selects and which places, or which refusal, a planned change
 * gives. The cases share one small book with two sessions. In the large table a change takes the
 * whole path: its filter selects, the plan is made, and the result or the error becomes a plain
 * value to compare. Planning returns copies and leaves the book as it is, so no case depends on
 * another.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { Session } from '../../db/schema/competition'
import { Entries } from '../../db/schema/participants'
import { Qualifications } from '../../db/schema/qualification'
import { type BulkChange, planBulkChange, selectArchers } from './bulk-changes'
import type { Registration } from './registration'
import type { RegistrationBook } from './registration-book'

/** Somebody by an id, a session, a place and what he has scored. */
function archer(EnId: number, QuSession: number, place: string, score = 0, rank = 0): Registration {
  // "3A" gives target 3 and letter A. An empty place does not match and leaves target 0, which
  // counts as having no place.
  const [, target = 0, letter = ''] = /^(\d+)(\w)$/.exec(place) ?? []
  // The code is the last digit of the id, so 1 and 11 share the code "1". That makes them one
  // person with two registrations.
  return {
    ...rowOf(Entries, {
      EnId,
      EnCode: String(EnId % 10),
      EnFirstName: `Name${EnId}`,
      EnDivision: 'CL',
      EnClass: 'S1F',
    }),
    ...rowOf(Qualifications, { QuSession, QuTarget: Number(target), QuLetter: letter, QuScore: score, QuClRank: rank }),
  }
}

function bookOf(registrations: Registration[]): RegistrationBook {
  // With 20 targets a session, an offset of 17 still fits 3A, which comes to 20A, but not 5A,
  // which comes to 22A.
  const sessions = [1, 2].map((SesOrder) => rowOf(Session, { SesOrder, SesTar4Session: 20, SesAth4Target: 4 }))
  return {
    tournamentId: 1,
    sessions,
    clubs: [],
    classes: [],
    divisions: [],
    targetFaces: [],
    registrations,
    archers: new Map(),
    licences: new Map(),
    optedOut: new Set(),
    formerOpponents: new Map(),
  }
}

/** Archers 1 to 4 in the first session; 11, who is the first one again, in the second. */
const BOOK = bookOf([
  archer(1, 1, '3A', 300, 3),
  archer(2, 1, '3B', 500, 0),
  archer(3, 1, '5A', 0, 0),
  archer(4, 1, '', 400, 1),
  archer(11, 2, '3A'),
])

/** The places that a change gives, or the code and details of its refusal. */
function outcomeOf(change: BulkChange) {
  try {
    const changed = planBulkChange(BOOK, selectArchers(BOOK, change.filter), change)
    return Object.fromEntries(changed.map(({ EnId, QuTargetNo }) => [EnId, QuTargetNo]))
  } catch (error) {
    // An error without details makes the spread below throw, so an ordinary crash cannot pass for
    // a refusal.
    const { code, details } = error as { code: string; details: string[] }
    return [code, ...details].join(' ')
  }
}

// Archer 4 has target 0 and therefore stands before 3A. An empty list of ids sets no limit, while
// a list with an unknown id selects nobody.
test.each<[string, BulkChange['filter'], number[]]>([
  ['nothing', {}, [4, 1, 2, 3, 11]],
  ['an empty list', { enIds: [] }, [4, 1, 2, 3, 11]],
  ['a list of nobody', { enIds: [0] }, []],
  ['targets', { session: 1, targetFrom: 3, targetTo: 3 }, [1, 2]],
  ['a category', { division: 'CL', class: 'S2F' }, []],
])('a filter of %s', (_, filter, ids) => {
  expect(selectArchers(BOOK, filter).map(({ EnId }) => EnId)).toEqual(ids)
})

const first = { session: 1 }

// 10005A is session 1, target 0005 and letter A. When the whole session shifts, 1 may take 5A
// because 3 leaves it for 7A; when 1 and 2 move alone, 3 still stands there. Archer 4 has no
// target to shift and is missing from the result.
test.each<[BulkChange, unknown]>([
  [
    { op: 'shift-targets', filter: first, params: { offset: 2 } },
    { 1: '10005A', 2: '10005B', 3: '10007A' },
  ],
  [{ op: 'shift-targets', filter: { enIds: [1, 2] }, params: { offset: 2 } }, 'TARGET_TAKEN 5A'],
  [{ op: 'shift-targets', params: { offset: -3 } }, 'TARGET_BELOW_ONE'],
  [{ op: 'shift-targets', params: { offset: 17 } }, 'TARGET_OUTSIDE 22A'],
  [{ op: 'shift-targets', params: { offset: 0 } }, 'NOTHING_TO_DO'],
  [{ op: 'clear-targets', filter: { enIds: [3] } }, { 3: '' }],
  [
    { op: 'move-session', filter: { enIds: [2, 3] }, params: { session: 2 } },
    { 2: '', 3: '' },
  ],
  [{ op: 'move-session', filter: first, params: { session: 2 } }, 'ALREADY_REGISTERED NAME1'],
  [{ op: 'move-session', params: { session: 3 } }, 'BAD_SESSION'],
  [{ op: 'move-session' }, 'BAD_SESSION'],
  // The one without a rank comes last, however good; who has not shot stays.
  [
    { op: 'targets-from-ranking', filter: first, params: { startTarget: 9, perTarget: 2 } },
    { 4: '10009A', 1: '10009B', 2: '10010A' },
  ],
  [{ op: 'targets-from-ranking', filter: first, params: { startTarget: 5 } }, 'TARGET_TAKEN 5A'],
  [{ op: 'targets-from-ranking', filter: { enIds: [3] } }, 'NO_SCORES'],
  [{ op: 'participation', params: { flags: { indQual: null } } }, 'NOTHING_TO_DO'],
  [{ op: 'status', params: { status: 3 } }, 'BAD_STATUS'],
  [{ op: 'toString' }, 'UNKNOWN_OPERATION'],
])('%j comes to %j', (change, outcome) => {
  expect(outcomeOf(change)).toEqual(outcome)
})

test('flags that are not given stay', () => {
  // A false flag is a choice and writes 0; null is no choice, so its column keeps its value.
  const change = { op: 'participation', params: { flags: { teamQual: false, indQual: null } } }
  const [changed] = planBulkChange(BOOK, [BOOK.registrations[0]!], change)
  expect(changed).toEqual({ ...BOOK.registrations[0], EnTeamClEvent: 0 })
})
