import type { EntriesRow, QualificationsRow, TargetFacesRow, TargetsRow } from '../../db/schema'
import type { FaceSettings, ReservedPlaces } from './field-settings'

/** A place on the field. Without one, the target is 0 and the letter empty. */
export type Place = Pick<QualificationsRow, 'QuTarget' | 'QuLetter'>

export interface BoardSession {
  order: number
  name: string
  /** How many there are; their numbers begin with `firstTarget`. */
  targets: number
  perTarget: number
  firstTarget: number
}

/** An archer of the session, placed or waiting. */
export interface BoardArcher
  extends Place,
    Pick<QualificationsRow, 'QuId' | 'QuSession'>,
    Pick<EntriesRow, 'EnId' | 'EnCode' | 'EnName' | 'EnFirstName' | 'EnDivision' | 'EnClass' | 'EnSex'>,
    Pick<EntriesRow, 'EnStatus' | 'EnTargetFace' | 'EnWChair' | 'EnDoubleSpace'> {
  clubCode: string
  clubName: string
  /** 1 once he has a score. */
  isShot: number
  /** The first distance of the category, in metres; empty where the competition's rules name none. */
  EvDistance: string
  /** Those that follow, likewise. */
  furtherDistances: string[]
}

/** One session of the field, with all that it takes to draw it and to judge its targets. */
export interface Board {
  session: number
  sessions: BoardSession[]
  /** Whether the targets stand along a course, where faces name pegs and no butts are set up. */
  isOnCourse: boolean
  archers: BoardArcher[]
  targetFaces: TargetFacesRow[]
  /** Those that the faces name. */
  targets: TargetsRow[]
  blocked: ReservedPlaces
  faces: FaceSettings
  /** The session's field-of-play plan as it was saved last. */
  diTargets: string
}

/** An archer who is to stand elsewhere, or nowhere. `was` is where he stood when his move was decided. */
export interface Move extends Place {
  QuId: number
  was: Place
}

/** One action on a session's field, which is stored whole or not at all. */
export interface FieldChange {
  session: number
  moves: Move[]
  /** How many targets the session has from now on, where that changes. */
  targets?: number
  was?: { targets?: number }
}

/** Who stands where in a session, as it is stored. */
export interface SessionField {
  session: number
  targets: number
  archers: (Place & { QuId: number })[]
}

/** An archer who stands elsewhere than somebody thought. */
export type FoundElsewhere = Pick<
  BoardArcher,
  'QuId' | 'EnFirstName' | 'EnName' | 'QuSession' | 'QuTarget' | 'QuLetter'
>
