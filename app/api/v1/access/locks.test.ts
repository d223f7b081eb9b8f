/*
 * Lays down which lock bits a request needs open, by method and path and, for a match score, by
 * its body.
 */
import { expect, test } from 'vitest'
import { lockForRequest } from './locks'

// Two bits can be needed together: generating finals takes 0x8 and 0x10, which makes 0x18. A 0
// means that no lock stands in the way.
test.each([
  ['PATCH', '/entries/12', 0x1],
  ['DELETE', '/qualifications/12/lane', 0x1],
  ['PUT', '/tournaments/7/participants/clubs/3', 0x1],
  ['POST', '/results/7/arrow-string', 0x2],
  ['POST', '/tournaments/7/run-archery/laps/2', 0x2],
  ['POST', '/tournaments/7/brackets/CLS1F/matches/4', 0x8],
  ['POST', '/tournaments/7/team-brackets/CLS1T/lineup/4', 0x10],
  ['POST', '/tournaments/7/finals/CLS1F/generate', 0x18],
  ['PUT', '/tournaments/7/finals/CLS1F', 0x40],
  ['PATCH', '/sessions/order/2/layout', 0x40],
  ['DELETE', '/tournaments/7/logo/L', 0x40],
  ['PUT', '/tournaments/7/final-report', 0x20],
  ['POST', '/tournaments/7/greffe', 0x100],
  ['GET', '/tournaments/7', 0],
  ['PUT', '/tournaments/7/locks', 0],
  ['POST', '/tournaments', 0],
])('%s %s needs the bits %i open', (method, path, bits) => {
  expect(lockForRequest(method, path)).toBe(bits)
})

// The choice may come as a number or as text, at the top or inside json; left out, it means an
// individual match.
test.each([
  [{ teamEvent: 1 }, 0x10],
  [{ json: { teamEvent: '1' } }, 0x10],
  [{ teamEvent: 0 }, 0x8],
  [{}, 0x8],
])('a match score %j needs the bit %i open', (body, bit) => {
  expect(lockForRequest('POST', '/zedazire/match-score', body)).toBe(bit)
})
