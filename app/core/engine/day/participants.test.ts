/*
 * Tests the lists and documents of a competition day against a bundle of eight archers: rows,
 * places, start list, groups, head counts, target faces and Beursault cards. A new bundle is
 * created before each test, and the tests change it in memory. Most changes go through
 * archersWith, which then builds the rows anew, so later changes to the bundle show only after
 * another call of participantRows. The functions for groups, counts, faces and cards take both the
 * rows and the bundle, so the two have to belong together.
 */
import { beforeEach, expect, test } from 'vitest'
import { useDatabase } from '../../../../tests/support/databases'
import { createBundle } from '../../../../tests/support/document-context'
import { BEURSAULT_TYPE } from '../beursault/beursault'
import type { TournamentBundle } from '../tournaments/tournament.store'
import { beursaultCards } from './beursault-cards'
import { groupByCategory, groupByEvent } from './groups'
import { statistics } from './head-counts'
import { type ParticipantRow, participantRows, sessionList, targetSortKey } from './participants'
import { startListBySession } from './start-list'
import { targetFaceOrder } from './target-faces'

const db = useDatabase('sqlite')
let bundle: TournamentBundle
/**
 * Columns of the entry and of its qualification in one object, since a test rarely cares which of
 * the two tables holds a value.
 */
type Change = Partial<TournamentBundle['entries'][number] & TournamentBundle['qualifications'][number]>

beforeEach(async () => {
  bundle = await createBundle(db, { archers: 8 })
})

/** The archers, the first of them with other values. */
function archersWith(...changes: Change[]): ParticipantRow[] {
  // Changes go by position, and {} leaves an archer as created. Both rows get the whole change,
  // which is harmless because their columns differ by the prefix En or Qu. The qualification is
  // found by id and not by index, so the two lists need not have the same order.
  for (const [index, change] of changes.entries()) {
    Object.assign(bundle.entries[index]!, change)
    Object.assign(bundle.qualifications.find(({ QuId }) => QuId === bundle.entries[index]!.EnId)!, change)
  }
  return participantRows(bundle)
}

test('an archer has a name, a place and a club, whatever is missing', () => {
  // Without the complete name, the club's label falls back to CoName.
  bundle.countries[0]!.CoNameComplete = ''
  const shown = archersWith(
    { EnFirstName: 'Dupont', EnName: 'Léa', QuTarget: 12, QuLetter: 'a', EnSubClass: '1' },
    { EnFirstName: '', EnName: '', EnCode: 'MANUAL-1', QuTarget: 0, QuTargetNo: '2005', EnCountry: 0 },
    { QuTarget: 0, QuTargetNo: '', EnTargetFace: 7, EnDivision: 'ZZ' },
    { EnAthlete: 0 },
  )
  // Eight entries less the one with EnAthlete 0, who is no archer.
  expect(shown).toHaveLength(7)
  const [first, second, third] = shown
  // The sort key is 100 times the number plus the letter's place in the alphabet: 100 * 12 + 1 =
  // 1201. A target without a letter adds 0, so 5 gives 500 below.
  expect(first).toMatchObject({ name: 'DUPONT Léa', target: '12A', targetSort: 1201, club: "Arc Club d'Amboise" })
  expect(second).toMatchObject({ code: '', target: '5', targetSort: 500, club: '', clubCode: '' })
  expect(third).toMatchObject({ target: '', targetSort: targetSortKey(''), face: '', divisionLabel: 'ZZ' })
  // Entries without a qualification row still give a row, with zeros and an empty target in place
  // of the results.
  bundle.qualifications = []
  expect(participantRows(bundle)[0]).toMatchObject({ session: 0, target: '', score: 0, classRank: 0 })
})

test('an archer has the place that the results show: second starts take none, and a shoot-off counts', () => {
  const scores = { QuScore: 600, QuGold: 9, QuXnine: 1 }
  const [first, , third, , fifth] = archersWith(
    { ...scores, QuScore: 690, EnIndFEvent: 0 },
    {},
    scores,
    {},
    scores,
    {},
    { QuScore: 1 },
  )
  // The archer with 690 points has EnIndFEvent 0 and so gets 0, the sign for no place. The two
  // with equal scores behind share place 1, as if the 690 were not there.
  expect([first, third, fifth].map((archer) => archer!.classRank)).toEqual([0, 1, 1])
  // Settled places go before the scores: entries 4, 2 and 6 get 1, 2 and 3, which read in the
  // order 2, 4, 6 gives 2, 1, 3.
  bundle.settled_ranks = [4, 2, 6].map((index, place) => ({ IndId: bundle.entries[index]!.EnId, IndRank: place + 1 }))
  const settled = participantRows(bundle)
  expect([2, 4, 6].map((index) => settled[index]!.classRank)).toEqual([2, 1, 3])
})

test('the start list goes from target to target, from the first one of the session', () => {
  Object.assign(bundle.sessions[0]!, { SesFirstTarget: 3 })
  // Gives 6B, 6A and 4A, out of order on purpose, so that sorting by number and by letter both
  // show.
  const placed = [6, 6, 4].map((QuTarget, index) => ({ QuTarget, QuLetter: 'BAA'[index] }))
  const archers = archersWith(...placed, { QuSession: 0 }, ...Array(4).fill({ QuTarget: 0, QuTargetNo: '' }))
  const [session, none] = startListBySession(archers, { includeEmpty: true, sessions: sessionList(bundle) })
  // Targets 3 and 5 have nobody. 3 is listed because the session begins there, 5 because it lies
  // between two that are taken.
  expect(session!.targets.map(({ number, archers }) => [number, archers.map(({ target }) => target).join()])).toEqual([
    [3, ''],
    [4, '4A'],
    [5, ''],
    [6, '6A,6B'],
  ])
  expect([session!.name, session!.unplaced.length, none!.session]).toEqual(['Départ 1', 4, 0])
  // With nobody placed and no list of sessions given, there is no range to fill, so includeEmpty
  // adds no targets.
  const unplaced = archers.filter(({ target }) => !target)
  expect(startListBySession(unplaced, { session: 1, includeEmpty: true })).toMatchObject([{ targets: [] }])
})

