import type { FederationLevel } from './federation-levels'

/** Why the federation's file lacks an archer. */
export type LeftOutReason =
  | 'invalidResult'
  | 'noScore'
  | 'twice'
  | 'beginner'
  | 'para'
  | 'notPara'
  | 'noClub'
  | 'noDivision'
  | 'noFace'
  | 'noDistance'

/** Why an archer stands in it without a place. */
export type UnplacedReason = 'secondStart' | 'mayNotShoot' | 'noEvent' | 'unranked' | 'disqualified'

type Named<Reason> = { name: string; reason: Reason }

/** What the organiser has to know of the federation's file before it goes out. */
export interface FederationReport {
  level: FederationLevel
  /** Without one, there is no file. */
  hasResponsibleJudge: boolean
  exported: number
  leftOut: Named<LeftOutReason>[]
  unplaced: Named<UnplacedReason>[]
  /** Those in it whose scores lack arrows. */
  unfinished: string[]
  /** Those in it whose results the federation cannot credit to anybody. */
  withoutLicence: string[]
  /** Who opposes the publication of results. The federation ranks by names and licences, and gets them all the same. */
  opposed: string[]
  /** The events whose matches are still to be shot: their archers have the places of the qualification. */
  openEvents: string[]
}
