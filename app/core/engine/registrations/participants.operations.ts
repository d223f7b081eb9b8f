/*
 * Declares the HTTP operations on participants and clubs: path, texts, required right, locks and
 * accepted fields. The names of the entries match the methods of ParticipantsStore, which do the
 * work. Reads name no locks, while the operations that write share the participant ones. Those
 * writes also accept `was`, the values that the caller saw before, which the store can hold
 * against what is stored now.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post, put } from '../operations/declare'
import { flag, ids, items, record, text, was, whole } from '../operations/fields'
import { TAKEN_BACK } from '../operations/known-brackets'
import type { BulkFilter, BulkParams } from './bulk-changes'
import { OPERATIONS } from './bulk-operations'
import { entryDetails } from './entry-details'
import { STATUSES } from './licence-statuses'
import type { ParticipantClub, ParticipantDetails } from './participants'
import type { ParticipantsStore } from './participants.store'
import { SEEN_ARCHERS } from './seen-archers'

/**
 * Asked for by every operation below, the reads included.
 */
const right = 'marwen.registrations'
/**
 * Shared by the five operations that can write. The bulk one carries it for previews as well,
 * since the declaration is the same for both.
 */
const locks = LOCK_BITS.participant
const refusal = 'Invalid tournament id'

/**
 * The same list that requireStatus checks in the store, so the described values and the accepted
 * ones cannot drift apart.
 */
const STATUS = { enum: STATUSES }
/**
 * Used for an archer's clubs and for a club's parents. The store turns a blank code into the id 0
 * and refuses an unknown one with CLUB_UNKNOWN, unless it is the archer's own club and comes with
 * a `clubName`.
 */
const CLUB = { description: 'The code of a club of the competition; an empty one stands for none' }
/**
 * Kept `as const` so that 'array' and 'integer' stay literal types when the object is spread into
 * a schema.
 */
const IDS = { type: 'array', items: { type: 'integer' } } as const

/** What is kept of the registered archers besides their categories and places, and changes of many at once. */
export const participantOperations = operationsOf<ParticipantsStore>()({
  details: get('/tournaments/#tournamentId/participants/#enId', {
    summary: 'Read the status of an archer, and whatever else is kept of him',
    refusal,
    right,
  }),

  saveDetails: put('/tournaments/#tournamentId/participants/#enId', {
    summary: 'Change the status of an archer, or whatever else is kept of him',
    description: 'Fields that are left out stay as they are.',
    refusal,
    right,
    locks,
    keys: [],
    takes: {
      ...entryDetails.takes,
      birthDate: text({ format: 'date', description: 'Empty for none' }),
      club: text(CLUB),
      clubName: text({ description: 'With it, a club that the competition lacks is added' }),
      club2: text(CLUB),
      club3: text(CLUB),
      email: text(),
      localBib: text(),
      was: was<ParticipantDetails>(),
      takenBack: TAKEN_BACK,
    },
  }),

  setStatus: put('/tournaments/#tournamentId/participants/status', {
    summary: 'Set the status of several archers',
    refusal,
    right,
    locks,
    keys: ['enIds'],
    kept: true,
    takes: {
      enIds: ids('Missing enIds'),
      status: whole('Missing status', STATUS),
      was: was<{ status: Record<number, number> }>('Each archer’s status by his id'),
      takenBack: TAKEN_BACK,
    },
  }),

  setFinals: put('/tournaments/#tournamentId/participants/finals', {
    summary: 'Set who takes part in the individual finals',
    refusal,
    right,
    locks,
    takes: {
      changes: items<{ enId: number; value: number }>({
        type: 'object',
        properties: { enId: { type: 'integer' }, value: { type: 'integer', enum: [0, 1] } },
      }),
      was: was<{ finals: Record<number, number> }>('Who took part, 0 or 1 by his id'),
      takenBack: TAKEN_BACK,
    },
  }),

  bulk: post('/tournaments/#tournamentId/participants/bulk', {
    summary: 'Change many archers at once, all or none',
    description: 'With `preview`, nothing is written: the answer tells who is meant, and why it would be refused.',
    refusal,
    right,
    locks,
    takes: {
      op: text('Unknown operation.', { enum: OPERATIONS }),
      filter: record<BulkFilter>({
        properties: {
          session: { type: 'integer' },
          division: { type: 'string' },
          class: { type: 'string' },
          targetFrom: { type: 'integer' },
          targetTo: { type: 'integer' },
          enIds: { ...IDS, description: 'An empty list stands for everybody' },
        },
      }),
      params: record<BulkParams>(),
      preview: flag(),
      was: SEEN_ARCHERS,
      takenBack: TAKEN_BACK,
    },
    // A preview is answered from the registration book without writing, so it is set apart here
    // from a change that is carried out.
    linked: ({ preview }) => (preview ? 'here' : undefined),
  }),

  clubs: get('/tournaments/#tournamentId/participants/clubs', {
    summary: 'List the clubs of a competition',
    refusal,
    right,
  }),

  saveClub: put('/tournaments/#tournamentId/participants/clubs/#clubId', {
    summary: 'Change the names of a club, or what it belongs to',
    refusal,
    right,
    locks,
    keys: [],
    kept: true,
    takes: {
      name: text(),
      nameComplete: text(),
      parent1: text(CLUB),
      parent2: text(CLUB),
      was: was<ParticipantClub>(),
    },
  }),

  discrepancies: get('/tournaments/#tournamentId/participants/discrepancies', {
    summary: 'Tell what the archers’ entries say otherwise than the licence base',
    refusal,
    right,
  }),

  verificationRows: get('/tournaments/#tournamentId/participants/verification', {
    summary: 'List what the checks of the registrations look at',
    refusal,
    right,
  }),
})
