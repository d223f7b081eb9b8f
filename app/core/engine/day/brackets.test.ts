/*
 * Checks what the day's documents make of a bracket: matches, rounds, podium, medals, rankings,
 * ties, schedule, selection, workbook and score cards. A test builds a finals state in memory,
 * mostly enters results round by round, and has `detailOf` turn it into the `EventBracket` the
 * code under test reads; `eventOf` wraps that where a whole event is wanted. The slots in a detail
 * are the very objects of the state, not copies, while entrants are worked out when `detailOf`
 * runs. Ranks must therefore be settled before that call.
 */
import { expect, test } from 'vitest'
import { bracketOf, drawnBracketOf, enterSides, playRound } from '../../../../tests/support/brackets'
import { english } from '../../../../tests/support/document-context'
import type { FinalsState } from '../finals/bracket'
import type { EventBracket } from '../finals/bracket-detail'
import type { BracketEntrant } from '../finals/entrants'
import { targetKeypad } from '../finals/keypad'
import { withPlaces } from '../finals/places'
import { phaseName } from '../finals/round-names'
import { pendingTies } from '../finals/seeding'
import { type BracketEvent, bracketMatches, bracketRounds } from './bracket-matches'
import { finalsSchedule } from './finals-days'
import { type CardChoice, matchCards } from './match-cards'
import type { ScheduleRow } from './match-times'
import { medalTable } from './medals'
import { resultsWorkbook } from './results-workbook'
import { selectionRanking } from './selection-ranking'
import { eventRanking, finalStandings, podium } from './standings'
import { tieGroups } from './ties'

const { t } = english

/**
 * Without `place`, since `withPlaces` works it out from the ranks after a test has changed them.
 */
type Entrant = Omit<BracketEntrant, 'place'>

/** Archer 101 is "ARCHER 1", of the first club, like every third. */
const entrantsOf = ({ individuals }: FinalsState) =>
  [...individuals].map(([id, row]) => ({
    id,
    rank: row.IndRank,
    so: row.IndSO,
    finalRank: row.IndRankFinal,
    irm: 0,
    irmFinal: 0,
    tiebreak: '',
    code: `L${id}`,
    familyName: 'Archer',
    givenName: String(id - 100),
    withdrawn: false,
    clubCode: `C${id % 3}`,
    club: `Club ${id % 3}`,
    clubName: '',
    score: 700 - id,
    gold: 0,
    xnine: 0,
    hits: 72,
  }))

/**
 * `change` gets each entrant as built and returns only the fields to replace. It runs before
 * `withPlaces`, so altered ranks also count for the places.
 */
function detailOf(state: FinalsState, change: (entrant: Entrant) => Partial<Entrant> = () => ({})) {
  const { team, event, finals, individuals } = state
  const changed = entrantsOf(state).map((entrant): Entrant => ({ ...entrant, ...change(entrant) }))
  const entrants = withPlaces(changed, event.EvShootOff === 1)
  // Ties come from the rows in `individuals`, not from the changed entrants: a rank altered
  // through `change` makes no tie here. A test that needs one has to write to the state itself.
  // Once the shoot-off is marked as settled, none are pending.
  const ties = event.EvShootOff ? [] : pendingTies(event, individuals)
  const detail: EventBracket = {
    team,
    event,
    entrants,
    pendingTies: ties,
    keypad: targetKeypad(),
    finals: [...finals.values()],
  }
  return detail
}

/**
 * The overrides come last and win over what is taken from the detail. `pendingTies` is 0 here even
 * if the detail holds ties.
 */
const eventOf = (detail: EventBracket, event: Partial<BracketEvent> = {}): BracketEvent => ({
  code: detail.event.EvCode,
  name: 'Recurve Men',
  team: detail.team,
  parent: '',
  status: 'running',
  detail,
  pendingTies: 0,
  numQualified: detail.event.EvNumQualified,
  isPlayed: true,
  ...event,
})

/**
 * Unless told otherwise, a row has a target but neither day nor time: the zero date and the null
 * stand for unplanned. It belongs to the individual event MAIN and lasts 20 minutes.
 */
