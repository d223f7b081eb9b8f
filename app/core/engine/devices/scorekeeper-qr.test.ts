/*
 * Compares the payload as text, so that the order of its fields and the escaped slashes count as
 * well.
 */
import { expect, test } from 'vitest'
import { scorekeeperQrPayload } from './scorekeeper-qr'

/**
 * The two slashes at the end must come out as one; an empty address leaves a single slash.
 */
const server = { serverUrl: 'http://10.0.0.1/ianseo//', tourCode: 'R27' }

test.each([
  [{}, '{"u":"http:\\/\\/10.0.0.1\\/ianseo\\/","c":"R27","st":"Q"}'],
  [
    { pin: '1234', force: true, session: 1, distance: 2, target: 12 },
    '{"u":"http:\\/\\/10.0.0.1\\/ianseo\\/","c":"R27|1234","s":"1","d":"2","t":"0012","st":"Q","enforceQR":"Q.2.1.0012"}',
  ],
  [{ serverUrl: '', force: true }, '{"u":"\\/","c":"R27","st":"Q","enforceQR":"Q.0.0.0"}'],
])('writes the code of %j as Ianseo does', (address, text) => {
  expect(scorekeeperQrPayload({ ...server, ...address })).toBe(text)
})
