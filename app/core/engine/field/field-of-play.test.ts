/*
 * Runs `generateFopPlan` on small made-up fields and compares the joined text of the segments and
 * the warnings. Each row gives the targets, the mode and what is expected.
 */
import { expect, test } from 'vitest'
import { archerOn, faceOf } from '../../../../tests/support/field'
import type { BoardArcher } from './board'
import { generateFopPlan, type PlanMode } from './field-of-play'

/** A target with an archer for each record. */
const target = (number: number, ...archers: Partial<BoardArcher>[]) => ({
  number,
  archers: archers.map((values, index) => archerOn(`${number}${'ABCD'[index]}`, values)),
})
const near = { EvDistance: '25', EnTargetFace: 3 }
/**
 * No common face comes of these, yet the distance is shared, so both targets still join as
 * `1-2@70`, and each gets its warning.
 */
const mixedFaces = [{ EnTargetFace: 3 }, {}, { EnTargetFace: 4 }]

// In the gap row targets 1 and 2 join although they hold one and two archers, while the empty
// target 3 makes 4 start anew. A target with several distances is left out of the text and parts
// its neighbours.
test.each<[name: string, targets: ReturnType<typeof target>[], mode: PlanMode, diTargets: string, warnings: string[]]>([
  ['nobody', [target(1), target(2)], 'standard', '', []],
  [
    'a gap',
    [target(1, {}), target(2, {}, {}), target(3), target(4, {})],
    'standard',
    '1-2@70@@5@122,4-4@70@@5@122',
    [],
  ],
  ['another distance', [target(21, {}), target(22, near)], 'standard', '21-21@70@@5@122,22-22@25@@1@40', []],
  [
    'several distances on a target',
    [target(1, {}), target(2, {}, { EvDistance: '50' }), target(3, {})],
    'standard',
    '1-1@70@@5@122,3-3@70@@5@122',
    ['Target 2: inconsistent distance'],
  ],
  [
    'faces that cannot share a butt',
    [target(1, ...mixedFaces), target(2, ...mixedFaces)],
    'standard',
    '1-2@70',
    ['Target 1: no homogeneous target face', 'Target 2: no homogeneous target face'],
  ],
  ['categories', [target(1, {}), target(2, {}, { EnSex: 0 })], 'expert', '1-1@70@CLS1FW@5@122,2-2@70@Mixed@5@122', []],
  [
    'a category without a face',
    [target(1, { EnTargetFace: 0 })],
    'expert',
    '1-1@70@CLS1FW@',
    ['Target 1: no homogeneous target face'],
  ],
])('plans a field with %s', (_, targets, mode, diTargets, warnings) => {
  expect(generateFopPlan(targets, { mode, faceOf })).toMatchObject({ diTargets, warnings })
})