const row = (FSMatchNo: number, FSTarget: string, date = '0000-00-00', time: string | null = null): ScheduleRow => ({
  FSEvent: 'MAIN',
  FSTeamEvent: 0,
  FSMatchNo,
  FSTarget,
  FSScheduledDate: date,
  FSScheduledTime: time,
  FSLetter: '',
  FSScheduledLen: 20,
})

/**
 * Plays a bracket to its end, whatever its size.
 */
const played = (start: number, archers: number) => {
  const state = drawnBracketOf(start, archers)
  // From the largest round down, because each round fills the sides of the following one. Phase 1
  // is the bronze match and 0 the final, so both come after the semi-finals at 2.
  for (const phase of [64, 32, 16, 8, 4, 2, 1, 0]) playRound(state, phase)
  return state
}

// Six archers in a bracket for eight leave the two best seeds without opponents, in matches 8 and
// 14.
test('a match tells a bye from a walkover, and who is out', () => {
  const state = drawnBracketOf(4, 6)
  // L and K both count 10 and J counts 9, so the first side wins both ends by 30 to 27. That makes
  // 4 set points, not yet enough to win, and the match stays live.
  enterSides(state, 10, [{ arrows: 'LLLKKK' }, { arrows: 'JJJJJJ' }])
  enterSides(state, 12, [{ arrows: '' }, { arrows: '', irm: 10 }])
  const matches = bracketMatches(detailOf(state))
  // Match 6 is ready because the walkover in 12 and the bye in 14 have given it both sides. Match
  // 4 has only the one from the bye in 8 and waits for 10. The medal matches have nobody yet.
  expect(matches.map(({ matchNo, status, won, a, b }) => [matchNo, status, won, a.bye, b.irm])).toEqual([
    [8, 'bye', 'bye', true, 0],
    [10, 'live', undefined, false, 0],
    [12, 'done', 'walkover', false, 10],
    [14, 'bye', 'bye', true, 0],
    [4, 'waiting', undefined, false, 0],
    [6, 'ready', undefined, false, 0],
    [2, 'empty', undefined, false, 0],
    [0, 'empty', undefined, false, 0],
  ])
  // With sets, `score` holds the set points, 2 + 2 = 4, while `total` holds the arrows, 6 × 10 =
  // 60.
  expect(matches[1]!.a).toMatchObject({ name: 'ARCHER 5', seed: 5, score: 4, total: 60, setPoints: '2|2' })
  expect(matches.at(-1)!.a).toMatchObject({ id: 0, name: '', club: '' })
})

// The letter is printed only where a target has several places in use at the same time: 5A and 5C
// together give "5A / 6A", whereas 5A alone on its target gives "5".
test.each([
  ['one opponent each', ['0005', '0006'], [], '5 / 6'],
  ['both on one target', ['0005A', '0005B'], [], '5A / 5B'],
  ['two matches on a pair of targets', ['0005A', '0006A'], ['0005C', '0006C'], '5A / 6A'],
  ['one place of each in use', ['0005A', '0006A'], ['0007A', '0008A'], '5 / 6'],
])('where a match is shot: %s', (_, own, others, target) => {
  // Slots count up from 8, so `own` are the two sides of match 8 and `others` those of match 10,
  // all at one time.
  const places = [...own, ...others].map((place, slot) => ({
    ...row(8 + slot, place.slice(0, 4), '2026-05-16', '14:30:00'),
    FSLetter: place,
  }))
  // Others shoot there at another time.
  const later = { ...places[0]!, FSLetter: '0005D', FSScheduledTime: '15:30:00', FSMatchNo: 4 }
  expect(bracketMatches(detailOf(drawnBracketOf(4, 8)), [...places, later])[0]!.target).toBe(target)
  // Who has a bye is not sent anywhere.
  expect(bracketMatches(detailOf(drawnBracketOf(4, 7)), places)[0]).toMatchObject({ target: '', time: '' })
})

