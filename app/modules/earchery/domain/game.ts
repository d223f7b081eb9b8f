/*
 * Holds the rules of the archery game: how the target moves, what a shot is worth and when the
 * game ends. `startGame` sets a state running, `updateTarget` moves its target from frame to
 * frame, and `registerShot` scores against the target where it stands and ends the game after the
 * last shot. The functions give back new objects and leave those they are given unchanged. Where
 * nothing happens, `registerShot` and `resizeArena` return the same state, so a caller can compare
 * with `===`.
 */
import { percentOf } from '../../../core/numbers'

// A target glides across an arena and comes back from its edges. Lengths are pixels, speeds pixels a second.

interface Point {
  x: number
  y: number
}
export interface Arena {
  width: number
  height: number
}
export interface Target extends Point {
  radius: number
  vx: number
  vy: number
}

export const DEFAULT_ARENA: Arena = { width: 720, height: 420 }
/**
 * Starts in the middle of the default arena: 720 / 2 and 420 / 2.
 */
export const DEFAULT_TARGET: Target = { x: 360, y: 210, radius: 72, vx: 150, vy: 96 }
export const MAX_SHOTS = 12

/** After a stall, the target goes on from where it was. */
const LONGEST_STEP_SECONDS = 0.08

export interface EArcheryShot extends Point {
  id: string
  number: number
  /**
   * Where the centre of the target stood at the shot, since the target itself moves on.
   */
  targetX: number
  targetY: number
  points: number
  label: string
  /**
   * From the centre of the target, in pixels, rounded to hundredths. It decides between shots of
   * equal points.
   */
  distance: number
  createdAt: string
}

export interface EArcheryGameState {
  status: 'idle' | 'running' | 'finished'
  arena: Arena
  target: Target
  score: number
  shots: readonly EArcheryShot[]
  /**
   * Follows from the number of shots: `registerShot` works it out anew each time, and the game is
   * finished at 0.
   */
  remainingShots: number
  bestShot: EArcheryShot | null
  /**
   * The end of a text key; the view model puts `earchery.` before it.
   */
  messageKey: string
}

export const createInitialGameState = (): EArcheryGameState => ({
  status: 'idle',
  arena: DEFAULT_ARENA,
  target: DEFAULT_TARGET,
  score: 0,
  shots: [],
  remainingShots: MAX_SHOTS,
  bestShot: null,
  messageKey: 'messages.ready',
})

/**
 * The order of the spreads matters. `state` comes first, so that fields beyond the game, such as
 * `bestScore`, live on; the initial values then clear the last game; and `arena` is put back,
 * because the size on the screen has not changed.
 */
export const startGame = <State extends EArcheryGameState>(state: State): State => ({
  ...state,
  ...createInitialGameState(),
  arena: state.arena,
  status: 'running',
  messageKey: 'messages.running',
})

/** Keeps a point as far from both edges as the target is wide. */
const inside = (centre: number, radius: number, extent: number) => Math.max(radius, Math.min(centre, extent - radius))

/**
 * Sets the direction with `Math.abs` and does not just flip the sign: a target beyond the edge
 * that already heads inwards would otherwise be sent out again. With radius 72, a centre of 50
 * becomes 72, and its speed is positive either way.
 */
function glide(centre: number, speed: number, radius: number, extent: number) {
  if (centre < radius) return [radius, Math.abs(speed)] as const
  if (centre > extent - radius) return [extent - radius, -Math.abs(speed)] as const
  return [centre, speed] as const
}

export function updateTarget(target: Target, { width, height }: Arena, seconds: number): Target {
  // `NaN` and negative times become 0, and half a second becomes 0.08. At a speed of 150 that is
  // 12 pixels at most for one step.
  const step = Math.max(0, Math.min(seconds || 0, LONGEST_STEP_SECONDS))
  const { radius } = target
  // Each axis turns on its own, so a target that meets the right edge keeps its way up or down.
  const [x, vx] = glide(target.x + target.vx * step, target.vx, radius, width)
  const [y, vy] = glide(target.y + target.vy * step, target.vy, radius, height)
  return { radius, x, y, vx, vy }
}

