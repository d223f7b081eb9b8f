/*
 * Checks the shortcut that reads an array as a copy of the one before, using rows that match it
 * wholly, partly or not at all.
 */
import { expect, test } from 'vitest'
import { keyByKind, serialize, unserialize } from './serialized'

test('each row keeps its own keys and values, however alike the one before begins', () => {
  const rows = [
    { a: '1', b: '2' },
    { a: '3', b: '4' },
    { a: '5', c: '6' },
    { a: { a: '7', b: '8' }, c: ['9', '10'] },
    { c: '11', a: '12' },
    ['13', '14'],
    JSON.parse('{ "a": "15", "__proto__": "16" }'),
    JSON.parse('{ "a": "17", "__proto__": "18" }'),
    {},
  ]
  const binary = serialize(rows, { boolean: String, key: keyByKind })
  const read = unserialize(binary, String)
  // An empty map is written as a:0:{}, just like an empty list, and reads back as a list.
  expect(JSON.stringify(read)).toBe(JSON.stringify(rows).replace('{}', '[]'))
})
