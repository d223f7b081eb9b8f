/*
 * Checks the rules of the game through its exported functions: the rings, the course of a game,
 * the best shot, and the target at the edges. No page or store is needed, since each function
 * takes a state and gives one back.
 */
import { expect, test } from 'vitest'
import {
  calculateAccuracy,
  createInitialGameState,
  DEFAULT_TARGET,
  type EArcheryGameState,
  MAX_SHOTS,
  registerShot,
  resizeArena,
  scoreImpact,
  startGame,
  updateTarget,
} from './game'

// The rings end at a part of the radius: 0.18 × 50 is 9, so 9 is still an X and 9.01 is not. The
// edge itself, 50, counts as a hit.
test.each([
  [0, 10, 'X'],
  [9, 10, 'X'],
  [9.01, 9, '9'],
  [50, 4, '4'],
  [50.01, 0, 'M'],
])('%d from the centre of a target of radius 50 gives %d', (distance, points, label) => {
  expect(scoreImpact({ x: 100 + distance, y: 100 }, { x: 100, y: 100, radius: 50 })).toMatchObject({ points, label })
})

/**
 * Aims beside the centre of the target by each distance in turn, and hands the state on from shot
 * to shot.
 */
const shoot = (state: EArcheryGameState, ...distances: number[]) =>
  distances.reduce((game, distance) => registerShot(game, { x: game.target.x + distance, y: game.target.y }), state)

test('a game has twelve shots, and counts none before and after', () => {
  expect(shoot(createInitialGameState(), 0).shots).toEqual([])
  const game = startGame(createInitialGameState())
  expect(shoot(game, 0)).toMatchObject({
    score: 10,
    remainingShots: 11,
    status: 'running',
    messageKey: 'messages.perfect',
  })
  // Thirteen shots at the centre: twelve count, 12 × 10 = 120, and the last changes nothing.
  const finished = shoot(game, ...Array(MAX_SHOTS + 1).fill(0))
  expect(finished).toMatchObject({ score: 120, remainingShots: 0, status: 'finished', messageKey: 'messages.finished' })
  expect(startGame(finished)).toMatchObject({ score: 0, shots: [], bestShot: null })
})

test('the closer of two equal shots is the best, then the earlier', () => {
  // With a radius of 72, the first three are all worth 10, at distances 8, 5 and 5. The fourth
  // misses, so three of four hit.
  const game = shoot(startGame(createInitialGameState()), 8, 5, -5, 99)
  expect(game.bestShot).toMatchObject({ number: 2, distance: 5 })
  expect(calculateAccuracy(game)).toBe(75)
})

test('the target comes back from the edges and stays in the arena', () => {
  const target = { x: 95, y: 50, radius: 10, vx: 100, vy: 0 }
  // The second is cut to 0.08, so x would be 95 + 8 = 103. The edge for a radius of 10 is 90.
  expect(updateTarget(target, { width: 100, height: 100 }, 1)).toEqual({ ...target, x: 90, vx: -100 })
  expect(updateTarget(target, { width: 100, height: 100 }, Number.NaN)).toMatchObject({ x: 90 })
  const game = createInitialGameState()
  // One pixel is too small a change, and a height of 0 is no size: both give back the very same
  // object.
  expect(resizeArena(game, { width: 721, height: 420 })).toBe(game)
  expect(resizeArena(game, { width: 300, height: 0 })).toBe(game)
  // 300.4 is rounded to 300, and 300 − 72 leaves 228 as the farthest centre.
  expect(resizeArena(game, { width: 300.4, height: 420 })).toMatchObject({
    arena: { width: 300 },
    target: { ...DEFAULT_TARGET, x: 228 },
  })
})
