/*
 * Checks that badgeImage inflates compressed drawings and hands out others unchanged.
 */
import { strFromU8, strToU8, zlibSync } from 'fflate'
import { expect, test } from 'vitest'
import { badgeImage } from './club-badges'

const drawing = '<svg xmlns="http://www.w3.org/2000/svg"/>'.repeat(1000)
/**
 * Zeros compress to very little, but these 30,000,000 are three times what a drawing may inflate
 * to.
 */
const bomb = zlibSync(new Uint8Array(30_000_000))

test.each([
  ['a compressed one is inflated', zlibSync(strToU8(drawing)), strToU8(drawing)],
  ['any other stays as it is', strToU8(drawing), strToU8(drawing)],
  ['so does one that would take all the memory', bomb, bomb],
])('of drawings, %s', (_, FlSVG, bytes) => {
  const image = badgeImage({ FlJPG: new Uint8Array(), FlSVG })
  expect(strFromU8(image!.bytes, true) === strFromU8(bytes, true)).toBe(true)
})
