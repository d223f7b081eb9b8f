/*
 * Follows the second seed, 102, through the stages of a small bracket and compares everybody's
 * places once a status has hit him. A stage builds the state, and its ranks become plain rows. The
 * status is laid over his row or, as `inMatch`, entered in the match that he loses. `withPlaces`
 * then yields two strings, qualification places and final places, both in the order of the rows.
 */
import { describe, expect, test } from 'vitest'
import { bracketOf, drawnBracketOf, enterSides } from '../../../../tests/support/brackets'
import { type FinalsState, isIn, matchesOf, winnerOf } from './bracket'
import { type Ranked, withPlaces } from './places'

/** Lets somebody win the match that he stands in; the other one may get a status there. */
function win(state: FinalsState, id: number, irm = 0) {
  // The semi-finals are searched first, then bronze, then gold, so calling this again for the same
  // archer wins his next undecided match. It fails where he has none.
  const match = [2, 1, 0].flatMap((phase) => matchesOf(state, phase)).find((one) => isIn(one, id) && !winnerOf(one))!
  const sides = match.map(({ FinAthlete }) =>
    FinAthlete === id ? { arrows: 'LLLLLLLLL' } : { arrows: 'JJJJJJJJJ', irm },
  )
  enterSides(state, match[0].FinMatchNo, sides)
}

/** Five for a bracket of four, and where the second of them is by now. */
const STAGES = {
  'before the cut': (team: boolean) => bracketOf(2, 5, { team }),
  'after the draw': (team: boolean) => drawnBracketOf(2, 5, { team }),
  'after a lost match': (team: boolean, irm?: number) => {
    const state = drawnBracketOf(2, 5, { team })
    win(state, 103, irm)
    return state
  },
  'after a won match': (team: boolean) => {
    const state = drawnBracketOf(2, 5, { team })
    win(state, 102)
    return state
  },
  'after the podium': (team: boolean, irm?: number) => {
    const state = drawnBracketOf(2, 5, { team })
    // Both semi-finals have to be decided before 103 can win: only then do he and 104 stand in the
    // bronze match.
    for (const id of [101, 102, 103]) win(state, id)
    // By a status in the final, he comes second.
    if (irm) win(state, 101, irm)
    else win(state, 102)
    return state
  },
}
type Stage = keyof typeof STAGES

/** Under the results, in the registrations or in the last match that he loses. */
type Status = Partial<Ranked> & { inMatch?: number }

describe.each([
  ['archers', false],
  ['teams', true],
])('%s', (_kind, team) => {
  const placesAt = (stage: Stage, { inMatch, ...status }: Status) => {
    const { event, individuals } = STAGES[stage](team, inMatch)
    // Only the row of 102 takes the status. A status from a match never reaches `irm` or
    // `irmFinal` here; it shows only through the final rank that the bracket gave.
    const rows = [...individuals].map(([id, { IndRank, IndRankFinal }]) => ({
      rank: IndRank,
      finalRank: IndRankFinal,
      irm: 0,
      irmFinal: 0,
      withdrawn: false,
      ...(id === 102 && status),
    }))
    const places = withPlaces(rows, event.EvShootOff === 1)
    return [places.map(({ place }) => place), places.map(({ finalRank }) => finalRank)].map((all) => all.join(' '))
  }

  // Without 102 the others close up: third becomes 3 - 1 = 2, while he himself gets 0.
  const [all, without] = ['1 2 3 4 5', '1 0 2 3 4']
  const [none, onlyLast] = ['0 0 0 0 0', '0 0 0 0 5']
  // The fifth ends fourth even while the bracket is open: four are still in it, 0 + 4 < 5 leaves
  // room for them all, and one of them is out, so 5 - 1 = 4.
  const disqualified = {
    'before the cut': [without, none],
    'after the draw': [without, '0 0 0 0 4'],
    'after a lost match': [without, '0 0 0 0 4'],
    'after a won match': [without, '0 0 0 0 4'],
    'after the podium': [without, '1 0 2 3 4'],
  }
  // The stage before the cut is absent because it differs: there a withdrawn archer loses his
  // place, and a retired one does not.
  const keepsAll = {
    'after the draw': [all, onlyLast],
    'after a lost match': [all, onlyLast],
    'after a won match': [all, onlyLast],
    'after the podium': [all, '2 1 3 4 5'],
  }

  test.each<[string, Status, Partial<Record<Stage, string[]>>]>([
    ['retired', { irm: 5 }, { 'before the cut': [all, none], ...keepsAll }],
    ['did not start', { irm: 10 }, disqualified],
    ['disqualified', { irm: 15 }, disqualified],
    ['disqualified for his behaviour', { irm: 20 }, disqualified],
    ['withdrawn', { withdrawn: true }, { 'before the cut': [without, none], ...keepsAll }],
    [
      'did not start in a match',
      { inMatch: 10 },
      { 'after a lost match': [all, onlyLast], 'after the podium': [all, '1 2 3 4 5'] },
    ],
    [
      'disqualified in a match',
      { inMatch: 15 },
      { 'after a lost match': [all, '0 4 0 0 5'], 'after the podium': [all, '1 2 3 4 5'] },
    ],
  ])('%s', (_name, status, stages) => {
    for (const [stage, places] of Object.entries(stages)) {
      // The stage stands in both arrays so that a failure tells which one it was.
      expect([stage, ...placesAt(stage as Stage, status)]).toEqual([stage, ...places])
    }
  })
})
