import { sum } from '../../collections'
import type { BoardArcher } from './board'
import { distancesOf, type Face, type FaceResolver } from './faces'
import type { FaceSettings } from './field-settings'
import { countHanging } from './hanging-faces'
import { compare } from './order'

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

type Placed = Pick<BoardArcher, 'QuTarget' | 'QuLetter' | 'EnTargetFace' | 'furtherDistances'>

/** Several faces of one name, such as those of two distances, are told apart by their size. */
function withSizes(rows: readonly FaceOrderRow[]): FaceOrderRow[] {
  const isAmbiguous = ({ face, key }: FaceOrderRow) =>
    rows.some((other) => other.key !== key && other.face.label === face.label)
  return rows.map((row) =>
    isAmbiguous(row) ? { ...row, face: { ...row.face, label: `${row.face.label} · ${row.face.diameter} cm` } } : row,
  )
}

/** The faces that a session needs for all distances: `placed` shoot where they stand, and `waiting` as if each had a place. */
export function faceOrder(
  placed: readonly Placed[],
  waiting: readonly Placed[],
  faceOf: FaceResolver,
  { rates, margin }: FaceSettings,
  perTarget: number,
) {
  const isPlaced = new Set(placed)
  const faces = new Map<string, { face: Face; archers: Set<Placed> }>()
  for (const archer of [...placed, ...waiting]) {
    for (const distance of distancesOf([archer])) {
      const face = faceOf(archer, distance)
      if (!face) continue
      const known = faces.get(face.key) ?? { face, archers: new Set() }
      // It stays on the butt where the next distance has the same.
      known.archers.add(archer)
      faces.set(face.key, known)
    }
  }
  const rows = [...faces].map(([key, { face, archers }]): FaceOrderRow => {
    const standing = [...archers].filter((archer) => isPlaced.has(archer))
    const start = countHanging(face, standing, archers.size - standing.length, perTarget)
    const rate = rates[key] ?? defaultRate(face)
    // A face for everybody is shot to pieces in the middle: one more for ten butts.
    const spare = roundUp(archers.size * rate + (face.layout === 'shared' ? Math.ceil(start / 10) : 0))
    const total = roundUp(((start + spare) * (100 + margin)) / 100)
    return { key, face, archers: archers.size, start, spare, total, rate }
  })
  return {
    rows: withSizes(rows).sort((one, other) => other.total - one.total || compare(one.key, other.key)),
    total: sum(rows.map(({ total }) => total)),
    spare: sum(rows.map(({ spare }) => spare)),
  }
}
export type FaceOrder = ReturnType<typeof faceOrder>
