/*
 * Declares the web addresses under which the methods of the club badge store are reached, with the
 * right, the fields and the limits of each. The names here are those of the store's methods, and
 * the type argument ties the two together. Both sync operations are linked to the web, since they
 * fetch from outside.
 */
import { del, get, operationsOf, post } from '../operations/declare'
import { file, flag, positive, text, whole } from '../operations/fields'
import type { ClubBadgesStore } from './club-badges.store'

const right = 'marwen.registrations'
const tournamentId = positive('Invalid tournamentId')
/**
 * For operations that take the club among their fields; reading and deleting one badge have it in
 * the path.
 */
const clubCode = text('Missing clubCode')
/**
 * The same default as in the store, so a request without a code is taken for a club whose logo the
 * service can have.
 */
const iocCode = text({ default: 'FRA' })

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

  syncClubBadges: post('/registration/club-badges/sync', {
    summary: "Fetch the badges of the registered archers' clubs from their federation",
    description: 'Tells what became of each. Clubs that have a badge keep it.',
    right,
    takes: {
      tournamentId,
      sessionId: whole({ description: 'Only the clubs that shoot in this session; 0 for all' }),
      force: flag({ description: 'Replaces the badges that there are' }),
    },
    linked: 'web',
  }),

  syncOneClubBadge: post('/registration/club-badges/sync-one', {
    summary: 'Fetch the badge of a club from its federation',
    right,
    takes: { tournamentId, clubCode, iocCode, force: flag({ default: true }) },
    linked: 'web',
  }),

  uploadClubBadge: post('/registration/club-badges/upload', {
    summary: 'Replace the badge of a club by a JPEG, PNG or SVG',
    right,
    megabytes: 32,
    takes: { tournamentId, clubCode, iocCode, file: file('registration.clubBadges.unsupportedFile') },
    keys: ['tournamentId', 'clubCode'],
  }),

  deleteClubBadge: del('/registration/club-badges/:clubCode', {
    summary: 'Remove the badge of a club',
    right,
    takes: { tournamentId },
    from: 'query',
  }),
})
