/*
 * Checks how declared operations turn a request into the arguments of the function that answers
 * it. `readArguments` puts the numbers of the path first and what was sent behind them, with each
 * value fitted to the schema of its field. One case rests on the type checker as well, and the
 * last test covers how the competitions that an input concerns are found.
 */
import { expect, test } from 'vitest'
import type { Database } from '../../db/database'
import { deviceOperations } from '../devices/devices.operations'
import { leagueOperations } from '../league/league.operations'
import { readArguments } from './arguments'
import { get, type Operation, operationsOf, put } from './declare'
import { items, positive, text } from './fields'
import { competitionsIn } from './subjects'

interface Notes {
  rename(id: number, change: { name?: string }): void
  save(id: number, change: { name?: string; note?: string }): void
}

test('an operation whose function would never get one of its fields is refused', () => {
  const takes = { name: text() }
  const { save } = operationsOf<Notes>()({
    rename: put('/notes/#id', { summary: 'Rename it', takes }),
    // @ts-expect-error: a note that is sent would be dropped
    save: put('/notes/#id', { summary: 'Change it', takes }),
  })
  expect(readArguments(save, { id: 1 }, { name: 'Field', note: 'wet' })).toEqual([1, { name: 'Field' }])
})

// Only the last argument is compared, as numbers from the path come before it.
test.each<[string, Operation, object, object]>([
  ['mappings by themselves', leagueOperations.saveMappings, { '2:HCL:9:0': 7 }, { mappings: { '2:HCL:9:0': 7 } }],
  [
    'an address without options',
    deviceOperations.saveProvisioning,
    { tournamentId: 1, serverUrl: 'a' },
    { tournamentId: 1, serverUrl: 'a' },
  ],
])('other programs may send %s', (_, operation, sent, read) => {
  expect(readArguments(operation, { tournamentId: 1 }, sent).at(-1)).toEqual(read)
})

const LINE = {
  type: 'object',
  properties: { name: { type: 'string' }, ends: { type: 'array', items: { type: 'integer' } } },
} as const
const saveLines = put('/notes/#id/lines', { summary: 'Save lines', takes: { lines: items(LINE) } })

// The second value is the item as read, or the message where it is refused. A 5 becomes '5' where
// text is declared, but '1' among integers stays as sent, and undeclared fields such as `more` and
// `was` are kept.
test.each([
  [
    { name: 5, ends: ['1', null, 2], more: [[]] },
    { name: '5', ends: ['1', null, 2], more: [[]] },
  ],
  [
    { name: null, ends: null, was: { name: 5 } },
    { name: null, was: { name: 5 } },
  ],
  [{ name: ['x'] }, 'Invalid name'],
  [{ ends: 'x' }, 'Invalid ends'],
  [{ ends: [{}] }, 'Invalid ends'],
])('what stores read of %j is what they were promised', (line, read) => {
  // The null beside the line has to vanish from the list, too.
  const readLines = () => readArguments(saveLines, { id: 1 }, { lines: [line, null] })
  if (typeof read === 'string') expect(readLines).toThrow(read)
  else expect(readLines()).toEqual([1, { lines: [read] }])
})

test('a number that no database holds counts as left out', () => {
  const list = get('/notes', { summary: 'List notes', takes: { page: positive(), limit: positive() } })
  expect(readArguments(list, {}, { page: '2', limit: '1e308' })).toEqual([{ page: 2 }])
})

// Going too deep has to fail, since an empty answer would look as if no competition were
// concerned.
test('competitions are found in lists within lists, and none is missed in those that go too deep', async () => {
  const within = (lists: number) => ({
    rows: JSON.parse(`${'['.repeat(lists)}{"tournamentId":7}${']'.repeat(lists)}`),
  })
  expect(await competitionsIn({} as Database, within(5))).toEqual([7])
  await expect(competitionsIn({} as Database, within(20_000))).rejects.toThrow('too deep')
})
