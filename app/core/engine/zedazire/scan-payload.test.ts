/*
 * Runs sample codes through parseScanPayload and checks which filter each one becomes. The codes
 * of scorekeepers and target requests come from the functions that write them, so writer and
 * reader are tested against each other. The second test covers what stands beside the filter:
 * distance, competition code and the competition named in an address.
 */
import { expect, test } from 'vitest'
import { targetRequestPayload } from '../devices/device-codes'
import { scorekeeperQrPayload } from '../devices/scorekeeper-qr'
import { parseScanPayload, readAccessAddress } from './scan-payload'

const scorekeeper = { serverUrl: 'http://10.0.0.2/ianseo', tourCode: 'CUP', session: 1, distance: 2, target: 12 }

// Some rows pin the order of the branches: 12-1-TCL-2 has four parts like an archer's code, yet
// its 12 and 1 make it a match.
test.each([
  ['@1001', 'qualification', { session: 1, targetNo: '1' }],
  ['@1001A', 'qualification', { search: '@1001A' }],
  ['8 - 0 - S1HCL', 'match', { matchNo: 8, teamEvent: 0, eventCode: 'S1HCL' }],
  ['12-1-TCL-2', 'match', { matchNo: 12, teamEvent: 1, eventCode: 'TCL' }],
  ['987654B-CO-S2F-2', 'qualification', { entryCode: '987654B', division: 'CO', classCode: 'S2F' }],
  ['UU12-CL-S1H-1', 'qualification', { entryCode: '_12', division: 'CL', classCode: 'S1H' }],
  ['ABC--CL', 'qualification', { search: 'ABC--CL' }],
  ['{"m":5,"e":"RM","t":true}', 'match', { matchNo: 5, teamEvent: 1, eventCode: 'RM' }],
  ['{"code":"77B","target":3}', 'qualification', { entryCode: '77B' }],
  ['{"target":7,"s":2}', 'qualification', { session: 2, targetNo: '7' }],
  ['{"foo":1}', 'qualification', { search: '{"foo":1}' }],
  [scorekeeperQrPayload(scorekeeper), 'qualification', { session: 1, targetNo: '12' }],
  [targetRequestPayload('CUP', 12, 3), 'qualification', { targetNo: '12' }],
  ['', 'qualification', {}],
])('%s leads to a %s', (text, contextType, filter) => {
  expect(parseScanPayload(text)).toMatchObject({ rawValue: text.trim(), contextType, filter })
  // toMatchObject lets extra keys pass, so a stray session would show only here. The order of keys
  // counts too.
  expect(Object.keys(parseScanPayload(text).filter)).toEqual(Object.keys(filter))
})

test('codes name their distance and their competition', () => {
  expect(parseScanPayload('987654B-CO-S2F-2').distance).toBe(2)
  const code = parseScanPayload(scorekeeperQrPayload({ ...scorekeeper, pin: '1234' }))
  expect(code).toMatchObject({ distance: 2, tournamentCode: 'CUP' })
  expect(readAccessAddress('https://club.example/marwen/#/zedazire?tournamentId=12')).toBe(12)
  expect(readAccessAddress('@1001')).toBe(0)
})
