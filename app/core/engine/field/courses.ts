import type { TournamentRow } from '../../db/schema'

/** The bits in `ToCategory` of field and 3D archery. */
const FIELD_OR_3D = 4 | 8

/** Whether the targets stand along a course: archers shoot at them from pegs, and a face names the peg of a category. */
export const isOnCourse = (tournament?: Pick<TournamentRow, 'ToCategory'> | null) =>
  ((tournament?.ToCategory ?? 0) & FIELD_OR_3D) > 0
