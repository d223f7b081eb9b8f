/*
 * Checks the states of matches and rounds on brackets built in memory, then the sizes on offer,
 * the places still open and the names that need telling apart.
 */
import { expect, test } from 'vitest'
import { drawnBracketOf, enterSides, playRound } from '../../../../tests/support/brackets'
import { buildBracket, countLeft, currentRound, matchStatus, openPlaces } from './bracket-rounds'
import { bracketSizes, suggestedSize } from './bracket-sizes'
import { alikeWhenCut } from './entrant-names'

const shownOf = (state: Parameters<typeof buildBracket>[0]) =>
  buildBracket(state).map(({ named, matches }) => `${named}: ${matches.map(matchStatus).join(' ')}`)

test('a match shows what can be done with it; a walkover is no bye', () => {
  const state = drawnBracketOf(4, 6)
  expect(shownOf(state)).toEqual(['4: bye ready ready bye', '2: waiting waiting', '0: empty empty'])
  enterSides(state, 10, [{ arrows: 'LLL' }, { arrows: '' }])
  // The second side drops out without an arrow shot, so the first wins and moves up, which makes
  // the second semifinal ready. The match counts as done, not as a bye.
  enterSides(state, 12, [{ arrows: '' }, { arrows: '', irm: 10 }])
  expect(shownOf(state)).toEqual(['4: bye live done bye', '2: waiting ready', '0: empty empty'])
  expect(buildBracket(state).map(countLeft)).toEqual([1, 2, 2])
  // A semifinal can already be shot, but the live match in the earlier round comes first.
  expect(currentRound(buildBracket(state))?.phase).toBe(4)
})

test('the round being shot follows the matches, to the last one', () => {
  const state = drawnBracketOf(4, 8)
  // Phase 1 is the match for bronze, which is drawn within round 0. After it the gold match is
  // still open, and once that is won too, the last round stays current.
  const current = [4, 2, 1, 0].map((phase) => {
    playRound(state, phase)
    return currentRound(buildBracket(state))?.phase
  })
  expect(current).toEqual([2, 0, 0, 0])
})

test('a bracket is called by its own rounds, and two archers play for no bronze', () => {
  expect(buildBracket(drawnBracketOf(24, 56)).map(({ phase, named }) => [phase, named])).toEqual([
    [32, 24],
    [16, 16],
    [8, 8],
    [4, 4],
    [2, 2],
    [0, 0],
  ])
  expect(buildBracket(drawnBracketOf(1, 2)).map(({ matches }) => matches.length)).toEqual([1])
})

test.each([
  ['', false, '0 1 2 4 8 16 24 32 48 64'],
  ['fr', false, '0 1 2 4 7 8 14 16 24 32 48 64'],
  ['FR', true, '0 1 2 4 8 12 16'],
])('under the rules "%s", with teams: %s, brackets begin at %s', (locRule, team, phases) => {
  expect(
    bracketSizes(locRule, team)
      .map(({ phase }) => phase)
      .join(' '),
  ).toBe(phases)
})

// Three archers need the four places of phase 2. Sizes such as 24 are passed over because they
// give byes even to a full bracket, and 200 archers get the largest there is.
test.each([
  [1, false, undefined],
  [2, false, 1],
  [3, false, 2],
  [65, false, 64],
  [200, false, 64],
  [40, true, 16],
])('%i ranked, with teams: %s, suggest a start at %s', (ranked, team, phase) => {
  expect(suggestedSize(ranked, team)?.phase).toBe(phase)
})

// In the second row the two fifths take places 5 and 6. Five have a rank and three are left, so of
// places 1 to 8 only 3, 4 and 8 stay open.
test.each([
  [[1, 2, 3, 4, 5, 5, 7, 8], ''],
  [[1, 2, 0, 0, 5, 5, 7, 0], '3–4, 8'],
  [[1, 2, 3, 4, 0], '5'],
])('with the final ranks %j, the places left are %j', (ranks, places) => {
  const entrants = ranks.map((finalRank, index) => ({ rank: index + 1, place: index + 1, finalRank, irmFinal: 0 }))
  expect(openPlaces(entrants)).toBe(places)
  // Somebody with a final status other than 0 no longer waits for a place, so the answer stays the
  // same.
  expect(openPlaces([...entrants, { rank: 9, place: 9, finalRank: 0, irmFinal: 15 }])).toBe(places)
})

test('only names that would read alike where they are cut are told apart by their ends', () => {
  const team = (club: string, subTeam = 0) => ({ club, subTeam, members: [] })
  const archer = (familyName: string, givenName: string) => ({ familyName, givenName })
  const alike = (...entrants: Parameters<typeof alikeWhenCut>[0]) => [...alikeWhenCut(entrants)]
  const [blois, riom] = ['Arc Club de Blois', 'Arc Club de Riom']
  expect(alike(team(blois), team(riom), team('Riverside Archery Club'), team('Riom', 1), team('Riom', 2))).toEqual([
    blois,
    riom,
  ])
  // Luc and Léa share an initial and the start of their family names; Anne's initial already sets
  // her apart.
  const brothers = [archer('Chevallier-Martin', 'Luc'), archer('Chevallier-Morin', 'Léa')]
  expect(alike(archer('Chevallier-Martin', 'Anne'), archer('Dupont', 'Léa'), ...brothers)).toEqual([
    'CHEVALLIER-MARTIN L.',
    'CHEVALLIER-MORIN L.',
  ])
})
