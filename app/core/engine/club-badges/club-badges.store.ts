/*
 * Keeps one badge for each club of a competition in the Flags table, and fills it from uploads or
 * from the logo service of a federation. Uploads and downloads meet in write, which replaces the
 * whole image, and reading a badge and looking whether there is one both go through readImage.
 * Syncing a competition runs download for one club after another and collects the outcomes, so
 * that a failure is told for its club and does not stop the rest.
 */
import type { Database } from '../../db/database'
import { currentSqlDateTime } from '../../db/date-time'
import type { FlagsRow } from '../../db/schema'
import { deleteRows, upsertRow } from '../../db/statements'
import { codedError, notFound } from '../../errors'
import type { FileContent } from '../../files'
import { badgeList } from './badge-list'
import { type BadgeFormat, badgeColumns, badgeFormat, badgeImage } from './club-badges'
import { type ClubLogos, fetchLogo, NO_LOGOS } from './club-logos'

/**
 * For uploads; a file of exactly this size still passes.
 */
const MOST_BYTES = 1024 * 1024

/** Its clubs are meant where nobody says otherwise, and the service has their logos. */
const FEDERATION = 'FRA'

/** Somebody waits for the answer. What is not done by then is left to the next time. */
const MOST_MILLISECONDS = 80_000

interface Club {
  tournamentId: number
  clubCode: string
  iocCode?: string
}

interface Download {
  tournamentId: number
  sessionId?: number
  /** Whether clubs that have a badge get another. */
  force?: boolean
}

/** What became of a club's logo. */
export interface LogoOutcome {
  clubCode: string
  status: 'downloaded' | 'existing' | 'skipped' | 'failed'
  format?: BadgeFormat
  error?: 'missing_source' | 'not_found' | 'download_failed'
}

/**
 * For clubs whose turn came too late. They count as failed, so the answer is not ok and a later
 * run can take them up.
 */
const UNANSWERED = { status: 'failed', error: 'download_failed' } as const

/**
 * A missing or empty code counts as this federation.
 */
const isOfFederation = (iocCode?: string) => (iocCode || FEDERATION) === FEDERATION

const refusal = (code: string, reason: string) => codedError(code, `registration.clubBadges.${reason}`, { status: 400 })

