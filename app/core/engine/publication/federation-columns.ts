import { dayOf } from '../../days'
import type {
  CountriesRow,
  EntriesRow,
  QualificationsRow,
  TargetFacesRow,
  TournamentDistancesRow,
  TournamentRow,
} from '../../db/schema'
import { licenceOf } from '../names'
import type { FederationLevel } from './federation-levels'

/** What the federation reads of one start of an archer. */
export type FederationEntry = Pick<
  EntriesRow,
  | ('EnId' | 'EnCode' | 'EnIocCode' | 'EnFirstName' | 'EnName' | 'EnDivision' | 'EnClass' | 'EnSubClass')
  | ('EnAgeClass' | 'EnSex' | 'EnCountry' | 'EnTargetFace' | 'EnStatus')
> &
  Pick<
    QualificationsRow,
    | ('QuSession' | 'QuScore' | 'QuGold' | 'QuXnine' | 'QuArrow' | 'QuIrmType' | 'QuD1Arrowstring')
    | `QuD${1 | 2 | 3 | 4}Score`
  >

type Competition = Pick<
  TournamentRow,
  'ToCategory' | 'ToTypeSubRule' | 'ToWhenFrom' | 'ToVenue' | 'ToCommitee' | 'ToType'
>

/** Of an archer whom the federation does not know by a licence. */
const UNKNOWN = '999999'
/** A place that the federation's ranking passes over. */
export const NO_PLACE = 99999

const [TARGET, INDOOR, FIELD, WOODS, BEURSAULT] = [1, 2, 4, 8, 16]

/** The letter by which the federation knows the discipline. */
export function disciplineOf({ ToCategory, ToTypeSubRule, ToWhenFrom }: Competition, level: FederationLevel): string {
  if (ToCategory === TARGET) {
    if (ToWhenFrom >= '2019-01-01') return level === 'SP' ? 'H' : 'T'
    return ToTypeSubRule === 'SetFRChampsFederal' ? 'E' : 'F'
  }
  if (ToCategory === INDOOR) return level === 'SP' ? 'I' : 'S'
  return { [FIELD]: 'C', [WOODS]: '3', [BEURSAULT]: 'B' }[ToCategory] ?? 'F'
}

export const fileNameOf = (tournament: Competition, level: FederationLevel) =>
  `A${disciplineOf(tournament, level)}${tournament.ToCommitee.replace(/[^\w.-]/g, '') || '0000000'}.txt`

/** Letter by letter: ß stays one. */
const capitals = (text: string) =>
  [...text].map((letter) => (letter.toUpperCase().length === letter.length ? letter.toUpperCase() : letter)).join('')

/** Codes end with the archer's sex, which has a column of its own. */
const withoutSex = (code: string) => code.trim().slice(0, -1)

/** The categories of para archers, which the federation splits otherwise than Ianseo does. */
const PARA_CLASSES: Record<string, string> = {
  OPCL: 'OP',
  OPCO: 'OP',
  OJCL: 'OP',
  OJCO: 'OP',
  FECL: 'FED',
  FECO: 'FED',
  FJCL: 'FED',
  FJCO: 'FED',
  CHCL: 'CHA',
  CHCO: 'CHA',
  CRCL: 'CRI',
  CRCO: 'CRI',
  HLCL: 'HVL',
  HLCO: 'HVL',
}
const BY_SEX: Record<string, string> = { W1: '1', HV1: '1', HV2: '2' }

/** The division and the class by which the federation ranks an archer. */
export function federationCategory({ EnDivision, EnClass, EnSex }: FederationEntry): [division: string, klass: string] {
  const paraClass = PARA_CLASSES[EnDivision]
  if (paraClass) return [EnDivision.slice(-2), paraClass]
  if (BY_SEX[EnDivision]) return [BY_SEX[EnDivision] + (EnSex > 0 ? 'F' : 'H'), EnDivision]
  if (['SU1', 'SU2'].includes(EnDivision)) return ['CL', EnDivision]
  return [EnDivision, withoutSex(EnClass)]
}

/** The federation tells the stakes of a course by their colours. */
const STAKES = ['rouge', 'bleu', 'blanc', 'rose']
const stakeOf = (face: string) => STAKES.findIndex((colour) => face.toLowerCase().includes(colour)) + 1

