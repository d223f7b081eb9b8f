import type { Database } from '../../db/database'
import type { FlagsRow } from '../../db/schema'
import { notFound } from '../../errors'
import type { FileContent } from '../../files'
import { badgeImage, badgeList } from './club-badges'

const DEFAULT_IOC_CODE = 'FRA'

/** The badges of clubs, one a club in each competition. */
export const createClubBadgesStore = (db: Database) => ({
  async getClubBadges({ tournamentId }: { tournamentId: number }) {
    const rows = await db.query<Pick<FlagsRow, 'FlCode' | 'FlIocCode' | 'FlEntered'> & { jpg: number; svg: number }>(
      `SELECT FlCode, FlIocCode, FlEntered, LENGTH(FlJPG) AS jpg, LENGTH(FlSVG) AS svg
       FROM Flags WHERE FlTournament = ? AND TRIM(FlCode) <> '' ORDER BY FlCode`,
      [tournamentId],
    )
    return badgeList(
      rows.map(({ FlCode, FlIocCode, FlEntered, jpg, svg }) => ({
        clubCode: FlCode.trim(),
        iocCode: FlIocCode || DEFAULT_IOC_CODE,
        hasBadge: jpg > 0 || svg > 0,
        hasJpg: jpg > 0,
        hasSvg: svg > 0,
        enteredAt: FlEntered,
      })),
    )
  },

  /** The image alone. */
  async getClubBadge(clubCode: string, { tournamentId }: { tournamentId: number }): Promise<FileContent> {
    const [row] = await db.query<FlagsRow>('SELECT FlJPG, FlSVG FROM Flags WHERE FlTournament = ? AND FlCode = ?', [
      tournamentId,
      clubCode,
    ])
    const image = row && badgeImage(row)
    if (!image) throw notFound('Badge not found')
    return { name: clubCode, ...image }
  },
})
export type ClubBadgesStore = ReturnType<typeof createClubBadgesStore>
