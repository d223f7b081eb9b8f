/*
 * Builds the two CSV files of the import format: a template with made-up archers and a full export
 * of a competition. Both put the header from the column table above their lines and go through the
 * same function to become bytes. An export takes the registrations in order of session and place,
 * writes for each its row followed by its team and fact lines, and adds the face lines last, since
 * these are worked out per archer and category over several sessions.
 */
import { groupBy } from '../../collections'
import { csvOf } from '../../csv'
import { dayOf } from '../../days'
import type { ExtraDataRow } from '../../db/schema'
import type { FileContent } from '../../files'
import { placeLabel } from '../names'
import { numberedTargetFaces } from '../registrations/eligibility'
import { extrasIn } from '../registrations/extra-facts'
import type { ParticipationFlag } from '../registrations/participation-columns'
import { getParticipationFlags } from '../registrations/participation-flags'
import type { Registration } from '../registrations/registration'
import type { RegistrationBook } from '../registrations/registration-book'
import { ROW_FIELDS, type RowField } from './import-fields'
import { FIRST, SECOND, SIMPLE_FACTS, THIRD } from './simple-facts'
import { SIMPLE_KINDS } from './simple-kinds'

/**
 * Makes a column's reader for one flag, so that the flag columns all take their value from
 * getParticipationFlags, the source that the import compares with too.
 */
const flagOf = (flag: ParticipationFlag) => (registration: Registration) =>
  String(getParticipationFlags(registration)[flag])

/** What stands above each column, and in it of a registration. */
const COLUMNS: Record<RowField, readonly [header: string, value: (entry: Registration, clubCode: string) => string]> = {
  licenseNumber: ['Licence', ({ EnCode }) => EnCode],
  sessionOrder: ['Session', ({ QuSession }) => String(QuSession)],
  divisionCode: ['Division', ({ EnDivision }) => EnDivision],
  classCode: ['Class', ({ EnClass }) => EnClass],
  targetLabel: ['Target', placeLabel],
  indQual: ['IndQual', flagOf('indQual')],
  teamQual: ['TeamQual', flagOf('teamQual')],
  indFinEvent: ['IndFinEvent', flagOf('indFinEvent')],
  teamFinEvent: ['TeamFinEvent', flagOf('teamFinEvent')],
  mixedTeamFinEvent: ['MixedTeamFinEvent', flagOf('mixedTeamFinEvent')],
  familyName: ['FamilyName', ({ EnFirstName }) => EnFirstName],
  givenName: ['GivenName', ({ EnName }) => EnName],
  sex: ['Sex', ({ EnSex }) => (EnSex ? 'F' : 'M')],
  clubCode: ['ClubCode', (_, clubCode) => clubCode],
  clubName: ['Nation', () => ''],
  birthDate: ['BirthDate', ({ EnDob }) => dayOf(EnDob) ?? ''],
  subClassCode: ['SubClass', ({ EnSubClass }) => EnSubClass],
}
/**
 * The order comes from ROW_FIELDS, as it does for the cells of each row, so reordering the column
 * table changes nothing in the file.
 */
const HEADER = ROW_FIELDS.map((field) => COLUMNS[field][0])

/**
 * The header is put in here; callers pass only the lines below it. Lines may differ in length, as
 * those with ## do.
 */
const fileOf = (name: string, rows: readonly (readonly string[])[]): FileContent => ({
  name,
  type: 'text/csv;charset=utf-8',
  bytes: new TextEncoder().encode(csvOf([HEADER, ...rows])),
})

/**
 * Gives a tuple as long as the list of columns, so an example row with a cell too few or too many
 * does not compile.
 */
type Cells<Columns extends readonly unknown[]> = { readonly [Place in keyof Columns]: string }
/**
 * The cells stand in the order of ROW_FIELDS and have to be moved along with it: the type checks
 * their number, not their meaning.
 */
const ARCHERS: readonly Cells<typeof ROW_FIELDS>[] = [
  [FIRST, '1', 'CL', 'S1H', '', '1', '1', '1', '1', '1', 'MARTEL', 'Luc', 'M', 'ABC', '', '1990-05-14', ''],
  [SECOND, '1', 'CL', 'S2F', '1A', '1', '1', '1', '0', '0', 'RIVOIRE', 'Claire', 'F', 'ABC', '', '1978-11-02', ''],
  [THIRD, '2', 'CO', 'U18H', '', '1', '0', '1', '0', '0', 'SORBIER', 'Noah', 'M', 'XYZ', '', '2010-07-21', ''],
]

/**
 * Shows both forms of a face line: without a last cell it holds for the archer's sessions in that
 * category, and with '1' there for session 1 alone.
 */
export const buildTemplate = () =>
  fileOf('marwen-import-template.csv', [
    ...ARCHERS,
    ['##SESSION##', '3', 'Sunday morning', '20'],
    ['##TEAM2##', FIRST, 'FRA', 'France'],
    ['##TEAM3##', FIRST, '##GBR##', 'Great Britain (guest team)'],
    ['##TARGET##', SECOND, 'CL', 'S2F', '1'],
    ['##TARGET##', FIRST, 'CL', 'S1H', '0', '1'],
    ['##ADDRESS##', FIRST, '12 rue des Cibles', '45000', 'Orléans', '', 'FRA'],
    ...SIMPLE_KINDS.map((kind) => [`##${kind}##`, ...SIMPLE_FACTS[kind].example]),
  ])