// Match 8 takes day and time from its second side, as the first has none. Match 10 has a row for
// one side only and shows that target alone. The row for 12 is of a team event and must not reach
// this individual one.
test('a match has its targets, and its day and time by whichever side has them', () => {
  const schedule = [
    ...[row(8, '0005'), row(9, '0005', '2026-05-16', '14:30:00'), row(10, '12B')],
    { ...row(12, '0001'), FSTeamEvent: 1 },
  ]
  const [first, second, third] = bracketMatches(detailOf(drawnBracketOf(4, 8)), schedule)
  expect(first).toMatchObject({ target: '5 / 5', date: '2026-05-16', time: '14:30', len: 20 })
  expect(second).toMatchObject({ target: '12B', date: '', time: '' })
  expect(third).toMatchObject({ target: '', len: 0 })
})

// The last name stands for the bronze match and the final together, since `bracketRounds` joins
// phases 1 and 0.
test.each([
  [24, 56, {}, ['1/24 finals', '1/16 finals', '1/8 finals', 'Quarter-finals', 'Semi-finals', 'Gold medal match']],
  [2, 4, { EvWinnerFinalRank: 5 }, ['Semi-finals', 'Match for place 5']],
  [1, 2, {}, ['Gold medal match']],
])('the rounds of a bracket from 1/%i are called as people do', (start, archers, event, names) => {
  const rounds = bracketRounds(bracketMatches(detailOf(drawnBracketOf(start, archers, { event }))))
  expect(rounds.map((round) => phaseName(round, t))).toEqual(names)
  const { medals, matches } = rounds.at(-1)!
  // The final, match 0, stands before the bronze one, match 2, although `bracketMatches` lists
  // them the other way round. A bracket of two archers has no bronze match at all.
  expect([medals, matches.map(({ matchNo }) => matchNo)]).toEqual([true, start > 1 ? [0, 2] : [0]])
})

// Before the draw the podium follows the qualification. Afterwards that no longer counts, so it is
// empty until a medal match is decided.
test('the podium names final ranks alone once its bracket is drawn, without who was disqualified', () => {
  const names = (detail: EventBracket) => podium({ detail }).map(({ rank, name }) => `${rank} ${name}`)
  expect(names(detailOf(bracketOf(2, 4)))).toEqual(['1 ARCHER 1', '2 ARCHER 2', '3 ARCHER 3', '4 ARCHER 4'])
  const state = drawnBracketOf(2, 4)
  expect(names(detailOf(state))).toEqual([])
  playRound(state, 2)
  playRound(state, 1)
  // Only the bronze match has been played, which settles places 3 and 4 and leaves 1 and 2 open.
  expect(names(detailOf(state))).toEqual(['3 ARCHER 3', '4 ARCHER 4'])
  // Code 15 takes the place away and ARCHER 4 moves up to third; code 5 leaves him his place.
  expect(names(detailOf(state, ({ id }) => ({ irmFinal: id === 103 ? 15 : 5 })))).toEqual(['3 ARCHER 4'])
})

// Three archers share rank 2 with 530 points. Nine golds put ARCHER 3 second; the other two have
// three golds each and stay level, both third.
test('golds part on the podium who would shoot off for a bracket that nobody draws', () => {
  const golds: Record<number, number> = { 102: 3, 103: 9, 104: 3 }
  const detail = detailOf(bracketOf(2, 4), ({ id }) =>
    id === 101 ? {} : { rank: 2, so: 2, score: 530, gold: golds[id]! },
  )
  const ranks = podium({ detail }).map(({ rank, name }) => `${rank} ${name}`)
  expect(ranks).toEqual(['1 ARCHER 1', '2 ARCHER 3', '3 ARCHER 2', '3 ARCHER 4'])
})

