/*
 * Checks how stored programme rows are read as lines and what editing a line gives back. One row
 * is built from defaults, read against a two-day competition and passed to the helpers, without a
 * database.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import type { SchedulerRow } from '../../db/schema'
import { Scheduler } from '../../db/schema/competition'
import {
  endOfLine,
  indentProgramLine,
  isInfoLine,
  outdentProgramLine,
  type ProgramLine,
  programLineChange,
  readProgramLines,
  updateProgramLineEndTime,
  updateProgramLineStartTime,
} from './programme-lines'

const DATES = { from: '2026-05-16', to: '2026-05-17' }
const read = (values: Partial<SchedulerRow>) =>
  readProgramLines(
    [rowOf(Scheduler, { SchTournament: 1, SchDay: '2026-05-16', SchStart: '08:30:00', SchOrder: 1, ...values })],
    DATES,
  )[0]!

// The line of 17 May 2025 moves to 2026 because that day lies within the competition; 17 June
// would fall outside it in 2026 as well, so it keeps its year. A filled SchDateStart wins over
// SchDay.
test.each<[Partial<SchedulerRow>, Partial<ProgramLine>]>([
  [{}, { uid: '2026-05-16 08:30:00 1', startTime: '08:30', sesType: 'Z' }],
  [{ SchUID: 'a' }, { uid: 'a' }],
  [{ SchStart: '00:00:00' }, { startTime: '' }],
  // Of last year's edition, and of none.
  [{ SchDay: '2025-05-17' }, { day: '2026-05-17' }],
  [{ SchDay: '2025-06-17' }, { day: '2025-06-17' }],
  [{ SchDay: '0000-00-00' }, { day: '' }],
  [{ SchDateStart: '2026-05-17 09:00:00' }, { day: '2026-05-17' }],
])('%j reads as %j', (row, line) => {
  expect(read(row)).toMatchObject(line)
})

// 23:30 and 90 minutes pass midnight, so the end wraps to 01:00.
test.each([
  [{ startTime: '23:30', durationMinutes: 90 }, '01:00'],
  [{ startTime: '08:00', durationMinutes: 0 }, ''],
  [{ startTime: '', durationMinutes: 90 }, ''],
])('%j ends at %j', (line, end) => {
  expect(endOfLine(line)).toBe(end)
})

test.each<[Partial<SchedulerRow>, boolean]>([
  [{ SchText: 'Bring a torch' }, true],
  [{ SchText: 'Bring a torch', SchTitle: 'Night shoot' }, false],
  [{ SchText: 'Bring a torch', SchSesType: 'F' }, false],
])('%j is information: %j', (row, isInfo) => {
  expect(isInfoLine(read(row))).toBe(isInfo)
})

test('a request says of a line only what was changed', () => {
  const line = read({ SchUID: 'a', SchTitle: 'Finals', SchSesType: 'F', SchTargets: '1-12' })
  expect(programLineChange(line, { ...line, title: 'Final' })).toEqual({ uid: 'a', title: 'Final' })
  // An emptied start is sent as midnight. It also counts as a move, so both stored moments are
  // cleared.
  expect(programLineChange(line, { ...line, startTime: '' })).toEqual({
    uid: 'a',
    startTime: '00:00:00',
    dateStart: '',
    dateEnd: '',
  })
})

test('a plain line is indented and moved', () => {
  const title = read({ SchTitle: 'Lunch', SchDuration: 60 })
  // Title becomes subtitle, then text; the third step finds no place beyond text and changes
  // nothing.
  const text = indentProgramLine(indentProgramLine(indentProgramLine(title)))
  expect(text).toMatchObject({ title: '', subtitle: '', text: 'Lunch' })
  expect(outdentProgramLine(outdentProgramLine(text))).toEqual(title)
  expect(endOfLine(updateProgramLineStartTime(title, '12:00'))).toBe('13:00')
  // From 08:30 to 10:00 is 90 minutes; an end at 08:00 would give -30 and is held at 0.
  expect(updateProgramLineEndTime(title, '10:00').durationMinutes).toBe(90)
  expect(updateProgramLineEndTime(title, '08:00').durationMinutes).toBe(0)
})
