import { rowOf } from '../../app/core/db/rows'
import type { TargetsRow } from '../../app/core/db/schema'
import { referenceRows } from '../../app/core/db/schema/reference-rows'
import { TargetFaces } from '../../app/core/db/schema/targets'
import type { BoardArcher } from '../../app/core/engine/field/board'
import { createFaceResolver } from '../../app/core/engine/field/faces'

/** The faces of a competition: target type and diameter by id. Each one is named by them, save the last. */
const FACES = {
  1: [5, 122],
  2: [5, 80],
  3: [1, 40],
  4: [2, 40],
  5: [4, 40],
  6: [2, 60],
  7: [6, 40],
  8: [7, 40],
} as const

export const targetFaces = Object.entries(FACES).map(([TfId, [TfT1, TfW1]]) =>
  rowOf(TargetFaces, { TfId: Number(TfId), TfName: TfId === '8' ? '' : `${TfT1}@${TfW1}`, TfT1, TfW1 }),
)
export const targets = referenceRows.Targets as unknown as TargetsRow[]
export const faceOf = createFaceResolver({ targetFaces, targets, isOnCourse: false })

let lastId = 0

/** An archer of a session on the place given, such as 5B; an empty one stands for none. */
export const archerOn = (place: string, values: Partial<BoardArcher> = {}): BoardArcher => ({
  QuId: ++lastId,
  EnId: lastId,
  QuSession: 1,
  QuTarget: Number.parseInt(place, 10) || 0,
  QuLetter: place.replace(/\d+/, ''),
  EnCode: '',
  EnName: '',
  EnFirstName: '',
  EnDivision: 'CL',
  EnClass: 'S1F',
  EnSex: 1,
  EnStatus: 0,
  EnTargetFace: 1,
  EnWChair: 0,
  EnDoubleSpace: 0,
  clubCode: '',
  clubName: '',
  isShot: 0,
  EvDistance: '70',
  furtherDistances: [],
  ...values,
})
