/*
 * Checks the lock masks against values written out by hand: what switching a phase does to the
 * mask and to the other phases, which ids are refused, and how bits get their names.
 */
import { expect, test } from 'vitest'
import { bitKey, describeLocks, LOCK_PHASES, phaseChangeEffect, unlockPhase } from './locks'

const OPEN = 0
const keysOf = (toBlock: number) =>
  describeLocks(toBlock)
    .phases.filter(({ locked }) => locked)
    .map(({ key }) => key)

// Unlocking the participants keeps only the bits 0x140: of 0x143 that clears 0x1 and 0x2, so the
// qualification opens too. `changed` leaves out the phase that was switched itself.
test.each([
  ['locking', 'qualification', OPEN, 0x143, ['tournamentData', 'participant', 'accreditation']],
  ['locking', 'participant', 0x143, 0x143, []],
  ['locking', 'roundRobin', 0x143, 0x943, []],
  ['unlocking', 'participant', 0x143, 0x140, ['qualification']],
  ['unlocking', 'tournamentData', 0x143, 0x101, ['qualification']],
  ['unlocking', 'flights', 0xfdff, 0xf9ff, []],
])('%s %s takes %i to %i', (action, key, before, next, changed) => {
  const { id } = LOCK_PHASES.find((phase) => phase.key === key)!
  const effect = phaseChangeEffect(before, id, action === 'locking')
  expect({ next: effect.next, changed: effect.changed.map((phase) => phase.key) }).toEqual({ next, changed })
})

test('the final report locks everything but the publication', () => {
  const { next } = phaseChangeEffect(OPEN, 5, true)
  expect(next).toBe(0xfdff)
  expect(keysOf(next)).toEqual(LOCK_PHASES.map(({ key }) => key).filter((key) => key !== 'publication'))
})

test.each([-1, 12, Number.NaN])('there is no phase %i', (id) => {
  expect(() => unlockPhase(0x143, id)).toThrow('locks.errors.unknownPhase')
})

// 0x18 joins the bits of both finals and matches no single phase, hence the fallback.
test.each([
  [0x2, 'qualification'],
  [0x18, 'tournamentData'],
])('the bits %i are named %s', (bits, key) => {
  expect(bitKey(bits)).toBe(key)
})
