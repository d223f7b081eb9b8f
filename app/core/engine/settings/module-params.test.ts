/*
 * Pins how parameter texts turn into values and back. The lenient reader tries the serialized
 * form, then JSON, then keeps the text, while the strict reader throws with a position or a
 * reason. The two writers share one serializer and differ in booleans and map keys.
 */
import { expect, test } from 'vitest'
import {
  decodeModuleParam,
  encodeModuleParam,
  serializeIanseoValue,
  unserializeIanseoMap,
  unserializeIanseoValue,
} from './module-params'

// String lengths count bytes: a";b"🎯 takes five plus four, so 9 reads and 8 ends inside the emoji,
// which leaves the raw text. An array becomes a list only if its keys are the integers 0, 1 and so
// on in that order; swapped keys or a text key "0" give a map.
test.each([
  [undefined, ''],
  ['', ''],
  ['N;', null],
  ['N; ', 'N; '],
  ['null', null],
  [' null', ' null'],
  ['b:1;', true],
  ['b:2;', false],
  ['i:-5;and more', -5],
  ['d:1.5E+3;', 1500],
  ['i:five;', 'i:five;'],
  ['42', 42],
  ['hello', 'hello'],
  ['{"RM":[1]}', { RM: [1] }],
  ['s:2:"é";', 'é'],
  ['s:1:"é";', 's:1:"é";'],
  ['s:8:"a";b"🎯";', 's:8:"a";b"🎯";'],
  ['s:9:"a";b"🎯";', 'a";b"🎯'],
  ['a:0:{}', []],
  ['a:2:{i:0;s:1:"A";i:1;s:1:"B";}', ['A', 'B']],
  ['a:2:{i:1;s:1:"B";i:0;s:1:"A";}', { 0: 'A', 1: 'B' }],
  ['a:1:{s:1:"0";i:3;}', { 0: 3 }],
])('reads %j', (raw, value) => {
  expect(decodeModuleParam(raw)).toEqual(value)
})

test('gives back a text nested too deep to read', () => {
  // However deep the reader gets before it throws, decodeModuleParam catches the error, and
  // JSON.parse then refuses the leading letter.
  const text = 'a:1:{i:0;'.repeat(100_000)
  expect(decodeModuleParam(text)).toBe(text)
})

// Positions count from 0 in the binary text: the array that announces one item must close at 13,
// where the text has ended.
test.each([
  ['', 'Unexpected end of serialized payload.'],
  ['i:5', 'Unexpected end of serialized payload.'],
  ['N', 'Invalid serialized payload at position 1.'],
  ['a:1:{i:0;i:1;', 'Invalid serialized payload at position 13.'],
  ['s:9:"abc";', 'Invalid serialized string length.'],
  ['O:1:"A":0:{}', 'Unsupported serialized type "O".'],
])('refuses %j', (text, message) => {
  expect(() => unserializeIanseoValue(text)).toThrow(message)
})

// JavaScript lists the key 2 before b, whatever order they were written in. "012" has a leading
// zero, so it stays a text in both forms, while -3 becomes an integer key in the first only.
test.each([
  [{ b: true, 2: 'é🎯' }, 'a:2:{i:2;s:6:"é🎯";s:1:"b";i:1;}', 'a:2:{s:1:"2";s:6:"é🎯";s:1:"b";b:1;}'],
  [{ '012': null, '-3': 1.5 }, 'a:2:{s:3:"012";N;i:-3;d:1.5;}', 'a:2:{s:3:"012";N;s:2:"-3";d:1.5;}'],
  [[false, 3], 'a:2:{i:0;i:0;i:1;i:3;}', 'a:2:{i:0;b:0;i:1;i:3;}'],
])('writes %j', (value, param, option) => {
  expect(encodeModuleParam(value)).toBe(param)
  expect(serializeIanseoValue(value)).toBe(option)
  // Only this form reads back unchanged; the other has already turned true into 1.
  expect(unserializeIanseoValue(option)).toEqual(value)
})

test('keeps a key named like the prototype as data', () => {
  // Plain assignment to this key would set the map's prototype: Object.keys would be empty and
  // admin inherited.
  const text = 'a:1:{s:9:"__proto__";a:1:{s:5:"admin";i:1;}}'
  const map = unserializeIanseoMap(` ${text}\n`)
  expect(Object.keys(map)).toEqual(['__proto__'])
  expect(map.admin).toBeUndefined()
  expect(encodeModuleParam(map)).toBe(text)
})

// The last text is well formed but holds a list, which doesn't count as a map.
test.each(['', 'a:1:{', 'i:5;', 'a:1:{i:0;i:1;}'])('finds no map in %j', (text) => {
  expect(unserializeIanseoMap(text)).toEqual({})
})
