import { expect, test } from 'vitest'
import { behindDraw } from './drawn-brackets'

test('behind a bracket stands who lost the shoot-off for it, then everybody by his score, and who is deleted leaves no gap', () => {
  const event = {
    ...{ EvCode: 'RM', EvTeamEvent: 0, EvCodeParent: '', EvShootOff: 1, EvFinalFirstPhase: 1 },
    ...{ EvFirstQualified: 1, EvElimType: 0 },
  }
  const slots = [1, 2].map((id) => ({ event: 'RM', team: 0, id, isShot: 1 }))
  // The third is deleted, the fifth has come to this computer alone since the draw.
  const stored = [
    { id: 1, rank: 1, mark: -1 },
    { id: 2, rank: 2, mark: 2 },
    { id: 4, rank: 4, mark: 2 },
    { id: 5, rank: 9, mark: -1 },
  ].map((one) => ({ ...one, finalRank: one.rank }))
  const { keepsPlace, placeOf } = behindDraw({ events: [event], slots }, event, stored)
  const ranksAmongOthers = new Map([[5, 1]])
  expect(stored.map(({ id }) => [keepsPlace(id), placeOf(id, ranksAmongOthers.get(id)).place])).toEqual([
    [true, 1],
    [true, 2],
    [true, 3],
    [false, 4],
  ])
})