const greatest = (numbers: readonly (number | string)[]) =>
  Math.max(0, ...numbers.map((number) => Number.parseInt(String(number), 10) || 0))

/** What was shot at, and from where. */
export interface Shooting {
  club: Pick<CountriesRow, 'CoName' | 'CoCode'>
  face: Pick<TargetFacesRow, 'TfName' | `TfW${1 | 2 | 3 | 4 | 5 | 6 | 7 | 8}`>
  distances: Pick<TournamentDistancesRow, `Td${1 | 2 | 3 | 4 | 5 | 6 | 7 | 8}`>
}

export interface Placed {
  start: number
  qualificationPlace: number
  finalPlace: number
}

const whole = (value: number) => String(Math.trunc(Number(value)) || 0)
const scored = (value: number) => (value > 0 ? whole(value) : '')

function scoreColumns({ QuScore, QuArrow, QuGold, QuXnine, ...entry }: FederationEntry, isBeursault: boolean) {
  const distances = [entry.QuD1Score, entry.QuD2Score, entry.QuD3Score, entry.QuD4Score].map(scored)
  if (!isBeursault) return { total: [whole(QuScore), '0', whole(QuGold), whole(QuXnine)], distances }
  // The honours come before the points, and take the column of the second distance.
  const honours = whole(QuArrow)
  return {
    total: [honours + whole(QuScore).padStart(3, '0'), '0', whole(QuXnine), whole(QuGold)],
    distances: [honours, ...distances.filter((_, index) => index !== 1)],
  }
}

/** Empty for an archer of another country, and for one without a licence: nobody is credited with what they shot. */
export const frenchLicence = ({ EnIocCode, EnCode }: Pick<EntriesRow, 'EnIocCode' | 'EnCode'>) =>
  EnIocCode === 'FRA' ? licenceOf(EnCode) : ''

export const licenceColumn = (licence: string) => licence || UNKNOWN

/** The columns from the round of 64 archers to the gold match, three a round. */
const MATCH_COLUMNS = 21
const FIRST_MATCH_COLUMN = 26

/** The columns of a start, with room for its matches in the middle. */
export function federationColumns(
  tournament: Competition,
  level: FederationLevel,
  entry: FederationEntry,
  { club, face, distances }: Shooting,
  { start, qualificationPlace, finalPlace }: Placed,
): string[] {
  const { Td1, Td2, Td3, Td4, Td5, Td6, Td7, Td8 } = distances
  const { TfW1, TfW2, TfW3, TfW4, TfW5, TfW6, TfW7, TfW8 } = face
  const discipline = disciplineOf(tournament, level)
  const isCourse = [FIELD, WOODS].includes(tournament.ToCategory)
  const [division, klass] = federationCategory(entry)
  const score = scoreColumns(entry, discipline === 'B')
  const [year, month, day] = (dayOf(tournament.ToWhenFrom) ?? '').split('-')
  return [
    ...[discipline, level === 'SP' ? 'S' : level, 'I'],
    capitals(licenceColumn(frenchLicence(entry))),
    ...[capitals(entry.EnFirstName), capitals(entry.EnName)],
    ...[withoutSex(entry.EnAgeClass), klass, entry.EnSex > 0 ? 'F' : 'H', division, ''],
    ...[capitals(club.CoName), club.CoCode],
    ...score.total,
    String(isCourse ? stakeOf(face.TfName) : greatest([Td1, Td2, Td3, Td4, Td5, Td6, Td7, Td8])),
    isCourse ? '' : String(greatest([TfW1, TfW2, TfW3, TfW4, TfW5, TfW6, TfW7, TfW8])),
    year ? `${day}/${month}/${year}` : '',
    tournament.ToVenue.trim().replace(/[\r\n]/g, ' / '),
    String(qualificationPlace),
    ...score.distances,
    ...Array.from({ length: MATCH_COLUMNS }, () => ''),
    ...[String(finalPlace), '1', division, String(start), String(entry.QuSession ?? '')],
  ]
}

/** Where the columns of a round begin; nothing for one before those that the federation reads. */
export function matchColumn(phase: number): number | undefined {
  const roundsBeforeGold = phase ? Math.floor(Math.log2(phase)) + 1 : 0
  const column = FIRST_MATCH_COLUMN + MATCH_COLUMNS - 3 * (roundsBeforeGold + 1)
  return column < FIRST_MATCH_COLUMN ? undefined : column
}
