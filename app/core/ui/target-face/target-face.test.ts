/*
 * Holds the butt and face drawings to numbers by reading the SVG they print. Small makers build
 * faces and archers, `drawButt` sends them through `buttPlaces` and `buttSvg`, and `hanging` turns
 * the markup back into middles, faintness and clip names. The table compares those, while the
 * later tests look for single pieces of markup.
 */
import { expect, test } from 'vitest'
import type { Face, FaceLayout } from '../../engine/field/faces'
import { buttPlaces, buttSvg, LIGHT_BUTT } from './butt'
import { faceIcon, faceSprite } from './face'

const FOUR = [...'ABCD']
const RINGS = [
  { ratio: 1, color: 'FFFFFF' },
  { ratio: 0.8, color: '000000' },
]

/**
 * The key comes from the diameter alone, so two faces of one diameter are the same face to
 * `faceSprite`, whatever their layout. The cast is needed because just the fields a drawing reads
 * are filled in.
 */
const face = (layout: FaceLayout, diameter: number, zones = RINGS) =>
  ({ key: `1@${diameter}`, tarId: 1, diameter, layout, zones }) as Face
const [whole, half, own] = [face('shared', 122), face('pair', 80), face('quad', 40)]
/**
 * The outer ring is 40 × 0.5 = 20 wide, so the strip measures 22 by 66 with its gaps and margins.
 */
const spots = face('trispot', 40, [{ ratio: 0.5, color: '00B4E4' }])

const archer = (QuLetter: string, shotAt: Face) => ({ QuLetter, shotAt })
/**
 * Leaves `inline` off, since `hanging` finds a face by its `<use>` element.
 */
const drawButt = (archers: ReturnType<typeof archer>[], letters = FOUR, reserved?: Map<string, unknown>) =>
  String(buttSvg({ places: buttPlaces({ archers, letters, reserved, faceOf: ({ shotAt }) => shotAt }), letters }))

/** Where each face hangs: its middle on the butt, and how faint it is. */
const hanging = (svg: string) =>
  [
    ...svg.matchAll(
      /<g ([^>]*)><g transform="translate\((\S+) (\S+)\) scale\((\S+)\)"><use [^>]*width="(\S+)" height="(\S+)"/g,
    ),
  ].map(([, outer, x, y, scale, width, height]) => {
    // The shift gives the corner and half the scaled size leads to the middle: a half face starts
    // at -5.5 with scale 1 and width 80, so 34.5 rounds to 35.
    const middle = (start = '', size = '') => Math.round(Number(start) + (Number(scale) * Number(size)) / 2)
    return [
      middle(x, width),
      middle(y, height),
      /opacity/.test(outer!) ? 'faint' : 'full',
      outer!.match(/#b-(c\d)/)?.[1],
    ]
  })

// Places are expected in the order of the letters, because `buttSvg` draws them so; a shared face
// gives one entry for the whole target.
test.each([
  [
    'one face for everybody is drawn once',
    [archer('A', whole), archer('B', whole)],
    FOUR,
    [[65, 65, 'full', undefined]],
  ],
  [
    'halves are cut in the middle, and the free places show them faintly',
    [archer('A', half), archer('D', half)],
    FOUR,
    [
      [35, 65, 'full', 'c0'],
      [96, 65, 'faint', 'c1'],
      [35, 65, 'faint', 'c0'],
      [96, 65, 'full', 'c1'],
    ],
  ],
  [
    'four small faces hang two by two',
    FOUR.map((letter) => archer(letter, own)),
    FOUR,
    [
      [34, 34],
      [96, 34],
      [34, 96],
      [96, 96],
    ].map((place) => [...place, 'full', undefined]),
  ],
  [
    'strips of spots hang from A over C and B to D',
    FOUR.map((letter) => archer(letter, spots)),
    FOUR,
    [21, 85, 50, 114].map((x) => [x, 65, 'full', undefined]),
  ],
  [
    'three archers stand side by side',
    [archer('A', own), archer('B', own), archer('C', own)],
    [...'ABC'],
    [24, 65, 106].map((x) => [x, 50, 'full', undefined]),
  ],
])('%s', (_name, archers, letters, places) => {
  expect(hanging(drawButt(archers, letters))).toEqual(places)
})

// The shared face would fill the whole butt, so the hatch falls back to the quarter of D: fourth
// letter, right column, second row, hence 4 + 62 = 66 both ways.
test('a reserved place is hatched where its face would hang', () => {
  const svg = drawButt([archer('A', whole)], FOUR, new Map([['D', {}]]))
  expect(svg).toContain('<clipPath id="b-rD"><rect x="66" y="66" width="60" height="60"')
})

test('documents hold the rings themselves, and a face without a size is still a drawing', () => {
  // With diameter 0 and no zones the drawing relies on the usual diameter and the blank ring; a
  // width of 0 would make the scale infinite and the shift NaN.
  const places = [{ letter: 'A', face: face('quad', 0, []) }]
  const svg = String(buttSvg({ places, letters: FOUR, inline: true, palette: LIGHT_BUTT, title: 'A < B' }))
  expect(svg).toContain('aria-label="A &lt; B"')
  expect(svg).not.toMatch(/<use|var\(|NaN|Infinity/)
})

test('a page draws each face once, and icons refer to it', () => {
  // The copy of `own` is another object with the same key, so it is dropped, as is the null; the
  // symbols keep the order of first appearance.
  const sprite = String(faceSprite([own, null, { ...own }, half]))
  expect(sprite.match(/<symbol id="[^"]+/g)).toEqual(['<symbol id="mwf-1-40', '<symbol id="mwf-1-80'])
  expect(String(faceIcon(own))).toContain('href="#mwf-1-40"')
  expect(String(faceIcon(null))).toBe('')
})
