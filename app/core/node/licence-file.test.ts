import { deflateRawSync, deflateSync, gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { readLicenceFile } from './licence-file'

const ANNA = { Id: '1A', FamilyName: ' PETIT ', GivenName: 'Anna', Gender: '', CountryCode: '0751', Status: '3' }
const MARC = { Id: '2B', FamilyName: 'ROY', GivenName: 'Marc', Gender: ' m', Status: 'x' }
const file = (list: unknown) => Buffer.from(JSON.stringify(list))

test.each([
  ['plain', Buffer.from],
  ['as zlib', deflateSync],
  ['as gzip', gzipSync],
  ['as raw deflate', deflateRawSync],
])('reads a list that comes %s, each archer once', (_form, pack) => {
  const rows = readLicenceFile(pack(file([ANNA, MARC, { ...ANNA, GivenName: 'Other' }])), 'FRA')
  expect(rows).toMatchObject([
    { LueCode: '1A', LueFamilyName: 'PETIT', LueName: 'Anna', LueSex: 1, LueCountry: '0751', LueStatus: 3 },
    { LueCode: '2B', LueIocCode: 'FRA', LueSex: 0, LueCountry: '', LueStatus: 0 },
  ])
})

test.each([
  [{ list: [ANNA] }, 'Unable to decode the provided FFTA file.'],
  [[ANNA, { ...MARC, GivenName: '' }], 'The FFTA file contains at least one incomplete row.'],
  [[ANNA, null], 'The FFTA file contains at least one incomplete row.'],
  [[], 'No archer entry was found in the provided file.'],
])('refuses %j', (list, message) => {
  expect(() => readLicenceFile(file(list), 'FRA')).toThrow(message)
})