// Clubs follow from the id modulo 3: 101 and 104 are of Club 2, 102 of Club 0, 103 of Club 1.
test('medals go to clubs, and equal ones share a rank', () => {
  const main = eventOf(detailOf(played(2, 4)))
  // Exchanges first and second, so Club 0 and Club 2 end with a gold and a silver each. The index
  // is the old final rank, hence the unused 0 in front.
  const swapped = eventOf(detailOf(played(2, 4), ({ finalRank }) => ({ finalRank: [0, 2, 1, 3, 4][finalRank]! })))
  // An event with a parent gives no medals, so only two events have medallists below.
  const places = eventOf(main.detail, { parent: 'MAIN' })
  const { table, medallists } = medalTable([main, swapped, places])
  // All three clubs have two medals, yet Club 1 is third: golds and silvers outweigh the total.
  // After two clubs sharing rank 1 comes rank 3, not 2.
  expect(table.map(({ rank, name, gold, silver, bronze, total }) => [rank, name, gold, silver, bronze, total])).toEqual(
    [
      [1, 'Club 0', 1, 1, 0, 2],
      [1, 'Club 2', 1, 1, 0, 2],
      [3, 'Club 1', 0, 0, 2, 2],
    ],
  )
  expect(medallists.map(({ podium }) => podium.length)).toEqual([3, 3])
})

test('the medal of a composed team goes to the club of its archers, where all have the same, and that of a region to it', () => {
  const member = (club: string) => ({ id: 7, familyName: 'Petit', givenName: 'Zoé', clubCode: club, clubName: club })
  // By final rank: the first team is all of Annecy, the second is mixed and keeps its own name.
  // The third is not composed, so it keeps its name too, although its archer is of Annecy.
  const clubs: Record<number, string[]> = { 1: ['Annecy', 'Annecy'], 2: ['Annecy', 'Riom'], 3: ['Annecy'] }
  const teams = detailOf(played(2, 4), ({ finalRank }) => ({
    clubCode: `T${finalRank}`,
    clubName: `Team ${finalRank}`,
    members: (clubs[finalRank] ?? []).map(member),
    isComposed: finalRank < 3,
  }))
  const { table } = medalTable([eventOf(teams)])
  expect(table.map(({ name, gold, silver, bronze }) => [name, gold, silver, bronze])).toEqual([
    ['Annecy', 1, 0, 0],
    ['Team 2', 0, 1, 0],
    ['Team 3', 0, 0, 1],
  ])
})

// The numbers are the hours at which slots were last stored; the substitution is at 15:00. A
// semi-final stored at 17:00 was still shot by the former archer if the final was stored at 14:00,
// or if its other side was stored at 13:00.
test.each<[string, Record<number, number>, string]>([
  ['both sides of a semi-final are corrected after the final', { 4: 17, 5: 17, 0: 14, 1: 14 }, 'N7 N7'],
  ['one side of a semi-final is corrected after the final', { 4: 17, 5: 13, 0: 16, 1: 16 }, 'N7 N8'],
  ['who came in loses the final without a point', { 4: 13, 5: 13, 0: 16, 1: 9 }, 'N7 N8'],
])('a team is named as it shot each match where %s', (_name, hours, shooters) => {
  const state = played(2, 4)
  // Only the third case has 9 here: the loser's slot is emptied, so its early hour must not make
  // the final look shot before the substitution.
  if (hours[1] === 9) Object.assign(state.finals.get(1)!, { FinScore: 0, FinSetScore: 0, FinArrowstring: '' })
  const [former, successor] = [7, 8].map((id) => ({
    id,
    familyName: `N${id}`,
    givenName: '',
    clubCode: '',
    clubName: '',
  }))
  // N7 left and N8 came in his stead; `members` below holds only who is in the team now.
  const replaced = [{ ...former!, comes: 8, at: '2026-05-16 15:00:00' }]
  const detail = detailOf(state, () => ({ members: [successor!], replaced }))
  for (const slot of detail.finals) {
    // Slots without an hour of their own count as stored at 13:00, before the substitution.
    slot.FinDateTime = `2026-05-16 ${String(hours[slot.FinMatchNo] ?? 13).padStart(2, '0')}:00:00`
  }
  const matches = bracketMatches(detail)
  const shot = [4, 0].flatMap((number) => matches.filter(({ matchNo }) => matchNo === number))
  // Every entrant was given the same members and substitution, so both sides must show the same
  // names.
  expect(shot.map(({ a }) => a.club).join(' ')).toBe(shooters)
  expect(shot.map(({ b }) => b.club).join(' ')).toBe(shooters)
})

