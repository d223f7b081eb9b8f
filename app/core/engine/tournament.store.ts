import type { Database } from '../db/database'
import type { TournamentRow } from '../db/schema'
import { quoteName } from '../db/statements'
import { tableColumns } from '../db/table-columns'
import { notFound } from '../errors'
import { readBundleLists, readRuleTables } from './tournament-bundle'

const SUMMARY = [
  'ToId',
  'ToCode',
  'ToName',
  'ToNameShort',
  'ToWhere',
  'ToVenue',
  'ToCountry',
  'ToWhenFrom',
  'ToWhenTo',
  'ToType',
  'ToTypeName',
  'ToTypeSubRule',
  'ToCurrent',
  'ToOnlineId',
] as const
export type TournamentSummary = Pick<TournamentRow, (typeof SUMMARY)[number]>

/** The logos, which are read and written on their own. */
const LOGOS = ['ToImgL', 'ToImgR', 'ToImgB', 'ToImgB2'] as const
export type TournamentDetails = Omit<TournamentRow, (typeof LOGOS)[number]>

/** Competitions as a whole: found, read, changed and deleted. */
export function createTournamentStore(db: Database) {
  /** Selects the wanted columns among those that this database has, which another version of Ianseo may have made. */
  async function select<Row>(isWanted: (column: string) => boolean, rest: string, params: number[] = []) {
    const columns = (await tableColumns(db, 'Tournament')).map(({ name }) => name).filter(isWanted)
    return db.query<Row>(`SELECT ${columns.map(quoteName).join(', ')} FROM Tournament ${rest}`, params)
  }

  async function getTournamentById(tournamentId: number): Promise<TournamentDetails | undefined> {
    const isDetail = (column: string) => !LOGOS.some((logo) => logo === column)
    const [tournament] = await select<TournamentDetails>(isDetail, 'WHERE ToId = ?', [tournamentId])
    return tournament
  }

  return {
    /** The latest first. */
    listTournaments: () =>
      select<TournamentSummary>(
        (column) => SUMMARY.some((name) => name === column),
        'ORDER BY ToWhenFrom DESC, ToId DESC',
      ),

    getTournamentById,

    /** The whole competition, read at once. */
    async getTournamentBundle(tournamentId: number) {
      const [tournament = null, lists] = await Promise.all([
        getTournamentById(tournamentId),
        readBundleLists(db, tournamentId),
      ])
      return { tournament, ...lists }
    },

    /** The rows that the competition's rule set made, by table. */
    async getRuleTables(tournamentId: number) {
      const [found, tables] = await Promise.all([getTournamentById(tournamentId), readRuleTables(db, tournamentId)])
      if (!found) throw notFound('Tournament not found')
      const { ToOptions, ...tournament } = found
      return { Tournament: tournament, ...tables }
    },
  }
}
export type TournamentStore = ReturnType<typeof createTournamentStore>
export type TournamentBundle = Awaited<ReturnType<TournamentStore['getTournamentBundle']>>
export type RuleTables = Awaited<ReturnType<TournamentStore['getRuleTables']>>
