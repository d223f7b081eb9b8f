import { expect, test } from 'vitest'
import { deviceOperations } from '../devices/devices.operations'
import { leagueOperations } from '../league/league.operations'
import { readArguments } from './arguments'
import { type Operation, operationsOf, put } from './declare'
import { text } from './fields'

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
