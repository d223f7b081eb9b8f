import type { FileContent } from '../files'
import type { Repositories } from '../repositories/contracts'
import type { PdfContext } from './pdf-context'
import type { Branding, Picture } from './pictures'
import { readPicture } from './read-picture'

export interface PictureSources {
  tournamentService: Pick<Repositories['tournament'], 'getTournamentLogo'>
  clubBadges: Pick<Repositories['clubBadges'], 'getClubBadges' | 'getClubBadge'>
}

/** The largest that they are printed, in millimetres. */
const LOGO = { width: 190, height: 15 }
const BADGE = { width: 16.875, height: 11.25 }

/** A document goes without a picture that is missing or cannot be read. */
async function pictureOf(read: Promise<FileContent | undefined>, { width, height }: typeof LOGO) {
  const file = await read.catch(() => undefined)
  return file && readPicture(file, width, height)
}

const found = (pictures: (readonly [name: string, picture: Picture | undefined])[]) =>
  Object.fromEntries(pictures.filter((entry): entry is [string, Picture] => entry[1] !== undefined))

const SLOTS: Record<keyof Branding, string> = { logoLeft: 'L', logoRight: 'R', logoBottom: 'B' }

/** The logos of a competition, as its documents print them. */
export async function readBranding(
  { tournamentService }: Pick<PictureSources, 'tournamentService'>,
  tournamentId: number,
): Promise<Branding> {
  const logos = Object.entries(SLOTS).map(
    async ([name, slot]) =>
      [name, await pictureOf(tournamentService.getTournamentLogo(tournamentId, slot), LOGO)] as const,
  )
  return found(await Promise.all(logos))
}

/** Functions cannot be sent to a worker, and rows that cards do without would take their time. */
const sendable = ({ t, entries, qualifications, finals, teamFinals, grids, ...context }: PdfContext) => context
export type ScoreCardContext = ReturnType<typeof sendable>

/** What score cards are made of, with the logos and the badges of clubs that they alone show. */
export async function scoreCardContext(
  context: PdfContext,
  { tournamentService, clubBadges }: PictureSources,
): Promise<ScoreCardContext> {
  const { tournament, archers, selectedSessionId } = context
  if (!tournament) return sendable(context)
  const tournamentId = tournament.ToId
  const branding = readBranding({ tournamentService }, tournamentId)

  const known = await clubBadges.getClubBadges(tournamentId).catch(() => undefined)
  const shooting = archers.filter(({ QuSession }) => QuSession === selectedSessionId)
  const clubs = [...new Set(shooting.map(({ CoCode }) => CoCode))].filter((club) => known?.byClub[club]?.hasBadge)
  const badges = clubs.map(
    async (club) => [club, await pictureOf(clubBadges.getClubBadge(club, { tournamentId }), BADGE)] as const,
  )
  return {
    ...sendable(context),
    branding: await branding,
    clubBadges: found(await Promise.all(badges)),
  }
}
