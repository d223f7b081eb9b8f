/*
 * Checks how stored matches and their schedule are joined into one row per match, how typed
 * changes are gathered for sending, and how places used twice are found. The small builders at the
 * top fill in whole rows, so that each test names only what matters to it.
 */
import { expect, test } from 'vitest'
import type { FinalsGroup } from '../../../core/engine/finals/groups/finals-groups'
import { changedRows, doubledMatches, isBye, plannedMatches, type TypedMoment, typeMoment } from './occupancy'

const side = (matchNo: number, participantId: number | null, winLose = 0) => ({
  matchNo,
  phase: 2,
  participantId,
  participantCode: null,
  participantName: null,
  listedName: '',
  winLose,
  score: 0,
  setScore: 0,
  confirmed: 0,
  tie: 0,
  irmType: 0,
  eventCode: 'RM',
  groupCode: 'RM',
  groupLabel: 'Men',
  teamEvent: 0,
  targets: 2,
})
/**
 * All rows share one day and time, so two of them clash by target alone unless a test alters them.
 */
const row = (matchNo: number, target: string, teamEvent = 0) => ({
  eventCode: 'RM',
  teamEvent,
  matchNo,
  target,
  letter: '',
  date: '2027-06-13',
  time: '14:30',
})

const group = (code: string, entryCount: number) =>
  ({ code, type: 'individual', entryCount }) as FinalsGroup & { entryCount: number }

test('shows each match once, and sends what was changed with what stood there', () => {
  const [first, second] = plannedMatches({
    tournamentId: 1,
    targetCount: 24,
    groups: [group('RM', 4)],
    matches: [side(4, 1), side(5, 2), side(6, 3, 1), side(7, null)],
    // A team event may have the same code.
    schedule: [row(4, '0012'), row(5, '0013'), row(6, '0099', 1)],
  }) as [ReturnType<typeof plannedMatches>[0], ReturnType<typeof plannedMatches>[0]]
  // Sides 4 and 5 become one match under the even number 4. Its targets lose their leading zeros,
  // and that of side 5 is kept apart as otherTarget.
  expect(first).toMatchObject({ matchNo: 4, target: '12', otherTarget: '13', time: '14:30' })
  // Match 6 is a bye because side 6 has won and side 7 has nobody. Its target stays empty, as the
  // row on 0099 belongs to the team event.
  expect([isBye(first), isBye(second), second.target]).toEqual([false, true, ''])

  // The two changes to the first match must add up. The second goes back to its empty target, so
  // its entry must vanish and no row be sent for it.
  const typed = new Map<string, TypedMoment>()
  typeMoment(typed, first, { target: '14' })
  typeMoment(typed, first, { time: '15:00' })
  typeMoment(typed, second, { target: '3' })
  typeMoment(typed, second, { target: '' })
  const was = { target: '12', date: '2027-06-13', time: '14:30' }
  expect(changedRows([first, second], typed)).toEqual([
    { eventCode: 'RM', teamEvent: 0, matchNo: 4, target: '14', date: '2027-06-13', time: '15:00', was },
  ])
})

test('marks who shoots at the same time on a place of another event, but no match that is over or a bye', () => {
  const women = { eventCode: 'RW', groupCode: 'RW' }
  const occupancy = {
    tournamentId: 1,
    targetCount: 24,
    groups: [group('RM', 4), group('RW', 4)],
    matches: [
      ...[side(0, 7), side(1, 8), side(4, 1), side(5, 2), side(6, 3, 1), side(7, 4)],
      ...[side(4, 5), side(5, 6), side(6, null), { ...side(7, null), staysEmpty: true }].map((one) => ({
        ...one,
        ...women,
      })),
    ],
    schedule: [
      // Opponents may share a target without letters.
      ...[row(0, '0020'), row(1, '0020')],
      ...[row(4, '0012'), row(5, '0013'), row(6, '0014')],
      ...[
        { ...row(4, '0013'), ...women, letter: 'B' },
        { ...row(5, '0014'), ...women },
        { ...row(6, '0012'), ...women },
      ],
    ],
  }
  // Target 13 is shared by side 5 of RM and side 4 of RW, even though only one has a letter.
  // Targets 12 and 14 do not count: RW match 6 is a bye and RM match 6 is already won.
  expect([...doubledMatches(plannedMatches(occupancy), occupancy)]).toEqual(['0/RM/4', '0/RW/4'])
})

test('leaves out events that nobody has to shoot, as long as nothing is planned for them', () => {
  const planned = (archers: number, schedule = [row(6, '0012')]) => {
    const matches = [side(4, null), side(5, null), side(6, null), side(7, null)]
    const groups = [group('RM', 0), group('RW', archers)]
    return plannedMatches({ tournamentId: 1, targetCount: 24, groups, matches, schedule }).map(({ matchNo }) => matchNo)
  }
  // With no entries anywhere both matches stay. Once RW has 8 archers, the empty RM keeps only
  // match 6, which is planned; without a schedule it keeps none.
  expect([planned(0), planned(8), planned(8, [])]).toEqual([[4, 6], [6], []])
})
