/*
 * Builds the qualification results as one flat sheet, for download as CSV or XLSX. Ranks come from
 * participantRows, so they agree with the other lists of the day, while the remaining cells are
 * read from the bundle's own rows. distancesOf decides how many distance columns there are, and
 * both the rows and the headers are built from its answer. The two exports share the table and the
 * file name and differ only in format.
 */
import { csvExport, workbookExport } from '../../spreadsheets'
import type { Sheet } from '../../workbook'
import { compareText, licenceOf } from '../names'
import { DISTANCES, type Distance } from '../ranking/distances'
import type { TournamentBundle } from '../tournaments/tournament.store'
import { participantRows } from './participants'

type Bundle = Pick<
  TournamentBundle,
  | ('tournament' | 'entries' | 'qualifications' | 'countries' | 'distance_info' | 'settled_ranks')
  | ('target_faces' | 'divisions' | 'classes')
>
type Qualification = Bundle['qualifications'][number]

const IRM_STATUSES: Record<number, string> = { 5: 'DNF', 10: 'DNS', 15: 'DSQ', 20: 'DQB' }
/**
 * Empty for a valid result; a code that the table doesn't know still shows, such as "IRM 7".
 */
const irmStatus = (code: number) => (code ? (IRM_STATUSES[code] ?? `IRM ${code}`) : '')

const MOST_DISTANCES = 8

/** Nothing where the distance was not shot. */
function distanceScore(row: Qualification | undefined, distance: Distance) {
  // A score of 0 is ambiguous, so the status decides: with one set the distance was shot and gives
  // 0, without it the cell stays empty.
  const score = row?.[`QuD${distance}Score`] ?? 0
  return score || (row?.[`QuD${distance}Status`] ? 0 : undefined)
}

function distancesOf({ tournament, distance_info, qualifications }: Bundle) {
  // The last distance that at least one archer has shot, or undefined before the first arrow.
  const shot = DISTANCES.findLast((distance) =>
    qualifications.some((row) => distanceScore(row, distance) !== undefined),
  )
  // The leading 0 keeps Math.max from returning -Infinity when there are no distance rows.
  const planned = tournament?.ToNumDist || Math.max(0, ...distance_info.map(({ DiDistance }) => DiDistance))
  // Whichever reaches further wins, so scores beyond the plan still get a column: planned 1 and
  // shot 2 gives two. With neither known there are two columns, and never more than eight.
  // Distances run on from 1, without gaps for those not shot.
  return DISTANCES.slice(0, Math.min(MOST_DISTANCES, Math.max(planned, shot ?? 0) || 2))
}