test('an event is ranked by its qualification, whoever has no rank last, and teams come with their archers', () => {
  const person = { id: 7, code: 'L7', familyName: 'Petit', givenName: 'Zoé', clubCode: '', clubName: '' }
  const archer = { ...person, score: 600, gold: 1, xnine: 0 }
  // Rank 0 means no rank: ARCHER 1 goes to the end, and the others move to 1, 2 and 3.
  const detail = detailOf(bracketOf(2, 4), ({ id }) => ({
    rank: id === 101 ? 0 : id - 101,
    ...(id === 102 && { subTeam: 2, members: [archer], archers: [{ ...archer, counted: false }] }),
  }))
  const ranking = eventRanking(detail)
  expect(ranking.map(({ rank, name }) => [rank, name])).toEqual([
    [1, 'Club 0 2'],
    [2, 'ARCHER 3'],
    [3, 'ARCHER 4'],
    [0, 'ARCHER 1'],
  ])
  expect(ranking[0]).toMatchObject({ club: 'PETIT Zoé', archers: [{ name: 'PETIT Zoé', counted: false }] })
  // Nothing is drawn, so there are no final places yet.
  expect(finalStandings(detail)).toEqual([])
})

test('whoever is disqualified after the draw has no place any more, and those behind him move up', () => {
  // Sets the code of the qualification, not `irmFinal`: it must cost him the final place, too.
  const detail = detailOf(played(2, 4), ({ id }) => ({ irm: id === 102 ? 15 : 0 }))
  const placesIn = (standings: { rank: number; name: string }[]) => standings.map(({ rank, name }) => `${rank} ${name}`)
  expect(placesIn(finalStandings(detail))).toEqual(['1 ARCHER 1', '2 ARCHER 3', '3 ARCHER 4'])
  // The ranking still lists him, last and with rank 0, where the final standings leave him out.
  expect(placesIn(eventRanking(detail))).toEqual(['1 ARCHER 1', '2 ARCHER 3', '3 ARCHER 4', '0 ARCHER 2'])
})

test('ties to settle name whoever stands in them', () => {
  const state = bracketOf(2, 5)
  // Written to the state, because `detailOf` reads pending ties from there. The bracket takes
  // four, so a tie on places 4 and 5 decides who gets in and needs a shoot-off.
  for (const id of [104, 105]) Object.assign(state.individuals.get(id)!, { IndRank: 4, IndSO: 4 })
  expect(tieGroups(detailOf(state))).toMatchObject([
    { rank: 4, places: [4, 5], shootOff: true, archers: [{ name: 'ARCHER 4' }, { name: 'ARCHER 5' }] },
  ])
})

// At 10:00 target 9 precedes 10, though its match has the higher number. The comparison is by
// number, with leading zeros dropped.
test('the days of the finals go by time and target, with warm-ups, and what has none comes last', () => {
  const [day, next] = ['2026-05-16', '2026-05-17']
  const schedule = [row(8, '0010', day, '10:00:00'), row(10, '0009', day, '10:00:00'), row(12, '3'), row(0, '1', next)]
  const warmup = { FwEvent: 'main', FwTeamEvent: 0, FwDay: day, FwTime: '09:30:00', FwTargets: '1-4', FwDuration: 15 }
  const events = [eventOf(detailOf(drawnBracketOf(4, 8)))]
  const warmups = [{ ...warmup, FwOptions: '' }]
  const days = finalsSchedule(events, schedule, { warmups })
  expect(days.map(({ date, slots }) => [date, slots.map(({ time, target }) => `${time} ${target}`)])).toEqual([
    [day, ['09:30 1-4', '10:00 9', '10:00 10']],
    [next, [' 1']],
    ['', [' 3']],
  ])
  expect(finalsSchedule(events, schedule, { day: next })).toHaveLength(1)
})

