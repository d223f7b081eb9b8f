/*
 * Feeds small lists, built in memory, through `readLicenceFile` and checks what its generator
 * yields. The first part gives the totals, the later ones the inserts. The same data goes through
 * `desktopList` and `webList`, since the two rule sets differ in what they accept and in how they
 * refuse.
 */
import { deflateRawSync, deflateSync, gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { desktopList, webList } from '../engine/archers/licence-list'
import { readLicenceFile } from './licence-file'

const ANNA = { Id: '1A', FamilyName: ' PETIT ', GivenName: 'Anna', Gender: '', CountryCode: '0751', Status: '3' }
/**
 * The code expects ' m' to become 0 and the status 'x', which is no number, to become 0 as well.
 */
const MARC = { Id: '2B', FamilyName: 'ROY', GivenName: 'Marc', Gender: ' m', Status: 'x' }

const file = (list: unknown) => Buffer.from(JSON.stringify(list))
/**
 * Spreading runs the generator to its end, so a refusal is thrown here and not at some later step.
 */
const read = (bytes: Uint8Array, rules = desktopList) => [
  ...readLicenceFile(bytes, { iocCode: 'FRA', rules, dialect: 'mysql' }),
]

test.each([
  ['plain', Buffer.from],
  ['as zlib', deflateSync],
  ['as gzip', gzipSync],
  ['as raw deflate', deflateRawSync],
])('reads a list that comes %s, each archer once', (_form, pack) => {
  // The third entry repeats licence 1A: the first one stays, and the repeat does not count as
  // skipped. Two rows fit into one MySQL insert, so `others` is empty.
  const [found, insert, ...others] = read(pack(file([ANNA, MARC, { ...ANNA, GivenName: 'Other' }])))
  expect([found, others]).toEqual([{ total: 2, skipped: 0 }, []])
  expect(JSON.parse((insert as { runs: string }).runs).flat()).toEqual([
    ...['1A', 'FRA', '', '', 'PETIT', 'Anna', 1, null, '0751', '', '', 3, 1, 0],
    ...['2B', 'FRA', '', '', 'ROY', 'Marc', 0, null, '', '', '', 0, 1, 0],
  ])
})

/**
 * Only the first entry is complete. `desktopList` refuses the whole list for that, while `webList`
 * takes one and skips two.
 */
const incomplete = [ANNA, { ...MARC, GivenName: '' }, null]

test.each([
  [{ list: ANNA }, desktopList, 'Unable to decode the provided FFTA file.'],
  [incomplete, desktopList, 'The FFTA file contains at least one incomplete row.'],
  [[], desktopList, 'No archer entry was found in the provided file.'],
  ['list', webList, 'Unsupported federation file format.'],
  [[{}], webList, 'No archer entry was found in the provided file.'],
])('refuses %j', (list, rules, message) => {
  expect(() => read(file(list), rules)).toThrow(message)
})

test('the web takes the complete archers of a list or an object', () => {
  expect(read(file(incomplete), webList)[0]).toEqual({ total: 1, skipped: 2 })
  expect(read(file({ 1: ANNA, 2: MARC }), webList)[0]).toEqual({ total: 2, skipped: 0 })
})