/** The results of the qualification as one table with a row for each start of an archer, and the places that the results show. */
export function buildGenericResultsTable(bundle: Bundle): Sheet {
  const { tournament, countries } = bundle
  // Must be the same condition as in participantRows, or rows would appear for which no rank was
  // looked up.
  const archers = bundle.entries.filter(({ EnAthlete }) => EnAthlete !== 0)
  const shot = new Map(bundle.qualifications.map((row) => [row.QuId, row]))
  const clubs = new Map(countries.map((row) => [row.CoId, row]))
  // A classRank of 0 means no place; the cell below turns it into undefined, so it stays empty and
  // sorts last.
  const ranks = new Map(participantRows(bundle).map(({ id, classRank }) => [id, classRank]))
  const distances = distancesOf(bundle)
  const rows = archers.map((entry) => {
    // May be undefined for an entry without a qualification. The archer keeps a row, with totals
    // of 0 and no session or target.
    const row = shot.get(entry.EnId)
    const club = clubs.get(entry.EnCountry)
    // The keys have to match those of the headers below, which pick the columns and set their
    // order; a key without a header has no column.
    return {
      tournament_code: tournament?.ToCode.trim(),
      tournament_name: tournament?.ToName.trim(),
      tournament_location: tournament?.ToWhere.trim() || tournament?.ToVenue.trim(),
      tournament_start_date: tournament?.ToWhenFrom,
      tournament_end_date: tournament?.ToWhenTo,
      license_number: licenceOf(entry.EnCode),
      last_name: entry.EnFirstName.trim(),
      first_name: entry.EnName.trim(),
      club_code: club?.CoCode.trim(),
      club_name: club?.CoNameComplete.trim() || club?.CoName.trim(),
      category_class: entry.EnClass.trim(),
      division: entry.EnDivision.trim(),
      gender: entry.EnSex > 0 ? 'F' : 'M',
      session_number: row?.QuSession || undefined,
      target_number: row?.QuTarget || undefined,
      target_letter: row?.QuLetter?.trim(),
      ...Object.fromEntries(distances.map((each) => [`distance_${each}_score`, distanceScore(row, each)])),
      total_score: row?.QuScore ?? 0,
      gold_count: row?.QuGold ?? 0,
      inner_ten_count: row?.QuXnine ?? 0,
      rank: ranks.get(entry.EnId) || undefined,
      irm_status: irmStatus(row?.QuIrmType ?? 0),
    }
  })

  // Stands in for a missing rank, so those archers come after the ranked ones of their category.
  // Two without a rank are caught as equal beforehand, since Infinity minus Infinity is NaN.
  const last = Number.POSITIVE_INFINITY
  // By session, division, class, rank and place on the range. A missing session counts as 0 and
  // comes before session 1.
  rows.sort(
    (a, b) =>
      (a.session_number ?? 0) - (b.session_number ?? 0) ||
      compareText(a.division, b.division) ||
      compareText(a.category_class, b.category_class) ||
      (a.rank === b.rank ? 0 : (a.rank ?? last) - (b.rank ?? last)) ||
      (a.target_number ?? 0) - (b.target_number ?? 0) ||
      compareText(a.target_letter, b.target_letter),
  )
  // The order of these keys is the order of the columns, with the distances spread in before the
  // totals. The two count columns take the competition's own names for gold and X, or a default
  // where these are blank.
  const headers = {
    tournament_code: 'Tournament code',
    tournament_name: 'Tournament name',
    tournament_location: 'Location',
    tournament_start_date: 'Start date',
    tournament_end_date: 'End date',
    license_number: 'License number',
    last_name: 'Last name',
    first_name: 'First name',
    club_code: 'Club code',
    club_name: 'Club name',
    category_class: 'Category/class',
    division: 'Division',
    gender: 'Gender',
    session_number: 'Session number',
    target_number: 'Target number',
    target_letter: 'Target letter',
    ...Object.fromEntries(distances.map((each) => [`distance_${each}_score`, `Distance ${each} score`])),
    total_score: 'Total score',
    gold_count: `${tournament?.ToGolds.trim() || '10/gold'} count`,
    inner_ten_count: `${tournament?.ToXNine.trim() || 'X/inner-10'} count`,
    rank: 'Rank',
    irm_status: 'IRM status',
  }
  return { name: 'Results', columns: Object.entries(headers).map(([key, header]) => ({ key, header })), rows }
}

const fileNameOf = ({ tournament }: Bundle) => {
  // Falls back from the code to the id. Runs of other characters than ASCII letters, digits,
  // underscore, dot and hyphen become one hyphen, and hyphens at the ends go: "Été 2026" gives
  // "t-2026". A code of nothing but such characters ends up empty and becomes "results" below.
  const code = (tournament?.ToCode || String(tournament?.ToId ?? '')).replace(/[^\w.-]+/g, '-').replace(/^-+|-+$/g, '')
  return `results-generic-${code || 'results'}`
}

/**
 * The name is passed without an extension, which the export adds.
 */
export const buildGenericResultsCsvExport = (bundle: Bundle) =>
  csvExport(fileNameOf(bundle), buildGenericResultsTable(bundle))

export const buildGenericResultsXlsxExport = (bundle: Bundle) =>
  workbookExport(fileNameOf(bundle), buildGenericResultsTable(bundle))
