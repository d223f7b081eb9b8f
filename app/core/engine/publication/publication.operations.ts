/*
 * Declares the routes by which results leave the competition, under the names of the methods in
 * PublicationStore that answer them. The two federation routes ask for the right to tournaments,
 * the other four for that to live results. Putting something online takes several calls: the
 * client reads the results or the snapshot, sends them to the service, and then notes place, names
 * and version through notePublished. readOnline later compares that note with the results as they
 * have become. The two reads that precede publishing share one set of conditions, write access and
 * the publication lock included, though they change nothing here.
 */
import { ACL_READ_WRITE } from '../access/access-rules'
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post } from '../operations/declare'
import { flag, ids, kind, text, whole } from '../operations/fields'
import { FEDERATION_LEVELS } from './federation-levels'
import { ONLINE_PLACES } from './online-places'
import type { PublicationStore } from './publication.store'

/**
 * The export uses this as it is and refuses a request without a valid level. The check spreads it
 * and replaces the description, since it may go without one.
 */
const level = { enum: [...FEDERATION_LEVELS], description: "The federation's code of what kind of competition it is" }

/**
 * Narrows the given string to an OnlinePlace by looking it up: 'book' comes back as 'book',
 * whereas 'Book' finds nothing and gives undefined.
 */
const place = kind({ type: 'string', enum: [...ONLINE_PLACES] }, (given) =>
  ONLINE_PLACES.find((known) => known === given),
)

/** For whoever puts results online. */
const publishing = {
  right: 'marwen.live',
  level: ACL_READ_WRITE,
  action: 'results.publish',
  locks: LOCK_BITS.publication,
} as const

/** What leaves the competition for the federation and for outside services. */
export const publicationOperations = operationsOf<PublicationStore>()({
  checkFftaResults: get('/tournaments/#tournamentId/export/ffta-results/check', {
    summary: "Tell who is missing in the federation's results file, and who has no place there",
    refusal: 'Invalid tournament id',
    right: 'marwen.tournaments',
    takes: { lev: text({ ...level, description: 'Without one, that of most competitions' }) },
  }),

  exportFftaResults: get('/tournaments/#tournamentId/export/ffta-results', {
    summary: 'Read the results as the file that the federation takes',
    refusal: 'Invalid tournament id',
    right: 'marwen.tournaments',
    takes: { lev: text('Invalid competition level', level) },
    file: true,
  }),

  readPublished: get('/tournaments/#tournamentId/publication/results', {
    summary: 'Read the results as the online catalogue takes them',
    description: 'Whoever opposes the publication of results has neither name nor licence in them.',
    ...publishing,
  }),

  readSnapshot: get('/tournaments/#tournamentId/publication/live', {
    summary: 'Read the competition as the service of live results takes it',
    description: 'Whoever opposes the publication of results has neither name nor licence in it.',
    ...publishing,
  }),

  notePublished: post('/tournaments/#tournamentId/publication/online', {
    summary: 'Note what was put online, for when something of it changes',
    refusal: 'Invalid tournament id',
    right: 'marwen.live',
    action: 'results.publish',
    keys: ['place', 'isSure'],
    linked: 'later',
    takes: {
      place: place('Invalid place'),
      entries: ids('Missing entries', { description: 'Those whom it names' }),
      version: whole('Missing version', { description: 'That of the results as they were then' }),
      isSure: flag('Missing isSure', { description: 'Whether the service has answered that it names nobody else' }),
    },
  }),

  readOnline: get('/tournaments/#tournamentId/publication/online', {
    summary: 'Tell of what is online who opposes that and is named there, and whether the results have changed since',
    refusal: 'Invalid tournament id',
    right: 'marwen.live',
    shared: true,
  }),
})