// L counts 10 and J 9: LJ averages 19 / 2 = 9.5 and LLLLJ 49 / 5 = 9.8. ARCHER 2 has no arrows and
// so no average.
test('a selection weighs qualification, arrows and final rank; fewer points are better', () => {
  const detail = detailOf(bracketOf(2, 3), ({ id }) => ({ finalRank: [2, 1, 3][id - 101]! }))
  const shot = new Map([
    [101, 'LJ'],
    [103, 'LLLLJ'],
  ])
  // Replaces all slots, so that these arrows are the only ones counted. The fresh slot merely
  // lends its other columns.
  detail.finals = [...shot].map(([FinAthlete, FinArrowstring]) => {
    const [slot] = drawnBracketOf(2, 4).finals.values()
    return { ...slot!, FinAthlete, FinArrowstring }
  })
  const rows = selectionRanking(detail)
  // The points fit weights of 0.4, 0.2 and 0.4 for qualification, arrows and final rank: ARCHER 1
  // has 0.4 × 1 + 0.2 × 2 + 0.4 × 2 = 1.6. Without an average, the arrows add nothing: 0.4 × 2 +
  // 0.4 × 1 = 1.2.
  expect(
    rows.map(({ place, name, average, averageRank, points }) => [place, name, average, averageRank, points]),
  ).toEqual([
    [1, 'ARCHER 2', undefined, undefined, 1.2],
    [2, 'ARCHER 1', 9.5, 2, 1.6],
    [3, 'ARCHER 3', 9.8, 1, 2.6],
  ])
  // With all weights at 0 there is nothing to rank by, so no place is given.
  const [, second] = selectionRanking(detail, { qual: 0, arrow: 0, rank: 0 })
  expect(second).toMatchObject({ place: undefined, name: 'ARCHER 2' })
})

test('the workbook has each match with its round and winner, and as many distances as it may hold', () => {
  const events = [eventOf(detailOf(drawnBracketOf(4, 8)))]
  // This map holds the slots of the event already built, so the result entered here shows up in
  // the workbook.
  enterSides(
    { ...drawnBracketOf(4, 8), finals: new Map(events[0]!.detail.finals.map((slot) => [slot.FinMatchNo, slot])) },
    8,
    [{ score: 6 }, { score: 2 }],
    'result',
  )
  const sheets = resultsWorkbook({ participants: [], quals: new Map(), distances: 10, events, schedule: [], t })
  const [, qualification, rankings, , matches] = sheets
  // Ten distances are asked for, but the columns stop at D8.
  expect(qualification!.columns.map(({ header }) => header)).toEqual(expect.arrayContaining(['D1', 'D8']))
  expect([qualification!.columns.length, rankings!.rows.length]).toEqual([16, 8])
  // Four quarter-finals and the one semi-final that ARCHER 1 has reached; matches with nobody in
  // them are left out.
  expect(matches!.rows).toHaveLength(5)
  expect(matches!.rows[0]).toMatchObject({ phase: 'Quarter-finals', a: 'ARCHER 1', scoreA: 6, winner: 'ARCHER 1' })
  expect(matches!.rows.at(-1)).toMatchObject({ phase: 'Semi-finals', a: 'ARCHER 1', b: '', scoreB: undefined })
})

// The byes in 8 and 14 never get a card. "next" takes the earliest round still to be shot, the two
// medal matches together with the final first. A number asks for one phase, and 1 gives the bronze
// match alone.
test.each<[played: number[], CardChoice, matches: number[]]>([
  [[], 'next', [10, 12]],
  [[4], 'next', [4, 6]],
  [[4, 2], 'next', [0, 2]],
  [[4, 2, 1, 0], 'next', []],
  [[], 'all', [10, 12, 4, 6, 2, 0]],
  [[], 4, [10, 12]],
  [[4], 1, [2]],
])('after the rounds %j, "%s" has cards for the matches %j', (rounds, choice, matches) => {
  const state = drawnBracketOf(4, 6)
  for (const phase of rounds) playRound(state, phase)
  const cards = matchCards([eventOf(detailOf(state))], [], choice)
  expect(cards.map(({ match }) => match.matchNo)).toEqual(matches)
})
