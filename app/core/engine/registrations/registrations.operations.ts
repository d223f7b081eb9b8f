/*
 * Declares the HTTP side of the registrations store: routes, rights, locks, accepted fields and
 * the texts that describe them. `operationsOf<RegistrationsStore>` ties the declarations to the
 * store's type, and each key here is the name of the store method that does the work. Every
 * operation that writes accepts `was`, what the caller last saw, so that the store can refuse a
 * change based on outdated values. Those that may cost a competition its drawn brackets also
 * accept `takenBack`, with which the caller names the brackets that he knows will go.
 */
import { LOCK_BITS } from '../locks/lock-bits'
import { del, get, operationsOf, patch, post, put } from '../operations/declare'
import { flag, INTEGER, positive, record, TEXT, text, was, whole } from '../operations/fields'
import { TAKEN_BACK } from '../operations/known-brackets'
import { PARTICIPATION_FLAG_FIELDS } from './participation-columns'
import type { Placement, Registration, RegistrationChange } from './registration'
import type { RegistrationsStore } from './registrations.store'
import { SEEN_ARCHERS } from './seen-archers'

/**
 * One right covers reading and writing alike, as every operation below names it. Changing the
 * string changes who gets at the whole set, not at one route.
 */
const right = 'marwen.registrations'
/**
 * Names the part of a competition whose lock stands against a change. The operations that
 * register, place, remove or mend flags carry it. The two that read go without it, and so does
 * `setPublicationOptOut`, so an archer's choice about publication can still be kept while that
 * lock is set.
 */
const locks = LOCK_BITS.participant

/**
 * The participation flags are stored as numbers, so the schema admits just 0 and 1, and neither a
 * boolean nor 2 fits it. `upsertRegistration` spreads this one object over every name in
 * `PARTICIPATION_FLAG_FIELDS`, so a flag added to that list is accepted without a further line
 * here. None of them is in `required`: a flag left out is not the same as a flag of 0.
 */
const FLAG = { type: 'integer', enum: [0, 1] }

/** Who shoots in which session of a competition, in which category and on which place. */
export const registrationOperations = operationsOf<RegistrationsStore>()({
  getRegistrations: get('/registrations/sessions/#tournamentId', {
    summary: 'List the archers of each session of a competition',
    description: 'Those whose session was deleted come last, as session 0.',
    refusal: 'Invalid tournamentId',
    right,
    takes: {
      brief: flag({ description: 'Leaves out most columns' }),
      archerCode: text({ description: 'A licence: lists this archer alone' }),
    },
    aliases: ['GET /tournaments/#tournamentId/registrations'],
    shared: true,
  }),

  getArcher: get('/registrations/#tournamentId/archer/:archerCode', {
    summary: 'Read an archer, registered or not, with the categories that are open to him',
    refusal: 'Invalid tournamentId',
    right,
  }),

  upsertRegistration: post('/registrations/upsert', {
    summary: 'Register an archer in a session, or change a registration',
    description:
      'Who is registered in the session and the category already is changed. A change writes only what is given. What is not said of a new registration comes from the archer’s others, or from the licence.',
    right,
    locks,
    keys: ['tournamentId', 'archerCode', 'session', 'qualificationId', 'divisionCode', 'classCode'],
    takes: record<RegistrationChange>({
      required: ['tournamentId', 'session', 'archerCode'],
      properties: {
        tournamentId: INTEGER,
        session: INTEGER,
        qualificationId: { ...INTEGER, description: 'The registration to change' },
        archerCode: { ...TEXT, description: 'The licence' },
        firstName: { ...TEXT, description: 'The given name' },
        lastName: { ...TEXT, description: 'The family name' },
        sex: { ...INTEGER, description: '0 for a man and 1 for a woman' },
        birthDate: { ...TEXT, format: 'date' },
        clubCode: TEXT,
        clubName: TEXT,
        clubShortName: TEXT,
        divisionCode: TEXT,
        ageClassCode: TEXT,
        classCode: TEXT,
        subClassCode: TEXT,
        targetFaceId: INTEGER,
        targetNo: { ...INTEGER, description: 'A place to take in the same step; 0 gives up the one that he has' },
        targetLetter: TEXT,
        ...Object.fromEntries(PARTICIPATION_FLAG_FIELDS.map((name) => [name, FLAG])),
        publicationOptOut: { type: 'boolean', description: 'Whether the archer opposes the publication of results' },
        autoNormalizeParticipationFlags: {
          type: 'boolean',
          default: true,
          description:
            'Gives all flags to the first of the archer’s shoots in the category, and none but `indQual` to the others',
        },
        was: was().schema,
        takenBack: TAKEN_BACK.schema,
      },
    }),
    aliases: ['POST /tournaments/#tournamentId/registrations'],
  }),

  updateTargetAssignment: patch('/tournaments/#tournamentId/registrations/#qualificationId', {
    summary: 'Give an archer a place on the field, or take it from him',
    refusal: 'Invalid identifiers',
    right,
    locks,
    keys: [],
    kept: true,
    takes: {
      QuSession: positive('registrations.errors.missingQualificationAssignment'),
      QuTarget: whole({ description: '0 takes the place away' }),
      QuLetter: text(),
      replaceExisting: flag({ description: 'Whether whoever stands there gives up the place' }),
      forceReplace: flag({ description: 'The same' }),
      was: was<Placement>(),
    },
  }),

  removeArcherFromSession: del('/registrations/session/#qualificationId', {
    summary: 'Take an archer out of a session, with what was shot there',
    refusal: 'Invalid quId',
    right,
    locks,
    takes: {
      autoNormalizeParticipationFlags: flag({ default: true }),
      was: was<Registration>(),
      takenBack: TAKEN_BACK,
    },
    aliases: ['DELETE /tournaments/#tournamentId/registrations/#qualificationId'],
  }),

  setPublicationOptOut: put('/registrations/#tournamentId/archer/:archerCode/publication', {
    summary: 'Keep whether an archer opposes the publication of results',
    refusal: 'Invalid tournamentId',
    right,
    keys: [],
    kept: true,
    takes: { publicationOptOut: flag('Missing publicationOptOut'), was: was<{ publicationOptOut: boolean }>() },
  }),

  recalculateParticipationFlags: post('/registrations/participation/recalculate', {
    summary: 'Mend the flags of participation of an archer in a category',
    right,
    locks,
    keys: ['qualificationId'],
    takes: {
      tournamentId: positive(),
      qualificationId: positive('Invalid qualificationId'),
      was: SEEN_ARCHERS,
      takenBack: TAKEN_BACK,
    },
  }),
})