test('categories and events come in the order of the competition, an unknown one last', () => {
  // A view order of 0 moves the men's class to the front, so the expected order can't come from
  // the alphabet.
  bundle.classes.find(({ ClId }) => ClId === 'S1H')!.ClViewOrder = 0
  bundle.event_class[0]!.EcSubClass = 'A'
  const archers = archersWith({ EnDivision: 'AA' }, {}, { EnSubClass: 'a' }, { EnIndFEvent: 0 })
  // AA would be first by its letters, but it is none of the competition's divisions and therefore
  // comes last.
  expect(groupByCategory(archers, bundle).map(({ label, archers }) => [label, archers.length])).toEqual([
    ['Arc classique · Senior 1 Homme', 4],
    ['Arc classique · Senior 1 Femme', 3],
    ['AA · Senior 1 Femme', 1],
  ])
  // The women's event now takes only subclass A, which the archer with a small a meets. The men's
  // loses the one with EnIndFEvent 0, leaving three of four.
  expect(groupByEvent(archers, bundle).map(({ code, archers }) => [code, archers.length])).toEqual([
    ['CLS1F', 1],
    ['CLS1H', 3],
  ])
})

test('an archer with two starts counts once, and archers without a licence each by themselves', () => {
  // Index 2 repeats the licence of index 0 in small letters with the same country, so these are
  // one archer. Indexes 4 and 6 have no licence and must not merge: the first category counts 0, 4
  // and 6, the second the other four.
  const { EnCode, EnCountry } = bundle.entries[0]!
  const again = { EnCode: EnCode.toLowerCase(), EnCountry }
  const archers = archersWith({}, {}, { ...again, QuSession: 2 }, {}, { EnCode: '' }, {}, { EnCode: '' })
  const counts = statistics(archers, bundle)
  expect(counts).toMatchObject({ archers: 7, entries: 8, divisions: [{ count: 7 }] })
  expect(counts.categories.map(({ count }) => count)).toEqual([3, 4])
  // Sessions count starts, not archers, so the one with two starts is in both and the sum is 8,
  // not 7.
  expect(counts.sessions).toEqual([
    { order: 1, count: 7 },
    { order: 2, count: 1 },
  ])
})

test('as many faces are ordered as hang, of one name and different kinds apart', () => {
  const [face] = bundle.target_faces
  // The second face keeps the name of the first but has another kind and size for distance 1. Only
  // its 122 cm face of distance 2 can be counted together with the first face.
  bundle.target_faces.push({ ...face!, TfId: 2, TfT1: 9, TfW1: 80, TfT2: 5, TfW2: 122 })
  const archers = archersWith({ EnTargetFace: 2 }, { EnTargetFace: 2 }, { EnTargetFace: 2 }, { EnTargetFace: 5 })
  const { lines, totals } = targetFaceOrder(archers, bundle, { coefficient: 1.5 })
  const told = lines.map(({ face, size, distances, archers, targets, quantity }) => [
    ...[face, size, distances.join(), archers],
    ...[targets, quantity],
  ])
  // Four on a target share one of 122 cm, which stays there for the second distance.
  expect(told).toEqual([
    ['—', 0, '1,2', 1, 1, 2],
    ['~Default', 80, '1', 3, 1, 5],
    ['~Default', 122, '1,2', 7, 2, 3],
  ])
  expect(totals.map(({ quantity }) => quantity)).toEqual([2, 5, 3])
  // A negative coefficient is not used; 1 takes its place.
  expect(targetFaceOrder(archers, bundle, { coefficient: -1 }).coefficient).toBe(1)
})

test('the card of a Beursault has the arrows of each zone, as far as the sums add up', () => {
  bundle.tournament!.ToType = BEURSAULT_TYPE
  Object.assign(bundle.sessions[0]!, { SesDtStart: '2026-05-16 00:00:00', SesLocation: 'Jardin' })
  const archers = archersWith(
    { QuTarget: 9, QuD1Hits: 30, QuD1Score: 80, QuD1Gold: 8, QuD1Xnine: 6 },
    { QuTarget: 9, QuLetter: 'B', QuD1Hits: 3, QuD1Score: 80 },
    { QuTarget: 10, QuD1Hits: 0, QuArrow: 0, QuD1Score: 0 },
    { QuTarget: 11 },
  )
  const cards = beursaultCards(archers, bundle, { session: 1, from: 9, to: 10 })
  // Of 30 arrows with 80 points, 8 fours and 6 threes make 14 arrows and 50 points. The other 16
  // arrows hold 30 points, so 14 are twos and 2 are ones. Three hits can't make 80 points, and the
  // third archer has no arrows, so both get null. Target 11 lies outside the range.
  expect(cards.map(({ zones, chapelets }) => [zones, chapelets])).toEqual([
    [{ 1: 2, 2: 14, 3: 6, 4: 8 }, 14],
    [null, null],
    [null, null],
  ])
  // A start at midnight stands for no time given, so the card leaves it empty.
  expect(cards[0]).toMatchObject({ place: 'Jardin', start: '', event: 'Arc classique Senior 1 Femme' })
})
