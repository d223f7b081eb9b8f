import { groupBy, sum } from '../../collections'
import type { BoardArcher } from './board'
import type { Face, FaceResolver } from './faces'
import type { FaceSettings } from './field-settings'
import { compare } from './order'
import { columnOf } from './places'

export interface FaceOrderRow {
  key: string
  face: Face
  /** Who shoots at it, placed or waiting. */
  archers: number
  /** Pinned up at the start. */
  start: number
  spare: number
  /** To order, with the margin. */
  total: number
  /** Spare faces for each archer. */
  rate: number
}

/** Spare faces for each archer over the whole competition, where nobody has said otherwise. */
export function defaultRate({ layout, targetName, diameter }: Face): number {
  if (layout === 'shared') return 0
  if (layout === 'pair') return 0.5
  // Compound archers shoot the inner spots to pieces.
  if (layout === 'trispot') return targetName.includes('CO') ? 6 : 2
  return diameter <= 40 ? 2 : 1
}

/** A product such as 50 × 1.1 must not end a hair above the whole number that it is. */
const roundUp = (number: number) => Math.ceil(Number(number.toFixed(6)))

type Placed = Pick<BoardArcher, 'QuTarget' | 'QuLetter' | 'EnTargetFace'>

/** What part of a butt's faces an archer shares with others of his target, so that one face hangs for all of them. */
function hangingPlace({ layout }: Face, { QuTarget, QuLetter }: Placed, index: number) {
  if (layout === 'shared') return `${QuTarget}`
  return layout === 'pair' ? `${QuTarget}|${columnOf(QuLetter)}` : index
}

/** How many archers one face of that layout takes. */
const archersPerFace = (layout: Face['layout'], perTarget: number) =>
  ({ shared: perTarget, pair: 2, trispot: 1, quad: 1 })[layout]

/** The faces that a session needs: `placed` shoot where they stand, and `waiting` as if each had a place. */
export function faceOrder(
  placed: readonly Placed[],
  waiting: readonly Placed[],
  faceOf: FaceResolver,
  { rates, margin }: FaceSettings,
  perTarget: number,
) {
  const isPlaced = new Set(placed)
  const byKey = groupBy(
    [...placed, ...waiting].filter((archer) => faceOf(archer)),
    (archer) => faceOf(archer)!.key,
  )
  const rows = [...byKey].map(([key, archers]): FaceOrderRow => {
    const face = faceOf(archers[0]!)!
    const standing = archers.filter((archer) => isPlaced.has(archer))
    const hanging = new Set(standing.map((archer, index) => hangingPlace(face, archer, index)))
    const start = hanging.size + Math.ceil((archers.length - standing.length) / archersPerFace(face.layout, perTarget))
    const rate = rates[key] ?? defaultRate(face)
    // A face for everybody is shot to pieces in the middle: one more for ten butts.
    const spare = roundUp(archers.length * rate + (face.layout === 'shared' ? Math.ceil(start / 10) : 0))
    const total = roundUp(((start + spare) * (100 + margin)) / 100)
    return { key, face, archers: archers.length, start, spare, total, rate }
  })
  return {
    rows: rows.sort((one, other) => other.total - one.total || compare(one.key, other.key)),
    total: sum(rows.map(({ total }) => total)),
    spare: sum(rows.map(({ spare }) => spare)),
  }
}
export type FaceOrder = ReturnType<typeof faceOrder>
