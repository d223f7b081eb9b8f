import type { ParticipationFlag } from '../registrations/participation-columns'

/** In the order of their columns. */
export const FLAG_FIELDS = [
  'indQual',
  'teamQual',
  'indFinEvent',
  'teamFinEvent',
  'mixedTeamFinEvent',
] as const satisfies ParticipationFlag[]

/** The columns of an archer's row, in the order of Ianseo's own list. */
export const ROW_FIELDS = [
  ...['licenseNumber', 'sessionOrder', 'divisionCode', 'classCode', 'targetLabel'],
  ...FLAG_FIELDS,
  // These count only for whoever is not in the licence base.
  ...['familyName', 'givenName', 'sex', 'clubCode', 'clubName', 'birthDate', 'subClassCode'],
] as const
export type RowField = (typeof ROW_FIELDS)[number]

/** What a file may set up besides archers, with the cells of such a line. */
export const DIRECTIVE_FIELDS = {
  sessionDirectives: ['sessionOrder', 'name', 'targetsCount'],
  teamDirectives: ['slot', 'licenseNumber', 'teamCode', 'teamName'],
  targetDirectives: ['licenseNumber', 'divisionCode', 'classCode', 'index', 'sessionOrder'],
  addressDirectives: ['licenseNumber', 'address', 'zip', 'city', 'province', 'country'],
  simpleDirectives: ['kind', 'licenseNumber', 'value'],
} as const
export type DirectiveList = keyof typeof DIRECTIVE_FIELDS
export const DIRECTIVE_LISTS = Object.keys(DIRECTIVE_FIELDS) as DirectiveList[]
