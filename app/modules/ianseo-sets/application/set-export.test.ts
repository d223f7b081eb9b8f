// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { createI18n } from '../../../core/i18n/i18n'
import { rawSetOf } from '../../../rules/raw-set'
import { firstDivision2023 } from '../../../rules/sets/divisions'
import { type RuleTables, rawSetToTables } from '../domain/rule-tables'
import { createSetExport, defaultSetCode } from './set-export'

const tables = rawSetToTables(rawSetOf(firstDivision2023))
const i18n = createI18n()
await i18n.setLocale('fr')

/**
 * Gives an exporter whose `load` has already run, so a first set is built from the rules of a real
 * division. A test overrides just the tournament columns it is about.
 */
async function openExport(tournament: RuleTables['Tournament'] = {}) {
  const Tournament = { ...tables.Tournament, ToCode: 't-2027', ToName: 'Final', ...tournament }
  const getRuleTables = async () => ({ ...tables, Tournament })
  const exporter = createSetExport({ i18n, data: { tournament: { getRuleTables } } })
  await exporter.load()
  return exporter
}

// Other signs go before the cut at 12 characters: the last case keeps ten letters behind the
// prefix, and a missing code leaves the prefix alone.
test.each([
  ['t-2027', 'MWT2027'],
  [undefined, 'MW'],
  ['ABCDEFGHIJKLM', 'MWABCDEFGHIJ'],
])('the set of the competition %s is called %s at first', (competition, code) => {
  expect(defaultSetCode(competition)).toBe(code)
})

test('a code that Ianseo cannot use leaves nothing to download, until it is corrected', async () => {
  const { form, state, rebuild } = await openExport()
  expect(state.preview).toMatch(/^MWT2027\/Rule_/)

  // Writing to the form builds nothing by itself, hence the call of `rebuild` after each change.
  form.values.code = 'fr'
  rebuild()
  expect([form.errors.code, state.set]).toEqual([expect.stringContaining('Ianseo'), undefined])

  // Small letters are accepted, and the manifest carries the code in capitals.
  form.values.code = 'mwsal'
  rebuild()
  expect([form.errors.code, state.set?.manifest.code]).toEqual([undefined, 'MWSAL'])
})

test('joins an earlier export, and keeps what it has built when a file is none', async () => {
  // The manifest file of this first export is what the second exporter joins below.
  const first = await openExport()
  first.form.values.code = 'MWCLUB'
  first.rebuild()
  const earlier = first.state.set!.files['MWCLUB/marwen-set.json']!

  const next = await openExport({ ToName: 'Spring' })
  // A wrong file only sets the error; the set with its one rule, built by `load`, stays.
  next.setBaseManifest('{"format":"other"}', 'other.json')
  expect([next.state.error !== '', next.state.set?.manifest.rules.length]).toEqual([true, 1])
  next.setBaseManifest(earlier, 'marwen-set.json')
  expect(next.state.set?.manifest).toMatchObject({ code: 'MWCLUB', rules: [{ label: 'Final' }, { label: 'Spring' }] })
})

test('says so when a competition without a type has nothing to export', async () => {
  // A type of 0 makes the build throw, which `rebuild` turns into an error text and no set.
  const { state } = await openExport({ ToType: 0 })
  expect([state.set, state.error !== '']).toEqual([undefined, true])
})
