/*
 * Follows a field plan from the organiser's saved string to the words printed for a target.
 * Parsing comes first, then the cut into grid chunks, then colours and shortened texts. Each test
 * builds its own input and shares no changing state, so their order is free.
 */
import { expect, test } from 'vitest'
import { parseCustomSegments, type SessionPlanModel } from './field-plan'
import { assignColors, splitModelIntoGridChunks } from './field-plan-grid'
import { type Density, formatTrackText, type Track } from './field-plan-texts'

const labels = (distanceLabel = '', categoryLabel = '', faceLabel = '') => ({ distanceLabel, categoryLabel, faceLabel })

test.each([
  ['1-10@70@@122 cm, 11-20@50', ['1-10 70m||122 cm', '11-20 50m||']],
  ['7@18@Mixed@3', ['7-7 18m||Face 3']],
  ['T5-T8@30,-4@18,0-3@18,x@18', ['5-8 30m||']],
  ['11-20@50,1-12@70,3-5@30', ['1-12 70m||', '13-20 50m||']],
  ['1-99999999@70,12000-12001@50', ['1-9999 70m||']],
])('reads the plan %s', (plan, segments) => {
  expect(
    parseCustomSegments(plan).map(
      ({ start, end, distanceLabel, categoryLabel, faceLabel }) =>
        `${start}-${end} ${[distanceLabel, categoryLabel, faceLabel].join('|')}`,
    ),
  ).toEqual(segments)
})

test('cuts a plan into tables that keep the numbers', () => {
  // Targets run from 21 to 80, and the first table ends after 50 of them, at 70. Segment positions
  // are counted inside their own table: 60 becomes 40 in the table from 21, and 71 to 75 become 1
  // to 5 in the next, so a segment across the cut appears in both.
  const segment = { start: 60, end: 75, ...labels('70m') }
  const model = { firstTarget: 21, targetCount: 60, segments: [segment] } as SessionPlanModel
  expect(splitModelIntoGridChunks(model)).toEqual([
    { chunkStart: 21, chunkEnd: 70, segments: [{ ...segment, start: 40, end: 50 }] },
    { chunkStart: 71, chunkEnd: 80, segments: [{ ...segment, start: 1, end: 5 }] },
  ])
})

test('gives different things different colours, and the same thing its usual one', () => {
  // The first and last labels share one key, so three inputs leave two entries in the map.
  const colors = assignColors([labels(), labels('70m', 'CL S1 W', 'Blason 40cm'), labels()])
  expect([...colors.values()]).toEqual(['#d7f9d1', '#bee1e6'])
  const many = Array.from({ length: 16 }, (_, index) => labels(`${index}m`))
  expect(new Set(assignColors(many).values()).size).toBe(16)
})

const roomy: Density = {
  crowded: false,
  veryCrowded: false,
  extremeCrowded: false,
  customHeavy: false,
  customDense: false,
}
const dense: Density = { crowded: true, veryCrowded: true, extremeCrowded: true, customHeavy: true, customDense: true }

test.each<[Track, string, Density, boolean, string]>([
  ['category', 'CL S1 W / CO S2 M', roomy, false, 'CL S1 W\n/\nCO S2 M'],
  ['category', 'CL S1 W / CO S2 M', dense, false, 'CL S1 W\nCO S2 M'],
  ['category', 'Qualifications Poulies', dense, false, 'Qual. CO'],
  ['category', 'ABCDEFGHIJ ABCDEF', roomy, true, 'ABCD\nEFGH\nIJ ABCDEF'],
  ['distance', '70m / 50m', roomy, false, '70m\n50m'],
  ['face', 'Blason TS 40cm', dense, true, 'TS40'],
])('writes the %s %j', (track, text, density, isCustom, written) => {
  // One text fills the three labels, so the track alone decides which rules apply. Spreading false
  // adds no property, which leaves sourceKind absent for inferred segments.
  const segment = { start: 1, end: 1, ...labels(text, text, text), ...(isCustom && { sourceKind: 'custom' as const }) }
  expect(formatTrackText(track, segment, density)).toBe(written)
})
