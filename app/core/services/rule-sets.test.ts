/*
 * Tries the reading of rule sets with a fetcher handed in: trouble with the catalogue ends in an
 * empty one, while a single set that cannot be read throws.
 */
import { expect, test, vi } from 'vitest'
import { loadRawSet, loadSetsCatalog } from './rule-sets'

const answering = (body: string, status = 200) => vi.fn(async () => new Response(body, { status }))
const nothing = { toTypes: [], sets: [] }

test('reads the catalogue and a set where they lie', async () => {
  const set = { file: 'SetFrSelectif.json', label: 'Salle', toType: 6, toSubRule: 1 }
  // `toTypes` is no list here and becomes an empty one, without costing the sets that arrived
  // intact.
  const fetcher = answering(JSON.stringify({ sets: [set], toTypes: 'none' }))
  expect(await loadSetsCatalog({ fetcher })).toEqual({ toTypes: [], sets: [set] })
  expect(fetcher).toHaveBeenCalledWith('./rules/FR/sets.catalog.json', { credentials: 'same-origin' })

  const rawSet = { Tournament: { ToType: 6 } }
  expect(await loadRawSet(set.file, { basePath: '/sets', fetcher: answering(JSON.stringify(rawSet)) })).toEqual(rawSet)
})

// A 404 is an answer like others and causes no warning. Damaged JSON and a failed request both
// throw, and are warned of once.
test.each([
  ['is missing', answering('', 404), 0],
  ['is damaged', answering('<html>'), 1],
  ['cannot be asked for', vi.fn(() => Promise.reject(new Error('offline'))), 1],
])('a catalogue that %s is empty', async (_, fetcher, warnings) => {
  const logger = { warn: vi.fn() }
  expect(await loadSetsCatalog({ fetcher, logger })).toEqual(nothing)
  expect(logger.warn).toHaveBeenCalledTimes(warnings)
})

test('a set that cannot be read fails with its name', async () => {
  // The fetcher would answer with 200, so it is the blank name alone that fails.
  await expect(loadRawSet(' ', { fetcher: answering('{}') })).rejects.toThrow('missing-set-file')
  await expect(loadRawSet('Gone.json', { fetcher: answering('', 404) })).rejects.toThrow(
    'Unable to load rule set: Gone.json',
  )
})
