import type { Database } from '../../db/database'
import { badgeList, type ClubBadge } from '../../engine/club-badges/badge-list'
import type { ClubBadgesRepository } from '../contracts'
import { createStoreTwin } from './operations'

/** The addresses of the images that the page has read so far. */
const addresses = new Map<string, string>()

/** The page reads each image once, and gives it an address that lists of a thousand archers can repeat. */
export function createClubBadgesSqliteRepository(sqliteClient: Database, clubLogosUrl = ''): ClubBadgesRepository {
  // A page may not read another site's images; its host may.
  const logos = { url: clubLogosUrl, fetchFile: (address: string) => window.desktopAPI!.app.fetchFile(address) }
  const twin = createStoreTwin(sqliteClient, 'clubBadges', async () => {
    const { createClubBadgesStore } = await import('../../engine/club-badges/club-badges.store')
    return createClubBadgesStore(sqliteClient, logos)
  })

  async function addressOf(tournamentId: number, { clubCode, hasBadge, enteredAt }: ClubBadge) {
    if (!hasBadge) return ''
    const key = JSON.stringify([tournamentId, clubCode, enteredAt])
    const known = addresses.get(key)
    if (known) return known
    const { bytes, type } = await twin.getClubBadge(clubCode, { tournamentId })
    const address = URL.createObjectURL(new Blob([bytes as BlobPart], { type }))
    addresses.set(key, address)
    return address
  }

  return {
    ...twin,
    async getClubBadges(tournamentId) {
      const { items } = await twin.getClubBadges({ tournamentId })
      const shown = items.map(async (badge) => ({ ...badge, imageUrl: await addressOf(tournamentId, badge) }))
      return badgeList(await Promise.all(shown))
    },
  }
}
