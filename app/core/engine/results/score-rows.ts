import type { Database, SqlValue } from '../../db/database'
import type { CountriesRow, EntriesRow, QualificationsRow, QuTieBreakExtraRow } from '../../db/schema'
import { DISTANCES, type Distance } from '../ranking/distances'
import { SETTLED_RANKS, type SettledRank, withSettledRanks } from '../ranking/settled-ranks'

const ENTRY_COLUMNS = [
  'EnId',
  'EnCode',
  'EnFirstName',
  'EnName',
  'EnDivision',
  'EnClass',
  'EnTargetFace',
  'EnStatus',
  'EnIndClEvent',
  'EnIndFEvent',
] as const

const QUALIFICATION_COLUMNS = [
  'QuId',
  'QuSession',
  'QuTarget',
  'QuLetter',
  'QuScore',
  'QuHits',
  'QuGold',
  'QuXnine',
  'QuArrow',
  'QuIrmType',
  'QuNotes',
] as const

const DISTANCE_COLUMNS = ['Score', 'Hits', 'Gold', 'Xnine', 'Status', 'Arrowstring'] as const

/** The columns of one distance or of all, as rows hold them and saves send them. */
export type DistanceColumn = `QuD${Distance}${(typeof DISTANCE_COLUMNS)[number]}`

/** An archer with his scores, as whoever enters them sees him. */
export type ScoreRow = Pick<EntriesRow, (typeof ENTRY_COLUMNS)[number]> &
  Pick<QualificationsRow, (typeof QUALIFICATION_COLUMNS)[number] | DistanceColumn> & {
    CoCode: CountriesRow['CoCode'] | null
    CoName: CountriesRow['CoName'] | null
    /** 0 for an archer whose invalid-result mark leaves him without a rank. */
    IrmShowRank: number
    /** His place in the qualification once a bracket is drawn from it, else 0. */
    settledRank: number
  }

const COLUMNS = [
  ...ENTRY_COLUMNS,
  ...QUALIFICATION_COLUMNS,
  ...DISTANCES.flatMap((distance) => DISTANCE_COLUMNS.map((column) => `QuD${distance}${column}`)),
  'CoCode',
  'CoName',
  'COALESCE(IrmShowRank, QuIrmType NOT IN (10, 15, 20)) AS IrmShowRank',
].join(', ')

/** The archers of a competition, or of one of its sessions, in the order of their places. */
export async function readScoreRows(db: Database, tournamentId: number, session?: number): Promise<ScoreRow[]> {
  const params: SqlValue[] = [tournamentId]
  if (session) params.push(session)
  const rows = db.query<Omit<ScoreRow, 'settledRank'>>(
    `SELECT ${COLUMNS}
     FROM Entries JOIN Qualifications ON QuId = EnId
       LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament
       LEFT JOIN IrmTypes ON IrmId = QuIrmType
     WHERE EnTournament = ? AND EnAthlete = 1 ${session ? 'AND QuSession = ?' : ''}
     ORDER BY QuSession, QuTarget, QuLetter, EnFirstName, EnName, EnId`,
    params,
  )
  const settled = db.query<SettledRank>(SETTLED_RANKS, [tournamentId, tournamentId])
  return withSettledRanks(await rows, await settled)
}

/** How much of an entry other programs read with its qualification. */
export interface ListedEntries {
  columns: string
  /** Whether entries without a qualification are listed, too. */
  all: boolean
}

/** A whole qualification with its entry. */
export type QualificationRow = QualificationsRow &
  Pick<EntriesRow, 'EnId' | 'EnCode' | 'EnName' | 'EnFirstName' | 'EnDivision' | 'EnClass' | 'EnTournament'> &
  Pick<QuTieBreakExtraRow, 'QuTbClosest'>

const SERIE_COLUMNS = ['Score', 'Hits', 'Gold', 'Xnine', 'Rank', 'Status'] as const
/** The columns of the distance that was asked for, under names of their own. */
export type SerieRow = QualificationRow & { [Column in (typeof SERIE_COLUMNS)[number] as `Serie${Column}`]: number }

/** The qualifications of a competition, in the order of their places; `where` narrows them. */
export const readQualifications = <Row = QualificationRow>(
  db: Database,
  { columns, all }: ListedEntries,
  where: { tournamentId: number; session?: number; QuId?: number },
  more: readonly string[] = [],
): Promise<Row[]> => {
  const { tournamentId, session, QuId } = where
  const conditions = [
    { sql: 'EnTournament = ?', value: tournamentId },
    { sql: 'QuSession = ?', value: session },
    { sql: 'Qualifications.QuId = ?', value: QuId },
  ].filter(({ value }) => value !== undefined)
  return db.query<Row>(
    `SELECT ${[columns, 'Qualifications.*', 'COALESCE(QuTbClosest, 0) AS QuTbClosest', ...more].join(', ')}
     FROM Entries ${all ? 'LEFT JOIN' : 'JOIN'} Qualifications ON Qualifications.QuId = EnId
       LEFT JOIN QuTieBreakExtra ON QuTieBreakExtra.QuId = EnId
     WHERE ${conditions.map(({ sql }) => sql).join(' AND ')}
     ORDER BY QuSession, QuTarget, QuLetter, EnFirstName, EnName, EnId`,
    conditions.map(({ value }) => value!),
  )
}

export const serieColumns = (serie: Distance) => SERIE_COLUMNS.map((column) => `QuD${serie}${column} AS Serie${column}`)
