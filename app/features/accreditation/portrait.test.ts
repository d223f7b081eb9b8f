/*
 * Checks portraitRegion on three sizes: wide pictures lose their sides, the tall one its top and
 * bottom.
 */
import { expect, test } from 'vitest'
import { portraitRegion } from './portrait'

test.each([
  [1280, 960, { x: 280, y: 0, w: 720, h: 960 }],
  [3000, 2000, { x: 750, y: 0, w: 1500, h: 2000 }],
  [600, 1000, { x: 0, y: 100, w: 600, h: 800 }],
])('takes the middle of a picture of %i by %i', (width, height, region) => {
  expect(portraitRegion(width, height)).toEqual(region)
})
