import { lettersOf } from '../sessions/session-places'
import type { PageSettings } from '../settings/settings'

/** By chance, by category, in even numbers, or so that clubs can shoot as teams. */
export type AssignmentMode = 'random' | 'grouped' | 'density' | 'team'

export interface AssignmentOptions {
  mode: AssignmentMode
  maxArchersPerTarget: number
  /** How many targets there are; 0 for as many as it takes. */
  totalTargets: number
  firstTarget: number
  /** Whether as few targets as possible are used, or all of them. */
  targetDensity: 'minimize' | 'maximize'
  /** Whether all targets get as many archers as each other, in place of four wherever that is possible. */
  isSpread: boolean
  /** From the first target on, ascending begins with the longest distance. */
  distanceDirection: 'ascending' | 'descending'
  /** Strict allows two archers of a club on a target. */
  clubConstraint: 'strict' | 'relaxed'
  /** With `acbd`, the first two archers of a target shoot in different waves. */
  letterOrder: 'abcd' | 'acbd'
  /** Leaves a target free between two patrols. */
  patrolGap: boolean
  /** Whoever types it again gets the places that it drew before. */
  seed: string
}

export const DEFAULT_OPTIONS: AssignmentOptions = {
  mode: 'random',
  maxArchersPerTarget: 4,
  totalTargets: 0,
  firstTarget: 1,
  targetDensity: 'minimize',
  isSpread: false,
  distanceDirection: 'ascending',
  clubConstraint: 'strict',
  letterOrder: 'abcd',
  patrolGap: false,
  seed: '',
}

/** What the organiser prefers, as the settings of the installation say it. */
export const preferredOptions = (settings: PageSettings) =>
  ({
    targetDensity: settings.targetDensity === 'maximize' ? 'maximize' : 'minimize',
    distanceDirection: settings.distanceDirection === 'descending' ? 'descending' : 'ascending',
    clubConstraint: settings.clubConstraint === 'relaxed' ? 'relaxed' : 'strict',
    letterOrder: settings.letterOrder === 'acbd' ? 'acbd' : 'abcd',
    patrolGap: settings.patrolGap,
  }) satisfies Partial<AssignmentOptions>

/** The letters in the order in which a target takes its archers. */
export const letterOrderOf = ({ letterOrder, maxArchersPerTarget }: AssignmentOptions) =>
  letterOrder === 'acbd' && maxArchersPerTarget === 4 ? [...'ACBD'] : lettersOf(maxArchersPerTarget)
