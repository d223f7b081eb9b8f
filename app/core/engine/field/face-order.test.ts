/*
 * Checks how many faces `faceOrder` asks for: those pinned up at the start, the spares, and the
 * total with its margin. `placed` fills targets from 1 upwards, `waiting` makes archers without a
 * place, and both go into one count. The last test covers `readFace`, whose layouts decide the
 * default rates.
 */
import { expect, test } from 'vitest'
import { archerOn, faceOf, targetFaces, targets } from '../../../../tests/support/field'
import { faceOrder } from './face-order'
import { createFaceResolver, readFace } from './faces'

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

/** So many archers at one face, four on each target. */
const placed = (count: number, EnTargetFace: number) =>
  upTo(count).map((index) => archerOn(`${1 + Math.floor(index / 4)}${'ABCD'[index % 4]}`, { EnTargetFace }))
const waiting = (count: number, EnTargetFace: number) => upTo(count).map(() => archerOn('', { EnTargetFace }))

const DEFAULTS = { rates: {}, margin: 10 }

// Twelve archers at face 4 start with 12 and need two spares each: (12 + 24) × 1.1 = 39.6, so 40.
// Ten at face 1 share three butts, and the extra face for every ten butts or part of them makes
// one spare: 4 × 1.1 = 4.4, so 5. A rate of 0 is kept and does not fall back on the default.
test.each<
  [archers: number, face: number, waiting: number, settings: object, start: number, spare: number, total: number]
>([
  [10, 1, 0, {}, 3, 1, 5],
  [8, 2, 0, {}, 4, 4, 9],
  [12, 5, 0, {}, 12, 72, 93],
  [12, 4, 0, {}, 12, 24, 40],
  [0, 1, 5, {}, 2, 1, 4],
  [0, 2, 5, {}, 3, 3, 7],
  [10, 1, 0, { rates: { '5@122': 0 } }, 3, 1, 5],
  [10, 1, 0, { rates: { '5@122': 1 }, margin: 0 }, 3, 11, 14],
  // Exactly 55, which 50 × 1.1 is not.
  [50, 3, 0, { rates: { '1@40': 0 } }, 50, 0, 55],
])('%i archers at face %i and %i who wait, with %j', (count, face, others, settings, start, spare, total) => {
  const order = faceOrder(placed(count, face), waiting(others, face), faceOf, { ...DEFAULTS, ...settings }, 4)
  expect(order).toMatchObject({ rows: [{ archers: count + others, start, spare, total }], spare, total })
})

// Distances 1 and 2 share the 122 cm face, 3 and 4 the 80 cm one, so the eight archers count once
// for each size. Both rows bear the same name, hence the sizes in the labels.
test('orders the faces of later distances, too, and only one where it stays on the butt', () => {
  const [large] = targetFaces
  const rows = [{ ...large!, TfT2: 5, TfW2: 122, TfT3: 5, TfW3: 80, TfT4: 5, TfW4: 80 }]
  const archers = placed(8, 1).map((archer) => ({ ...archer, furtherDistances: ['60', '50', '30'] }))
  const faceOf = createFaceResolver({ targetFaces: rows, targets, isOnCourse: false })
  const order = faceOrder(archers, [], faceOf, DEFAULTS, 4)
  expect(order.rows.map(({ face, archers, start }) => [face.label, archers, start])).toEqual([
    ['5@122 · 80 cm', 8, 4],
    ['5@122 · 122 cm', 8, 2],
  ])
})

test('lists the most needed faces first, and leaves out whose face nobody knows', () => {
  const archers = [...placed(4, 3), ...placed(4, 7), ...placed(8, 4), ...placed(4, 99)]
  const { rows } = faceOrder(archers, [], faceOf, DEFAULTS, 4)
  // Eight archers at `2@40` need the most. The other two kinds have four each, and equal totals
  // are ordered by key.
  expect(rows.map(({ key }) => key)).toEqual(['2@40', '1@40', '6@40'])
})

test('knows how each face hangs', () => {
  const layouts = targetFaces.map((row) => readFace(row, targets).layout)
  expect(layouts).toEqual(['shared', 'pair', 'quad', 'trispot', 'trispot', 'trispot', 'quad', 'quad'])
  const [large] = targetFaces
  // Without a target row there are no zones to measure, so the layout is `quad`, and a blank name
  // gives way to the diameter.
  expect(readFace({ ...large!, TfName: ' ' }, [])).toMatchObject({ layout: 'quad', label: '122 cm', zones: [] })
})
