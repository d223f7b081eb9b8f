/*
 * Gives the badge list of the API the image addresses that screens need. The list comes from the
 * plain twin, each badge gets its address here, and badgeList arranges the result; the other
 * functions of the domain pass through unchanged.
 */
import { badgeList } from '../../engine/club-badges/badge-list'
import { clubBadgeOperations } from '../../engine/club-badges/club-badges.operations'
import { pathFor } from '../../engine/operations/arguments'
import type { ApiClient } from '../../http/api-client'
import type { ClubBadgesRepository } from '../contracts'
import { createApiTwin } from './operations'

/** Browsers fetch the images themselves, and only those that come into view. */
export function createClubBadgesApiRepository({ apiClient }: { apiClient: ApiClient }): ClubBadgesRepository {
  const twin = createApiTwin(apiClient, 'clubBadges')
  // Since enteredAt is part of the address, a badge entered at another time has another address
  // and is not mistaken for a cached image.
  const addressOf = (tournamentId: number, clubCode: string, enteredAt: string) => {
    const query = new URLSearchParams({ tournamentId: String(tournamentId), enteredAt })
    return `${apiClient.buildUrl(pathFor(clubBadgeOperations.getClubBadge, { clubCode }))}?${query}`
  }
  return {
    ...twin,
    async getClubBadges(tournamentId) {
      const { items } = await twin.getClubBadges({ tournamentId })
      return badgeList(
        items.map((badge) => ({
          ...badge,
          imageUrl: badge.hasBadge ? addressOf(tournamentId, badge.clubCode, badge.enteredAt) : '',
        })),
      )
    },
  }
}