/** The badges of clubs, one a club in each competition. */
export function createClubBadgesStore(db: Database, logos: ClubLogos = NO_LOGOS) {
  // Undefined both without a row and with a row whose two image columns are empty.
  async function readImage({ tournamentId, clubCode }: Club) {
    const [row] = await db.query<FlagsRow>('SELECT FlJPG, FlSVG FROM Flags WHERE FlTournament = ? AND FlCode = ?', [
      tournamentId,
      clubCode,
    ])
    return row && badgeImage(row)
  }

  async function write({ tournamentId, clubCode, iocCode }: Club, file: Uint8Array, format: BadgeFormat) {
    // Read once, so that both columns below come from the same moment.
    const now = currentSqlDateTime()
    const row = {
      FlTournament: tournamentId,
      FlCode: clubCode,
      FlIocCode: iocCode || FEDERATION,
      ...badgeColumns(file, format),
      FlEntered: now,
      // Others write the whole time there, of which the column keeps the first digit.
      FlChecked: now.charAt(0),
      FlContAssoc: '',
    }
    // Competition and club code are the key: a second badge for the same club overwrites the
    // first, whatever its federation.
    const { sql, params } = upsertRow(db.dialect, 'Flags', row, ['FlTournament', 'FlCode'])
    await db.execute(sql, params)
  }

  async function download(
    club: Club,
    { hasSource, force }: { hasSource: boolean; force?: boolean },
  ): Promise<LogoOutcome> {
    const { clubCode } = club
    // Comes before the look into the table, so a club without a source is skipped even if it has a
    // badge.
    if (!logos.url || !hasSource) return { clubCode, status: 'skipped', error: 'missing_source' }
    if (!force && (await readImage(club))) return { clubCode, status: 'existing' }
    const logo = await fetchLogo(logos, clubCode)
    // Returns before anything is written, so a failed download leaves the old badge in place, even
    // with force.
    if ('error' in logo) return { clubCode, status: 'failed', error: logo.error }
    await write(club, logo.file, logo.format)
    return { clubCode, status: 'downloaded', format: logo.format }
  }

  return {
    async getClubBadges({ tournamentId }: { tournamentId: number }) {
      // Asks for the lengths only, which keeps the images themselves out of the list. A row with
      // two empty columns is still listed, with hasBadge false.
      const rows = await db.query<Pick<FlagsRow, 'FlCode' | 'FlIocCode' | 'FlEntered'> & { jpg: number; svg: number }>(
        `SELECT FlCode, FlIocCode, FlEntered, LENGTH(FlJPG) AS jpg, LENGTH(FlSVG) AS svg
         FROM Flags WHERE FlTournament = ? AND TRIM(FlCode) <> '' ORDER BY FlCode`,
        [tournamentId],
      )
      return badgeList(
        rows.map(({ FlCode, FlIocCode, FlEntered, jpg, svg }) => ({
          clubCode: FlCode.trim(),
          iocCode: FlIocCode || FEDERATION,
          hasBadge: jpg > 0 || svg > 0,
          hasJpg: jpg > 0,
          hasSvg: svg > 0,
          enteredAt: FlEntered,
        })),
      )
    },

    /** The image alone. */
    async getClubBadge(clubCode: string, { tournamentId }: { tournamentId: number }): Promise<FileContent> {
      const image = await readImage({ tournamentId, clubCode })
      if (!image) throw notFound('Badge not found')
      return { name: clubCode, ...image }
    },

    /** Fetches the logos of all clubs whose archers are registered, in one session or in any. */
    async syncClubBadges({ tournamentId, sessionId = 0, force }: Download) {
      // EXISTS gives a club once, however many archers it has. A session of 0 is in (0, QuSession)
      // for every archer, while 2 fits only those of session 2. A club without a federation takes
      // that of the host.
      const clubs = await db.query<{ clubCode: string; iocCode: string; hostIocCode: string }>(
        `SELECT CoCode AS clubCode, COALESCE(NULLIF(CoIocCode, ''), ToIocCode) AS iocCode, ToIocCode AS hostIocCode
         FROM Countries JOIN Tournament ON ToId = CoTournament
         WHERE CoTournament = ? AND TRIM(CoCode) <> '' AND EXISTS (
           SELECT 1 FROM Entries JOIN Qualifications ON QuId = EnId
           WHERE EnTournament = CoTournament AND EnCountry = CoId AND ? IN (0, QuSession))
         ORDER BY CoCode`,
        [tournamentId, sessionId],
      )
      const end = Date.now() + MOST_MILLISECONDS
      const items: LogoOutcome[] = []
      for (const { clubCode, iocCode, hostIocCode } of clubs) {
        // One of the two is enough: a club from abroad is asked for in a competition at home, and
        // a home club in one abroad.
        const hasSource = [iocCode, hostIocCode].some(isOfFederation)
        const club = { tournamentId, clubCode, iocCode }
        // Looked at between clubs only, so a download that has begun is finished and the whole may
        // take longer than the limit.
        const isLate = Date.now() > end
        items.push(isLate ? { clubCode, ...UNANSWERED } : await download(club, { hasSource, force }))
      }
      const count = (wanted: LogoOutcome['status']) => items.filter(({ status }) => status === wanted).length
      const summary = {
        total: items.length,
        existing: count('existing'),
        downloaded: count('downloaded'),
        skipped: count('skipped'),
        failed: count('failed'),
      }
      // Skipped and existing clubs do no harm to ok; a single failed one makes it false.
      return { ok: !summary.failed, summary, items }
    },

    /** Fetches the logo of one club, in the place of the one that it has. */
    syncOneClubBadge: ({ force = true, ...club }: Club & { force?: boolean }) =>
      download(club, { hasSource: isOfFederation(club.iocCode), force }),

    async uploadClubBadge({ file, ...club }: Club & { file: FileContent }) {
      // Before the format, which may have to read the whole file as text.
      if (file.bytes.length > MOST_BYTES) throw refusal('FILE_TOO_LARGE', 'fileTooLarge')
      // Goes by the bytes; the name and type sent with the file are not looked at.
      const format = badgeFormat(file.bytes)
      if (!format) throw refusal('UNSUPPORTED_FILE', 'unsupportedFile')
      await write(club, file.bytes, format)
      return { ok: true, clubCode: club.clubCode }
    },

    async deleteClubBadge(clubCode: string, { tournamentId }: { tournamentId: number }) {
      const { sql, params } = deleteRows('Flags', { FlTournament: tournamentId, FlCode: clubCode })
      // Deleting a badge that is not there is answered with ok, too.
      await db.execute(sql, params)
      return { ok: true }
    },
  }
}
export type ClubBadgesStore = ReturnType<typeof createClubBadgesStore>