/** Takes the size at which the arena is shown, and keeps the target in it. */
export function resizeArena<State extends EArcheryGameState>(state: State, shown: Arena): State {
  const arena = { width: Math.round(shown.width), height: Math.round(shown.height) }
  const change = Math.max(Math.abs(arena.width - state.arena.width), Math.abs(arena.height - state.arena.height))
  // An arena that is not shown measures 0, and a difference of one pixel may come from rounding
  // alone. Neither is taken over.
  if (!arena.width || !arena.height || change < 2) return state
  const { x, y, radius } = state.target
  const target = { ...state.target, x: inside(x, radius, arena.width), y: inside(y, radius, arena.height) }
  return { ...state, arena, target }
}

/** How far out each ring reaches, as a part of the radius. */
const RINGS = [
  { reach: 0.18, points: 10, label: 'X' },
  { reach: 0.33, points: 9, label: '9' },
  { reach: 0.48, points: 8, label: '8' },
  { reach: 0.63, points: 7, label: '7' },
  { reach: 0.78, points: 6, label: '6' },
  { reach: 0.93, points: 5, label: '5' },
  { reach: 1, points: 4, label: '4' },
]

/**
 * Two decimals: 12.3456 becomes 12.35.
 */
const rounded = (length: number) => Math.round(length * 100) / 100

export function scoreImpact({ x, y }: Point, target: Pick<Target, 'x' | 'y' | 'radius'>) {
  const distance = Math.hypot(x - target.x, y - target.y)
  // Measures in parts of the radius, so the same rings serve a target of any size.
  const ratio = distance / target.radius
  // Takes the first ring that reaches far enough, so `RINGS` must run from the inside out. At 30
  // pixels from the centre of a radius of 72, the ratio is about 0.42: past 0.33, within 0.48, so
  // 8 points. Beyond 1 no ring is found, and the shot is a miss.
  const { points, label } = RINGS.find(({ reach }) => ratio <= reach) ?? { points: 0, label: 'M' }
  return { points, label, distance: rounded(distance), ratio }
}

/**
 * 10 is perfect, 8 and 9 are good, 4 to 7 are a hit, and 0 is a miss.
 */
function messageOf({ points }: EArcheryShot) {
  if (points === 10) return 'messages.perfect'
  if (points >= 8) return 'messages.good'
  return points ? 'messages.hit' : 'messages.miss'
}

/**
 * Both comparisons are strict, so of two shots with equal points and distance the earlier stays
 * the best.
 */
const isBetter = (shot: EArcheryShot, best: EArcheryShot | null) =>
  !best || shot.points > best.points || (shot.points === best.points && shot.distance < best.distance)

/** A press when no game runs changes nothing. */
export function registerShot<State extends EArcheryGameState>(state: State, impact: Point): State {
  if (state.status !== 'running' || !state.remainingShots) return state
  const { target } = state
  const { points, label, distance } = scoreImpact(impact, target)
  // Counts from 1, and serves for the id as well, so ids are unique within one game.
  const number = state.shots.length + 1
  const shot = {
    id: `shot-${number}`,
    number,
    points,
    label,
    distance,
    createdAt: new Date().toISOString(),
    x: rounded(impact.x),
    y: rounded(impact.y),
    targetX: rounded(target.x),
    targetY: rounded(target.y),
  }
  // The twelfth shot leaves 0. That ends the game, and its message is then `messages.finished`,
  // whatever the shot was worth.
  const remainingShots = Math.max(0, MAX_SHOTS - number)
  return {
    ...state,
    remainingShots,
    shots: [...state.shots, shot],
    score: state.score + points,
    bestShot: isBetter(shot, state.bestShot) ? shot : state.bestShot,
    status: remainingShots ? 'running' : 'finished',
    messageKey: remainingShots ? messageOf(shot) : 'messages.finished',
  }
}

/** How many shots have hit, in whole percent. */
export const calculateAccuracy = ({ shots }: Pick<EArcheryGameState, 'shots'>) =>
  percentOf(shots.filter(({ points }) => points).length, shots.length)
