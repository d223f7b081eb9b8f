import { expect, test } from 'vitest'
import { readArguments } from './arguments'
import { operationsOf, put } from './declare'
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
