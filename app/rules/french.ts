/** Bows, sexes and ages as the French federation names them; results are sent to it under these codes. */

export const BOWS = [
  { code: 'CL', name: 'Arc classique' },
  { code: 'CO', name: 'Arc à poulies' },
  { code: 'BB', name: 'Arc nu' },
] as const
export type Bow = (typeof BOWS)[number]['code']

export const SEXES = [
  { code: 'F', name: 'Femme', sex: 1 },
  { code: 'H', name: 'Homme', sex: 0 },
] as const

/**
 * Youngest first, with the age from which each one counts; it ends where the next begins. An archer's age is the year
 * in which the season ends, less the year of birth.
 */
export const AGES = [
  { code: 'U11', name: 'U11', from: 1, mayShootAs: [] },
  { code: 'U13', name: 'U13', from: 11, mayShootAs: ['U15'] },
  { code: 'U15', name: 'U15', from: 13, mayShootAs: ['U18'] },
  { code: 'U18', name: 'U18', from: 15, mayShootAs: ['U21', 'S1'] },
  { code: 'U21', name: 'U21', from: 18, mayShootAs: ['S1'] },
  { code: 'S1', name: 'Senior 1', from: 21, mayShootAs: [] },
  { code: 'S2', name: 'Senior 2', from: 40, mayShootAs: ['S1'] },
  { code: 'S3', name: 'Senior 3', from: 60, mayShootAs: ['S1', 'S2'] },
] as const
export type Age = (typeof AGES)[number]['code']

export const OLDEST = 120

/** Seasons run from September to August, so that in their first months everybody still is a year younger. */
export const SEASON = { seasonStartDate: '09-01', ageShiftWhenSeasonStarted: -1 }

export const FROM_U21: Age[] = ['U21', 'S1', 'S2', 'S3']
export const FROM_U18: Age[] = ['U18', ...FROM_U21]

/** Ages that compete in one event. */
export const SCRATCH = { code: 'SC', name: 'Scratch' }
