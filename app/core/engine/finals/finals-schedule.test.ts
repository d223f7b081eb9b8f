/*
 * Checks how planned and drawn matches are put into groups by kind, round and day, and how target
 * numbers are written as ranges. Rows go straight into the two functions, so no database is
 * needed.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { FinSchedule } from '../../db/schema/finals'
import { buildFinalsScheduleGroups, writeTargets } from './finals-schedule'

const grids = [2, 3, 8, 9, 10, 11].map((GrMatchNo) => ({ GrMatchNo, GrPhase: GrMatchNo < 4 ? 1 : 4 }))
const bracket = (FinEvent: string) => grids.map(({ GrMatchNo }) => ({ FinEvent, FinMatchNo: GrMatchNo }))
const planned = (FSMatchNo: number, values: object) =>
  rowOf(FinSchedule, { FSTournament: 1, FSTeamEvent: 0, FSEvent: 'RM', FSMatchNo, ...values })

test('the matches of a round and a day stand together, over all events', () => {
  // Repeated RM rows count once, and match 99 falls out because no grid gives its phase. Groups
  // come in the order in which their first entry was added.
  const groups = buildFinalsScheduleGroups({
    finals: [...bracket('RM'), ...bracket('RW'), ...bracket('RM'), { FinEvent: 'RM', FinMatchNo: 99 }],
    teamFinals: [{ TfEvent: 'RM', TfMatchNo: 8 }],
    grids,
    finSchedule: [
      planned(8, { FSTarget: '12', FSScheduledDate: '2026-05-17', FSScheduledTime: '14:00:00' }),
      planned(9, { FSTarget: '3', FSScheduledDate: '2026-05-17', FSScheduledTime: '09:30:00' }),
      planned(10, { FSTarget: 'B2', FSScheduledDate: '2026-05-17' }),
      planned(11, { FSTarget: '0012' }),
      // Not drawn yet.
      planned(3, { FSEvent: 'RX', FSTeamEvent: 1, FSTarget: '7', FSScheduledDate: '2026-05-17' }),
    ],
  })
  // Without `matches`, the values stand in the order teamEvent, phase, day, matchCount,
  // scheduledCount, startTime, targets. Match 10 has a day but no time, hence 2 scheduled of 3.
  const summary = groups.map(({ matches, ...group }) => Object.values(group))
  expect(summary).toEqual([
    [0, 1, '', 4, 0, '', []],
    [0, 4, '2026-05-17', 3, 2, '09:30', ['3', '12', 'B2']],
    [0, 4, '0000-00-00', 1, 0, '', ['0012']],
    [0, 4, '', 4, 0, '', []],
    [1, 4, '', 1, 0, '', []],
    [1, 1, '2026-05-17', 1, 0, '', ['7']],
  ])
})

test('targets are written without the zeros that they are kept with', () => {
  expect(writeTargets(['0001', '3', '0004', '0005', 'B2'])).toBe('1, 3–5, B2')
})
