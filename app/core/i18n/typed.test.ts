/*
 * Checks that numbers, days and times are read as people type them in their language, and that
 * unreadable text gives undefined. Tables of inputs cover the reading; the last test writes values
 * and reads one back.
 */
import { expect, test, vi } from 'vitest'
import { readDay, readNumber, readTime, writeDay, writeNumber, writeTime } from './typed'

vi.stubGlobal('navigator', { languages: ['en-US', 'de-CH'] })

test.each([
  ['12', 12],
  ['72,5', 72.5],
  ['.5', 0.5],
  ['1 234,5', 1234.5],
  ['1,234.5', 1234.5],
  ['−3', -3],
  ['12 kg', undefined],
  ['', undefined],
])('reads the number %j as %j', (text, number) => {
  expect(readNumber(text)).toBe(number)
})

// Today is passed as 2026-11-20, since a day without a year takes the nearest one: May 16 lies 188
// days back but 177 ahead, hence 2027. For 58, 2058 would be more than ten years ahead, hence
// 1958. "jui" begins both juin and juillet, so it names neither.
test.each([
  ['16/05/2026', 'fr', '2026-05-16'],
  ['16.5.26', 'de', '2026-05-16'],
  ['5/16/2026', 'en', '2026-05-16'],
  ['160526', 'nl', '2026-05-16'],
  ['16052026', 'it', '2026-05-16'],
  ['2026-05-16', 'fr', '2026-05-16'],
  ['1er févr. 2026', 'fr', '2026-02-01'],
  ['16 mai 2026', 'fr', '2026-05-16'],
  ['3 fev 58', 'fr', '1958-02-03'],
  ['May 16', 'en', '2027-05-16'],
  ['16 jui 2026', 'fr', undefined],
  ['10/1', 'fr', '2027-01-10'],
  ['29/02/2026', 'fr', undefined],
  ['16/05/2026/1', 'fr', undefined],
  ['5', 'fr', undefined],
  ['', 'fr', undefined],
] as const)('reads the day %j in %s as %j', (text, locale, day) => {
  expect(readDay(text, locale, '2026-11-20')).toBe(day)
})

// In 930 the hours take as few digits as they can, which leaves 9 and 30; 12 a.m. is 12 % 12 = 0.
test.each([
  ['9', '09:00'],
  ['9h30', '09:30'],
  ['14.05 Uhr', '14:05'],
  ['930', '09:30'],
  ['9:30 PM', '21:30'],
  ['12 a.m.', '00:00'],
  ['24:00', undefined],
  ['9:75', undefined],
  ['soon', undefined],
])('reads the time %j as %j', (text, time) => {
  expect(readTime(text)).toBe(time)
})

test('writes them as the language does, and reads what it wrote', () => {
  expect(writeNumber(1234.5, 'fr')).toBe('1234,5')
  expect(['fr', 'de', 'nl', 'en'].map((locale) => writeDay('2026-05-16', locale as 'fr'))).toEqual([
    '16/05/2026',
    '16.05.2026',
    '16-05-2026',
    '05/16/2026',
  ])
  expect([writeTime('14:05', 'fr'), readTime(writeTime('14:05', 'en'))]).toEqual(['14:05', '14:05'])
})
