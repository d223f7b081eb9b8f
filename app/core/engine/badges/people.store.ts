/*
 * Reads the entries of a competition as the people whom badges and bibs are made for, and builds
 * the statements that take the marks from printed cards. readPeople fetches rows and categories
 * side by side, then the photos in a second query if they are wanted, and joins them in memory by
 * folded category code and entry id. The functions that take marks away run nothing themselves:
 * they return statements that write ZERO_DATE_TIME, which printedAt reads as not printed.
 */
import type { Database, SqlValue, Statement } from '../../db/database'
import { folded } from '../../db/folded'
import { type CountriesRow, type EntriesRow, type QualificationsRow, ZERO_DATE_TIME } from '../../db/schema'
import { placeholders, updateRows } from '../../db/statements'
import { ianseoImageDataUri } from '../images'
import { compareText, targetLabel } from '../names'
import { readCategories } from './categories'
import type { Person } from './people'
import { PLACE_ELEMENTS } from './templates'

type ClubNames = { [Column in 'CoName' | 'CoNameComplete']: CountriesRow[Column] | null }

/**
 * Columns from the joined tables may be null, since PEOPLE keeps an entry that has no club,
 * qualification or photo.
 */
type PersonRow = Pick<
  EntriesRow,
  'EnId' | 'EnCode' | 'EnFirstName' | 'EnName' | 'EnDivision' | 'EnClass' | 'EnAthlete' | 'EnBadgePrinted'
> &
  ClubNames & {
    CoCode: CountriesRow['CoCode'] | null
  } & {
    [Column in 'QuSession' | 'QuTarget' | 'QuLetter' | 'QuTargetNo' | 'QuBacknoPrinted']:
      | QualificationsRow[Column]
      | null
  } & { PhPhotoEntered: string | null; PhToRetake: number | null; photoLength: number | null }

/**
 * Ends in an open WHERE, so that readPeople can append another AND. LENGTH tells whether there is
 * a photo without fetching its bytes.
 */
const PEOPLE = `
  SELECT EnId, EnCode, EnFirstName, EnName, EnDivision, EnClass, EnAthlete, EnBadgePrinted, CoCode, CoName,
    CoNameComplete, QuSession, QuTarget, QuLetter, QuTargetNo, QuBacknoPrinted, PhPhotoEntered, PhToRetake,
    LENGTH(PhPhoto) AS photoLength
  FROM Entries
    LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament
    LEFT JOIN Qualifications ON QuId = EnId
    LEFT JOIN Photos ON PhEnId = EnId
  WHERE EnTournament = ?`

/** When something was printed; older versions and Ianseo write in several ways that it was not. */
export const printedAt = (stored: string | number | null) =>
  [null, '', 0, '0', ZERO_DATE_TIME].includes(stored) ? '' : String(stored)

/** What cards call a club. */
export const clubOnCards = ({ CoNameComplete, CoName }: Partial<ClubNames>) => CoNameComplete || CoName || ''

/** Takes the marks from the printed badges and bibs of a club, which call it otherwise. */
export const withoutMarksOf = (EnTournament: number, EnCountry: number): Statement[] => [
  updateRows('Entries', { EnBadgePrinted: ZERO_DATE_TIME }, { EnTournament, EnCountry }),
  {
    sql: `UPDATE Qualifications SET QuBacknoPrinted = ?
      WHERE QuId IN (SELECT EnId FROM Entries WHERE EnTournament = ? AND EnCountry = ?)`,
    params: [ZERO_DATE_TIME, EnTournament, EnCountry],
  },
]

/** Takes the marks from the printed badges of archers who have moved, where badges show their places. */
export const withoutMarksOfMoved = (ids: readonly number[]): Statement => ({
  sql: `UPDATE Entries SET EnBadgePrinted = ?
    WHERE EnId IN (${placeholders(ids)}) AND EXISTS (
      SELECT 1 FROM IdCardElements
      WHERE IceTournament = EnTournament AND IceCardType = 'A' AND IceType IN (${placeholders(PLACE_ELEMENTS)}))`,
  params: [ZERO_DATE_TIME, ...ids, ...PLACE_ELEMENTS],
})

export interface PeopleChoice {
  /** With their photos, which are long. */
  photos?: boolean
  /** All without any. */
  ids?: readonly number[]
}

/**
 * Entries without a row in Photos are missing from the map. The competition is not checked here,
 * so the ids have to come from rows that were already limited to it.
 */
async function readPhotos(db: Database, ids: readonly number[]): Promise<Map<number, string>> {
  const rows = await db.query<{ PhEnId: number; PhPhoto: Uint8Array | string }>(
    `SELECT PhEnId, PhPhoto FROM Photos WHERE PhEnId IN (${placeholders(ids)})`,
    ids,
  )
  return new Map(rows.map(({ PhEnId, PhPhoto }) => [PhEnId, ianseoImageDataUri(PhPhoto)]))
}

/** Everybody in the competition by name, or those who are asked for. */
export async function readPeople(
  db: Database,
  tournamentId: number,
  { photos = false, ids = [] }: PeopleChoice = {},
): Promise<Person[]> {
  const chosen = ids.length ? ` AND EnId IN (${placeholders(ids)})` : ''
  // The order follows the placeholders: the competition in PEOPLE comes before the ids in what is
  // appended.
  const params: SqlValue[] = [tournamentId, ...ids]
  const [categories, rows] = await Promise.all([
    readCategories(db, tournamentId),
    db.query<PersonRow>(PEOPLE + chosen, params),
  ])
  // Null without a row and 0 for an empty photo both drop out here.
  const withPhoto = rows.filter(({ photoLength }) => photoLength)
  const pictures = photos
    ? await readPhotos(
        db,
        withPhoto.map(({ EnId }) => EnId),
      )
    : new Map<number, string>()
  // Folded here and in the lookup below, so that codes which fold alike meet. Of two categories
  // with one folded code the later wins.
  const categoryOf = new Map(categories.map((category) => [folded(category.code), category]))

  const people = rows.map((row): Person => {
    const code = row.EnDivision + row.EnClass
    // A division and class without a category still make a person, with no colour, no zones and
    // the bare code as label; the code also replaces an empty label.
    const { label = '', color = '', areas = [], star = false } = categoryOf.get(folded(code)) ?? {}
    const { QuTarget, QuLetter, QuTargetNo } = row
    return {
      id: row.EnId,
      code: row.EnCode,
      familyName: row.EnFirstName,
      givenName: row.EnName,
      club: clubOnCards(row),
      clubCode: row.CoCode ?? '',
      division: row.EnDivision,
      klass: row.EnClass,
      category: code,
      categoryLabel: label || code,
      isAthlete: row.EnAthlete === 1,
      color,
      areas,
      star,
      session: row.QuSession ?? 0,
      target: targetLabel({ QuTarget: QuTarget ?? 0, QuLetter: QuLetter ?? '', QuTargetNo: QuTargetNo ?? '' }),
      printed: printedAt(row.EnBadgePrinted),
      bibPrinted: printedAt(row.QuBacknoPrinted),
      hasPhoto: Boolean(row.photoLength),
      photoTime: row.PhPhotoEntered ?? '',
      retake: row.PhToRetake === 1,
      photo: pictures.get(row.EnId) ?? '',
    }
  })
  // Sorting is stable, so starts under equal names stay in the order in which the query returned
  // them.
  return people.sort((a, b) => compareText(a.familyName, b.familyName) || compareText(a.givenName, b.givenName))
}
