import { get, operationsOf } from '../operations/declare'
import { positive } from '../operations/fields'
import type { ClubBadgesStore } from './club-badges.store'

const right = 'marwen.registrations'
const tournamentId = positive('Invalid tournamentId')

/** The badges of clubs, which lists and documents show beside their archers. */
export const clubBadgeOperations = operationsOf<ClubBadgesStore>()({
  getClubBadges: get('/registration/club-badges', {
    summary: 'List the clubs that have a badge in a competition',
    right,
    takes: { tournamentId },
  }),

  getClubBadge: get('/registration/club-badges/:clubCode', {
    summary: 'Read the badge of a club',
    right,
    takes: { tournamentId },
    file: true,
  }),
})
