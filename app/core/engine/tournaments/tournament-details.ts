import type { Database } from '../../db/database'
import type { TournamentRow } from '../../db/schema'
import { quoteName } from '../../db/statements'
import { tableColumns } from '../../db/table-columns'
import { notFound } from '../../errors'

/** The logos, which are read and written on their own. */
const LOGOS = ['ToImgL', 'ToImgR', 'ToImgB', 'ToImgB2'] as const
/** A competition's own row without them. */
export type TournamentDetails = Omit<TournamentRow, (typeof LOGOS)[number]>

/** Selects the wanted columns among those that this database has, which another version of Ianseo may have made. */
export async function selectTournaments<Row>(
  db: Database,
  isWanted: (column: string) => boolean,
  rest: string,
  params: number[] = [],
) {
  const columns = (await tableColumns(db, 'Tournament')).map(({ name }) => name).filter(isWanted)
  return db.query<Row>(`SELECT ${columns.map(quoteName).join(', ')} FROM Tournament ${rest}`, params)
}

export async function readTournament(db: Database, tournamentId: number): Promise<TournamentDetails | undefined> {
  const isDetail = (column: string) => !LOGOS.some((name) => name === column)
  const [tournament] = await selectTournaments<TournamentDetails>(db, isDetail, 'WHERE ToId = ?', [tournamentId])
  return tournament
}

export async function requireTournament(db: Database, tournamentId: number): Promise<TournamentDetails> {
  const tournament = await readTournament(db, tournamentId)
  if (!tournament) throw notFound('Tournament not found')
  return tournament
}

/** The competition that is marked as current, else the newest. Some versions of Ianseo have no such mark. */
export const currentOf = <Row extends Pick<TournamentRow, 'ToId' | 'ToCurrent'>>(tournaments: readonly Row[]) =>
  tournaments.toSorted((a, b) => b.ToCurrent - a.ToCurrent || b.ToId - a.ToId)[0]
