/*
 * Builds symbols for one 23-byte address and compares them with known sizes and marks, first as a
 * matrix, then as an SVG.
 */
import { expect, test } from 'vitest'
import { createQrSvg, qrMatrix } from './qr'

/** The corner mark by which readers find the symbol. */
const FINDER = ['#######', '#.....#', '#.###.#', '#.###.#', '#.###.#', '#.....#', '#######']

/**
 * Turns the booleans into strings, so that a corner can be compared with FINDER as it is drawn.
 */
const draw = (rows: boolean[][]) => rows.map((row) => row.map((isDark) => (isDark ? '#' : '.')).join(''))

test('a symbol is a square with its marks in three corners, as large as text and level need', () => {
  const symbol = draw(qrMatrix('https://marwen.example/'))
  expect(symbol).toHaveLength(25)
  expect(symbol.slice(0, 7).map((row) => row.slice(0, 7))).toEqual(FINDER)
  expect(symbol.slice(0, 7).map((row) => row.slice(-7))).toEqual(FINDER)
  expect(symbol.slice(-7).map((row) => row.slice(0, 7))).toEqual(FINDER)
  // Level H spends more room on error correction: the same 23 bytes need 29 modules a side instead
  // of 25.
  expect(qrMatrix('https://marwen.example/', 'H')).toHaveLength(29)
  expect(qrMatrix('')).toEqual([])
})

test('an image keeps a white margin, and shows nothing for no text', () => {
  const image = String(createQrSvg(' https://marwen.example/ ', { cellSize: 4, margin: 2 }))
  // 25 modules and a margin of 2 on both sides make 29, times 4 is 116. The first dark module then
  // starts at 2 × 4 = 8.
  expect(image).toContain('viewBox="0 0 116 116"')
  expect(image).toContain('d="M8 8h4v4h-4z')
  expect(String(createQrSvg('  '))).toBe('')
})