/**
 * Compares digits by value, so target "9" comes before "10" although both are texts.
 */
const { compare } = new Intl.Collator('fr', { numeric: true })
const ORDER = ['QuTargetNo', 'QuLetter', 'EnFirstName', 'EnName'] as const
/**
 * A difference of 0 in the session passes on to the columns of ORDER, where the first that is not
 * 0 decides. If none differs the result is 0.
 */
const byPlace = (a: Registration, b: Registration) =>
  a.QuSession - b.QuSession || (ORDER.map((column) => compare(a[column], b[column])).find(Boolean) ?? 0)

/** The lines that give an archer other faces than the default one: a single line where he has the same in all sessions. */
function faceLines({ targetFaces }: RegistrationBook, shoots: readonly Registration[]): string[][] {
  // The list must not be empty. Its registrations share licence, division and class, so the first
  // can speak for them.
  const { EnCode, EnDivision, EnClass } = shoots[0]!
  if (!EnCode || !EnDivision || !EnClass) return []
  const faces = numberedTargetFaces(targetFaces, EnDivision, EnClass)
  // Without a face marked as default the first in the list counts as the usual one.
  const usual = faces.find(({ TfDefault }) => Number(TfDefault) === 1) ?? faces[0]
  const lineFor = ({ EnTargetFace }: Registration, ...session: string[]) => {
    // What is written is the position in the list, counted from 0, not the id. With faces 5, 7 and
    // 9, of which 5 is usual, an archer on 9 gets index 2 and one on 5 gets no line.
    const index = faces.findIndex(({ TfId }) => TfId === EnTargetFace)
    return index < 0 || faces[index] === usual
      ? []
      : [['##TARGET##', EnCode, EnDivision, EnClass, String(index), ...session]]
  }
  // With the usual face in session 1 and another in session 2, only a line for session 2 is
  // written.
  const isSame = shoots.every(({ EnTargetFace }) => EnTargetFace === shoots[0]!.EnTargetFace)
  return isSame ? lineFor(shoots[0]!) : shoots.flatMap((shoot) => lineFor(shoot, String(shoot.QuSession)))
}

/** A competition's registrations, with the lines that say what an archer's row cannot. */
export function buildExport(
  book: RegistrationBook,
  extras: readonly ExtraDataRow[],
  tournamentCode: string,
): FileContent {
  const clubs = new Map(book.clubs.map((club) => [club.CoId, club]))
  const extraOf = extrasIn(extras)
  // Sorts a copy, so the book keeps its own order.
  const registrations = book.registrations.toSorted(byPlace)
  // Team lines name the archer by licence and not by session, so each slot is written once even if
  // he is registered several times.
  const teams = new Set<string>()

  const teamLines = (registration: Registration) =>
    ([2, 3] as const).flatMap((slot) => {
      const team = clubs.get(registration[`EnCountry${slot}`])
      const key = `${slot}|${registration.EnCode}`
      // A slot is marked only once a team was found, so a later registration that has one still
      // gets its line.
      if (!team || teams.has(key)) return []
      teams.add(key)
      // The code stands in for a missing name, because a team line without a name is an error when
      // imported.
      return [[`##TEAM${slot}##`, registration.EnCode, team.CoCode, team.CoName || team.CoCode]]
    })
  const factLines = (registration: Registration) =>
    SIMPLE_KINDS.flatMap((kind) => {
      const { stored } = SIMPLE_FACTS[kind]
      // A fact is stored either under a type among the extra data, found by entry, or in the
      // registration itself, where read fetches it. An empty value gives no line.
      const value = typeof stored === 'string' ? extraOf(registration.EnId, stored) : stored.read?.(registration)
      return value ? [[`##${kind}##`, registration.EnCode, value]] : []
    })
  const linesOf = (registration: Registration) => {
    const clubCode = clubs.get(registration.EnCountry)?.CoCode ?? ''
    const row = ROW_FIELDS.map((field) => COLUMNS[field][1](registration, clubCode))
    return [row, ...teamLines(registration), ...factLines(registration)]
  }

  const shoots = groupBy(registrations, ({ EnCode, EnDivision, EnClass }) => [EnCode, EnDivision, EnClass].join('|'))
  // Runs of other characters become one hyphen and hyphens at the ends go: "TR 24/07" gives
  // "TR-24-07", and "***" leaves nothing and gives "tournament".
  const name = tournamentCode.replace(/[^\w.-]+/g, '-').replace(/^-+|-+$/g, '') || 'tournament'
  return fileOf(`registrations-export-${name}.csv`, [
    // A session without a name or targets is not planned yet, and no line could set it up.
    ...book.sessions
      .filter(({ SesName, SesTar4Session }) => SesName && SesTar4Session)
      .map(({ SesOrder, SesName, SesTar4Session }) => [
        '##SESSION##',
        String(SesOrder),
        SesName,
        String(SesTar4Session),
      ]),
    ...registrations.flatMap(linesOf),
    ...[...shoots.values()].flatMap((own) => faceLines(book, own)),
  ])
}
