/** Bows, sexes and ages as the French federation names them; results are sent to it under these codes. */

interface BowKind {
  code: string
  name: string
  /** In matches its archers add up their points; the others win sets. */
  addsUp?: true
  isPara?: true
}

/** In the order in which lists have them. */
const bows = [
  { code: 'CL', name: 'Arc classique' },
  { code: 'CO', name: 'Arc à poulies', addsUp: true },
  { code: 'BB', name: 'Arc nu' },
  { code: 'AD', name: 'Arc droit' },
  { code: 'AC', name: 'Arc chasse' },
  { code: 'TL', name: 'Tir libre' },
  // Para-archery classifies the archer together with the bow.
  { code: 'OPCL', name: 'Open arc classique', isPara: true },
  { code: 'OPCO', name: 'Open arc à poulies', isPara: true, addsUp: true },
  { code: 'OJCL', name: 'Open jeune arc classique', isPara: true },
  { code: 'OJCO', name: 'Open jeune arc à poulies', isPara: true, addsUp: true },
  { code: 'W1', name: 'W1', isPara: true, addsUp: true },
  { code: 'FECL', name: 'Fédéral arc classique', isPara: true },
  { code: 'FECO', name: 'Fédéral arc à poulies', isPara: true, addsUp: true },
  { code: 'FJCL', name: 'Fédéral jeune arc classique', isPara: true },
  { code: 'FJCO', name: 'Fédéral jeune arc à poulies', isPara: true, addsUp: true },
  { code: 'CHCL', name: 'Challenge arc classique', isPara: true },
  { code: 'CHCO', name: 'Challenge arc à poulies', isPara: true, addsUp: true },
  { code: 'CRCL', name: 'Critérium arc classique', isPara: true },
  { code: 'CRCO', name: 'Critérium arc à poulies', isPara: true, addsUp: true },
  { code: 'HV1', name: 'Handicap visuel 1', isPara: true },
  { code: 'HV2', name: 'Handicap visuel 2/3', isPara: true },
  { code: 'HLCL', name: 'Handicap visuel libre arc classique', isPara: true },
  { code: 'HLCO', name: 'Handicap visuel libre arc à poulies', isPara: true, addsUp: true },
  { code: 'SU1', name: 'Support 1', isPara: true },
  { code: 'SU2', name: 'Support 2', isPara: true },
] as const satisfies readonly BowKind[]
export type Bow = (typeof bows)[number]['code']
export const BOWS: readonly (BowKind & { code: Bow })[] = bows

export const SEXES = [
  { code: 'F', name: 'Femme', sex: 1 },
  { code: 'H', name: 'Homme', sex: 0 },
] as const
export type Sex = (typeof SEXES)[number]['code']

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

/** The age from which archers shoot matches. */
export const MATCH_AGE = 13

/** The day, as MM-DD, from which everybody is a year younger for some months: seasons run from September to August. */
export const SEASON_START = '09-01'

export const SENIORS: readonly Age[] = ['S1', 'S2', 'S3']
export const FROM_U21: readonly Age[] = ['U21', ...SENIORS]
export const FROM_U18: readonly Age[] = ['U18', ...FROM_U21]
export const U13_TO_U21: readonly Age[] = ['U13', 'U15', 'U18', 'U21']

/** Ages that compete in one event. */
export const SCRATCH = { code: 'SC', name: 'Scratch' }
/** All ages together, where the bow's name says it all. */
export const ALL_AGES = { code: '', name: '' }
