/*
 * Pins down how edits in the settings dialog become the columns that are saved. A baseline built
 * from an imported row goes through `changedSettings` together with the typed values, and
 * `refusedSettings` then judges only the resulting changes. The remaining cases cover the two
 * helpers that work values out: the time zone and the last day.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../core/db/rows'
import { Tournament } from '../../core/db/schema/competition'
import { guessOffset, normalizeTimezoneValue } from '../../core/timezone'
import { changedSettings, lastDayFrom, refusedSettings, type Settings, settingsOf } from './settings'

/** Imported, with all that the settings dialog would not accept. */
const shown = settingsOf(
  rowOf(Tournament, { ToCode: 'CUP-26', ToName: ' Cup ', ToVenue: ' ', ToPrintPaper: 7, ToIsORIS: '0' }),
)

// The baseline's code `CUP-26` has a hyphen, which the code pattern refuses, yet an untouched
// field must not block a save.
test('what was not touched is neither sent nor checked', () => {
  expect(changedSettings(shown, { ...shown })).toEqual({})
})

// Each row overrides a few fields of the baseline. An emptied code yields no change at all, so the
// stored one stays.
test.each<[Partial<Settings>, object]>([
  [{ ToCode: 'cup26' }, { ToCode: 'CUP26' }],
  [{ ToCode: '' }, {}],
  [{ ToIocCode: 'fra' }, { ToIocCode: 'FRA' }],
  [{ ToNameShort: 'C' }, { ToNameShort: 'C' }],
  [
    { ToName: 'x'.repeat(70), ToNameShort: 'C' },
    { ToName: 'x'.repeat(70), ToNameShort: 'C' },
  ],
  [{ ToTimeZone: '+2' }, { ToTimeZone: '+02:00' }],
  [{ ToIsORIS: true }, { ToIsORIS: '1' }],
  [{ ToPrintPaper: '0' }, { ToPrintPaper: '0' }],
])('%j is sent as %j', (typed, sent) => {
  expect(changedSettings(shown, { ...shown, ...typed })).toEqual(sent)
})

test('what is emptied is sent empty, or as what stands for it', () => {
  const stored = {
    ...shown,
    ToName: 'x'.repeat(70),
    ToNameShort: 'Cup',
    ToCurrency: 'EUR',
    ToIocCode: 'FRA',
    ToTimeZone: '+02:00',
  }
  // The long name stays as it was, so the emptied short name falls back to its first 60
  // characters.
  const typed = { ...stored, ToNameShort: '', ToCurrency: '', ToIocCode: '', ToTimeZone: '' }
  expect(changedSettings(stored, typed)).toEqual({
    ToNameShort: 'x'.repeat(60),
    ToCurrency: '',
    ToIocCode: '',
    ToTimeZone: guessOffset(),
  })
})

// `CUP-27` fails on its hyphen, `COMPETITION` on its 11 characters where 8 are the limit. An empty
// venue is accepted.
test.each([
  [{ ToCode: 'CUP-27' }, { code: true, missing: [] }],
  [{ ToCode: 'COMPETITION' }, { code: true, missing: [] }],
  [
    { ToName: '', ToWhere: '', ToVenue: '' },
    { code: false, missing: ['ToName', 'ToWhere'] },
  ],
])('%j is refused as %j', (changed, refusal) => {
  expect(refusedSettings(changed)).toEqual(refusal)
})

// The fixed fallback keeps the first case independent of the machine's own zone. Text without a
// sign is only trimmed.
test.each([
  ['', '+01:00'],
  ['+2', '+02:00'],
  ['-3', '-03:00'],
  ['+0530', '+05:30'],
  [' + 0 2 : 0 0 ', '+02:00'],
  ['2', '2'],
  [' Europe / Paris ', 'Europe / Paris'],
])('the time zone %j is stored as %j', (typed, stored) => {
  expect(normalizeTimezoneValue(typed, () => '+01:00')).toBe(stored)
})

// A single day keeps its last day unless the new start passes it. A weekend keeps its span:
// starting on 2 May, it ends on the 3rd.
test.each([
  ['the Saturday before', ['2026-05-17', '2026-05-17'], '2026-05-16', '2026-05-17'],
  ['a later Sunday', ['2026-05-17', '2026-05-17'], '2026-05-31', '2026-05-31'],
  ['an earlier weekend', ['2026-05-16', '2026-05-17'], '2026-05-02', '2026-05-03'],
  ['a later weekend', ['2026-05-16', '2026-05-17'], '2026-05-30', '2026-05-31'],
])('a competition that begins on %s has its last day there', (_, [ToWhenFrom, ToWhenTo], from, last) => {
  expect(lastDayFrom(from, { ToWhenFrom: ToWhenFrom!, ToWhenTo: ToWhenTo! })).toBe(last)
})
